/*
 * Checks QKTimer's countdown, its frozen state and its answers before a start. update and
 * updateReturnIsActive take the passed time off timeLeft unless the timer is frozen or has run
 * out, and getTimeLeftNormalized gives the share that is left.
 */
#include <gtest/gtest.h>

#include "QK/QKTimer/QKTimer.h"
#include "support/Asserts.h"

TEST(QKTimer, CountsARunDownToItsEnd) {
    QKTimer timer(4, true);
    EXPECT_TRUE(timer.updateReturnIsActive(1));
    EXPECT_EQ(timer.getTimeLeftNormalized(), 0.75f);
    EXPECT_FALSE(timer.updateReturnIsActive(3.5f));
    // 4 - 1 - 3.5 = -0.5: the time left may fall below zero, but the normalized value stops at 0.
    EXPECT_EQ(timer.timeLeft, -0.5f);
    EXPECT_EQ(timer.getTimeLeftNormalized(), 0);
    timer.update(1);
    EXPECT_EQ(timer.timeLeft, -0.5f) << "a timer that has run out stands still";

    timer.startWithCustomDuration(10);
    EXPECT_EQ(timer.currentDuration, 10);
    timer.startWithDefaultDuration();
    EXPECT_EQ(timer.timeLeft, 4) << "a custom duration leaves the default";
}

TEST(QKTimer, KeepsItsTimeWhileFrozen) {
    QKTimer timer(4, false);
    timer.startFrozenWithCustomDuration(2);
    EXPECT_TRUE(timer.updateReturnIsActive(100));
    timer.update(100);
    EXPECT_EQ(timer.getTimeLeftNormalized(), 1);
    timer.frozen = false;
    // Exactly 2 of 2 seconds pass, and a timer with 0 left no longer counts as active.
    EXPECT_FALSE(timer.updateReturnIsActive(2));
    timer.startFrozenWithDefaultDuration();
    EXPECT_TRUE(timer.frozen);
    timer.init(4, true);
    EXPECT_FALSE(timer.frozen);
}

TEST(QKTimer, HasNoProgressBeforeItIsStarted) {
    ExpectedAsserts asserts;
    for (QKTimer timer : {QKTimer(), QKTimer(5, false)}) {
        timer.update(1);
        EXPECT_EQ(timer.timeLeft, -1);
        EXPECT_FALSE(timer.updateReturnIsActive(1));
        EXPECT_EQ(timer.getTimeLeftNormalized(), -1);
        // Only getTimeLeftNormalized reports; the updates before it pass silently and leave
        // timeLeft at -1.
        EXPECT_EQ(asserts.take(),
                  std::vector<std::string>{"Can't calculate QKTimer progress, currentDuration <= 0.0f"});
    }
}
