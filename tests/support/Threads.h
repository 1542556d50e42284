#pragma once

#include <filesystem>
#include <functional>
#include <future>
#include <memory>
#include <thread>

#include "QK/ThreadManager/ThreadManager.h"

inline Task* makeTask(std::function<void(Task*)> work) {
    static struct Worker {
        void work(Task* task, std::function<void(Task*)> what) { what(task); }
    } worker;
    return TaskCreate::create(&worker, &Worker::work, nullptr, work);
}

// Steps of the main thread until what they bring about has happened.
template <class Happened>
void stepUntil(Happened happened) {
    while (!happened()) {
        ThreadManager::instance()->mainThreadRunloop(0);
        std::this_thread::yield();
    }
}

// The background thread between two tasks: it has left everything queued before to the main thread, and until the end
// of the scope it holds none of the locks, so that one step of the main thread does all there is to do.
class BackgroundAtRest {
public:
    BackgroundAtRest() {
        ThreadManager::instance()->addTask(makeTask([](Task*) {}));  // handed back before the next one starts
        ThreadManager::instance()->addTask(makeTask([rest = rest](Task*) {
            rest->reached.set_value();
            rest->over.get_future().wait();
        }));
        rest->reached.get_future().wait();
    }
    ~BackgroundAtRest() { rest->over.set_value(); }

private:
    struct Rest {
        std::promise<void> reached, over;
    };
    std::shared_ptr<Rest> rest = std::make_shared<Rest>();
};

// At the end of its scope, waits for the threads that were started since its beginning. A detached one that still
// runs when the process exits finds its libraries shut down.
class ThreadsEnd {
public:
    ThreadsEnd() {
        const BackgroundAtRest running;
        before = count();
    }
    ~ThreadsEnd() {
        do {
            stepUntil([this] { return count() <= before; });
            const BackgroundAtRest done;
        } while (count() > before);  // a task that was still queued has started one more
    }

private:
    // Grows by one with each thread. A listing of the folder would miss some while others end.
    static uintmax_t count() { return std::filesystem::hard_link_count("/proc/self/task"); }

    uintmax_t before;
};
