/*
 * Lays out rich text labels with a small bitmap font and compares sprite positions, sizes, colours
 * and reported faults with worked-out numbers. Tests build a label with make, change it through
 * its setters, and then walk its child nodes to see what is visible. In m.fnt an A advances 11, a
 * space 5, and a line without pictures is 20 high, and the expected values build on these. Font
 * descriptions are cached across labels, so the fixture empties that cache after each test, and
 * tests that replace a font file do so themselves.
 */
#include "UIExtensions/UiHtmlLabel/UiHtmlLabel.h"

#include <cmath>

#include "support/BitmapFont.h"
#include "support/Screen.h"
#include "support/WidgetTest.h"

using namespace engine;

namespace {

using Places = std::vector<std::pair<float, float>>;

class RichLabel : public WidgetTest {
protected:
    // The icon is 30 high, more than a line of 20, so a line with it grows and its glyphs move to
    // y = 15.
    RichLabel() {
        writeBitmapFont(folder);
        folder.write("icon.png", picture(8, 30, {0, 0, 255}));
    }
    // The cache outlives the fixture, and another test writes its own m.fnt, so the old one must
    // not be found there.
    ~RichLabel() override { resetFonstCache(); }

    // Needs a font that loads, since the label is used at once. Tests of broken fonts call create
    // directly and expect null.
    UiHtmlLabel* make(const std::string& text, float width = 0, const char* font = "m.fnt") {
        UiHtmlLabel* label = UiHtmlLabel::create(text, font);
        if (width != 0) label->setLabelContentWidth(width);
        scene->addChild(label);
        return label;
    }

    // The sprites that show, with or without the strokes alone.
    static std::vector<Sprite*> shown(const Node* node, bool strokes = false) {
        std::vector<Sprite*> sprites;
        for (Node* child : node->getChildren()) {
            // An invisible parent hides its whole branch, so nothing below it is visited.
            if (!child->isVisible()) continue;
            auto* sprite = dynamic_cast<Sprite*>(child);
            // The flag picks one kind or the other: glyphs and pictures by default, stroke sprites
            // alone when it is set.
            if (sprite && strokes == (dynamic_cast<StrokeSprite*>(child) != nullptr)) sprites.push_back(sprite);
            for (Sprite* below : shown(child, strokes)) sprites.push_back(below);
        }
        return sprites;
    }
    static Places places(const Node* label, bool strokes = false) {
        Places all;
        for (Sprite* sprite : shown(label, strokes)) all.emplace_back(sprite->getPositionX(), sprite->getPositionY());
        return all;
    }
    // Counts the node itself and hidden children too, so sprites kept for later use are included.
    static size_t countNodes(const Node* node) {
        size_t count = 1;
        for (Node* child : node->getChildren()) count += countNodes(child);
        return count;
    }
};

TEST_F(RichLabel, AWrappedTextLiesAroundTheMiddleOfItsWidth) {
    UiHtmlLabel* label = make("AA AA AA", 50);
    // With a wrap width of 50 the lines start at -25, and the first A has its middle 6 further, at
    // -19. The space within a line has a sprite, but the one at the break has none, hence seven
    // places for eight characters.
    EXPECT_EQ(places(label), (Places{{-19, 30}, {-8, 30}, {-1.5f, 39.5f}, {8, 30}, {19, 30}, {-19, 10}, {-8, 10}}));
    EXPECT_EQ(label->getContentSize(), Size(49, 40));
    EXPECT_EQ(label->getAnchorPointInPoints(), Vec2(0, 20));
    // The box starts at half the wrap width, -25, although the longest line is only 4 * 11 + 5 =
    // 49 wide.
    EXPECT_EQ(label->getBoundingBox(), Rect(-25, -20, 49, 40));
    EXPECT_EQ(label->getString(), "AA AA AA");

    label->setAnchorPoint({0, 1});
    // An anchor x of 0 now means the left edge of the wrap width, so the box starts at 0.
    EXPECT_EQ(label->getBoundingBox().origin, Vec2(0, -40));
    label->setLabelContentWidth(0);
    label->setAnchorPoint({0.3f, 0.5f});
    EXPECT_EQ(label->getContentSize(), Size(76, 20));
    // Without a wrap width the anchor refers to the text itself and is cut to whole points: 0.3 *
    // 76 is 22.8, so 22.
    EXPECT_EQ(label->getAnchorPointInPoints(), Vec2(22, 10));
}

TEST_F(RichLabel, LinesBreakAtSpacesOnly) {
    // A line may fill the width exactly: 49 holds "AA AA", 48.9 does not. Words and nobr ranges
    // wider than the label stay whole and stick out, while &nbsp; breaks like a plain space. A
    // picture counts with its set width: 11 + 5 + 40 is more than 50. Breaks at the end of the
    // text are dropped.
    const struct {
        const char* text;
        float width;
        const char* lines;
    } cases[] = {
        {"AA AA AA", 50, "AA AA\nAA"},
        {"AA AA AA", 40, "AA\nAA\nAA"},
        {"AA AA AA", 0, "AA AA AA"},
        {"AA AA AA", 49, "AA AA\nAA"},
        {"AA AA AA", 48.9f, "AA\nAA\nAA"},
        {" AAAAA", 30, " AAAAA"},
        {"A A<br>AAAAA A", 30, "A A\nAAAAA\nA"},
        {"A <nobr>A A A</nobr> A", 30, "A\nA A A\nA"},
        {"A&nbsp;AA", 30, "A\nAA"},
        {"éé éé", 49, "éé éé"},
        {"A <img=icon.png width=40>", 50, "A\nI"},
        {"A<br><br>A<br><br>", 0, "A\n\nA"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(UiHtmlLabel::layOutLabelText(c.text, c.width, "m.fnt"), c.lines) << c.text << " in " << c.width;
    }
    UiHtmlLabel* indented = make("AA AA AA", 50);
    indented->setBeginningShift(10);
    // The indent takes room in the first line only: 10 + 49 is too wide for 50, but the second
    // line holds the 49.
    EXPECT_EQ(indented->getLaidOutText(), "AA\nAA AA");
}

TEST_F(RichLabel, JustificationKerningAndSpacing) {
    const struct {
        const char* text;
        float width, indent;
        Places places;
    } cases[] = {
        {"AVA", 0, 7, {{6, 10}, {15, 10}, {28, 10}}},
        {"A<br>V", 0, 0, {{6, 30}, {4, 10}}},
        {"A<br>A", 100, 7, {{-37, 30}, {-44, 10}}},
        {"<right>A<br>AA</right>", 100, 7, {{45, 30}, {34, 10}, {45, 10}}},
        {"<center>A<br>AA</center>", 100, 7, {{8, 30}, {-5, 10}, {6, 10}}},
        {"A<br><br>A", 0, 0, {{6, 50}, {6, 10}}},
        {"A<br><line_spacing=2>A</line_spacing>", 0, 0, {{6, 50}, {6, 20}}},
        {"A<img=icon.png>A", 0, 0, {{6, 15}, {25, 15}, {15, 15}}},
        {"<center><img=icon.png width=200>A</center>", 0, 0, {{201, 15}, {95, 15}}},
    };
    for (const auto& c : cases) {
        UiHtmlLabel* label = make(c.text, c.width);
        label->setBeginningShift(c.indent);
        EXPECT_EQ(places(label), c.places) << c.text;
    }
    UiHtmlLabel* loose = make("A<br>A");
    loose->setNewLineYShift(30);
    // The shift replaces the line height: two lines of 30 have their middles at 45 and 15.
    EXPECT_EQ(places(loose), (Places{{6, 45}, {6, 15}}));

    UiHtmlLabel::setFontNameToxSpace({{"m.fnt", 2}});
    // The second A now starts 22 after the first instead of 11. The picture gets no extra room: it
    // starts 11 after the second A, and its middle is 4 further on.
    EXPECT_EQ(places(make("AA<img=icon.png>A")), (Places{{7, 15}, {29, 15}, {48, 15}, {37, 15}}));
    // The setting is static, so left in place it would move the glyphs in later tests.
    UiHtmlLabel::setFontNameToxSpace({});
}

TEST_F(RichLabel, ALineLimitHidesGlyphsStrokesAndImagesBelowIt) {
    UiHtmlLabel* label = make("A<br>A<br>AA<img=icon.png>");
    label->setStrokeEnabled(true, 1, StrokeDirection::DropShadow);
    // Limits between 0 and 1, below zero or not a number all leave one line, while 0 means no
    // limit. The large limit comes after the small ones, so it also shows that hidden sprites
    // return.
    const std::pair<float, size_t> cases[] = {{2, 2}, {0.5f, 1}, {-3, 1}, {NAN, 1}, {1e30f, 5}, {0, 5}};
    for (const auto& [limit, count] : cases) {
        label->setMaxLinesCount(limit);
        EXPECT_EQ(shown(label).size(), count) << limit;
        // A drop shadow is one stroke per glyph, and the picture has none, so four is the most.
        EXPECT_EQ(shown(label, true).size(), std::min<size_t>(count, 4)) << limit;
        // Hidden lines still count for the height, 20 + 20 + 30, but not for the width.
        EXPECT_EQ(label->getContentSize(), Size(count == 5 ? 30 : 11, 70)) << limit;
    }
}

TEST_F(RichLabel, SettingTheText) {
    UiHtmlLabel* label = make("A—A–\tA|A");
    // Long dashes become hyphens, the tab a space, and the bar is dropped.
    EXPECT_EQ(label->getString(), "A-A- AA");

    Node* added = Node::create();  // a layout hides it
    label->addChild(added);
    label->setString("A-A- AA");
    // The text equals the one already set, so no layout runs and the added node stays visible.
    EXPECT_TRUE(added->isVisible());
    label->setString("<br><font color=#FF0000></font>");
    EXPECT_FALSE(added->isVisible());
    EXPECT_TRUE(shown(label).empty());
    EXPECT_EQ(label->getContentSize(), Size());

    ExpectedAsserts asserts;
    // Both calls are reported and change nothing, as the text and size below show.
    label->setString(static_cast<const char*>(nullptr));
    label->setContentSize({5, 5});
    EXPECT_EQ(asserts.take(),
              (Texts{"String for label must be not nullptr",
                     "UiHtmlLabel::setContentSize deprecated. Use UiHtmlLabel::setLabelContentWidth instead."}));
    EXPECT_EQ(label->getString(), "<br><font color=#FF0000></font>");
    EXPECT_EQ(label->getContentSize(), Size());
}

TEST_F(RichLabel, NewTextsUseTheOldSpritesAndLeaveNothingBehind) {
    UiHtmlLabel* label = make("AA<br><img=icon.png>");
    label->setStrokeEnabled(true, 1, StrokeDirection::Outline);
    const Sprite* second = shown(label)[1];
    const size_t nodes = countNodes(label);
    const std::string font = FNTConfigLoadFile("fonts/m.fnt")->description();
    // Ends on i = 4 with the longer text. The shorter ones in between leave sprites unused, and
    // these must be hidden and taken up again, not added to or removed.
    for (int i = 0; i < 5; ++i) label->setString(i % 2 ? "A" : "AV<br><img=icon.png>");
    EXPECT_EQ(countNodes(label), nodes);
    // The font is shared by all labels that use it, so pictures in a text must not leave glyphs
    // behind in it.
    EXPECT_EQ(FNTConfigLoadFile("fonts/m.fnt")->description(), font);
    EXPECT_EQ(shown(label)[1], second);
    // The same sprite object now shows the V, which starts at x = 10 in the texture.
    EXPECT_EQ(second->getTextureRect(), Rect(10, 0, 10, 16));
}

TEST_F(RichLabel, StrokesSurroundEachGlyphAndFollowItToAnotherPage) {
    writeBitmapFont(folder, "two.fnt", "page id=1 file=\"second.png\"\n" + glyphLine('B', 0, 1));
    folder.write("fonts/second.png", picture(16, 16));
    UiHtmlLabel* label = make("A", 0, "two.fnt");
    label->setStrokeEnabled(true, 2, StrokeDirection::Outline);
    label->setStrokeEnabled(true, 5, StrokeDirection::DropShadow);  // it is on already
    // The outline is eight copies around the glyph at (6, 10), each 2 away. The second call would
    // have given one shadow at 5, but it is ignored while strokes are on.
    EXPECT_EQ(places(label, true), (Places{{6, 12}, {8, 12}, {8, 10}, {8, 8}, {6, 8}, {4, 8}, {4, 10}, {4, 12}}));

    label->setStrokeDirection(StrokeDirection::DropShadow);
    label->setStrokeSize(3);
    label->setStrokeColor({9, 8, 7});
    label->setString("B");
    // The shadow lies 3 to the right of the glyph and 3 below it.
    ASSERT_EQ(places(label, true), (Places{{9, 7}}));
    EXPECT_EQ(shown(label, true)[0]->getColor(), Color3(9, 8, 7));
    // B is on the second page, so its stroke must change texture along with it, or it would show a
    // piece of the first.
    EXPECT_EQ(shown(label, true)[0]->getTexture(), shown(label)[0]->getTexture());
    EXPECT_EQ(shown(label)[0]->getTexture()->getPixelsWide(), 16);

    label->setStrokeEnabled(false, 0, StrokeDirection::Outline);
    EXPECT_TRUE(shown(label, true).empty());
}

TEST_F(RichLabel, ColourOpacityAndProgramReachGlyphsThatComeLater) {
    GLProgram* program = GLProgramCache::getInstance()->getGLProgram("Sprite");
    UiHtmlLabel* label = make("A");
    label->setColor({255, 255, 51});
    label->setOpacity(100);
    label->setShaderProgram(program);
    label->setString("<font color=#00FF80>AA<img=icon.png></font>");
    const std::vector<Sprite*> sprites = shown(label);
    ASSERT_EQ(sprites.size(), 3u);
    for (Sprite* glyph : {sprites[0], sprites[1]}) {
        // The tag colour is multiplied by the label colour for each channel: blue is 128 * 51 /
        // 255 = 25.6, cut to 25.
        EXPECT_EQ(glyph->getDisplayedColor(), Color3(0, 255, 25));
        EXPECT_EQ(glyph->getDisplayedOpacity(), 100);
        EXPECT_EQ(glyph->getGLProgram(), program);
    }
    // The picture takes the label colour but not that of the tag around it.
    EXPECT_EQ(sprites[2]->getDisplayedColor(), Color3(255, 255, 51));

    GLProgram* sepia = GLProgram::create("", "");
    GLProgramCache::getInstance()->addGLProgram("MadeUpSepiaTone", sepia);
    label->setGLProgram(sepia);
    EXPECT_EQ(label->getColor(), Color3(153, 151, 138));
    // Unlike setShaderProgram above, setGLProgram does not reach the glyphs.
    EXPECT_EQ(sprites[0]->getGLProgram(), program);
}

TEST_F(RichLabel, IsDrawnInItsColoursWithStrokesBehindAndImagesFromAtlases) {
    openScreen();
    writeAtlas(folder, "gui/a", {{"coin.png", 12, 12, {255, 255, 0}}});
    UiHtmlLabel* label = make("<font color=#FF0000>A</font>A<img=coin.png batch=gui/a>");
    label->setStrokeColor({0, 255, 0});
    label->setStrokeEnabled(true, 3, StrokeDirection::Outline);
    label->setAnchorPoint({0, 0});
    label->setPosition(10, 10);
    drawFrame();
    // The first A covers x 11 to 21. The stroke of the second, 3 left of its middle at 27, begins
    // at 19, so red here means that all strokes lie behind all glyphs.
    EXPECT_EQ(rgbAt(19, 20), Color3(255, 0, 0));  // the neighbour's stroke lies here too
    EXPECT_EQ(rgbAt(27, 20), Color3(255, 255, 255));
    // The glyph ends at y = 28, so only its stroke, moved up by 3, reaches this point.
    EXPECT_EQ(rgbAt(16, 29), Color3(0, 255, 0));
    EXPECT_EQ(rgbAt(39, 20), Color3(255, 255, 0));
}

TEST_F(RichLabel, AMissingCharacterIsReportedOnceAndTakesTheRoomOfASpace) {
    ExpectedAsserts asserts;
    // The widths are 8 + 5 + 11 here and 5 + 11 + 5 below, with 5 for each character the font
    // lacks.
    EXPECT_EQ(make("<img=icon.png>xA")->getContentSize().width, 24);
    EXPECT_EQ(make("xA\xE2\x82")->getContentSize().width, 21);
    // The x, code 120, is missing in both labels but reported once. The cut character at the end
    // of the second text has the code -1.
    EXPECT_EQ(asserts.take(),
              (Texts{"Symbol '120' at pos 0 is not in atlas.", "Symbol '-1' at pos 0 is not in atlas."}));
}

TEST_F(RichLabel, FaultyFonts) {
    const std::string metrics = " y=0 width=0 height=0 xoffset=0 yoffset=0 xadvance=5 page=0\n";
    writeBitmapFont(folder, "zero.fnt", "char id=32 x=0" + metrics);
    writeBitmapFont(folder, "flat.fnt", "char id=32 x=5" + metrics);
    writeBitmapFont(folder, "stray.fnt", glyphLine('V', 0, 7));
    // The spaces of the first two fonts differ only in x. With x = 0 the rectangle is all zero,
    // and just the first A shows; with x = 5 all three characters get a place.
    EXPECT_EQ(places(make("A A<img=icon.png>", 0, "zero.fnt")), (Places{{6, 15}}));
    EXPECT_EQ(places(make("A A", 0, "flat.fnt")), (Places{{6, 10}, {14.75f, 20}, {22, 10}}));
    // V is on a page that does not exist. It shows nothing but keeps its advance, so the A is at
    // 11 + 6 = 17.
    EXPECT_EQ(places(make("VA", 0, "stray.fnt")), (Places{{17, 10}}));

    writeBitmapFont(folder, "lost.fnt", "page id=0 file=\"../../../etc/passwd\"\n");
    folder.write("fonts/bare.fnt", glyphLine('A', 0));
    ExpectedAsserts asserts;
    // The first font is reported twice, for the file and for the label; the other two are read but
    // have no usable texture. All three give null.
    for (const char* font : {"none.fnt", "lost.fnt", "bare.fnt"}) EXPECT_FALSE(UiHtmlLabel::create("A", font));
    EXPECT_EQ(asserts.take(),
              (Texts{"BMFontConfiguration::parseConfigFile | Open file error.", "Error creating config for LabelBMFont",
                     "Texture for font lost.fnt not found!", "Texture for font bare.fnt not found!"}));
}

TEST_F(RichLabel, AfterADownloadOnlyNewLabelsShowTheNewFont) {
    UiHtmlLabel* old = make("A");
    writeBitmapFont(folder, "m.fnt", glyphLine('A', 100));
    folder.write("fonts/m.png", picture(128, 16));
    resetFonstCache();
    step();
    old->setString("AA");
    // The second A was added after the reset, yet it must use the old description and texture that
    // its label holds on to. Mixing the new x = 100 with the old texture, 64 wide, would point
    // outside it.
    const Sprite *before = shown(old)[1], *after = shown(make("A"))[0];
    EXPECT_EQ(before->getTextureRect().origin.x, 0);
    EXPECT_EQ(before->getTexture()->getPixelsWide(), 64);
    EXPECT_EQ(after->getTextureRect().origin.x, 100);
    EXPECT_EQ(after->getTexture()->getPixelsWide(), 128);
}

TEST_F(RichLabel, TheDebugLayerCoversTheWrapWidth) {
    UiHtmlLabel* label = make("AA AA AA", 50);
    label->enableDebugLayer(true);
    label->sortAllChildren();
    const Node* layer = label->getChildren().at(0);
    EXPECT_TRUE(layer->isVisible());
    // The layer is 50 wide like the wrap width, not 49 like the text, and after sorting it is the
    // first child, behind the glyphs.
    EXPECT_EQ(layer->getBoundingBox(), Rect(-25, 0, 50, 40));
    label->enableDebugLayer(true);
    EXPECT_FALSE(label->isDebugLayerEnabled());
}

TEST(RichLabelCharacters, ACutCharacterIsNotReadBeyondItsEnd) {
    // The length is what the first byte announces, even when the text ends sooner: 0xFC promises
    // six bytes, only two are there, and the code is -1. A lone continuation byte reads as a space
    // of length 1.
    const struct {
        std::string text;
        int code, length;
    } cases[] = {{"éa", 233, 2}, {"\x80", ' ', 1}, {"\xFC\x80", -1, 6}};
    for (const auto& c : cases) {
        int length = 9;
        EXPECT_EQ(ui_utf8_get_char_with_len(c.text.c_str(), length), c.code);
        EXPECT_EQ(length, c.length);
    }
}

}  // namespace
