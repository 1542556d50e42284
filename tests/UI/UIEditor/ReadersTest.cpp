/*
 * Builds nodes from small text records and checks what the readers made of them: places, sizes,
 * pictures, wording, colours and the class of the control. A record goes through build, or through
 * load where a test needs siblings around it, and the finished node is then asked for its
 * properties. Lengths come out 1.3 times as large as written, unless a test picks another device
 * with setDevice. The atlas, fonts, scene and window belong to the LayoutTest fixture, so tests
 * write just the extra files they need.
 */
#include "LayoutTest.h"
#include "QK/Localization/QKStringsFromAmf.h"
#include "UI/CommonWidgets/LabeledCheckBox/LabeledCheckBox.h"
#include "UI/CommonWidgets/LongTouchButton/LongTouchButton.h"
#include "UI/CommonWidgets/ProgressScale9x/ProgressScale9x.h"
#include "UI/CommonWidgets/ScrollableLabel/ScrollableLabel.h"
#include "UI/UIEditor/Readers/TextReaders.h"
#include "UIExtensions/GameButtons/Scale9SpriteButtonText.h"
#include "UIExtensions/TableView/TableView.h"
#include "UIExtensions/Windows/GroupSprite/GroupSprite3x.h"
#include "support/Screen.h"

using namespace engine;

namespace {

using Readers = LayoutTest;

// Positions keep their fraction, so 12.5 * 1.3 gives 16.25, but sizes are cut to whole numbers
// before scaling: 10.9 becomes 10 and then 13. Opacity wraps at 256, so 300 reads as 44.
TEST_F(Readers, TheBaseIsConvertedAndItsLengthsFitTheDevice) {
    const std::string record = R"({'base': {'type': 'Sprite', 'posX': 37, 'posY': '12.5', 'sizeX': 10.9, 'sizeY': 7,
        'scaleX': 2, 'angle': 45, 'opacity': 300, 'visible': -1}, 'buttonBatch': 'a', 'buttonSprite': 'button'})";
    const Node* node = build(record);
    EXPECT_EQ(node->getPosition(), Vec2(48.1f, 16.25f));
    EXPECT_EQ(node->getContentSize(), Size(13, 9.1f));
    // scaleY is absent while scaleX is given, and then it reads as 0; with both absent the node
    // keeps its scale of 1, as the next test expects.
    EXPECT_EQ(Vec2(node->getScaleX(), node->getScaleY()), Vec2(2, 0));
    EXPECT_EQ(node->getRotation(), 45);
    EXPECT_EQ(node->getOpacity(), 44);
    EXPECT_FALSE(node->isVisible());

    for (const auto& [device, x] : {std::pair{DeviceType::Small, 37.f}, {DeviceType::Big, 74.f}}) {
        setDevice(device);
        EXPECT_EQ(build(record)->getPositionX(), x);
    }
}

TEST_F(Readers, WhatTheBaseOmitsStaysAsTheNodeWasMadeButForTheAnchor) {
    const Node* node = build("{'base': {'type': 'Sprite'}, 'buttonBatch': 'a', 'buttonSprite': 'button'}");
    EXPECT_EQ(node->getAnchorPoint(), Vec2(0, 0));
    EXPECT_EQ(node->getContentSize(), Size(60, 30));
    EXPECT_EQ(node->getScaleY(), 1);
    EXPECT_EQ(node->getOpacity(), 255);
    EXPECT_EQ(node->getNodeId(), -1);
    EXPECT_TRUE(node->isVisible());
}

TEST_F(Readers, PicturesComeFromAtlasesAndFiles) {
    folder.write("icons/coin.png", picture(21, 9));
    folder.write("icons/coin.big.png", picture(42, 18));
    folder.write("GroupSprites/tile.png", picture(8, 8));
    // groupFilename is a prefix: the nine parts are found by adding the digits 0 to 8.
    for (int i = 0; i < 9; ++i) folder.write("GroupSprites/skin" + std::to_string(i) + ".png", picture(8, 8));
    const std::string file = "'oneByOneBatch': 1, 'buttonBatch': 'icons', 'buttonSprite': 'coin.big.png'}";
    // With oneByOneBatch the batch is a folder. Sprite opens coin.png, while Scale9Sprite uses the
    // name whole, and the different sizes tell the files apart. Given just a width of 100, a
    // Scale9Sprite becomes 130 wide and keeps its picture's height.
    const std::pair<std::string, Size> cases[] = {
        {"{'base': {'type': 'Sprite'}, " + file, {21, 9}},  // the name ends at its first dot
        {"{'base': {'type': 'Scale9Sprite'}, " + file, {42, 18}},
        {"{'base': {'type': 'Scale9Sprite', 'sizeX': 100}, 'buttonBatch': 'a', 'buttonSprite': 'button'}", {130, 30}},
        {"{'base': {'type': 'GroupSprite1x', 'sizeX': 100, 'sizeY': 50}, 'filename': 'tile.png'}", {130, 65}},
        {"{'base': {'type': 'GroupSprite9x', 'sizeX': 100, 'sizeY': 50}, 'groupFilename': 'skin'}", {130, 65}}};
    for (const auto& [record, size] : cases) EXPECT_EQ(build(record)->getContentSize(), size) << record;

    auto* bar = build<GroupSprite3x>(R"({'base': {'type': 'GroupSprite3x', 'sizeX': 100},
        'filename1': 'skin0.png', 'filename2': 'skin1.png', 'filename3': 'skin2.png'})");
    EXPECT_EQ(bar->getContentSize(), Size(130, 8));
}

// The record is put before a plain node under one parent. Two children mean that it was built; one
// means that it was dropped while its sibling still loaded.
TEST_F(Readers, WhatIsMissingIsReportedAndTheRestStillLoads) {
    struct Case {
        std::string record;
        bool reported, built;
    };
    // A missing picture leaves a node, mostly with a report. A missing font loses a HtmlLabel or a
    // LabeledCheckbox entirely, though not a ScrollableLabel.
    const Case cases[] = {
        {"{'base': {'type': 'Sprite'}, 'buttonBatch': 'a', 'buttonSprite': 'none'}", true, true},
        {"{'base': {'type': 'Sprite'}, 'oneByOneBatch': 1, 'buttonSprite': 'none'}", true, true},
        {"{'base': {'type': 'Scale9Sprite'}, 'buttonBatch': 'a', 'buttonSprite': 'none'}", true, true},
        {"{'base': {'type': 'Scale9Sprite'}, 'oneByOneBatch': 1, 'buttonSprite': 'none'}", false, true},
        {"{'base': {'type': 'ProgressScale9x'}, 'progress': 50}", true, true},
        {"{'base': {'type': 'HtmlLabel'}, 'text': 'A', 'textFont': 'none.fnt'}", true, false},
        {"{'base': {'type': 'HtmlLabel'}, 'labelType': 'ScrollableLabel', 'textFont': 'none.fnt'}", true, true},
        {"{'base': {'type': 'LabeledCheckbox'}, 'text': 'A', 'textFont': 'none.fnt'}", true, false}};
    ExpectedAsserts asserts;
    for (const auto& [record, reported, built] : cases) {
        const auto layout =
            load("{'nodes': [{'base': {'type': 'Node'}, 'children': [" + record + ", {'base': {'type': 'Node'}}]}]}");
        step();
        EXPECT_EQ(!asserts.take().empty(), reported) << record;
        EXPECT_EQ(layout.root->getChildren().size(), built ? 2u : 1u) << record;
    }
}

// With the substitute picture deleted too, the controls have nothing to show. They must still
// exist, take a child and get through a frame.
TEST_F(Readers, ControlsSurviveWithoutEvenThePlaceholder) {
    std::filesystem::remove(folder.path + SpriteFactory::noImageFile);
    ExpectedAsserts asserts;
    for (const std::string type : {"Scale9Button", "Scale9SpriteButton", "ProgressScale9x"}) {
        Node* node = build("{'base': {'type': '" + type + "'}, 'children': [{'base': {'type': 'Node'}}]}");
        ASSERT_TRUE(node) << type;
        scene->addChild(node);
        step();
        EXPECT_FALSE(asserts.take().empty());
    }
}

// Keys are applied one after another to the text so far, so a phrase brought in by an earlier key
// is open to later ones. With A_LBL first the text becomes see B_LBL / B_LBL and then see x / x;
// with B_LBL first, the B_LBL inside A_LBL's phrase stays.
TEST_F(Readers, PhrasesReplaceTheirKeysInTheOrderOfTheKeys) {
    QKStringsFromAmf::instance()->init(std::make_shared<Amf>(parse(R"({'A_LBL': {'title': 'see B_LBL'},
        'B_LBL': {'title': 'x'}, 'SELF': {'title': 'SELF!'}, 'ab': {'title': 'bbaa'}, 'V': {'title': 'AA AA'}})")));
    const auto translated = [&](const char* text, const char* keys) {
        return HtmlLabelReader::generateResultText(text, parse(keys));
    };
    EXPECT_EQ(translated("A_LBL / B_LBL", "['A_LBL', 'B_LBL']"), "see x / x");
    EXPECT_EQ(translated("A_LBL / B_LBL", "['B_LBL', 'A_LBL']"), "see B_LBL / x");
    EXPECT_EQ(translated("SELF OTHER B_LBL", "['SELF', 'OTHER', '']"), "SELF! OTHER B_LBL");
    // Here abb would turn into bbaab, then bbabbaa, two characters longer each time; the bound
    // checks that this ends.
    EXPECT_LT(translated("abb", "['ab']").size(), 10000u);  // each replacement makes a new "ab"

    // Translation gives AA AA AA. labelContentWidth is used as written, 40 and not 52, and it
    // decides the wrapping although sizeX is far wider.
    auto* label = build<UiHtmlLabel>(R"({'base': {'type': 'HtmlLabel', 'sizeX': 500},
        'text': 'AA V', 'transKies': ['V'], 'textFont': 'm.fnt', 'labelContentWidth': 40})");
    EXPECT_EQ(label->getLaidOutText(), "AA\nAA\nAA");  // 52 points would take two words
}

// 15 * 1.3 is 19.5 and is cut to 19. 90 * 1.3 is 117 in double, but the float nearest to 1.3 lies
// below it, and the cut would give 116. The huge size ends up as 512.
TEST_F(Readers, FontSizesAreScaledInDoubleAndCut) {
    for (const auto& [written, shown] : {std::pair{15, 19.f}, {90, 117.f}, {1 << 27, 512.f}}) {
        const Node* label =
            build("{'base': {'type': 'Label'}, 'text': 'Wide words', 'fontName': 't.ttf', 'fontSize': " +
                  std::to_string(written) + "}");
        EXPECT_EQ(label->getContentSize(), Label::create("Wide words", "t.ttf", shown)->getContentSize()) << written;
    }
}

TEST_F(Readers, ALabelIsDrawnInItsColours) {
    manager->setVisible(false);
    openScreen();
    const auto colours = [&](const std::string& keys) {
        Node* label =
            build("{'base': {'type': 'Label'}, 'text': 'H', 'fontName': 't.ttf', 'fontSize': 40, " + keys + "}");
        scene->addChild(label);
        drawFrame();
        std::vector<Color3> row;
        for (int x = 0; x < 96; ++x) row.push_back(rgbAt(x, 22));
        // Taken out again, or it would still be drawn in the next label's row of pixels.
        label->removeFromParent();
        return row;
    };
    const auto has = [](const std::vector<Color3>& row, Color3 color) {
        return std::count(row.begin(), row.end(), color) > 0;
    };
    // A colour is six hexadecimal digits in either case; with a hash before them the text stays
    // white. The size and colour of an outline draw nothing without hasOutline.
    const auto outlined = colours("'color': 'ff8800', 'hasOutline': 1, 'outlineSize': 3, 'outlineColor': '0000FF'");
    EXPECT_TRUE(has(outlined, {255, 136, 0}));
    EXPECT_TRUE(has(outlined, {0, 0, 255}));
    const auto plain = colours("'color': '#FF8800', 'outlineSize': 3, 'outlineColor': '0000FF'");
    EXPECT_TRUE(has(plain, {255, 255, 255}));
    EXPECT_FALSE(has(plain, {0, 0, 255}));
}

// build gives null when the node is not of the class asked for, so its result alone tells the kind
// of control.
TEST_F(Readers, ControlsAreOfTheKindAndSizeThatTheirKeysSay) {
    const std::string picture = "'buttonBatch': 'a', 'buttonSprite': 'button', 'text': 'AV', 'textFont': 'm.fnt'}";
    EXPECT_TRUE(build<LongTouchButton>("{'base': {'type': 'Scale9Button'}, 'longTouch': 1, " + picture));
    EXPECT_FALSE(build<LongTouchButton>("{'base': {'type': 'Scale9Button'}, " + picture));
    EXPECT_TRUE(build<LabeledCheckBox>("{'base': {'type': 'LabeledCheckbox'}, " + picture));

    auto* button = build<Scale9SpriteButtonText>("{'base': {'type': 'Scale9SpriteButton', 'sizeX': 100}, " + picture);
    EXPECT_EQ(button->getScale9Sprite()->getContentSize(), Size(130, 30));
    EXPECT_EQ(button->getLabel()->getString(), "AV");

    auto* text = build<ScrollableLabel>(
        "{'base': {'type': 'HtmlLabel', 'sizeX': 100, 'sizeY': 50}, 'labelType': 'ScrollableLabel', " + picture);
    EXPECT_EQ(text->getContentSize(), Size(130, 65));

    auto* bar = build<ProgressScale9x>(R"({'base': {'type': 'ProgressScale9x'}, 'progress': 42.5,
        'backgroundBatch': 'a', 'backgroundSprite': 'button', 'foregroundBatch': 'a', 'foregroundSprite': 'fill'})");
    EXPECT_EQ(bar->getProgress(), 42.5f);
    EXPECT_EQ(bar->getContentSize(), Size(60, 30));

    EXPECT_TRUE(
        build<ButtonsController>("{'base': {'type': 'ButtonsController', 'zorder': 2}}")->getSelfHandleTouches());
    EXPECT_FALSE(build<ButtonsController>("{'base': {'type': 'ButtonsController'}}")->getSelfHandleTouches());
}

// The centre is at 100 * 1.3 = 130. The visible part is 390 wide and, with 400.9 cut to 400, 520
// high, so it starts at 130 - 195 = -65 and 0 - 260 = -260. sizeX and sizeY give the scrolled
// content instead.
TEST_F(Readers, AScrollViewIsPlacedByItsCentreAndLockedWithTheWindowLikeAScrollableText) {
    auto* view = build<UiScrollView2>(R"({'base': {'type': 'ScrollView', 'posX': 100, 'sizeX': 300, 'sizeY': 1000},
        'viewSize': {'width': 300, 'height': 400.9}, 'children': [{'base': {'type': 'Node'}}]})");
    scene->addChild(view);
    EXPECT_EQ(view->getViewRect(), Rect(-65, -260, 390, 520));
    EXPECT_EQ(view->getContentSize(), Size(390, 1300));
    EXPECT_EQ(view->getItems().size(), 1u);
    EXPECT_FALSE(dynamic_cast<TableView*>(view));
    EXPECT_TRUE(build<TableView>("{'base': {'type': 'ScrollView'}, 'tableView': 1}"));

    const auto* text =
        build<ScrollableLabel>("{'base': {'type': 'HtmlLabel'}, 'labelType': 'ScrollableLabel', 'textFont': 'm.fnt'}");
    // The enabled state has to come first, because the loop locks the window and does not unlock
    // it.
    for (const bool enabled : {true, false}) {
        if (!enabled) window->disableButtons();
        EXPECT_EQ(view->buttons->getIsEnabled(), enabled);
        EXPECT_EQ(text->getButtonsController()->getIsEnabled(), enabled);
    }
}

}  // namespace
