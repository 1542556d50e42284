/*
 * Sends std::cout to the device log and checks that text arrives there in whole lines, each with
 * the expected priority and tag.
 */
#include <gtest/gtest.h>

#include <iostream>
#include <sstream>

#include "QK/AndroidLogStream.h"
#include "java/DeviceLog.h"

TEST(Console, GoesToTheDeviceLogLineByLine) {
    std::streambuf* const before = std::cout.rdbuf();
    redirectCoutOnAndroidForQK();
    std::cout << "ab" << std::flush;
    EXPECT_TRUE(java::takeLog().empty()) << "a line waits for its end";
    // The "1" joins the "ab" flushed before, "100%s" must not be taken as a format, and the
    // unfinished tail stays out of the log.
    std::cout << 1 << "\xFF\n\n100%s" << std::endl << "never ended";
    std::cout.rdbuf(before);

    std::vector<std::string> lines;
    for (const java::LogLine& line : java::takeLog()) {
        EXPECT_EQ(line.priority, 5);
        EXPECT_EQ(line.tag, "xy.lynx.games");
        lines.push_back(line.text);
    }
    EXPECT_EQ(lines, (std::vector<std::string>{"ab1\xFF\n", "\n", "100%s\n"}));
}
