/*
 * Checks how authParamsOf() turns the map that a login server answers with into AuthParams. The
 * first test gives each key a value of its own and looks for it in its field, the second gives
 * missing and ill-typed values and looks for the defaults, and the third tries the lower limit of
 * the socket's timeout. No server or login object is needed, as the function is called on maps
 * built here.
 */
#include "Network/Authorization/AuthAnswer.h"

#include <gtest/gtest.h>

#include <cmath>

#include "QK/AMF/Amf.h"

namespace {

using Members = std::map<std::string, Amf>;

// The flags come in several shapes on purpose: true, 1, -1 and the text "2" all count as set.
TEST(AuthAnswer, EveryKeyReachesItsField) {
    const AuthParams params =
        authParamsOf(Members{{"host", "h"},
                             {"port", 9000},
                             {"http", "poll"},
                             {"zipDisabled", true},
                             {"enableClientProfile", "2"},
                             {"content_url", "content"},
                             {"server_url", "server"},
                             {"config_url", "config"},
                             {"build_timestamp", 55},
                             {"cid", 7},
                             {"eid", "e"},
                             {"key", "k"},
                             {"enableAmfsGzipping", 1},
                             {"downloadQueueEnabled", -1},
                             {"chatWsHost", "ws"},
                             {"chatLpHost", "lp"},
                             {"fightLogUrl", "fights"},
                             {"mobileBankAbTest", 3},
                             {"abSkillNewStart", 4.9},
                             {"noStacktraceLog", 1},
                             {"uploadMD5ErrorsSettings", Members{{"enable", 1}, {"thresholdSize", 500}}}});
    const AuthParams::ConnectParams& connect = params.connectParams;
    // Numbers reach the text fields as digits, such as 9000 as "9000". As the values differ from
    // each other, two fields that were swapped would show.
    EXPECT_EQ((std::vector{connect.host, connect.port, connect.httpUrl, params.contentUrl, params.serverUrl,
                           params.configUrl, params.buildTimestamp, params.cid, params.eid, params.key,
                           params.chatWsHost, params.chatLpHost, params.fightLogUrl}),
              (std::vector<std::string>{"h", "9000", "poll", "content", "server", "config", "55", "7", "e", "k", "ws",
                                        "lp", "fights"}));
    // These two keys say the opposite of their fields: zipDisabled set means zipEnabled false, and
    // noStacktraceLog set means stacktraceLog false.
    EXPECT_FALSE(connect.zipEnabled || params.stacktraceLog);
    EXPECT_TRUE(connect.enableClientProfile && params.enableAmfsGzipping && params.downloadQueueEnabled);
    EXPECT_EQ(params.mobileBankAbTest, 3);
    // 4.9 is cut to 4, not rounded to 5.
    EXPECT_EQ(params.abSkillNewStart, 4);
    EXPECT_TRUE(params.uploadMD5Errors);
    EXPECT_EQ(params.uploadMD5ErrorsThresholdSize, 500);
}

TEST(AuthAnswer, WhatIsMissingOrIllTypedHasItsDefault) {
    const AuthParams params =
        authParamsOf(Members{{"host", Amf::Array},
                             {"port", 9000.0},
                             {"connectionSettings", "text"},
                             {"uploadMD5ErrorsSettings", Members{{"enable", 2}, {"thresholdSize", 5}}}});
    const AuthParams::ConnectParams& connect = params.connectParams;
    EXPECT_EQ(connect.host, "");
    // A port given as a double keeps six decimals in its text, unlike the whole number 9000 above.
    EXPECT_EQ(connect.port, "9000.000000");
    EXPECT_EQ(connect.socketTimeout, 4.8);
    EXPECT_TRUE(connect.zipEnabled && connect.httpFallback && params.stacktraceLog);
    EXPECT_FALSE(connect.enableClientProfile || params.enableAmfsGzipping || params.downloadQueueEnabled);
    // With enable 2 and thresholdSize 5 the upload stays off and the threshold is -1, while 1 and
    // 500 in the test above are both taken.
    EXPECT_FALSE(params.uploadMD5Errors);
    EXPECT_EQ(params.uploadMD5ErrorsThresholdSize, -1);
}

TEST(AuthAnswer, TheSocketHasAtLeastItsShortestTime) {
    // 2 is raised to 4.8, 10 stays, and the text "5.5" is read as a number. NaN compares false
    // with everything, so a limit with its comparison the wrong way round would let it through.
    const std::pair<Amf, double> cases[] = {{2, 4.8}, {10, 10}, {"5.5", 5.5}, {std::nan(""), 4.8}};
    for (const auto& [given, seconds] : cases) {
        const Amf answer = Members{{"connectionSettings", Members{{"socketTimeout", given}}}};
        EXPECT_EQ(authParamsOf(answer).connectParams.socketTimeout, seconds);
    }
}

}  // namespace
