/*
 * Checks how a nine-slice sprite cuts an image into pieces and lays them out. The image is cut by
 * cap insets, or in thirds as long as none are given; corners keep their size and the rest
 * stretches to the content size. A change of size or insets shows in the pieces at the next frame
 * or after updatePositions. The tests compare the pieces' boxes, and one compares drawn pixels.
 * The last ones cover images that are missing.
 */
#include <cmath>

#include "UIExtensions/Scale9Sprite/UiScale9Sprite.h"
#include "support/Screen.h"
#include "support/WidgetTest.h"

using namespace engine;

namespace {

class Scale9SpriteTest : public WidgetTest {
protected:
    Scale9SpriteTest() { writeAtlas(folder, "a", {{"square", 30, 30}, {"flat", 30, 20}}); }

    // The pieces' boxes in the node, row by row from the lower left. Those without area are left out.
    static std::vector<Rect> boxesOf(const Node* node) {
        std::vector<Rect> boxes;
        for (const Node* child : node->getChildren()) {
            const Rect box = child->getBoundingBox();
            if (box.size.width * box.size.height != 0) boxes.push_back(box);
        }
        std::sort(boxes.begin(), boxes.end(), [](const Rect& a, const Rect& b) {
            return std::pair(a.origin.y, a.origin.x) < std::pair(b.origin.y, b.origin.x);
        });
        return boxes;
    }

    ExpectedAsserts asserts;
};

TEST_F(Scale9SpriteTest, CornersKeepTheirSizeAndTheRestStretchesAtTheNextFrame) {
    Scale9Sprite* sprite = Scale9Sprite::create("a", "square", 100);
    scene->addChild(sprite);
    EXPECT_EQ(boxesOf(sprite).back(), Rect(90, 20, 10, 10));
    sprite->setHeight(40);
    step();
    // clang-format off
    EXPECT_EQ(boxesOf(sprite), (std::vector<Rect>{{0,  0, 10, 10}, {10,  0, 80, 10}, {90,  0, 10, 10},
                                                  {0, 10, 10, 20}, {10, 10, 80, 20}, {90, 10, 10, 20},
                                                  {0, 30, 10, 10}, {10, 30, 80, 10}, {90, 30, 10, 10}}));
    // clang-format on
    EXPECT_EQ(director->getRenderer()->getDrawnBatches(), 1u);
}

TEST_F(Scale9SpriteTest, IsNeverSmallerThanItsImage) {
    Scale9Sprite* sprite = Scale9Sprite::create("a", "square", Size(20, 50));
    EXPECT_EQ(sprite->getContentSize(), Size(30, 50));
    sprite->setPreferredSize({10, 70});
    // The preferred size is kept as given although the content is held at 30 wide. New insets
    // reset it to the image's size but leave the content at 70 high.
    EXPECT_EQ(sprite->getPreferredSize(), Size(10, 70));
    sprite->setCapInsets({5, 5, 20, 20});
    EXPECT_EQ(sprite->getContentSize(), Size(30, 70));
    EXPECT_EQ(sprite->getPreferredSize(), Size(30, 30));
    sprite->setHeight(NAN);
    EXPECT_EQ(sprite->getContentSize(), Size(30, 30));
}

TEST_F(Scale9SpriteTest, InsetsCutAnewAlsoWhenTheyLeaveNoCentre) {
    Scale9Sprite* sprite = Scale9Sprite::create("a", "flat", 100);
    sprite->setInsetLeft(5);
    sprite->updatePositions();
    // Setting one inset drops the thirds: the other three are 0, and the centre takes the
    // remaining 25 x 20.
    EXPECT_EQ(sprite->getCapInsets(), Rect(5, 0, 25, 20));
    EXPECT_EQ(boxesOf(sprite), (std::vector<Rect>{{0, 0, 5, 20}, {5, 0, 95, 20}}));

    sprite->setInsetRight(25);
    sprite->setInsetTop(4);
    sprite->setInsetBottom(16);
    sprite->updatePositions();
    // The insets 5 + 25 and 4 + 16 use up the whole image of 30 x 20. The four corners are left at
    // their own size, with a gap from 5 to 75 between them.
    EXPECT_EQ(boxesOf(sprite), (std::vector<Rect>{{0, 0, 5, 16}, {75, 0, 25, 16}, {0, 16, 5, 4}, {75, 16, 25, 4}}));
}

TEST_F(Scale9SpriteTest, UprightAndRotatedFramesLookTheSame) {
    openScreen();
    // 12 x 30, with columns of 3, 4, 5 and rows of 8, 10, 12; each piece in a colour of its own.
    const auto colorOf = [](int column, int row) {
        return Color3(static_cast<uint8_t>(100 * column), static_cast<uint8_t>(100 * row), 255);
    };
    const auto image = [&](int x, int y) { return colorOf((x >= 3) + (x >= 7), (y >= 8) + (y >= 18)); };
    folder.write("upright.png", picture(64, 64, [&](int x, int y) { return image(x - 8, y - 16); }));
    // The same image turned a quarter clockwise: its top row lies at x 37, the right end of the 30
    // columns that begin at 8. The frame below is given the same upright rectangle for both files.
    folder.write("rotated.png", picture(64, 64, [&](int x, int y) { return image(y - 16, 37 - x); }));

    for (const bool rotated : {false, true}) {
        Texture* texture = SpriteFactory::getTexture(rotated ? "rotated.png" : "upright.png");
        // Without smoothing a pixel beside a seam has the colour of one piece, which the exact
        // comparison needs.
        texture->setFilter(false);
        Scale9Sprite* sprite = Scale9Sprite::createWithSpriteFrame(
            SpriteFrame::create(texture, {8, 16, 12, 30}, rotated, {}, {12, 30}), {3, 8, 4, 10});
        sprite->setContentSize({80, 60});
        sprite->setPosition(40, 30);
        scene->removeAllChildren();
        scene->addChild(sprite);
        drawFrame();
        for (const int x : {0, 2, 3, 74, 75, 79}) {
            for (const int y : {0, 11, 12, 51, 52, 59}) {
                // Here y counts from below and the image's rows from above. The right column is 5
                // wide and begins at 80 - 5 = 75; the top row is 8 high and begins at 60 - 8 = 52;
                // the bottom row ends at 12.
                EXPECT_EQ(rgbAt(x, y), colorOf((x >= 3) + (x >= 75), (y < 52) + (y < 12)))
                    << x << ", " << y << (rotated ? " rotated" : "");
            }
        }
    }
}

TEST_F(Scale9SpriteTest, ANewFrameKeepsTheLookAndLeavesNothingOfTheOld) {
    Scale9Sprite* sprite = Scale9Sprite::create("a", "square", 100);
    sprite->setInsetLeft(5);
    sprite->setOpacity(100);
    sprite->setColor({1, 2, 3});
    sprite->setSpriteFrame(SpriteFactory::instance()->getSpriteFrame("a", "flat"));
    sprite->setSpriteFrame(nullptr);
    EXPECT_EQ(asserts.take(), Texts{"Invalid spriteFrame for sprite"});

    // Size and insets start anew from the new image, whereas opacity and colour pass to the new
    // pieces. The null frame was reported and changed nothing.
    EXPECT_EQ(sprite->getContentSize(), Size(30, 20));
    EXPECT_EQ(sprite->getInsetLeft(), 0);
    EXPECT_EQ(sprite->getChildren().size(), 10u);  // the pieces and the holder of their texture
    for (const Node* child : sprite->getChildren()) {
        EXPECT_EQ(child->getDisplayedOpacity(), 100);
        EXPECT_EQ(child->getDisplayedColor(), Color3(1, 2, 3));
    }
}

TEST_F(Scale9SpriteTest, AResizedTwinOutlivesTheFirst) {
    Scale9Sprite* twin = Scale9Sprite::create("a.pvr", Rect(1, 0, 30, 30))->resizableSpriteWithCapInsets({1, 2, 3, 4});
    scene->addChild(twin);
    step();
    // The insets leave 30 - 2 - 4 = 24 below the centre, so the lower-left piece is 1 x 24. Empty
    // insets go back to thirds of 10.
    EXPECT_EQ(boxesOf(twin).front(), Rect(0, 0, 1, 24));
    twin->setCapInsets({});
    step();
    EXPECT_EQ(boxesOf(twin).front(), Rect(0, 0, 10, 10));
}

TEST_F(Scale9SpriteTest, AMissingFileGivesAnEmptyNodeWithoutAReport) {
    Scale9Sprite* sprite = Scale9Sprite::create("gone.png");
    scene->addChild(sprite);
    sprite->setOpacity(7);
    sprite->setInsetTop(3);
    step();
    // Without an image the opacity set above has no effect.
    EXPECT_EQ(sprite->getOpacity(), 255);
    EXPECT_TRUE(sprite->getChildren().empty());
    EXPECT_TRUE(sprite->resizableSpriteWithCapInsets({1, 1, 1, 1})->getChildren().empty());
}

TEST_F(Scale9SpriteTest, MissingFramesAreReported) {
    const std::string noFrame = "Fail to create SpriteFrame a : gone";
    QKBatch* batch = QKBatch::create(scene, "a", 1);
    EXPECT_EQ(Scale9Sprite::create(batch, "flat", 200)->getContentSize(), Size(200, 20));
    // The frame is missing, so a placeholder 6 high stands in at the wanted width.
    EXPECT_EQ(Scale9Sprite::create("a", "gone", 200)->getContentSize(), Size(200, 6));
    EXPECT_FALSE(Scale9Sprite::create(nullptr, "flat", 200));
    EXPECT_FALSE(Scale9Sprite::createWithSpriteFrame(nullptr));
    EXPECT_FALSE(Scale9Sprite::createWithSpriteFrameName("gone"));
    EXPECT_EQ(asserts.take(), (Texts{noFrame, "QKBatch is null!", "Invalid spriteFrame for sprite",
                                     "UiSpriteFrame must be non-nullptr"}));

    // The placeholder lies there in another format: no frame is made of that, but a nine-slice is.
    SpriteFactory::instance()->clearAllCaches();
    // The caches have to be cleared before this, or the placeholder loaded above could still be
    // found.
    std::filesystem::rename(folder.path + "not_found/no.png", folder.path + "not_found/no.jpg");
    // Here the wanted width of 200 is dropped for the placeholder's own 6 x 6, while the same name
    // asked for through a batch gives 200 x 6.
    EXPECT_EQ(Scale9Sprite::create("a", "gone", 200)->getContentSize(), Size(6, 6));
    EXPECT_EQ(asserts.take(), (Texts{noFrame, "Can't create Scale9Sprite. QKBatch a, fileName: gone"}));
    EXPECT_EQ(Scale9Sprite::create(batch, "gone", 200)->getContentSize(), Size(200, 6));
    EXPECT_EQ(asserts.take(), (Texts{noFrame, "Can't create Scale9Sprite. fileName: gone"}));
    EXPECT_FALSE(Scale9Sprite::create("a", "not_found/no.png", 200));
    EXPECT_EQ(asserts.take(), Texts{"Fail to create SpriteFrame a : not_found/no.png"});
}

}  // namespace
