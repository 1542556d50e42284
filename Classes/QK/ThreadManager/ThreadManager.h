#pragma once

#include <pthread.h>

#include <functional>

#include "QK/QKCallManager/QKCallManager.h"
#include "QK/QKSingleton.h"
#include "QK/ThreadManager/Task.h"

// Runs tasks away from the main thread and brings their completion back to it, in mainThreadRunloop. The main thread is
// the one that creates the manager, and it never waits for a lock here.
class ThreadManager : public QKSingleton<ThreadManager>, public QKCallableProtocol {
public:
    ThreadManager();

    void addTask(Task* task);         // one after another on the background thread
    void addOneTimeTask(Task* task);  // at once, on a thread of its own: for what may block long

    // At once on the main thread; from any other thread in the next step of the main thread.
    void performInMainThread(const std::function<void()>& function);

    void mainThreadRunloop(float);  // the step of the main thread

    bool checkIsMainThread() const;
    bool checkIsBackgroundThread() const;
    bool checkIsOneTimeTaskThread() const;  // any thread that is neither

    void scheduleThreadManagerRunloop();  // has the call manager run the step

    void bgThreadRunLoopMember(float);  // never returns
    void oneTimeTaskThreadFuncMember(Task* task);

private:
    void scheduleThreadFunc();  // starts the background thread

    pthread_t* backgroundThread = nullptr;  // set once it runs; never freed, as it runs until the process ends
    pthread_t mainThread;
};

void* bgThreadRunLoop(void*);
void* oneTimeTaskThreadFunc(void* task);
