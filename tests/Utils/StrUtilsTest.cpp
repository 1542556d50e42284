/*
 * Holds inputs and exact results for the general string helpers: splitting and joining, simple
 * parameter texts, trimming, typed input, shortened numbers, Roman numbers and prices. The helpers
 * are called by themselves; just the number test first sets up the global phrase store, with an
 * empty table. Input that a helper refuses is checked through the reported message.
 */
#include <gtest/gtest.h>

#include "QK/AMF/Amf.h"
#include "QK/Localization/QKStringsFromAmf.h"
#include "Utils/StrUtils.h"
#include "support/Asserts.h"
#include "support/WritableFolder.h"

using Texts = std::vector<std::string>;

TEST(StrUtils, SplitsWithoutEmptyPieces) {
    struct {
        const char *text, *delimiter;
        // Empty pieces are dropped except at the end: the last piece is kept even if empty, so a
        // lone comma and an empty text both give one empty piece. An empty delimiter splits
        // nothing.
        Texts pieces;
    } const cases[] = {
        {"a,,b", ",", {"a", "b"}}, {",a", ",", {"a"}},   {"a,", ",", {"a", ""}},
        {",", ",", {""}},          {"", ",", {""}},      {"a::b::", "::", {"a", "b", ""}},
        {"abc", ",", {"abc"}},     {"abc", "", {"abc"}},
    };
    for (const auto& c : cases) EXPECT_EQ(StrUtils::split(c.text, c.delimiter), c.pieces) << c.text;
}

TEST(StrUtils, ReadsParams) {
    // This is no full JSON: the text is cut at commas, so the value 1,2 loses its closing quote
    // and becomes empty, like the unquoted 1. Colons within a value are kept, and the later of two
    // equal keys wins.
    const std::pair<const char*, std::map<std::string, std::string>> cases[] = {
        {R"({"type":"chatMessage","id":"42"})", {{"type", "chatMessage"}, {"id", "42"}}},
        {R"({"a":"1","a":"2"})", {{"a", "2"}}},
        {R"({"a":1})", {{"a", ""}}},
        {R"({"url":"http://x"})", {{"url", "http://x"}}},
        {R"({"a":"1,2"})", {{"a", ""}}},
        {R"({a:b,:"c",d:,"e"})", {{"", ""}}},
        {"{}", {}},
    };
    for (const auto& [text, params] : cases) EXPECT_EQ(StrUtils::getParamsMap(text), params) << text;

    ExpectedAsserts asserts;
    for (const std::string text : {"x", ""}) {
        EXPECT_TRUE(StrUtils::getParamsMap(text).empty());
        EXPECT_EQ(asserts.take(), Texts{"StrUtils::getParamsMap error, str is too short: " + text});
    }
}

TEST(StrUtils, JoinsReplacesAndCounts) {
    EXPECT_EQ(StrUtils::glue(Texts{"a", "", "b"}, ", "), "a, , b");
    EXPECT_EQ(StrUtils::glue(Texts{}, ", "), "");
    const std::vector<std::u32string> wide = {U"a", U"b"};
    // The separator comes as UTF-8 and is converted: two bytes become the one character 0x410.
    EXPECT_EQ(StrUtils::glue(wide, "\xD0\x90"), (std::u32string{'a', 0x410, 'b'}));
    EXPECT_EQ(StrUtils::glue(wide, "\xFF"), U"ab") << "an ill-formed separator is left out";
    // The search goes on behind the inserted text, so XX isn't replaced again and three slashes
    // shrink to two in one pass.
    EXPECT_EQ(StrUtils::replace("XaX", "X", "XX"), "XXaXX");
    EXPECT_EQ(StrUtils::replace("/a//b///c", "//", "/"), "/a/b//c");
    EXPECT_EQ(StrUtils::getLinesCount(""), 1);
    EXPECT_EQ(StrUtils::getLinesCount("a\nb\n"), 3);
}

TEST(StrUtils, CleansTexts) {
    EXPECT_EQ(StrUtils::ltrim(" \t\n\v\f\ra b "), "a b ");
    EXPECT_EQ(StrUtils::rtrim(" a b \r\n"), " a b");
    EXPECT_EQ(StrUtils::trim("   "), "");
    const std::string hard = "\xC2\xA0 a\xC2\xA0";
    EXPECT_EQ(StrUtils::trim(hard), hard);
    EXPECT_EQ(StrUtils::trim(StrUtils::removeNbsp(hard)), "a");

    struct {
        const char* text;
        // Counts characters, not bytes, and is applied before runs of spaces are joined: two
        // spaces and abc are cut to three characters, then one space goes. Negative means no
        // limit.
        int maxLength;
        const char* cleaned;
    } const cases[] = {
        {"a  b   c", 100, "a b c"},
        {"  abc", 3, " a"},
        {"a  b", -1, "a b"},
        {"abc", 0, ""},
        {"a\xFF", 9, ""},
        {"a\t\tb  ", 9, "a\t\tb "},
        {"\xD0\x90\xD0\x91\xD0\x92", 2, "\xD0\x90\xD0\x91"},
    };
    for (const auto& c : cases) EXPECT_EQ(StrUtils::processTypedText(c.text, c.maxLength), c.cleaned) << c.text;
}

TEST(StrUtils, ShortensNumbers) {
    const WritableFolder folder;
    QKStringsFromAmf::instance()->init(std::make_shared<Amf>());
    // Below ten million the first column cuts, so 999999 is 999K, while 19999999 is rounded to
    // 20M. Prices stay whole below 10000 and are rounded from there: 99948 gives 99.9K, 99949
    // gives 100K. The third column alone has billions.
    const std::pair<int, Texts> cases[] = {
        // number, price, rounded to one decimal
        {-50000, {"-50000", "-50000", "-50000"}},
        {999, {"999", "999", "999"}},
        {1000, {"1.0K", "1000", "1000"}},
        {1999, {"1.9K", "1999", "1999"}},
        {9999, {"9.9K", "9999", "9999"}},
        {10000, {"10K", "10.0K", "10.0K"}},
        {10050, {"10K", "10.1K", "10.1K"}},
        {12345, {"12K", "12.3K", "12.3K"}},
        {99948, {"99K", "99.9K", "99.9K"}},
        {99949, {"99K", "100K", "99.9K"}},
        {100500, {"100K", "100K", "100.5K"}},
        {101500, {"101K", "102K", "101.5K"}},
        {999999, {"999K", "1000K", "1000.0K"}},
        {1000000, {"1.0M", "1.0M", "1.0M"}},
        {9994998, {"9.9M", "10.0M", "10.0M"}},
        {9994999, {"9.9M", "10M", "10.0M"}},
        {9999999, {"9.9M", "10M", "10.0M"}},
        {19999999, {"20M", "20M", "20.0M"}},
        {99999999, {"100M", "100M", "100.0M"}},
        {999999999, {"1000M", "1000M", "1.0B"}},
        {1000000000, {"over9000", "over9000", "1.0B"}},
    };
    for (const auto& [number, texts] : cases) {
        EXPECT_EQ((Texts{StrUtils::getShortedNumber(number), StrUtils::getShortedPrice(number),
                         StrUtils::getValRounded(number, 1)}),
                  texts);
    }
    EXPECT_EQ(StrUtils::getValRounded(10000, 2), "10.00K");
    EXPECT_EQ(StrUtils::getValRounded(10000, 0), "10K");
    EXPECT_EQ(StrUtils::getValRounded(1500000, 2), "1.50M");
}

TEST(StrUtils, WritesRomanNumbers) {
    const std::pair<unsigned, const char*> cases[] = {{1, "I"},          {4, "IV"},           {14, "XIV"},
                                                      {1994, "MCMXCIV"}, {3999, "MMMCMXCIX"}, {4000, "MMMM"}};
    for (const auto& [number, roman] : cases) EXPECT_EQ(StrUtils::numberToRoman(number), roman);
    ExpectedAsserts asserts;
    EXPECT_EQ(StrUtils::numberToRoman(0), "");
    EXPECT_EQ(asserts.take(), Texts{"Wrong value"});
}

TEST(StrUtils, KeepsTheNumberOfAPrice) {
    // The first point or comma counts as the decimal sign, with at most two digits kept after it:
    // 1,234.56 ends as 1,23. A later point is left out.
    const std::pair<const char*, const char*> cases[] = {{"12.345", "12.34"}, {"$1,234.56", "1,23"}, {"99 rub", "99"},
                                                         {"1.2.3", "1.23"},   {".999", ".99"},       {"", ""}};
    for (const auto& [text, price] : cases) EXPECT_EQ(StrUtils::formatPrice(text), price);
}
