/*
 * Checks that a message logged through Android's own call goes to standard error and is also kept
 * in a list, which takeLog hands over and empties.
 */
#include "java/DeviceLog.h"

#include <android/log.h>
#include <gtest/gtest.h>

TEST(DeviceLog, LinesGoToStandardErrorAndToTests) {
    java::takeLog();
    const std::string longText(5000, 'x');
    testing::internal::CaptureStdout();
    testing::internal::CaptureStderr();
    __android_log_print(ANDROID_LOG_WARN, "games", "%d%%\n", 5);
    __android_log_print(ANDROID_LOG_ERROR, "main", "%s", longText.c_str());
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
    // The second text has no newline of its own, so one is added here, while its kept copy stays
    // unchanged.
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "games: 5%\nmain: " + longText + "\n");

    const std::vector<java::LogLine> lines = java::takeLog();
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_EQ(lines[0].priority, 5);
    EXPECT_EQ(lines[0].tag, "games");
    EXPECT_EQ(lines[0].text, "5%\n");
    EXPECT_EQ(lines[1].text, longText);
    EXPECT_TRUE(java::takeLog().empty());
}
