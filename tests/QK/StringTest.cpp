/*
 * Checks the text helpers of QKString: grouping digits, choosing word forms by number, splitting
 * and joining, replacing, suffixes and cleaning. Most tests walk a table of inputs with their
 * results. The word forms depend on the device's language, which a simulated Java machine
 * supplies.
 */
#include <gtest/gtest.h>

#include <climits>

#include "QK/QKString.h"
#include "java/JniHelper.h"
#include "java/Machine.h"

using Parts = std::vector<std::string>;

TEST(QKString, GroupsDigits) {
    // INT_MIN is included because its positive counterpart does not fit into an int, so simply
    // negating it would overflow.
    const std::pair<int, const char*> cases[] = {
        {0, "0"},          {999, "999"},           {1000, "1 000"},
        {-1234, "-1 234"}, {1234567, "1 234 567"}, {INT_MIN, "-2 147 483 648"}};
    for (const auto& [n, text] : cases) EXPECT_EQ(formatHugeNumber(n), text);
}

namespace {

// The words for the numbers, on a device of that language.
std::string wordsFor(const std::string& language, const std::vector<int>& numbers) {
    java::JniHelper::setJavaVM(java::Machine::get().vm());
    // declension learns the language through this Java method, so the answer must be in place
    // before the loop.
    java::Machine::get().on("xy/lynx/games/mobile/unique/Unique", "getLanguage", "()Ljava/lang/String;",
                            [language](java::Ref, const std::vector<java::Value>&) { return language; });
    std::string words;
    for (int n : numbers) words += declension(n, "one ", "few ", "many ");
    return words;
}

}  // namespace

TEST(QKString, DeclinesRussianWords) {
    // The last digit decides, so 21 and 101 go with 1, and the sign does not matter. The numbers
    // ending in 11 to 14 are exceptions and take the third form, as 11 and 111 show below.
    EXPECT_EQ(wordsFor("RU", {1, 21, 101, -1}), "one one one one ");
    EXPECT_EQ(wordsFor("RU", {2, 4, 22, 24}), "few few few few ");
    EXPECT_EQ(wordsFor("RU", {0, 5, 11, 14, 20, 30, 111, 114}), "many many many many many many many many ");
}

// Outside Russian only 1 takes the first form. 0 and 21 take the second, and the third is not
// used.
TEST(QKString, DeclinesOtherWords) { EXPECT_EQ(wordsFor("en", {0, 1, 2, 5, 21}), "few one few few few "); }

TEST(QKString, SplitsAndJoins) {
    struct {
        const char *text, *delimiter;
        Parts parts;
    } const cases[] = {
        {"a,,b", ",", {"a", "", "b"}},  {"", ",", {""}},      {",a,", ",", {"", "a", ""}},
        {"a--b-c", "--", {"a", "b-c"}}, {"abc", "", {"abc"}},
    };
    for (const auto& c : cases) {
        // explode appends and keeps what the list already holds, while implode below replaces the
        // old text.
        Parts parts = {"before"};
        explode(c.text, c.delimiter, &parts);
        Parts expected = c.parts;
        expected.insert(expected.begin(), "before");
        EXPECT_EQ(parts, expected) << c.text;
        parts.erase(parts.begin());
        std::string joined = "old";
        implode(joined, c.delimiter, parts);
        // Joining the parts gives back the text, even for empty parts and for an empty delimiter,
        // which leaves the text in one piece.
        EXPECT_EQ(joined, c.text);
    }
    explode("a", ",", nullptr);
    std::string joined = "old";
    Parts none;
    implode(joined, ",", none);
    EXPECT_EQ(joined, "");
}

TEST(QKString, ReplacesTexts) {
    struct {
        const char *text, *pattern, *replacement, *once, *untilNoneIsLeft;
    } const cases[] = {
        {"aabb", "ab", "a", "aab", "aa"},
        {"xaabbbb", "ab", "", "xabbb", "xbb"},
        {"aaabbb", "ab", "ba", "aababb", "bbbaaa"},
        {"abcabc", "b", "--", "a--ca--c", "a--ca--c"},
        {"aaa", "a", "aa", "aaaaaa", "aaaaaa"},
        {"abc", "x", "y", "abc", "abc"},
        {"abc", "", "y", "abc", "abc"},
        {"", "a", "y", "", ""},
    };
    for (const auto& c : cases) {
        // stringReplace makes one pass and does not look at its own output: aabb becomes aab.
        // replaceAllOccurrences goes on with the ab that this created and ends at aa. If the
        // replacement contains the pattern, as with a and aa, it stops after one pass too.
        EXPECT_EQ(stringReplace(c.text, c.pattern, c.replacement), c.once) << c.text;
        std::string text = c.text;
        const bool replaced = replaceAllOccurrences(text, c.pattern, std::string(c.replacement));
        EXPECT_EQ(text, c.untilNoneIsLeft);
        EXPECT_EQ(replaced, text != c.text) << c.text;
    }
    // aab turns into abbaa and then into bbaabaa, which contains aab again, so repeating until
    // nothing is left would never finish. Only the return value is checked, not the text.
    std::string text = "aab";
    EXPECT_TRUE(replaceAllOccurrences(text, "ab", std::string("bbaa"))) << "it ends, though the pattern comes back";
}

TEST(QKString, ReplacesByOneCharacter) {
    std::string text = "a&nbsp;b&nbsp;";
    EXPECT_TRUE(replaceAllOccurrences(text, "&nbsp;", ' '));
    EXPECT_EQ(text, "a b ");
    EXPECT_FALSE(replaceAllOccurrences(text, "&nbsp;", ' '));
    EXPECT_FALSE(replaceAllOccurrences(text, "", ' '));
    EXPECT_EQ(text, "a b ");
}

TEST(QKString, KnowsSuffixes) {
    EXPECT_TRUE(endswith("hero.skel", ".skel"));
    EXPECT_TRUE(endswith("hero", ""));
    EXPECT_FALSE(endswith("hero.skel.png", ".skel"));
    // The suffix is longer than the text, which must give false and not a position before its
    // start.
    EXPECT_FALSE(endswith("kel", ".skel"));
}

TEST(QKString, CleansUnprintableCharacters) {
    // The length is passed because the text contains a zero byte, where a plain C string would
    // end.
    std::string text("a\0\t\n\r ~\x7F\x01\x1F\xD0\x96", 12);
    replaceAllUnprintableCharacters(text, '?');
    // Zero, tab, line feed and carriage return stay. Cleaning goes byte by byte, so the last
    // character, two bytes long in UTF-8, becomes two question marks.
    EXPECT_EQ(text, std::string("a\0\t\n\r ~?????", 12));
}
