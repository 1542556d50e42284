/*
 * Callbacks pass through a queue that the work fills on its worker thread and complete() empties
 * in order on the main thread. No lock guards that queue, so the two must not overlap for one
 * task.
 */
#include "QK/ThreadManager/Task.h"

#include <utility>

#include "QK/Debug/QKLog.h"

Task::~Task() { QK_LOG("TASK_MANAGER", "Task::~Task()"); }

void Task::execute() { function(); }

void Task::addCompleteCallback(std::function<void()> callback) { completeCallbacks.push(std::move(callback)); }

bool Task::complete() {
    while (!completeCallbacks.empty()) {
        // Taken out of the queue before the call, so a callback may add another one, which this
        // loop then runs too.
        const std::function<void()> callback = std::move(completeCallbacks.front());
        completeCallbacks.pop();
        if (callback) callback();
    }
    if (infinitTask) return true;
    delete this;
    return false;
}
