/*
 * Checks the lap timer, the handing out of tickers and the lines both write to the log. Real time
 * passes during the tests, so they compare against wide limits or only the form of a line. Tickers
 * are addressed by id, and adding with -1 picks a free one.
 */
#include <gtest/gtest.h>

#include <iostream>

#include "QK/Debug/QKLog.h"
#include "QK/QKProfiler.h"
#include "support/WritableFolder.h"

TEST(QKProfiler, MeasuresSeconds) {
    QKProfiler profiler;
    EXPECT_EQ(profiler.calculateDeltaTime(nullptr), -1);
    timeval anHourAgo;
    getTimeVal(&anHourAgo);
    anHourAgo.tv_sec -= 3600;
    // The 300 seconds leave room for a very slow run, yet still tell seconds from milliseconds.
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
    // An unknown name gives a free ticker, here 0, the same answer as for the finished "a". The
    // result alone therefore doesn't tell whether the name was found.
    EXPECT_EQ(profiler.findTickerIdByName("c"), 0);
    profiler.addTicker(0, "c", false);
    profiler.startTicker(2);
    EXPECT_EQ(profiler.findTickerId(), 2) << "started, but never added";
    for (int id = 0; id < 100; ++id) profiler.addTicker(id, "", false);
    // 0 is also the answer when nothing is free, so it doesn't prove that ticker 0 may be taken.
    EXPECT_EQ(profiler.findTickerId(), 0) << "all are in use";
}

TEST(QKProfiler, LogsLapsAndNestedTickers) {
    const WritableFolder folder;
    std::stringstream console;
    // The log is read back from std::cout. The old buffer has to return before console is
    // destroyed, or std::cout would keep writing to a dead object.
    std::streambuf* const before = std::cout.rdbuf(console.rdbuf());
    QKLog::initQKLogFileStream("");
    QKLog::setEnableLogging(true);
    QKLog::setLogChannelEnabled("PROFL", true);

    QKProfiler profiler;
    profiler.logTimer("scroll : 1s");
    const int outer = profiler.addTicker(-1, "outer", true);
    const int inner = profiler.addTicker(-1, "inner", true);
    // Never started, its time counts from 1970; stopped twice, it counts twice.
    profiler.stopTicker(inner);
    profiler.stopTicker(inner);
    profiler.finishTicker(inner, true);
    profiler.startTicker(outer);
    profiler.logTicker(outer, "half");
    // Nesting is bounded at both ends: seven steps in show as four tabs, and after twenty steps
    // out two steps in are enough to bring a tab back.
    for (int i = 0; i < 7; ++i) profiler.incTickerNesting(outer);
    profiler.logTicker(outer, "deep");
    for (int i = 0; i < 20; ++i) profiler.decTickerNesting(outer);
    profiler.incTickerNesting(outer);
    profiler.incTickerNesting(outer);
    profiler.finishTicker(outer, false);
    std::cout.rdbuf(before);

    // The times are not known, but their forms are.
    std::string lines = console.str();
    // Each digit becomes 0 but the number of digits stays, so "1s" is expected as "0s" and the
    // time of inner as ten zeros before the point.
    for (char& c : lines) {
        if (c >= '0' && c <= '9') c = '0';
    }
    EXPECT_EQ(lines,
              "PROFL: time passed for scroll : 0s :: 0.000000\n"
              "PROFL: \tinner finished : 0000000000.000000 summary\n"
              "PROFL: outer for now : 0.000000 / half\n"
              "PROFL: \t\t\t\touter for now : 0.000000 / deep\n"
              "PROFL: \touter finished : 0.000000 summary\n");
}
