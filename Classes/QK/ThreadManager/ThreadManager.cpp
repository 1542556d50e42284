/*
 * Moves tasks through queues between the main thread and the workers. A task goes from
 * newTasksQueue, or straight from addOneTimeTask, to run(), which executes it and puts it into
 * completedTasksQueue. mainThreadRunloop then completes it on the main thread and sends infinite
 * tasks back to newTasksQueue. Functions for the main thread take a queue of their own and are
 * called in the same step, after the completions.
 */
#include "QK/ThreadManager/ThreadManager.h"

#include <unistd.h>

#include <cstring>
#include <deque>
#include <vector>

#include "QK/Debug/QKLog.h"
#include "QK/ThreadManager/MainThread.h"
#include "QK/ThreadManager/Mutex.h"

namespace {

// Each queue has its own mutex, held just while the queue is touched and not while a task,
// callback or handed-over function runs. The mutexes are not recursive, so code that holds one
// must not call anything that locks it again.
struct Queues {
    Mutex newTasksmutex{false};
    std::deque<Task*> newTasksQueue;  // for the background thread

    Mutex completedTasksmutex{false};
    std::vector<Task*> completedTasksQueue;  // their work is done

    Mutex performInMainThreadMutex{false};
    std::deque<std::function<void()>> performInMainThreadQueue;
};

// Never destroyed: the background thread goes on until the process is gone.
Queues& queues() {
    static Queues& forever = *new Queues();
    return forever;
}

void run(Task* task) {
    task->execute();
    // From here on the main thread may delete it at any time.
    QKScopedMutexLock lock(queues().completedTasksmutex);
    queues().completedTasksQueue.push_back(task);
}

const int runloopTag = 3451;

// One flag per thread, true only on the thread that constructed the manager. It answers whether
// this is the main thread without calling instance(), which could create the manager on the wrong
// thread.
thread_local bool madeTheManager = false;

}  // namespace

// mainThread is set before the background thread starts, so tasks can already compare against it.
ThreadManager::ThreadManager() : mainThread(pthread_self()) {
    madeTheManager = true;
    scheduleThreadFunc();
    scheduleThreadManagerRunloop();
}

void ThreadManager::scheduleThreadFunc() {
    auto* thread = new pthread_t;
    if (const int error = pthread_create(thread, nullptr, bgThreadRunLoop, nullptr)) {
        QKLog::logError(__FILE__, __func__, __LINE__, std::string("pthread_create() failed: ") + strerror(error));
        // The pointer stays null after a failure, so checkIsBackgroundThread() then answers false
        // everywhere.
        delete thread;
        return;
    }
    backgroundThread = thread;
}

void ThreadManager::scheduleThreadManagerRunloop() {
    QKCallManager* callManager = QKSingleton<QKCallManager>::instance();
    // The break uses the same target and tag as the schedule below, so it is aimed at an entry
    // left by an earlier call.
    callManager->breakByTargetAndTag(this, runloopTag);
    callManager->schedule(QKFuncCreate(runloopTag, this, &ThreadManager::mainThreadRunloop), 1 / 60.f, 0);
}

void ThreadManager::addTask(Task* task) {
    QKScopedMutexLock lock(queues().newTasksmutex);
    queues().newTasksQueue.push_back(task);
}

// An infinite task gets its own thread for the first run only; after completion mainThreadRunloop
// puts it into the queue of the background thread.
void ThreadManager::addOneTimeTask(Task* task) {
    pthread_t thread;
    if (const int error = pthread_create(&thread, nullptr, oneTimeTaskThreadFunc, task)) {
        QKLog::logError(__FILE__, __func__, __LINE__, std::string("pthread_create() failed: ") + strerror(error));
        if (task) addTask(task);  // later than asked, but it completes
        return;
    }
    // Nobody joins this thread, so it is detached to release its resources when it ends.
    pthread_detach(thread);
}

void ThreadManager::performInMainThread(const std::function<void()>& function) { handToMainThread(function); }

// On the main thread the function runs before this returns, and so ahead of functions that other
// threads have queued already. From elsewhere it is copied into the queue and runs in the order of
// arrival.
void handToMainThread(const std::function<void()>& function) {
    if (madeTheManager) {
        function();
        return;
    }
    QKScopedMutexLock lock(queues().performInMainThreadMutex);
    queues().performInMainThreadQueue.push_back(function);
}

void ThreadManager::mainThreadRunloop(float) {
    // The callbacks run without the lock: one that waits for a worker must not keep that worker from finishing.
    std::vector<Task*> completed;
    // If a worker holds the lock, the completed tasks simply wait for the next step. The swap
    // takes the whole list at once; what finishes during the callbacks is also left for the next
    // step.
    if (queues().completedTasksmutex.trylock()) {
        completed.swap(queues().completedTasksQueue);
        queues().completedTasksmutex.unlock();
    }
    std::vector<Task*> infinit;
    for (Task* task : completed) {
        // False means that the task has deleted itself, so only pointers that are still valid are
        // collected. They are queued again after all callbacks, which keeps a worker from running
        // a task that a later callback still changes.
        if (task->complete()) infinit.push_back(task);
    }
    for (Task* task : infinit) {
        // A callback of a later task may have ended it meanwhile.
        if (task->isInfinitTask() || task->complete()) addTask(task);
    }

    // One function is taken per round and called after the unlock, so other threads can add more
    // meanwhile. The loop ends when the queue is empty or the lock is busy; the rest stays queued
    // for the next step.
    while (queues().performInMainThreadMutex.trylock()) {
        std::function<void()> function;
        const bool found = !queues().performInMainThreadQueue.empty();
        if (found) {
            function = std::move(queues().performInMainThreadQueue.front());
            queues().performInMainThreadQueue.pop_front();
        }
        queues().performInMainThreadMutex.unlock();
        if (!found) return;
        function();
    }
}

bool ThreadManager::checkIsMainThread() const { return pthread_equal(mainThread, pthread_self()); }

bool ThreadManager::checkIsBackgroundThread() const {
    return backgroundThread && pthread_equal(*backgroundThread, pthread_self());
}

bool ThreadManager::checkIsOneTimeTaskThread() const { return !checkIsMainThread() && !checkIsBackgroundThread(); }

void ThreadManager::bgThreadRunLoopMember(float) { bgThreadRunLoop(nullptr); }

void ThreadManager::oneTimeTaskThreadFuncMember(Task* task) { oneTimeTaskThreadFunc(task); }

// Takes tasks in order, one at a time, so a long task holds up those behind it. It goes on to the
// next without a pause and sleeps about 1/60 of a second when the queue is empty or its lock is
// busy.
void* bgThreadRunLoop(void*) {
    while (true) {
        Task* task = nullptr;
        if (queues().newTasksmutex.trylock()) {
            if (!queues().newTasksQueue.empty()) {
                task = queues().newTasksQueue.front();
                queues().newTasksQueue.pop_front();
            }
            queues().newTasksmutex.unlock();
        }
        if (task) {
            run(task);
        } else {
            usleep(16666);
        }
    }
}

void* oneTimeTaskThreadFunc(void* task) {
    if (!task) {
        QKLog::logError(__FILE__, __func__, __LINE__, "Failed reinterpret_cast!");
        return nullptr;
    }
    run(static_cast<Task*>(task));
    return nullptr;
}
