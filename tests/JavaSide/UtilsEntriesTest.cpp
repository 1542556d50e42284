/*
 * Checks the two entries through which Java asks for the last user id and for the log of the
 * previous session. Both answers come from the settings, the log by way of a file whose name is
 * stored there.
 */
#include <gtest/gtest.h>

#include "QK/QKSettings.h"
#include "java/Answers.h"
#include "java/DeviceLog.h"
#include "java/JniHelper.h"
#include "support/WritableFolder.h"

extern "C" {
jstring Java_com_kq_utils_Utils_getUID(JNIEnv*, jclass);
jstring Java_com_kq_utils_Utils_getLog(JNIEnv*, jclass);
}

namespace {

class UtilsEntries : public testing::Test {
protected:
    UtilsEntries() { java::installAnswers(); }

    static std::string ask(jstring (*entry)(JNIEnv*, jclass)) {
        const jstring answer = entry(java::JniHelper::getEnv(), nullptr);
        // A null answer gets a word of its own, to be told from an empty string.
        return answer ? java::JniHelper::jstring2string(answer) : "null";
    }

    WritableFolder folder;
};

TEST_F(UtilsEntries, GiveTheLastUserId) {
    EXPECT_EQ(ask(Java_com_kq_utils_Utils_getUID), "0");
    QKSettings::instance()->setInt(-7, "lastUID");
    EXPECT_EQ(ask(Java_com_kq_utils_Utils_getUID), "-7");
}

TEST_F(UtilsEntries, GiveThePreviousLogInBase64) {
    EXPECT_EQ(ask(Java_com_kq_utils_Utils_getLog), "");

    folder.write("old.log", std::string(900, '\0') + "\xFF");
    QKSettings::instance()->setString(folder.path + "old.log", "prevSessionLogName");
    // The 900 zero bytes make 300 groups of three, each AAAA; the single 0xFF left over gives /w
    // and two signs of padding. Zeros must not end the log early.
    EXPECT_EQ(ask(Java_com_kq_utils_Utils_getLog), std::string(1200, 'A') + "/w==");
    EXPECT_EQ(java::takeLog().back().text, "Log size: 901");
}

}  // namespace
