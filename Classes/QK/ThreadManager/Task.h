#pragma once

#include <functional>
#include <queue>

// Work for another thread, with callbacks that run on the main thread when it is done. Made by TaskCreate::create and
// handed to the ThreadManager, which owns it from then on; it deletes itself after its completion unless it is
// infinite. It does not keep the object alive that it calls: the object must outlive it, or the parameter own it.
class Task {
public:
    Task() = default;
    Task(const Task&) = delete;
    Task& operator=(const Task&) = delete;
    virtual ~Task();

    void execute();
    void addCompleteCallback(std::function<void()> callback);  // from within the work

    // On the main thread: runs the callbacks. False: the task is gone.
    bool complete();

    // An infinite task runs again after each completion. Set before it is queued, or on the main thread.
    void setInfinitTask(bool infinit) { infinitTask = infinit; }
    bool isInfinitTask() const { return infinitTask; }

private:
    friend class TaskCreate;

    std::function<void()> function;
    std::queue<std::function<void()>> completeCallbacks;
    bool infinitTask = false;
};

class TaskCreate : public Task {
    template <class T>
    struct Given {
        using Type = T;
    };

public:
    // The member gets the task that runs it and a copy of the parameter; the third argument is only there for its type.
    template <class T, class C, class A1, class A2>
    static Task* create(T* object, void (C::*member)(A1, A2), typename Given<A1>::Type,
                        typename Given<A2>::Type parameter) {
        Task* task = new Task();
        task->function = [object, member, task, parameter] { (object->*member)(task, parameter); };
        return task;
    }
};
