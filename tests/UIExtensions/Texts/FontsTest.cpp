/*
 * Checks how bitmap font descriptions are parsed and cached, and how the TrueType font sizes
 * follow the device class. The parser tests write a description to a folder and read it back
 * through load, while the cache test goes through FNTConfigLoadFile, which keeps its result until
 * resetFonstCache is called. Faulty input is expected to be reported or skipped while the rest is
 * kept, and ExpectedAsserts collects the reports for comparison.
 */
#include "UIExtensions/Fonts.h"

#include "QK/QKString.h"
#include "QK/Screen/QKDefine.h"
#include "UIExtensions/UiHtmlLabel/FontStructures.h"
#include "support/BitmapFont.h"
#include "support/WidgetTest.h"

using namespace engine;

namespace {

class BitmapFonts : public WidgetTest {
protected:
    // Each call overwrites the same file, so a test can load several texts in turn. The plain
    // pointer is used at once and not kept across a step.
    UiBMFontConfiguration* load(const std::string& text) {
        folder.write("fonts/a.fnt", text);
        return UiBMFontConfiguration::create("fonts/a.fnt");
    }
};

TEST_F(BitmapFonts, AreReadWithEitherKindOfLineEnd) {
    const std::string text =
        "info face=\"A b\" size=32 padding=1,2,3,4\n"
        "common lineHeight=32 scaleW=256 scaleH=256 pages=1\n"
        "page id=65537 file=\"a b.png\"\n"
        "chars count=1\n"
        "char id=8364   x=1.5 y=2 width=3 height=4 xoffset=-3 yoffset=6 xadvance=7 page=1\n"
        "kerning first=65  second=86  amount=-2\n"
        "kerning first=65535 second=65 amount=9";
    // With "\r\n" a stray "\r" would stick to the last value of each line unless the parser drops
    // it, so both forms must give the same font.
    for (const char* lineEnd : {"\n", "\r\n"}) {
        const UiBMFontConfiguration* font = load(stringReplace(text, "\n", lineEnd));
        ASSERT_TRUE(font);
        EXPECT_EQ(font->commonHeight, 32);
        const auto& padding = font->padding;
        EXPECT_EQ((std::vector{padding.top, padding.right, padding.bottom, padding.left}), (std::vector{1, 2, 3, 4}));
        // The page id is cut to 16 bits: 65537 - 65536 is 1. The quoted name keeps its space and
        // gets the folder of the description in front.
        EXPECT_EQ(font->pageFiles, (std::map<int, std::string>{{1, "fonts/a b.png"}}));
        EXPECT_EQ(*font->getCharacterSet(), std::set<uint32_t>{8364});
        const _BMFontDef* euro = font->findGlyph(8364);
        ASSERT_TRUE(euro);
        EXPECT_EQ(euro->rect, Rect(1.5f, 2, 3, 4));
        EXPECT_EQ((std::vector<int>{euro->xoffset, euro->yoffset, euro->xadvance, euro->page}),
                  (std::vector{-3, 6, 7, 1}));
        EXPECT_EQ(font->kerningAmountForFirst(65, 86), -2);
        // A kerning pair is ordered, so 86 before 65 has no amount of its own and gives 0.
        EXPECT_EQ(font->kerningAmountForFirst(86, 65), 0);
        // This pair has the highest 16-bit code first and stands on the last line, which has no
        // line end.
        EXPECT_EQ(font->kerningAmountForFirst(65535, 65), 9);
    }
}

TEST_F(BitmapFonts, BrokenLinesAreSkipped) {
    const UiBMFontConfiguration* font = load(bitmapFont() +
                                             "page id\npage id=3\npage id=4 file=\"open\n"
                                             "char id=66 x=1\nchar\n char id=67\n"
                                             "kerning first=65 second=86\ninfo face\n");
    ASSERT_TRUE(font);
    EXPECT_TRUE(endswith(font->description(), " | Glphys:6 Kernings:1 | Image = fonts/m.png>")) << font->description();
    // Neither the page without a file nor the one whose quote is never closed adds an entry.
    EXPECT_EQ(font->pageFiles.size(), 1u);
}

TEST_F(BitmapFonts, PagesThatAreTooLargeOrTooManyAreReportedAndKept) {
    ExpectedAsserts asserts;
    const UiBMFontConfiguration* font =
        load("common lineHeight=32 scaleW=256 scaleH=999999 pages=2\npage id=0 file=\"a\"\npage id=1 file=\"b\"\n");
    // Both faults are in the common line. They are reported, but parsing goes on and the page
    // lines after it are still read.
    EXPECT_EQ(asserts.take(),
              (Texts{"UiLabelBMFont: page can't be larger than supported", "UiBitfontAtlas: only supports 1 page"}));
    ASSERT_TRUE(font);
    EXPECT_EQ(font->pageFiles.size(), 2u);
    EXPECT_TRUE(font->getCharacterSet()->empty());
}

TEST_F(BitmapFonts, TheCacheKeepsWhatItCouldReadUntilItIsReset) {
    ExpectedAsserts asserts;
    // A failed load is not remembered: once the file is written, the same name loads.
    EXPECT_FALSE(FNTConfigLoadFile("fonts/m.fnt"));
    EXPECT_EQ(asserts.take(), Texts{"BMFontConfiguration::parseConfigFile | Open file error."});

    writeBitmapFont(folder);
    // Held in a RefPtr because the font is compared and searched again after a step and after the
    // cache has let go of it.
    const RefPtr<UiBMFontConfiguration> first = FNTConfigLoadFile("fonts/m.fnt");
    ASSERT_TRUE(first);
    writeBitmapFont(folder, "m.fnt", glyphLine('B', 0));
    step();
    EXPECT_EQ(FNTConfigLoadFile("fonts/m.fnt"), first);

    resetFonstCache();
    // After the reset the file is read again and has the B. The font held since before keeps its
    // old glyphs.
    EXPECT_TRUE(FNTConfigLoadFile("fonts/m.fnt")->findGlyph('B'));
    EXPECT_FALSE(first->findGlyph('B'));
}

TEST_F(BitmapFonts, TrueTypeSizesFollowTheDevice) {
    const auto sizesOn = [](DeviceType device) {
        QKDefine::getDeviceType();
        QKDefine::setDeviceType(device);
        scaleFonts();
        return std::vector{FONT_RUBCB_42.fontSize, FONT_RUBCB_52.fontSize, FONT_RUBCB_58.fontSize,
                           FONT_RUBCB_68.fontSize, FONT_RUBCB_82.fontSize, FONT_RUBCB_100.fontSize};
    };
    EXPECT_EQ(sizesOn(DeviceType::Small), (std::vector{21, 26, 29, 34, 41, 50}));
    EXPECT_EQ(sizesOn(DeviceType::Big), (std::vector{42, 52, 58, 68, 82, 100}));
    // Big gives the full sizes, Small half of them and Medium 0.65 with the fraction cut off: 58 *
    // 0.65 is 37.7, so 37. Asking for Big after Small also shows that each scaling starts from the
    // full size and not from the last result.
    EXPECT_EQ(sizesOn(DeviceType::Medium), (std::vector{27, 33, 37, 44, 53, 65}));
}

}  // namespace
