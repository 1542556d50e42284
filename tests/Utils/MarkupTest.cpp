/*
 * Checks the string helpers behind coloured and tagged label texts: they read and write colours,
 * add, find and remove tags, fill level-dependent numbers into descriptions and cut a text to the
 * room it has. Where broken input is reported, ExpectedAsserts collects the messages until take
 * hands them over. FakeLabel and layOutInLines replace the label and the layout, so that widths
 * can be counted in bytes and lines in words.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "Utils/StrUtils.h"
#include "support/Asserts.h"

using Texts = std::vector<std::string>;
using engine::Color3;
using engine::Color4;

TEST(Markup, ReadsAndWritesColors) {
    EXPECT_EQ(StrUtils::stringFromColor({255, 128, 0}), "ff8000");
    EXPECT_EQ(StrUtils::colorToString({1, 2, 3}), "010203");
    for (const char* text : {"FF8000", "ff8000", "0xff8000", "12ff8000"}) {
        EXPECT_EQ(StrUtils::colorFromString(text), Color3(255, 128, 0)) << text;
    }
    for (const char* text : {"", "#ff8000", "red"}) EXPECT_EQ(StrUtils::colorFromString(text), Color3()) << text;
    // Eight digits hold alpha, red, green and blue in this order. Six leave alpha at 0 here,
    // whereas the reader of sharp texts below makes them opaque.
    EXPECT_EQ(StrUtils::color4bFromString("80ff0000"), Color4(255, 0, 0, 128));
    EXPECT_EQ(StrUtils::color4bFromString("ff0000"), Color4(255, 0, 0, 0));
    EXPECT_EQ(StrUtils::colorFromSharpAtBeginString("#ff8000"), Color4(255, 128, 0, 255));
    EXPECT_EQ(StrUtils::colorFromSharpAtBeginString("#80ff8000"), Color4(255, 128, 0, 128));
    // Reading stops at the first z, which leaves the number ff80: red 00, green ff, blue 80.
    EXPECT_EQ(StrUtils::colorFromSharpAtBeginString("#ff80zz"), Color4(0, 255, 128, 255));
    for (const char* text : {"", "ff8000", "#fff", "#zzzzzz", "\n#ff8000"}) {
        EXPECT_EQ(StrUtils::colorFromSharpAtBeginString(text), Color4(255, 255, 255, 255)) << text;
    }
}

TEST(Markup, ColorsTexts) {
    EXPECT_EQ(StrUtils::coloredString("abc", "ff0000"), "<font color=\"#ff0000\">abc</font>");
    EXPECT_EQ(StrUtils::coloredSubString("00ff00", "abc", "ff0000"),
              "</font><font color=\"#ff0000\">abc</font><font color=\"#00ff00\">");
    EXPECT_EQ(StrUtils::coloredSubString("", "abc", "ff0000"), StrUtils::coloredString("abc", "ff0000"));
}

TEST(Markup, RemovesAllTags) {
    struct {
        const char* text;
        // Index 1 lies inside the first tag, so a closing bracket comes before any opening one,
        // and the text is reported and returned whole. A stray bracket before the start does no
        // harm.
        size_t start;
        const char* bare;
        bool asserts;
    } const cases[] = {
        {"<b>x</b>", 0, "x", false},
        {"<b>x</b>", 3, "<b>x", false},
        {"<b>x</b>", 1, "<b>x</b>", true},
        {"", 0, "", false},
        {"abc", 9, "abc", false},
        {"<a<b>c", 0, "c", false},
        {"2 > 1 <b>", 3, "2 > 1 ", false},
        {"a<b", 0, "a<b", true},
        {"<b>x<", 0, "<b>x<", true},
        {"><", 0, "><", true},
        {"x><b>y</b>", 0, "x><b>y</b>", true},
    };
    ExpectedAsserts asserts;
    for (const auto& c : cases) {
        EXPECT_EQ(StrUtils::removeHtmlTags(c.text, c.start), c.bare) << c.text;
        EXPECT_EQ(asserts.take(), c.asserts ? Texts{std::string("Wrong html format for text ") + c.text} : Texts{});
    }
}

TEST(Markup, RemovesSingleTags) {
    struct {
        // A name matches as a beginning, so fontain counts as font, and a tag without its closing
        // bracket is removed up to the end of the text.
        const char* text;
        size_t start;
        // A positive count removes that many opening tags and leaves the closing ones; 0 or less
        // removes both kinds.
        int count;
        const char* rest;
    } const cases[] = {
        {"<font 1>a</font>b<font 2>", 0, 0, "ab"},
        {"<font 1>a</font>b<font 2>", 0, 1, "a</font>b<font 2>"},
        {"<font 1>a</font>b<font 2>", 0, 2, "a</font>b"},
        {"<font 1>a</font>b<font 2>", 1, -1, "<font 1>ab"},
        {"<fontain>a<b>c", 0, 0, "a<b>c"},
        {"a<font b", 0, 0, "a"},
    };
    for (const auto& c : cases) {
        std::string text = c.text;
        StrUtils::removeHtmlTag(text, "font", c.start, c.count);
        EXPECT_EQ(text, c.rest) << c.text << " from " << c.start << ", " << c.count;
    }

    std::string text = "a<b>c<d>";
    EXPECT_FALSE(StrUtils::removeLastHtmlTag(text, 8));
    EXPECT_TRUE(StrUtils::removeLastHtmlTag(text, 7));
    EXPECT_EQ(text, "a<b>c");
    for (std::string untagged : {"a>b<c", "abc", ""}) EXPECT_FALSE(StrUtils::removeLastHtmlTag(untagged, 0));
}

TEST(Markup, HidesTexts) {
    // One mark stands for three characters, rounded to the nearest: 4 give 1 and 5 give 2. The six
    // letters of the last case take twelve bytes, which would give 4.
    const std::pair<const char*, const char*> cases[] = {{"", ""},
                                                         {"a", ""},
                                                         {"abcd", "?"},
                                                         {"abcde", "??"},
                                                         {"\xD0\x90\xD0\x91\xD0\x92\xD0\x93\xD0\x94\xD0\x95", "??"}};
    for (const auto& [text, shadow] : cases) EXPECT_EQ(StrUtils::shadowString(text, false), shadow) << text;
    EXPECT_EQ(StrUtils::shadowString("", true), "???");
}

TEST(Markup, FindsLinesWithImages) {
    using Lines = std::vector<std::pair<std::string, std::string>>;
    // Lines end at a written backslash and n; a real line break stays in the text, as after 100.
    // The name matches as a beginning, and just the first matching tag is taken out of a line.
    const char* const text = "a<img=gold_big.png>b<img=gold>\\nplain\\n<img=gold w=3>100\n\\n<img=gem>5";
    EXPECT_EQ(StrUtils::splitLinesByImages(text, "gold"),
              (Lines{{"<img=gold_big.png>", "ab<img=gold>"}, {"<img=gold w=3>", "100\n"}}));
    EXPECT_EQ(StrUtils::splitLinesByImages(text, "").size(), 3u);
    ExpectedAsserts asserts;
    EXPECT_EQ(StrUtils::splitLinesByImages("><img=gold\\n<img=gold>1", "gold"), (Lines{{"<img=gold>", "1"}}));
    EXPECT_EQ(asserts.take(), Texts{"Failed to find icon tag end."});
}

TEST(Markup, DescribesImpactAtALevel) {
    struct {
        const char* text;
        // The up to three coefficients stand for a + b * level + c * level * level: 10 + 2.5 * 3 =
        // 17.5, written as 18.
        int level;
        // Growth is the rounded value minus the rounded one a level below: with .5 at level 2 it
        // is 2 - 1 = 1, where the unrounded 1.5 would give 2. At level 0 it is 0.
        const char *value, *growth;
    } const cases[] = {
        {"no marker #} here", 3, "no marker #} here", "no marker #} here"},
        {"{#5#}", 7, "5", "+ 0"},
        {"{#10;2.5#}%", 3, "18%", "+ 3%"},
        {"{#10;2,5;#}", 3, "18", "+ 3"},
        {"{#0;0;1#}", 0, "0", "+ 0"},
        {"{#0;0;1#}", 5, "25", "+ 9"},
        {"{#0;-2#}", 2, "-4", "+ -2"},
        {"{#-1.5#} {# -0.5#} {#1.5#} {#-1.4#}", 1, "-2 -1 2 -1", "+ 0 + 0 + 0 + 0"},
        {"{#0.4999999#}", 0, "0", "+ 0"},
        {"{#1e2#}", 0, "100", "+ 0"},
        {"{##}", 3, "0", "+ 0"},
        {"{#x;;.5#}", 2, "2", "+ 1"},
        {"{#99999999999#} {#-1e99#} {#nan#}", 0, "2147483647 -2147483648 0", "+ 0 + 0 + 0"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(StrUtils::getImpactDescription(c.text, c.level, false), c.value);
        EXPECT_EQ(StrUtils::getImpactDescription(c.text, c.level, true), c.growth);
    }

    ExpectedAsserts asserts;
    const std::pair<const char*, const char*> broken[] = {
        {"{#1#} {#2", "1 {#2"}, {"{#}", "{#}"}, {"#} {#1#}", "#} {#1#}"}, {"{#1#} {#1;2;3;4#}", ""}};
    for (const auto& [text, result] : broken) {
        EXPECT_EQ(StrUtils::getImpactDescription(text, 1, false), result);
        EXPECT_EQ(asserts.take(), Texts{*result ? "bad ability desc format" : "Too many coeffs"});
    }
}

namespace {

// One point wide per byte.
struct FakeLabel {
    std::string text;
    std::vector<size_t> lengths;  // of the texts it was given

    std::string getString() const { return text; }
    void setString(const std::string& value) {
        text = value;
        lengths.push_back(value.size());
    }
    engine::Size getContentSize() const { return {static_cast<float>(text.size()), 10}; }
};

// Gives each word a line.
std::string layOutInLines(const std::string& text, float, const char*) {
    std::string shown = text;
    // An empty name matches any tag, and count 0 removes them all.
    StrUtils::removeHtmlTag(shown, "", 0, 0);
    std::replace(shown.begin(), shown.end(), ' ', '\n');
    return shown;
}

}  // namespace

TEST(LabelTexts, NarrowALabel) {
    struct {
        size_t length;
        float width;
        // The lengths a cut passes through: a long text goes to 29 at once, then loses one
        // character at a time until it fits or is empty, which ends it even at width -1.
        std::vector<size_t> lengths;
    } const cases[] = {{100, 100, {}}, {100, 99, {29}}, {100, 27, {29, 28, 27}}, {5, 3, {4, 3}}, {1, 0, {0}},
                       {1, -1, {0}},   {0, -1, {}}};
    for (const auto& c : cases) {
        FakeLabel label{std::string(c.length, 'x'), {}};
        StrUtils::stripLabelContent(&label, c.width);
        EXPECT_EQ(label.lengths, c.lengths) << c.length;
    }
    // Five bytes: two letters and the first half of a third. Length 3 would split the second
    // letter, so the cut goes on to 2.
    FakeLabel label{"\xD0\x90\xD0\x91\xD0", {}};
    StrUtils::stripLabelContent(&label, 3);
    EXPECT_EQ(label.text, "\xD0\x90") << "a character is never cut";
}

TEST(LabelTexts, ShrinkToTheirLines) {
    StrUtils::layOutLabelText = layOutInLines;
    struct {
        const char *prefix, *text;
        // The text and its dots must fit into lastLine: 8 leaves room for 5 letters and 3 dots.
        // The prefix takes its share of the line, 5 of 10, so ab and the dots remain. 0 lines
        // count as 1.
        unsigned lastLine, lines;
        const char* shrunk;
    } const cases[] = {
        {"", "abcdefgh", 10, 1, "abcdefgh"},
        {"", "<font 1>abc</font>", 3, 1, "abc"},
        {"", "abcdefghij klmn", 10, 1, "abcdefg..."},
        {"", "abcdefghij klmn", 8, 1, "abcde..."},
        {"", "abcdefghij klmn", 12, 1, "abcdefghi..."},   // room for two of the dots
        {"", "abcdefghij klmn", 20, 1, "abcdefghij..."},  // and for all
        {"", "abcdefghij klmn", 3, 2, "abcdefghij ..."},  // nothing cut, but the last line is too long
        {"12345", "abcde fgh", 10, 1, "ab..."},
        {"", "abcdefghij kl<b>mn", 10, 1, "abcdefg..."},
        {"", "abcdefghij klmn", 10, 0, "abcdefg..."},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(StrUtils::shrinkTextForLabel(c.prefix, c.text, 10, "font", c.lastLine, c.lines), c.shrunk)
            << c.text << " in " << c.lines << " lines, the last of " << c.lastLine;
    }
}
