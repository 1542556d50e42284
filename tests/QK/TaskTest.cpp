/*
 * Checks the life of a Task: execute hands the work the task and its parameter, then complete runs
 * the callbacks and tells whether the task goes on. When complete returns false the task is gone,
 * and its pointer must not be used again.
 */
#include "QK/ThreadManager/Task.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>

namespace {

struct Worker {
    Task* ranBy = nullptr;
    std::shared_ptr<std::string> got;
    void work(Task* task, std::shared_ptr<std::string> parameter) {
        ranBy = task;
        got = std::move(parameter);
    }
};

}  // namespace

TEST(Task, GivesItselfAndItsParameterToTheWork) {
    Worker worker;
    auto parameter = std::make_shared<std::string>("p");
    const std::weak_ptr<std::string> alive = parameter;
    Task* task = TaskCreate::create(&worker, &Worker::work, nullptr, std::move(parameter));
    for (int run = 0; run < 2; ++run) {
        task->execute();
        EXPECT_EQ(worker.ranBy, task);
        ASSERT_TRUE(worker.got);
        EXPECT_EQ(*worker.got, "p");
        // Drops the worker's share, so that only the task can keep the parameter alive below.
        worker.got.reset();
    }
    EXPECT_FALSE(alive.expired());  // it lives as long as the task
    EXPECT_FALSE(task->complete());
    EXPECT_TRUE(alive.expired());
}

TEST(Task, CompletesInOrderAndEndsUnlessInfinite) {
    Worker worker;
    std::string order;
    Task* task = TaskCreate::create(&worker, &Worker::work, nullptr, nullptr);
    task->setInfinitTask(true);
    task->addCompleteCallback([&] {
        order += 'a';
        // Added while the callbacks run, this one still has its turn in the same complete, after
        // those already waiting; the null callback is passed over.
        task->addCompleteCallback([&] { order += 'c'; });
    });
    task->addCompleteCallback(nullptr);
    task->addCompleteCallback([&] { order += 'b'; });
    EXPECT_TRUE(task->complete());
    EXPECT_EQ(order, "abc");
    task->addCompleteCallback([&] { task->setInfinitTask(false); });
    // The flag is read after the callbacks, so one of them can still end the task. The order stays
    // abc because earlier callbacks were dropped once they had run.
    EXPECT_FALSE(task->complete());
    EXPECT_EQ(order, "abc");
}
