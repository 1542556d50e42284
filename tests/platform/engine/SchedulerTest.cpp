/*
 * Pins down the order, timing and lifetime rules of the scheduler by recording which calls a
 * hand-driven update makes. Each test has a Scheduler of its own, registers closures under target
 * addresses, steps time with update and compares what ran. Updates go first, by priority, and
 * timers with a key follow. The last two tests change the schedule from inside a call and from a
 * destructor.
 */
#include "engine/Scheduler.h"

#include "EngineTest.h"

using namespace engine;

namespace {

// Only the addresses count, as identities to schedule under; the values are not read.
const int a = 0, b = 0, c = 0;  // targets

}  // namespace

TEST(Scheduler, UpdatesRunByPriorityThenRegistration) {
    Scheduler scheduler;
    std::string calls;
    const auto call = [&](char letter) { return [&calls, letter](float) { calls += letter; }; };
    scheduler.scheduleUpdate(call('b'), &b, 1, false);
    scheduler.scheduleUpdate(call('c'), &c, 1, false);
    scheduler.scheduleUpdate(call('a'), &a, -1, false);
    scheduler.schedule(call('t'), &a, "key", 0, Scheduler::forever, 0, false);
    scheduler.update(1);
    EXPECT_EQ(std::exchange(calls, ""), "abct");
    // The new registration goes to the end of its priority, so c now runs before B. The timer
    // below is replaced because target and key are equal.
    scheduler.scheduleUpdate(call('B'), &b, 1, false);  // replaces
    scheduler.schedule(call('T'), &a, "key", 0, Scheduler::forever, 0, false);
    scheduler.update(1);
    EXPECT_EQ(std::exchange(calls, ""), "acBT");
    scheduler.pauseTarget(&a);
    scheduler.update(1);
    EXPECT_EQ(std::exchange(calls, ""), "cB");
    scheduler.resumeTarget(&a);
    // Ends only the update of a; its timer stays and runs again after the pause.
    scheduler.unscheduleUpdate(&a);
    scheduler.update(1);
    EXPECT_EQ(std::exchange(calls, ""), "cBT");
    scheduler.unscheduleAllForTarget(&a);
    scheduler.unscheduleAllForTarget(&b);
    scheduler.update(1);
    EXPECT_EQ(calls, "c");
}

TEST(Scheduler, TimersKeepTheirInterval) {
    struct {
        float interval, delay;
        unsigned repeat;
        float dt;
        std::string frames;  // x: called
    } cases[] = {
        {1 / 90.f, 0, Scheduler::forever, 1 / 60.f, "xxxx"},
        {1 / 90.f, 0, Scheduler::forever, 1 / 120.f, ".x.x.x"},
        {1, 0, Scheduler::forever, 0.75f, ".x.x.x"},  // nothing is carried over
        {1, 2, 1, 0.5f, ".....x.x...."},
        {1, 0, 0, 5, "x.."},
    };
    // With interval 1 and steps of 0.75 the timer fires at 1.5 and starts again from 0; keeping
    // the spare 0.5 would fire it on the third step, at 1.25. Delay 2 and repeat 1 give two calls,
    // after 2 + 1 = 3 seconds (step 6) and after 4 (step 8).
    for (const auto& test : cases) {
        Scheduler scheduler;
        std::string frames;
        bool called = false;
        scheduler.schedule([&](float) { called = true; }, &a, "k", test.interval, test.repeat, test.delay, false);
        for (size_t i = 0; i < test.frames.size(); ++i) {
            called = false;
            scheduler.update(test.dt);
            frames += called ? 'x' : '.';
        }
        EXPECT_EQ(frames, test.frames);
    }
}

TEST(Scheduler, CallsMayAddAndRemoveAnything) {
    Scheduler scheduler;
    std::string calls;
    scheduler.scheduleUpdate(
        [&](float) {
            calls += 'a';
            scheduler.unscheduleAllForTarget(&b);
            scheduler.scheduleUpdate([&](float) { calls += 'c'; }, &c, 5, false);
            scheduler.schedule([&](float) { calls += 't'; }, &c, "t", 0, 0, 0, false);
            // The closure has to outlive its own removal, since the next statement still uses its
            // captures. Neither b nor the newly added c runs in this round.
            scheduler.unscheduleUpdate(&a);  // the call itself
            calls += '.';
        },
        &a, 0, false);
    scheduler.scheduleUpdate([&](float) { calls += 'b'; }, &b, 1, false);
    scheduler.schedule([&](float) { calls += 'B'; }, &b, "t", 0, Scheduler::forever, 0, false);
    scheduler.update(1);
    EXPECT_EQ(std::exchange(calls, ""), "a.");
    scheduler.update(1);
    scheduler.update(1);
    EXPECT_EQ(calls, "ctc");
}

TEST(Scheduler, WhatACallOwnsMayUnscheduleWhenItGoes) {
    Scheduler scheduler;
    struct Owned {
        // Runs when the last copy of the closure holding it goes, so the scheduler is entered
        // again while it removes a.
        ~Owned() { scheduler.unscheduleAllForTarget(&b); }
        Scheduler& scheduler;
    };
    int calls = 0;
    const auto count = [&](float) { ++calls; };
    for (const bool during : {false, true}) {
        calls = 0;
        scheduler.scheduleUpdate([owned = std::shared_ptr<Owned>(new Owned{scheduler})](float) {}, &a, 0, false);
        scheduler.scheduleUpdate(count, &b, 0, false);
        // c has the later priority, so b is counted once before a goes. In the other round a goes
        // before the first update and b does not run.
        if (during) scheduler.scheduleUpdate([&](float) { scheduler.unscheduleUpdate(&a); }, &c, 1, false);
        if (!during) scheduler.unscheduleUpdate(&a);
        scheduler.update(1);
        scheduler.update(1);
        EXPECT_EQ(calls, during ? 1 : 0);
    }
}
