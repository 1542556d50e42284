/*
 * Checks the helpers for random choice, money, device queries, old logs, reports and names. The
 * pseudo-random helpers share the static pseudoRandomBase, so the expected draws depend on where
 * earlier calls have left it. The Device tests replace the Java side with set answers and can read
 * back the calls that were made. Calls without an expectation feed in extreme values and need only
 * return.
 */
#include <gtest/gtest.h>

#include <climits>
#include <cmath>
#include <fstream>

#include "QK/AMF/Amf.h"
#include "QK/Debug/QKCrypto.h"
#include "QK/Debug/QKLog.h"
#include "QK/QKSettings.h"
#include "QK/UniqData/QKUniqData.h"
#include "Utils/GameUtils/GameUtils.h"
#include "Utils/StrUtils.h"
#include "java/Answers.h"
#include "java/Machine.h"
#include "support/Asserts.h"
#include "support/WritableFolder.h"

TEST(Chance, FollowsTheFixedSequence) {
    std::vector<int> drawn;
    for (int i = 0; i < 3; ++i) drawn.push_back(GameUtils::getPseudoRandom(0, 10));
    // These numbers hold only if nothing in the process has moved the base before, so this test
    // has to come ahead of other users of the sequence.
    EXPECT_EQ(drawn, (std::vector<int>{1, 9, 4}));
    EXPECT_EQ(GameUtils::pseudoRandomBase, 53382);
    // The range has a single value, yet a draw is still used up, as the changed base shows.
    EXPECT_EQ(GameUtils::getPseudoRandom(7, 7), 7);
    EXPECT_NE(GameUtils::pseudoRandomBase, 53382);
    GameUtils::getPseudoRandom(INT_MIN, INT_MAX);
    GameUtils::getPseudoRandom(INT_MAX, INT_MIN);
}

TEST(Chance, ChoosesByWeight) {
    const auto share = [](const std::vector<int>& weights, bool pseudo) {  // of each index, in tenths
        // The spare slot takes an index that is one too high, so that it doesn't write past the
        // end. Such draws would then be missing from the expected tenths.
        std::vector<int> counts(weights.size() + 1);
        for (int i = 0; i < 20000; ++i) ++counts[GameUtils::getRandomIndexInArrayOfWeight(weights, pseudo)];
        // Of 20000 draws 2000 are a tenth, and adding 1000 rounds to the nearest. A share of 5/8
        // is about 12500 draws, and 13500 / 2000 gives 6.
        for (int& count : counts) count = (count + 1000) / 2000;
        counts.pop_back();
        return counts;
    };
    struct {
        std::vector<int> weights, tenths;
    } const cases[] = {{{0, 5}, {0, 10}},
                       {{5, -2, 5}, {6, 0, 4}},
                       {{0, 0, 0}, {10, 0, 0}},
                       {{-5, -1}, {10, 0}},
                       {{1000, 4000, 5000}, {1, 4, 5}}};
    for (const auto& c : cases) {
        EXPECT_EQ(share(c.weights, false), c.tenths);
        EXPECT_EQ(share(c.weights, true), c.tenths);
    }
    // A known base makes it visible that an empty list still costs one draw.
    GameUtils::pseudoRandomBase = 0;
    EXPECT_EQ(GameUtils::getRandomIndexInArrayOfWeight({}, true), 0);
    EXPECT_EQ(GameUtils::pseudoRandomBase, 16807) << "drawn all the same";
    // The sum of these weights doesn't fit into an int.
    GameUtils::getRandomIndexInArrayOfWeight({INT_MAX, INT_MAX, INT_MIN, INT_MAX}, false);
}

TEST(Chance, GivesIdentitiesInTheirRange) {
    const int first = wrand();
    bool differ = false;
    for (int i = 0; i < 100; ++i) {
        const int next = wrand();
        EXPECT_TRUE(next >= 1 && next <= 1000000000) << next;
        differ |= next != first;
    }
    EXPECT_TRUE(differ);
}

TEST(Money, SplitsIntoPartsThatAddUp) {
    struct {
        int amount;
        float event, subscription;
        int base, eventPart, subscriptionPart;
    } const cases[] = {
        {170, 1.5f, 1.2f, 100, 50, 20},
        {1000, 1.15f, 1.2f, 741, 111, 148},
        {100, 1, 1, 100, 0, 0},
        {7, 1, 1.5f, 5, 0, 2},
        {5, 1, 2, 3, 0, 2},
        {3, 1.5f, 1, 2, 1, 0},
        {INT_MAX, 2, 1, 1073741824, 1073741823, 0},
    };
    // The modifiers add up rather than multiply: 1.5 and 1.2 make 1 + 0.5 + 0.2 = 1.7, so 170
    // splits into a base of 100 and parts of 50 and 20. Rounding must not lose or create a coin:
    // 1000 / 1.35 is rounded to 741, and 741 + 111 + 148 is 1000 again.
    for (const auto& c : cases) {
        const MoneySplit split = GameUtils::splitMoney(c.amount, c.event, {c.subscription});
        EXPECT_EQ(split.base, c.base) << c.amount;
        EXPECT_EQ(split.eventPart, c.eventPart) << c.amount;
        EXPECT_EQ(split.subscriptionPart, c.subscriptionPart) << c.amount;
    }
    const MoneySplit price = GameUtils::splitMoneyWithDiscount(100, 30, {});
    EXPECT_EQ(price.base, 70);
    EXPECT_EQ(price.eventPart, 30);
    EXPECT_EQ(price.subscriptionPart, 0);

    ExpectedAsserts asserts;
    // Here the total is 0.5 + 0.5 - 1 = 0, which can't be divided by, so the whole amount becomes
    // the base and an assert is reported.
    EXPECT_EQ(GameUtils::splitMoney(100, 0.5f, {0.5f}).base, 100);
    EXPECT_EQ(asserts.take(), std::vector<std::string>{"totalMod is below 0: 0, eventMod: 0.5, subscriptionMod: 0.5"});
    for (float strange : {NAN, INFINITY, -INFINITY}) GameUtils::splitMoney(INT_MIN, strange, {strange});
    // Collects whatever asserts the strange values have raised, so that they don't count as
    // unexpected.
    asserts.take();
}

namespace {

// The phone answers, and the test changes what it says.
struct Device : testing::Test {
    Device() { java::installAnswers(); }

    // Sets one fixed result for a Java method, whatever its arguments are. A later call for the
    // same method lets a test change the answer midway.
    static void answer(const char* className, const char* method, const char* signature, const java::Value& value) {
        java::Machine::get().on(className, method, signature,
                                [value](const java::Ref&, const std::vector<java::Value>&) { return value; });
    }

    const WritableFolder folder;
};

}  // namespace

TEST_F(Device, AsksJava) {
    answer("com/kq/utils/Utils", "canOpenURL", "(Ljava/lang/String;)Z", true);
    answer("com/kq/utils/Utils", "hasGoogleAccount", "()Z", true);
    answer("com/kq/utils/Utils", "getFreeDiskSpace", "()I", 123);
    EXPECT_TRUE(GameUtils::canOpenURL("https://a/?b c"));
    EXPECT_TRUE(GameUtils::hasGoogleAccount());
    EXPECT_EQ(GameUtils::getFreeDiskSpace(), 123);
    GameUtils::setScreenOn(true);
    GameUtils::closeApplication();
    // The two bytes D0 B6 are one Cyrillic letter in UTF-8, and its capital is D0 96. The
    // conversion goes through Java, so it shows up among the calls below.
    EXPECT_EQ(StrUtils::toUpper("a\xD0\xB6"), "A\xD0\x96");
    const std::vector<std::string> calls = {"com/kq/utils/Utils.canOpenURL(\"https://a/?b c\")",
                                            "com/kq/utils/Utils.hasGoogleAccount()",
                                            "com/kq/utils/Utils.getFreeDiskSpace()",
                                            "com/kq/utils/Utils.setScreenOn(true)",
                                            "com/kq/gravetide/Gravetide.closeApplication()",
                                            "com/kq/utils/Utils.toUpper(\"a\xD0\xB6\")"};
    // The whole list is compared, so an additional call, another order or a changed argument fails
    // the test.
    EXPECT_EQ(java::Machine::get().calls, calls);
}

TEST_F(Device, KnowsTheStaffByTheWholeIdentifier) {
    const auto be = [](const char* id) {
        answer("xy/lynx/korvservice/KorvServiceCpp", "getOpenUDID", "()Ljava/lang/String;", std::string(id));
    };
    be("");
    EXPECT_FALSE(GameUtils::isTestDevice()) << "nobody is on the list by default";
    // The empty entry is there on purpose: a device without an identifier must not match it.
    // Otherwise the match is exact, in letter case and in length.
    GameUtils::testDevices = {"", "ab12"};
    for (const char* id : {"", "AB12", "ab1", "ab123"}) {
        be(id);
        EXPECT_FALSE(GameUtils::isTestDevice()) << id;
    }
    be("ab12");
    EXPECT_TRUE(GameUtils::isTestDevice());
}

TEST_F(Device, SendsTheLastPartOfAnOldLog) {
    EXPECT_EQ(GameUtils::getEncryptedCuttedPrevSessionLog("old"), "") << "no such setting";
    const size_t keySize = QKLog::getCrypto()->getEncryptedSessionKey().size();
    // The length is given because the first byte is zero and would end the string.
    const std::string key = std::string("\x00\x01", 2) + std::string(keySize, 'k');
    QKSettings::instance()->setString(folder.path + "old.log", "old");
    EXPECT_EQ(GameUtils::getEncryptedCuttedPrevSessionLog("old"), "") << "no such file";

    const size_t L = QKCrypto::sessionKeySize;
    const std::pair<size_t, size_t> cases[] = {{0, 0},
                                               {1, 1},
                                               {100000, 100000},
                                               {100001, 0},
                                               {100000 + L - 1, 0},
                                               {100000 + L, 100000},
                                               {100000 + 2 * L + 5, 100005}};
    for (const auto& [length, kept] : cases) {
        std::string text;
        // The text repeats every L bytes, so a tail that begins at a multiple of L equals the
        // start of the text. That is why substr(0, kept) can stand for the last part, and why a
        // cut at any other place would be noticed. For 100000 + 2 * L + 5 bytes, 2 * L are dropped
        // and 100005 are kept.
        for (size_t i = 0; i < length; ++i) text += static_cast<char>(i % L);
        folder.write("old.log", key + text);
        const std::string sent = GameUtils::getEncryptedCuttedPrevSessionLog("old");
        EXPECT_TRUE(sent == (kept ? key + text.substr(0, kept) : "")) << length << " gives " << sent.size();
    }
    // A file that ends within the key, or right after it, has no text to send.
    for (size_t size : {size_t{0}, size_t{1}, size_t{2}, keySize, keySize + 2}) {
        folder.write("old.log", key.substr(0, size));
        EXPECT_EQ(GameUtils::getEncryptedCuttedPrevSessionLog("old"), "") << size;
    }
}

TEST(Reports, WarnAboutMemoryOnce) {
    // Static, so that the lambda below can use it without a capture and it stays valid while the
    // lambda remains installed after the test.
    static std::vector<std::string> sent;
    // Neither callback is set yet. The call must do no harm and must not use up the single warning
    // either.
    GameUtils::sendMemoryWarningToServer("too early");
    GameUtils::currentUserId = [] { return 17; };
    GameUtils::clientApiRequest = [](const std::string& action, const Amf& params, const std::string& mode, bool flag) {
        const Amf& data = params.at("data");
        sent = {action, data.getString("uid", ""), data.getString("device_model", ""), mode, flag ? "1" : "0"};
    };
    GameUtils::sendMemoryWarningToServer("phone");
    EXPECT_EQ(sent, (std::vector<std::string>{"Service:uploadOutOfSync", "17", "phone", "memory_warning", "1"}));
    sent.clear();
    GameUtils::sendMemoryWarningToServer("phone");
    EXPECT_TRUE(sent.empty());
}

TEST(Reports, NameLanguageAndServer) {
    EXPECT_EQ(GameUtils::getErrorPhrasesLanguage(), "en");
    QKUniqData::engineLanguageCode = [] { return "ru"; };
    EXPECT_EQ(GameUtils::getErrorPhrasesLanguage(), "ru");
    // Only a code of two letters is accepted here; the longer one falls back to "en".
    QKUniqData::engineLanguageCode = [] { return "rum"; };
    EXPECT_EQ(GameUtils::getErrorPhrasesLanguage(), "en");
    // The first address contains both marks, and "pre" wins. The match minds the letter case, so
    // "Test" counts as a release server.
    const std::pair<const char*, const char*> cases[] = {
        {"http://a-test.b/-pre", "pre"}, {"http://a-test.b", "test"}, {"http://a.b/Test", "release"}, {"", "release"}};
    for (const auto& [url, name] : cases) EXPECT_EQ(GameUtils::serverNameFromServerUrl(url), name) << url;
}
