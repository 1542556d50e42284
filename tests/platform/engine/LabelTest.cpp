/*
 * Checks the layout of labels by their measured sizes and line counts, and their painting by
 * reading back the pixels of a 96 by 64 screen. The layout tests need no scene. The painting tests
 * open the screen, put a label into a new scene and find the box around whatever was drawn.
 */
#include "engine/Label.h"

#include "EngineTest.h"
#include "engine/Files.h"
#include "support/Screen.h"

using namespace engine;

namespace {

class LabelTest : public testing::Test {
protected:
    LabelTest() { FileUtils::getInstance()->setSearchPaths({"/usr/share/fonts/truetype/dejavu/"}); }

    static Label* create(const std::string& text, Label::Align alignment = Label::left, int maxLineWidth = 0) {
        TTFConfig config;
        config.fontFile = "DejaVuSans.ttf";
        config.fontSize = 20;
        return Label::create(config, text, alignment, maxLineWidth);
    }
    static float widthOf(const std::string& text) { return create(text)->getContentSize().width; }

    // Columns and rows of the screen with anything on them: left, bottom, right, top.
    static Rect drawnArea() {
        drawFrame();
        // The edges start at the opposite ends, so the first lit pixel sets all four. A black
        // screen gives a negative size.
        float left = 96, bottom = 64, right = 0, top = 0;
        const std::vector<uint8_t> pixels = openScreen()->readPixels();
        for (int i = 0; i < 96 * 64; ++i) {
            const uint8_t* pixel = &pixels[static_cast<size_t>(i) * 4];
            // Skips pixels that are almost black, such as the faintest rim of a smoothed letter.
            if (pixel[0] + pixel[1] + pixel[2] < 30) continue;
            // Rows are read from the top while scene coordinates count from below, so the first
            // row is y = 63.
            const float x = static_cast<float>(i % 96), y = static_cast<float>(63 - i / 96);
            left = std::min(left, x);
            right = std::max(right, x + 1);
            bottom = std::min(bottom, y);
            // The far edge of a pixel is one beyond its near one, so a single lit pixel has size
            // 1, not 0.
            top = std::max(top, y + 1);
        }
        return {left, bottom, right - left, top - bottom};
    }
};

}  // namespace

TEST_F(LabelTest, EverySetterLaysOutAtOnce) {
    Label* label = create("Wave 7");
    const Size size = label->getContentSize();
    EXPECT_GT(size.width, 50);
    EXPECT_GT(size.height, 20);
    label->setString("Wave 70");
    EXPECT_GT(label->getContentSize().width, size.width);
    // A size set by hand holds until the text changes, which lays the label out again.
    label->setContentSize({5, 5});
    EXPECT_EQ(label->getContentSize(), Size(5, 5));
    label->setString("Wave 7");
    EXPECT_EQ(label->getContentSize(), size);
    label->setLineHeight(60);
    EXPECT_EQ(label->getContentSize(), Size(size.width, 60));
    EXPECT_EQ(label->getLinesCount(), 1);
    label->setString("");
    // Empty text still counts as one line, though without width.
    EXPECT_EQ(label->getLinesCount(), 1);
    EXPECT_EQ(label->getContentSize().width, 0);
}

TEST_F(LabelTest, BreaksLinesAtBlanksAndLineFeeds) {
    // Exactly as wide as "one two", which must therefore still fit on one line.
    const int room = static_cast<int>(widthOf("one two"));
    // Blanks at the end open no new line, a word wider than the room stays whole, and a carriage
    // return with its line feed breaks once. A lone line feed makes two empty lines.
    const std::pair<const char*, int> texts[] = {
        {"one two", 1},          {"one two three", 2}, {"one two\nthree", 2}, {"one\n\ntwo", 3},
        {"immeasurably big", 2}, {"one two   ", 1},    {"one\r\ntwo", 2},     {"\n", 2},
    };
    for (const auto& [text, lines] : texts) {
        EXPECT_EQ(create(text, Label::left, room)->getLinesCount(), lines) << text;
    }
    Label* label = create("one two three");
    EXPECT_EQ(label->getLinesCount(), 1);
    label->setMaxLineWidth(static_cast<float>(room));
    // With a maximum width the label takes that width, not the width of its longest line.
    EXPECT_EQ(label->getContentSize().width, static_cast<float>(room));
    EXPECT_EQ(Label::create("one two", "DejaVuSans.ttf", 20, {40, 100})->getLinesCount(), 2);
    EXPECT_EQ(Label::create("one two", "DejaVuSans.ttf", 20, {40, 100})->getContentSize(), Size(40, 100));
}

TEST_F(LabelTest, ShowsBrokenTextAsSigns) {
    // These three bytes are U+FFFD, the replacement character, in UTF-8.
    const float sign = widthOf("\xEF\xBF\xBD"), two = widthOf("\xEF\xBF\xBD\xEF\xBF\xBD");
    EXPECT_GT(sign, 0);
    for (const char* broken : {"\xFF", "\xC3", "\x80"}) EXPECT_EQ(widthOf(broken), sign);
    // Each byte that cannot be part of a valid character gets a sign of its own. C0 AF is an
    // overlong form, so it counts as two.
    for (const char* broken : {"\xC0\xAF", "\xFF\xFE"}) EXPECT_EQ(widthOf(broken), two);
    EXPECT_EQ(widthOf("\xED\xA0\x80"), widthOf("\xEF\xBF\xBD\xEF\xBF\xBD\xEF\xBF\xBD"));  // half of a pair
    // The valid letter before the cut-off one is kept.
    EXPECT_EQ(widthOf("\xD0\x96\xC3"), widthOf("\xD0\x96\xEF\xBF\xBD"));
    // The text itself is handed back as given; the signs appear just in what is shown.
    EXPECT_EQ(create("\xFF")->getString(), "\xFF");
}

TEST_F(LabelTest, AMissingFontGivesNoLabel) {
    EXPECT_EQ(Label::create("text", "missing.ttf", 20), nullptr);
    EXPECT_EQ(takeLog(), std::vector<std::string>{"Font missing.ttf is missing or broken"});
}

TEST_F(LabelTest, IsPaintedWhereItStands) {
    openScreen();
    Scene* scene = runNewScene();
    Label* label = create("HH");
    label->setPosition(48, 32);
    scene->addChild(label);
    // The reference for the rest of the test: the outline is measured against it, and removing the
    // outline must restore it exactly.
    const Rect plain = drawnArea();
    EXPECT_NEAR(plain.getMidX(), 48, 1);
    // More room than for x, because the height of a line also covers parts that "H" does not fill.
    EXPECT_NEAR(plain.getMidY(), 32, 3);
    EXPECT_GT(plain.size.height, 12);

    // The outline goes around the letters, which stay.
    label->enableOutline({255, 0, 0, 255}, 2);
    const Rect outlined = drawnArea();
    EXPECT_NEAR(outlined.getMinX(), plain.getMinX() - 2, 1);
    EXPECT_NEAR(outlined.getMaxX(), plain.getMaxX() + 2, 1);
    EXPECT_NEAR(outlined.getMinY(), plain.getMinY() - 2, 1);
    EXPECT_NEAR(outlined.getMaxY(), plain.getMaxY() + 2, 1);
    // One pixel left of the letter, where the outline alone can be.
    const Color4 edge = colorAt(static_cast<int>(plain.getMinX()) - 1, 32);
    EXPECT_GT(edge.r, 200);
    EXPECT_LT(edge.g, 40);
    label->disableOutline();
    EXPECT_EQ(drawnArea(), plain);

    // Its own colour, times the node's.
    label->setTextColor({0, 255, 255, 255});
    label->setColor({255, 0, 255});
    label->setOpacity(128);
    drawFrame();
    const Color4 stem = colorAt(static_cast<int>(plain.getMinX()) + 1, 32);
    // Cyan times magenta leaves blue alone, and an opacity of 128 over black halves it to about
    // 128.
    EXPECT_EQ(stem.r + stem.g, 0);
    EXPECT_NEAR(stem.b, 128, 2);

    label->setOpacity(255);
    label->setString("H\nHH");
    const float narrow = drawnArea().getMinX();
    // The label is centred at x = 48, so a box 90 wide spans 3 to 93. Aligned left the text moves
    // towards 3, aligned right towards 93, past the 88 asked for.
    label->setContentSize({90, 60});
    EXPECT_LT(drawnArea().getMinX(), narrow);
    label->setAlignment(Label::right);
    EXPECT_GT(drawnArea().getMaxX(), 88);
}

// "g" reaches below its line. With a second line there is room to spare, so a height that differs
// would mean the letter had been cut off when it stood alone.
TEST_F(LabelTest, NoLetterIsCutOff) {
    openScreen();
    Scene* scene = runNewScene();
    for (int size = 8; size < 25; ++size) {
        Label* label = Label::create("g", "DejaVuSans.ttf", static_cast<float>(size));
        label->setPosition(48, 32);
        scene->addChild(label);
        const float height = drawnArea().size.height;
        label->setString("g\n ");  // with room below
        EXPECT_EQ(drawnArea().size.height, height) << size;
        // Otherwise the label of the last size would be measured along with the next.
        scene->removeAllChildren();
    }
}
