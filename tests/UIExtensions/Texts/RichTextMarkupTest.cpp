/*
 * Parses marked-up text without a label and checks the plain text together with what is stored for
 * its positions: colours, line spacings, unbreakable ranges and images. The read helper supplies a
 * picture source that needs no files, and it notes the last request in a shared variable. Images
 * show up in the text as the letter I, so one picture takes one position in all these tables.
 */
#include "UIExtensions/UiHtmlLabel/RichTextMarkup.h"

#include <gtest/gtest.h>

#include "support/Asserts.h"

using namespace engine;

namespace {

// Overwritten by each request, so it holds only the last one, in the order atlas, folder, name.
std::vector<std::string> asked;  // for pictures

// Every picture but "missing" is there, and is 8 x 6. Lines are 20 high.
RichTextMarkup read(const std::string& text) {
    // A null sprite stands for a picture that cannot be found. The fixed 8 x 6 size and the line
    // height of 20 are what the box numbers further down are worked out from.
    return {text, JUSTIFY_NONE, 20, [](const std::string& atlas, const std::string& folder, const std::string& name) {
                asked = {atlas, folder, name};
                Sprite* sprite = name == "missing" ? nullptr : Sprite::create();
                if (sprite) sprite->setContentSize({8, 6});
                return sprite;
            }};
}

// A letter for each position: pure red, green or blue, "." for white, "?" for any other colour.
std::string colorsOf(const RichTextMarkup& markup) {
    std::string letters;
    // Positions count bytes, not characters: the é takes two, which is why "aéd" has four colour
    // letters.
    for (size_t position = 0; position < markup.text.size(); ++position) {
        const Color3 color = markup.colorAt(position);
        letters += color == Color3(255, 255, 255) ? '.'
                   : color == Color3(255, 0, 0)   ? 'r'
                   : color == Color3(0, 255, 0)   ? 'g'
                   : color == Color3(0, 0, 255)   ? 'b'
                                                  : '?';
    }
    return letters;
}

TEST(RichTextMarkup, ColoursCoverWhatTheirTagsEnclose) {
    // A font tag left open colours everything to the end. In the nested case the inner red lasts
    // until the outer tag closes, so "cc" is red too. Unknown tags and tags in capitals stay in
    // the text and take up positions like any other letters.
    const struct {
        const char *markup, *text, *colors;
    } cases[] = {
        {"<font color=#FF0000>ab</font>cd", "abcd", "rr.."},
        {"a<font color=\"#ff0000\">é</font>d", "aéd", ".rr."},
        {"a<font color=#0000FF>bc", "abc", ".bb"},
        {"<font color=#00FF00>x<img=a.png>y</font>z", "xIyz", "ggg."},
        {"<font color=#0000FF>aa<font color=#FF0000>bb</font>cc</font>d", "aabbccd", "bbrrrr."},
        {"<font color=#00FF00><nobr>100 gold coins</nobr></font> now", "100 gold coins now", "gggggggggggggg...."},
        {"<nobr>a <font color=#00FF00>b</font></nobr> <font color=#FF0000>c</font>d", "a b cd", "..g.r."},
        {"<font color=#00FF00><line_spacing=2>ab</line_spacing></font> now", "ab now", "gg...."},
        {"<font color=#FF0000>a<item</font>b", "a<itemb", "rrrrrr."},
        {"<font color=#F00>ab</font>cd", "/font>cd", "????????"},
        {"<FONT color=#FF0000>a</font>", "<FONT color=#FF0000>a</font>", "............................"},
    };
    for (const auto& c : cases) {
        const RichTextMarkup markup = read(c.markup);
        EXPECT_EQ(markup.text, c.text) << c.markup;
        EXPECT_EQ(colorsOf(markup), c.colors) << c.markup;
    }
    // A colour tag is taken to be 20 characters long, as with six digits, so the short one also
    // swallows "ab<" and its closing tag is never recognised. The hex number ends at ">", and
    // 0xF00 read as 0x000F00 is red 0, green 15, blue 0.
    EXPECT_EQ(read("<font color=#F00>ab</font>cd").colorAt(0), Color3(0, 15, 0));
}

TEST(RichTextMarkup, LineBreaksJustificationAndTagsThatNeverEnd) {
    // A justification counts when both its tags are there, in either order, and right is taken
    // before center. The tags of a kind that was not chosen stay in the text. A lone "\r" is no
    // line break, and a tag that never ends swallows the rest of the text.
    const struct {
        const char *markup, *text;
        Justification justification;
    } cases[] = {
        {"a<br>b\r\nc\\nd<br\\>e&nbsp;f\rg", "a\nb\nc\nd\ne f\rg", JUSTIFY_NONE},
        {"<center>b</center><right>a</right>", "<center>b</center>a", JUSTIFY_RIGHT},
        {"a</left>b<left>", "ab", JUSTIFY_LEFT},
        {"<right>a<center>b</center>", "<right>ab", JUSTIFY_CENTER},
        {"a<img=x and the rest", "aI", JUSTIFY_NONE},
        {"<line_spacing=2 and the rest", "", JUSTIFY_NONE},
        {"a<font color=", "a", JUSTIFY_NONE},
    };
    for (const auto& c : cases) {
        const RichTextMarkup markup = read(c.markup);
        EXPECT_EQ(markup.text, c.text) << c.markup;
        EXPECT_EQ(markup.justification, c.justification) << c.markup;
    }
}

TEST(RichTextMarkup, SpacingsAndNoBreakRanges) {
    const std::vector<float> spacings = read("a<line_spacing=2.5>bc</line_spacing>d<line_spacing=>e").lineSpacings;
    // The table may be longer than the text, so only the five positions of "abcde" are compared.
    // An empty value reads as 0.
    EXPECT_EQ(std::vector(spacings.begin(), spacings.begin() + 5), (std::vector<float>{1, 2.5f, 2.5f, 1, 0}));

    const RichTextMarkup markup = read("<nobr>a <img=x></nobr> <img=x> <nobr>d e");
    EXPECT_EQ(markup.text, "a I I d e");
    // Both ends are inclusive: "a I" is 0 to 2. The last nobr is never closed and runs to the
    // final letter, at 8.
    EXPECT_EQ(markup.nonBreakableRanges, (std::vector<std::pair<int, int>>{{0, 2}, {6, 8}}));
    EXPECT_TRUE(markup.imageAt(2) && markup.imageAt(4));
}

TEST(RichTextMarkup, AnImageTakesTheRoomOfItsTurnedBox) {
    // The box is centred on the line: (20 - 6) / 2 is 7, and a box of 27 gives -3.5, cut to -3. A
    // scale of zero and values that are not finite are ignored, an explicit height replaces the
    // scaled one, and sizes are held between 0 and 32767.
    const struct {
        const char* markup;
        Size size;
        int yoffset;
    } cases[] = {
        {"<img=x>", {8, 6}, 7},
        {"<img=x scale=4.5>", {36, 27}, -3},
        {"<img=x scale=0 height=2>", {8, 2}, 9},
        {"<img=x rotation=90 width=10 height=20>", {20, 9}, 5},
        {"<img=x scale=nan rotation=inf>", {8, 6}, 7},
        {"<img=x width=99999999999 height=-5>", {32767, 0}, 10},
    };
    for (const auto& c : cases) {
        const RichTextMarkup markup = read(c.markup);
        ASSERT_TRUE(markup.imageAt(0)) << c.markup;
        const _BMFontDef& box = markup.imageAt(0)->box;
        EXPECT_EQ(box.rect.size, c.size) << c.markup;
        EXPECT_EQ(box.xadvance, c.size.width) << c.markup;
        EXPECT_EQ(box.yoffset, c.yoffset) << c.markup;
    }
}

TEST(RichTextMarkup, AnImageIsAskedForAndDressedByItsAttributes) {
    const RichTextMarkup markup = read("<img=coin.png folder=icons/ batch=gui/a scale=2 opacity=300 shader=Sprite>");
    EXPECT_EQ(asked, (std::vector<std::string>{"gui/a", "icons/", "coin.png"}));
    const Sprite* sprite = markup.imageAt(0)->sprite;
    EXPECT_EQ(sprite->getScale(), 2);
    // Opacity is kept in one byte, so 300 wraps to 300 - 256 = 44.
    EXPECT_EQ(sprite->getOpacity(), 44);
    EXPECT_TRUE(sprite->getGLProgram());

    ExpectedAsserts asserts;
    // An unknown shader is reported, but the image is kept.
    EXPECT_TRUE(read("<img=x shader=Odd>").imageAt(0));
    EXPECT_EQ(asserts.take(), std::vector<std::string>{"shader Odd not found"});

    const RichTextMarkup missing = read("<img=missing shader=Odd>");
    // The letter stays even without a picture, so the positions after it do not depend on whether
    // the file was found.
    EXPECT_EQ(missing.text, "I");
    EXPECT_FALSE(missing.imageAt(0));
}

TEST(RichTextMarkup, TagsBeyondTheLimitStayText) {
    std::string text;
    // One tag more than the limit of 1024, so exactly the last one must come out as it was
    // written.
    for (int i = 0; i < 1025; ++i) text += "<img=missing>";
    EXPECT_EQ(read(text).text, std::string(1024, 'I') + "<img=missing>");
}

}  // namespace
