/*
 * Checks what QKUniqData and Reachability learn from the Java side and what they make of missing,
 * refused or changing answers. The fixture connects JniHelper to a simulated Java machine, and
 * answer sets the result of one static method there. Languages are also kept in QKSettings, so the
 * tests compare the object with the store and build the object anew to imitate a restart.
 */
#include "QK/UniqData/QKUniqData.h"

#include <gtest/gtest.h>

#include "QK/QKSettings.h"
#include "QK/UniqData/Reachability.h"
#include "java/JniHelper.h"
#include "java/Machine.h"
#include "support/WritableFolder.h"

namespace {

class QKUniqDataTest : public testing::Test {
protected:
    QKUniqDataTest() { java::JniHelper::setJavaVM(java::Machine::get().vm()); }

    static void answer(const char* className, const char* method, const char* signature, const java::Value& value) {
        java::Machine::get().on(className, method, signature,
                                [value](const java::Ref&, const std::vector<java::Value>&) { return value; });
    }
    static void answer(const char* method, const std::string& text) {
        answer("xy/lynx/games/mobile/unique/Unique", method, "()Ljava/lang/String;", text);
    }
    static QKUniqData& data() { return *QKUniqData::instance(); }
    // Deleting the singleton makes the next data() build a new one, which has only the stored
    // settings to go by.
    static void startAgain() { delete QKUniqData::instance(); }
    static std::string storedLanguage() { return QKSettings::instance()->stringForKey("lang"); }

    const WritableFolder folder;
};

}  // namespace

TEST_F(QKUniqDataTest, AsksTheJavaSide) {
    const int before = java::Machine::get().liveLocalReferences();
    answer("getVersionName", "1.5.1");
    answer("getPackageName", "com.kq.gravetide");
    answer("xy/lynx/games/mobile/unique/Unique", "getTotalRamSize", "()I", 2048);
    answer("xy/lynx/games/mobile/QK", "getLocalTimeZone", "()F", 5.5f);
    answer("com/kq/gravetide/Gravetide", "getAppCreationTime", "()I", 1527868297);
    answer("xy/lynx/korvservice/KorvServiceCpp", "getOpenUDID", "()Ljava/lang/String;", std::string("device"));
    EXPECT_EQ(data().getGameVersion(), "1.5.1");
    EXPECT_EQ(data().getBundleIdentifier(), "com.kq.gravetide");
    EXPECT_EQ(data().getUsedMemory(), 2048);  // nobody tells what is free
    EXPECT_EQ(data().getLocalTimeZone(), 5.5f);
    EXPECT_EQ(data().getAppCreationTime(), 1527868297);
    EXPECT_EQ(data().getUniqueIdentifier(), "device");
    // No answer was set for the country, and a missing one becomes an empty text.
    EXPECT_EQ(data().getCountry(), "");
    // Each call has to release its local references, or they would pile up in the Java machine.
    EXPECT_EQ(java::Machine::get().liveLocalReferences(), before);
}

// A device may refuse to tell who it is; the next question must still get its answer.
TEST_F(QKUniqDataTest, SurvivesWhatJavaThrows) {
    const auto refuse = [](java::Ref, const std::vector<java::Value>&) -> java::Value { throw java::Exception(); };
    java::Machine& machine = java::Machine::get();
    machine.on("xy/lynx/games/mobile/unique/Unique", "getDeviceId", "()Ljava/lang/String;", refuse);
    machine.on("xy/lynx/games/mobile/unique/Unique", "getFreeMem", "()I", refuse);
    machine.on("xy/lynx/games/mobile/QK", "getLocalTimeZone", "()F", refuse);
    answer("getVersionName", "1.5.1");
    EXPECT_EQ(data().getDeviceId(), "");
    // A Java exception left pending would spoil the next call, so a question with a known answer
    // follows each refusal.
    EXPECT_EQ(data().getGameVersion(), "1.5.1");
    EXPECT_EQ(data().getUsedMemory(), 0);
    EXPECT_EQ(data().getGameVersion(), "1.5.1");
    EXPECT_EQ(data().getLocalTimeZone(), 0);
    EXPECT_EQ(data().getGameVersion(), "1.5.1");
    EXPECT_EQ(machine.liveLocalReferences(), 0);
}

TEST_F(QKUniqDataTest, TheGamesLanguageIsTheServersThenTheStoredThenTheDevices) {
    QKUniqData::engineLanguageCode = [] { return "en"; };
    // With no language set or stored, the engine's code is taken and stored at once.
    EXPECT_EQ(data().getLanguage(), "en");
    EXPECT_EQ(storedLanguage(), "en");
    data().setLanguage("ru");
    EXPECT_EQ(data().getLanguage(), "ru");
    EXPECT_EQ(storedLanguage(), "ru");

    startAgain();
    // The engine would still say en; the stored language goes before it.
    EXPECT_EQ(data().getLanguage(), "ru");
}

TEST_F(QKUniqDataTest, RefusesALanguageThatIsNoPlainWord) {
    data().setLanguage("pt_BR-1");
    // Letters, digits, underscore and hyphen passed above. Dots, slashes, spaces, bytes outside
    // ASCII and overlong codes are refused, and the language set before stays.
    for (const char* code : {"../../etc", "en/", "e n", "e\xc3\xa9", "aaaaaaaaaaaaaaaaa"}) data().setLanguage(code);
    EXPECT_EQ(data().getLanguage(), "pt_BR-1");
    EXPECT_EQ(storedLanguage(), "pt_BR-1");

    // Writes past setLanguage, straight into the store, to show that a stored code is checked as
    // well and gives way to the engine's.
    QKSettings::instance()->setString("../x", "lang");
    QKUniqData::engineLanguageCode = [] { return "en"; };
    startAgain();
    EXPECT_EQ(data().getLanguage(), "en");
}

TEST_F(QKUniqDataTest, TheDevicesLanguageIsAskedUntilItIsKnown) {
    EXPECT_EQ(data().getDeviceLanguage(), "");
    answer("getLanguage", "RU");
    EXPECT_EQ(data().getDeviceLanguage(), "ru");
    answer("getLanguage", "en");
    // The first answer that is not empty is kept in lower case, and Java's later en no longer
    // matters. The empty one above was not kept.
    EXPECT_EQ(data().getDeviceLanguage(), "ru");
}

TEST_F(QKUniqDataTest, ReachabilityTellsChanges) {
    const auto online = [](int code) {
        answer("xy/lynx/korvservice/KorvServiceCpp", "getReachability", "()I", code);
        return Reachability::isOnline();
    };
    // The result is 2 when there is no connection or no answer, 1 when the code differs from the
    // last one, and 0 when it is the same.
    EXPECT_EQ(Reachability::isOnline(), 2);  // nobody answers
    EXPECT_EQ(online(7), 1);
    EXPECT_EQ(online(7), 0);
    EXPECT_EQ(online(8), 1);
    EXPECT_EQ(online(0), 2);
    EXPECT_EQ(online(0), 2);
    // 8 was seen before, but the 0 in between was remembered, so coming back counts as a change.
    EXPECT_EQ(online(8), 1);
    answer("xy/lynx/korvservice/KorvServiceCpp", "getReachability", "()I", 9);
    // init takes the current code, 9, as the last one seen, so the question after it finds no
    // change.
    Reachability::init();
    EXPECT_EQ(Reachability::isOnline(), 0);
}
