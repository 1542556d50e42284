/*
 * Checks how ThreadManager spreads work: addTask queues it for one background thread,
 * addOneTimeTask gives it a thread of its own, and complete callbacks run on the main thread in
 * mainThreadRunloop. The tests run on the main thread and step that loop themselves, directly,
 * through stepUntil or through the call manager. The manager is shared by the whole process, so a
 * test waits for its tasks before its locals, which the tasks refer to, go away.
 */
#include "QK/ThreadManager/ThreadManager.h"

#include <gtest/gtest.h>

#include <atomic>
#include <future>
#include <memory>
#include <thread>

#include "support/Threads.h"

namespace {

ThreadManager& manager() { return *ThreadManager::instance(); }

}  // namespace

TEST(ThreadManager, KnowsItsThreads) {
    EXPECT_TRUE(manager().checkIsMainThread());
    EXPECT_FALSE(manager().checkIsOneTimeTaskThread());
    const auto kind = [] {
        return std::string(manager().checkIsMainThread() ? "main" : "") +
               (manager().checkIsBackgroundThread() ? "background" : "") +
               (manager().checkIsOneTimeTaskThread() ? "one-time" : "");
    };
    // The promises carry each answer back to this thread; get waits until the task has run.
    std::promise<std::string> background, oneTime;
    manager().addTask(makeTask([&](Task*) { background.set_value(kind()); }));
    manager().addOneTimeTask(makeTask([&](Task*) { oneTime.set_value(kind()); }));
    EXPECT_EQ(background.get_future().get(), "background");
    EXPECT_EQ(oneTime.get_future().get(), "one-time");
    // A thread the manager did not start counts as one-time too, being neither the main nor the
    // background thread.
    EXPECT_EQ(std::async(std::launch::async, kind).get(), "one-time");
}

TEST(ThreadManager, RunsTasksInOrderAndCompletesThemOnTheMainThread) {
    std::string order;  // written by the background thread first, then by the main thread
    for (const char name : {'1', '2', '3'}) {
        manager().addTask(makeTask([&order, name](Task* task) {
            order += name;
            task->addCompleteCallback([&order, name] {
                EXPECT_TRUE(manager().checkIsMainThread());
                order += char('a' + name - '1');
            });
            manager().performInMainThread([&order, name] { order += char('A' + name - '1'); });
        }));
    }
    // The background thread must be done with the tasks before order is read here, as the string
    // has no lock.
    const BackgroundAtRest rest;
    EXPECT_EQ(order, "123");
    manager().mainThreadRunloop(0);
    // Each task queued its callback and its function together, yet one step runs all complete
    // callbacks first and the functions after them.
    EXPECT_EQ(order, "123abcABC");
    // Called on the main thread, the function runs at once, without a step of the loop.
    manager().performInMainThread([&] { order += '!'; });
    EXPECT_EQ(order, "123abcABC!");
}

// Three tasks that all wait for each other: only possible when each has a thread of its own.
TEST(ThreadManager, OneTimeTasksRunBesideEverything) {
    std::atomic<int> met{0};
    int completed = 0;
    const auto meet = [&](Task* task) {
        ++met;
        while (met < 3) std::this_thread::yield();
        // A plain int is enough for completed, since callbacks run only on the main thread; met is
        // changed by three threads and has to be atomic.
        task->addCompleteCallback([&] { ++completed; });
    };
    manager().addTask(makeTask(meet));
    manager().addOneTimeTask(makeTask(meet));
    manager().addOneTimeTask(makeTask(meet));
    manager().addOneTimeTask(nullptr);  // an error line, nothing else
    stepUntil([&] { return completed == 3; });
}

TEST(ThreadManager, ACallbackMayWaitForAWorker) {
    bool waited = false;
    manager().addOneTimeTask(makeTask([&](Task* task) {
        task->addCompleteCallback([&] {
            manager().addTask(makeTask([](Task*) {}));
            // Waits inside a callback for the background thread. If the loop held a lock here that
            // this thread needs, neither could go on.
            BackgroundAtRest();
            waited = true;
        });
    }));
    stepUntil([&] { return waited; });
}

TEST(ThreadManager, AnInfiniteTaskRepeatsInTheBackgroundUntilItIsEnded) {
    auto held = std::make_shared<int>();
    const std::weak_ptr<int> alive = held;
    std::vector<bool> inBackground;
    // The work owns the last share of held, so alive expires exactly when the task is destroyed.
    Task* task = makeTask([&inBackground, held = std::move(held)](Task* task) {
        inBackground.push_back(manager().checkIsBackgroundThread());
        if (inBackground.size() == 3) task->addCompleteCallback([task] { task->setInfinitTask(false); });
    });
    task->setInfinitTask(true);
    manager().addOneTimeTask(task);
    stepUntil([&] { return alive.expired(); });
    // Only the first run has a thread of its own; the repeats are queued for the background
    // thread. The third run adds the callback that ends the task, so there is no fourth.
    EXPECT_EQ(inBackground, (std::vector<bool>{false, true, true}));
}

// The second task ends the first in the same step, after the first was found to go on.
TEST(ThreadManager, AnInfiniteTaskMayBeEndedByALaterCallback) {
    std::weak_ptr<int> alive;
    {
        const auto held = std::make_shared<int>();
        alive = held;
        Task* endless = makeTask([held](Task*) {});
        endless->setInfinitTask(true);
        manager().addTask(endless);
        // The background thread takes the tasks in order, so endless completes first and is marked
        // to go on before this callback clears its flag. The manager has to look at the flag again
        // before it queues the task anew.
        manager().addTask(makeTask(
            [endless](Task* task) { task->addCompleteCallback([endless] { endless->setInfinitTask(false); }); }));
    }
    const BackgroundAtRest rest;
    manager().mainThreadRunloop(0);
    EXPECT_TRUE(alive.expired());
}

TEST(ThreadManager, IsSteppedByTheCallManagerOnceHoweverOftenItIsScheduled) {
    QKCallManager& calls = *QKSingleton<QKCallManager>::instance();
    manager().scheduleThreadManagerRunloop();
    manager().scheduleThreadManagerRunloop();
    bool done = false;
    // Another thread has to queue its function instead of running it, and join makes sure it is
    // queued before the tick.
    std::thread([&] { manager().performInMainThread([&] { done = true; }); }).join();
    calls.tick(1 / 60.f);
    EXPECT_TRUE(done);
    const QKFunctionBase only = calls.getFirstFunctonByTargetAndTag(&manager(), 3451);
    ASSERT_TRUE(only);
    // The loop is registered under the manager and this tag. After one removal nothing is found,
    // so scheduling twice registered it once.
    calls.removeFunctor(only);
    EXPECT_FALSE(calls.getFirstFunctonByTargetAndTag(&manager(), 3451));
}

TEST(ThreadManager, AOneTimeTaskWithoutAThreadStillCompletes) {
    // The manager must exist before the default attributes change, or its own background thread
    // could not start either.
    manager();
    pthread_attr_t usual, impossible;
    pthread_getattr_default_np(&usual);
    pthread_attr_init(&impossible);
    // No address space has room for a stack of this size, so starting a thread with these defaults
    // fails.
    pthread_attr_setstacksize(&impossible, SIZE_MAX / 16 * 15);
    ASSERT_EQ(pthread_setattr_default_np(&impossible), 0);
    bool completed = false;
    bool inBackground = false;
    manager().addOneTimeTask(makeTask([&](Task* task) {
        inBackground = manager().checkIsBackgroundThread();
        task->addCompleteCallback([&] { completed = true; });
    }));
    pthread_setattr_default_np(&usual);
    stepUntil([&] { return completed; });
    // Without a thread of its own the task went to the background thread.
    EXPECT_TRUE(inBackground);
}

TEST(ThreadManagerDeathTest, TheProcessMayEndWhileTheBackgroundThreadWorks) {
    // This style runs the death test in a freshly started process, because a fork of one with
    // running threads would copy only the calling thread.
    testing::GTEST_FLAG(death_test_style) = "threadsafe";
    const auto exitAtWork = [] {
        std::promise<void> working;
        for (int i = 0; i < 1000; ++i) {
            manager().addTask(makeTask([&, i](Task* task) {
                if (i == 10) working.set_value();
                task->addCompleteCallback([] {});
                manager().performInMainThread([] {});
                std::this_thread::yield();
            }));
        }
        working.get_future().wait();
        // exit destroys static objects but does not unwind this stack, so working stays valid for
        // the tasks. Of the 1000 tasks only about ten have run by now, which keeps the background
        // thread busy meanwhile.
        exit(0);
    };
    EXPECT_EXIT(exitAtWork(), testing::ExitedWithCode(0), "");
}
