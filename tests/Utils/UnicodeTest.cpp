/*
 * Runs the text functions through tables of inputs with their expected results, one loop to a
 * table. The two converters are strict: ill-formed input makes them return false and leaves the
 * target as it was. The stepping functions are lenient and give an answer for broken bytes too.
 * Failure messages print the input, so that a failing row can be told from its neighbours.
 */
#include <gtest/gtest.h>

#include "Utils/UnicodeUtils.h"
#include "support/Asserts.h"

TEST(UnicodeUtils, ConvertsWellFormedTextsBothWays) {
    // The edges of each encoded length: 0x7F is the last character in one byte, 0x80 and 0x7FF
    // span two bytes, 0x800 and 0xFFFF three, 0x10000 and 0x10FFFF four. 0xD7FF and 0xE000 lie on
    // both sides of the surrogates.
    const std::pair<const char*, std::u32string> cases[] = {
        {"", U""},
        {"a\x7F", U"a\x7F"},
        {"\xC2\x80\xDF\xBF", {0x80, 0x7FF}},
        {"\xE0\xA0\x80\xEF\xBF\xBF", {0x800, 0xFFFF}},
        {"\xED\x9F\xBF\xEE\x80\x80", {0xD7FF, 0xE000}},
        {"\xF0\x90\x80\x80\xF4\x8F\xBF\xBF", {0x10000, 0x10FFFF}},
    };
    for (const auto& [text, characters] : cases) {
        // The old content shows that a conversion replaces its target and doesn't append, even
        // when the text is empty.
        std::u32string wide = U"old";
        EXPECT_TRUE(UnicodeUtils::UTF8ToUTF32(text, wide));
        EXPECT_EQ(wide, characters);
        std::string narrow = "old";
        EXPECT_TRUE(UnicodeUtils::UTF32ToUTF8(characters, narrow));
        EXPECT_EQ(narrow, text);
    }
    std::u32string wide;
    // The length keeps the zero byte in the string; without it the literal would already end after
    // "a".
    EXPECT_TRUE(UnicodeUtils::UTF8ToUTF32(std::string("a\0b", 3), wide));
    EXPECT_EQ(wide, U"a") << "a zero character ends the text";
}

TEST(UnicodeUtils, RefusesIllFormedTexts) {
    // In turn: a lead byte without its continuation, a lone continuation, '/' in two, three and
    // four bytes where one is enough, the surrogate 0xD800, 0x110000, a text cut short, and lead
    // bytes that UTF-8 doesn't have.
    for (const char* text :
         {"\xC3\x28", "\x80", "\xC0\xAF", "\xE0\x80\xAF", "\xF0\x80\x80\xAF", "\xED\xA0\x80", "\xF4\x90\x80\x80",
          "\xE2\x82", "\xF8\x88\x80\x80\x80", "\xFC\x84\x80\x80\x80\x80", "\xFF"}) {
        std::u32string wide = U"old";
        EXPECT_FALSE(UnicodeUtils::UTF8ToUTF32(text, wide)) << testing::PrintToString(text);
        EXPECT_EQ(wide, U"old");
    }
    for (char32_t character : {0xD800u, 0xDFFFu, 0x110000u, 0xFFFFFFFFu}) {
        std::string narrow = "old";
        EXPECT_FALSE(UnicodeUtils::UTF32ToUTF8(std::u32string(1, character), narrow));
        EXPECT_EQ(narrow, "old");
    }
}

TEST(UnicodeUtils, StepsThroughAnyText) {
    struct {
        const char* text;
        // The position moves by what the lead byte promises, not by what is there: "\xE2z" has two
        // bytes but leaves it at 3. So a loop over a text must ask whether the position is still
        // below the size, not whether it equals it.
        int length, first, position;
    } const cases[] = {
        {"a\xC3\xA9", 2, 'a', 1}, {"\xC3\xA9z", 2, 233, 2}, {"\x80z", 2, ' ', 1},
        {"\xE2z", 1, -1, 3},      {"\xFF", 1, ' ', 1},      {"\xF0\x9F\x98\x80", 1, 0x1F600, 4},
        {"\xFC", 1, -1, 6},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(UnicodeUtils::lengthOfUtf8(c.text), c.length) << testing::PrintToString(c.text);
        int position = 0;
        EXPECT_EQ(UnicodeUtils::nextOfUtf8(c.text, position), c.first) << testing::PrintToString(c.text);
        EXPECT_EQ(position, c.position) << testing::PrintToString(c.text);
    }
    EXPECT_EQ(UnicodeUtils::lengthOfUtf8(""), 0);
}

TEST(UnicodeUtils, DecodesTheNotation) {
    // Once a mark is found, whatever stands before it is dropped; without a mark the text stays.
    // "U+" goes before "\x", so "\x41U+42" gives only "B". A zero character ends the result.
    const std::pair<std::string, std::string> cases[] = {
        {"U+41U+42", "AB"},
        {"U+20AC", "\xE2\x82\xAC"},
        {"\\xD0\\x90", "\xD0\x90"},
        {"U+41 U+42", "AB"},
        {"abcU+41", "A"},
        {"41", "41"},
        {"", ""},
        {"U+D800", ""},
        {"U+110000", ""},
        {"U+41U+0U+42", "A"},
        {"\\x41U+42", "B"},
    };
    for (const auto& [inside, expected] : cases) {
        EXPECT_EQ(UnicodeUtils::processUnicodeNotaiton("<<unicode>" + inside + "</unicode>, <unicode>U+41</unicode>>"),
                  "<" + expected + ", A>")
            << inside;
    }
    for (const char* text : {"plain", "<unicode>U+41", "</unicode>U+41<unicode>"}) {
        EXPECT_EQ(UnicodeUtils::processUnicodeNotaiton(text), text);
    }
    // A closing tag that comes too early stays in the text and doesn't hide the pair after it.
    EXPECT_EQ(UnicodeUtils::processUnicodeNotaiton("</unicode><unicode>U+41</unicode>"), "</unicode>A");
}

TEST(UnicodeUtils, DecodesUpToTheFirstBadPiece) {
    ExpectedAsserts asserts;
    struct {
        const char *sequence, *decoded, *assertion;
    } const cases[] = {
        {"U+", "", "fromUPlusNotation error, charStr "},
        {"U+123456789", "", "fromUPlusNotation error, charStr 123456789"},
        {"U+41U+1234567890U+42", "A", "fromUPlusNotation error, charStr 1234567890"},
        {"\\x414", "", "fromHexNotation error, charStr 414"},
        {"\\x41\\x\\x42", "A", "fromHexNotation error, charStr "},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(UnicodeNotationsHelper::processSequence(c.sequence), c.decoded);
        // Exactly one message for each row: decoding stops at the bad piece, keeps what came
        // before it, and never gets to the "U+42" or "\x42" behind it.
        EXPECT_EQ(asserts.take(), std::vector<std::string>{std::string("UnicodeNotationsHelper::") + c.assertion});
    }
}

TEST(UnicodeUtils, ReadsHexadecimalNumbers) {
    // Reading stops at the first character that isn't a digit, so "41zz" is 0x41, or 65. Too large
    // a number is held at the maximum, while "-1" wraps round to it. Zero may also mean that there
    // was no number.
    const std::pair<const char*, unsigned> cases[] = {
        {"1F600", 0x1F600},
        {"zz", 0},
        {"41zz", 65},
        {"", 0},
        {"  \t", 0},
        {" 0XfF", 255},
        {"+10", 16},
        {"-1", 0xFFFFFFFF},
        {"0x", 0},
        {"ffffffff", 0xFFFFFFFF},
        {"100000000", 0xFFFFFFFF},
        {"0000000000000000012", 18},
    };
    for (const auto& [text, number] : cases) EXPECT_EQ(hexStrToUInt(text), number) << text;
}

TEST(UtfSet, HoldsTheCharactersOfItsText) {
    const UtfSet set("aab\xD0\x90");
    EXPECT_EQ(set.getSymbolsSet().size(), 3u);
    EXPECT_TRUE(set.contiene(0x410));
    EXPECT_FALSE(set.contiene('c'));
    // One bad byte empties the whole set, the valid 'a' included.
    EXPECT_TRUE(UtfSet("a\xFF").getSymbolsSet().empty());
}
