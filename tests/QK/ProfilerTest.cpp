#include <gtest/gtest.h>

#include "QK/QKProfiler.h"

TEST(QKProfiler, MeasuresSeconds) {
    QKProfiler profiler;
    EXPECT_EQ(profiler.calculateDeltaTime(nullptr), -1);
    timeval anHourAgo;
    getTimeVal(&anHourAgo);
    anHourAgo.tv_sec -= 3600;
    EXPECT_NEAR(profiler.calculateDeltaTime(&anHourAgo), 3600, 300);
    EXPECT_GT(profiler.stopTimer(), 1e9f) << "since 1970, before the first start";
    EXPECT_LT(std::stof(profiler.delta()), 300) << "the first lap begins with the profiler";
    profiler.startTimer();
    EXPECT_LT(profiler.stopTimer(), 300);
}

TEST(QKProfiler, HandsOutFreeTickers) {
    QKProfiler profiler;
    EXPECT_EQ(profiler.findTickerId(), 0);
    EXPECT_EQ(profiler.addTicker(-1, "a", false), 0);
    EXPECT_EQ(profiler.addTicker(-1, "b", false), 1);
    profiler.finishTicker(0, false);
    EXPECT_EQ(profiler.findTickerId(), 0);
    EXPECT_EQ(profiler.findTickerIdByName("b"), 1);
    EXPECT_EQ(profiler.findTickerIdByName("a"), 0) << "a finished ticker is found by its name";
    EXPECT_EQ(profiler.findTickerIdByName("c"), 0);
    profiler.addTicker(0, "c", false);
    profiler.startTicker(2);
    EXPECT_EQ(profiler.findTickerId(), 2) << "started, but never added";
    for (int id = 0; id < 100; ++id) profiler.addTicker(id, "", false);
    EXPECT_EQ(profiler.findTickerId(), 0) << "all are in use";
}
