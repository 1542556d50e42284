/*
 * Builds skins from one, three or nine small pictures written to a temporary folder and checks
 * where the pieces lie, how they repeat and what is reported when pictures are missing. The
 * fixture gives each column and row its own size, so a piece in the wrong place shows up in the
 * numbers. Most checks read the boxes of the child nodes, while the one on repetition draws a
 * frame and counts white pixels. The last test deletes files and empties caches as it goes, so its
 * steps depend on their order.
 */
#include "UIExtensions/Windows/GroupSprite/GroupSprite1x.h"
#include "UIExtensions/Windows/GroupSprite/GroupSprite3x.h"
#include "UIExtensions/Windows/GroupSprite/GroupSprite9x.h"
#include "support/Screen.h"
#include "support/WidgetTest.h"

using namespace engine;
using Rects = std::vector<Rect>;

namespace {

class GroupSpriteTest : public WidgetTest {
protected:
    // Columns of 4, 2 and 6 points, rows of 3, 2 and 5. Each piece is black with white in its top-left pixel.
    GroupSpriteTest() {
        const int widths[] = {4, 2, 6}, heights[] = {3, 2, 5};
        const auto dot = [](int x, int y) { return x + y == 0 ? Color3(255, 255, 255) : Color3(); };
        for (int i = 0; i < 9; ++i) {
            // Pieces are numbered down each column: number 5 is column 5 / 3 = 1 and row 5 % 3 =
            // 2, so it is 2 wide and 5 high.
            folder.write("Skins/frame" + std::to_string(i) + ".png", picture(widths[i / 3], heights[i % 3], dot));
            if (i < 3) folder.write("Skins/bar" + std::to_string(i) + ".png", picture(widths[i], 10, dot));
        }
    }
    static Rects piecesOf(const Node* skin) {
        Rects boxes;
        // The boxes come in the order of the children and in the skin's own coordinates, so moving
        // the skin does not change them.
        for (const Node* piece : skin->getChildren()) boxes.push_back(piece->getBoundingBox());
        return boxes;
    }
};

TEST_F(GroupSpriteTest, NinePiecesFillTheFrameWithoutGaps) {
    GroupSprite9x* skin = GroupSprite9x::create("frame", {40, 20}, "Skins");
    // The origin is the centre of the 40 by 20 frame. The middle takes what the edges leave: 40 -
    // 4 - 6 = 30 wide and 20 - 3 - 5 = 12 high.
    EXPECT_EQ(piecesOf(skin), (Rects{{-20, 7, 4, 3},
                                     {-20, -5, 4, 12},
                                     {-20, -10, 4, 5},
                                     {-16, 7, 30, 3},
                                     {-16, -5, 30, 12},
                                     {-16, -10, 30, 5},
                                     {14, 7, 6, 3},
                                     {14, -5, 6, 12},
                                     {14, -10, 6, 5}}));
    EXPECT_EQ(skin->getSkinWidth(), 12);
    EXPECT_EQ(skin->getSkinHeight(), 10);

    // A width of 8 is less than the 10 that both edges need, so the middle shrinks to 0 and not to
    // -2. In height it gets 30 - 8 = 22.
    skin->setContentSize({8, 30});
    EXPECT_EQ(skin->getSprite(4)->getContentSize(), Size(0, 22));
    skin->setMiddleSpriteVisible(false);
    EXPECT_FALSE(skin->getSprite(4)->isVisible());
    skin->setOpacity(7);
    EXPECT_EQ(skin->getSprite(8)->getDisplayedOpacity(), 7);
}

TEST_F(GroupSpriteTest, AFrameIsPlacedByItsAnchorLikeAnyNode) {
    GroupSprite9x* skin = GroupSprite9x::create("frame", {40, 20}, "Skins");
    skin->setPosition(100, 100);
    EXPECT_EQ(skin->getAnchorPoint(), Vec2(0.5f, 0.5f));
    EXPECT_EQ(skin->getBoundingBox(), Rect(80, 90, 40, 20));
    skin->setAnchorPoint({0, 0});
    EXPECT_EQ(skin->getAnchorPoint(), Vec2(0, 0));
    EXPECT_EQ(skin->getBoundingBox(), Rect(100, 100, 40, 20));
    // Piece 2 is the bottom left one, so its corner must lie where the anchor now puts the skin.
    EXPECT_EQ(skin->getSprite(2)->convertToWorldSpace({0, 0}), Vec2(100, 100));
}

TEST_F(GroupSpriteTest, ABarShowsLengthsBetweenItsEndsAndItsFullSize) {
    GroupSprite3x* bar = GroupSprite3x::create("bar", 50, "Skins");
    // The ends need 4 + 6 = 10, so 3 is raised to 10, and 70 is cut to the 50 the bar was made
    // with. At 30 the middle is 20 wide and the right end starts at 24.
    for (const auto& [asked, shown] : {std::pair(30.f, 30.f), {3.f, 10.f}, {70.f, 50.f}}) {
        bar->setLenght(asked);
        EXPECT_EQ(bar->getLength(), shown);
        EXPECT_EQ(piecesOf(bar), (Rects{{0, 0, 4, 10}, {4, 0, shown - 10, 10}, {shown - 6, 0, 6, 10}}));
        // The box of the bar itself stays at full size, whatever length is shown, so changing the
        // length does not move the bar.
        EXPECT_EQ(bar->getBoundingBox(), Rect(-25, -5, 50, 10));
    }
    // The limit of 10 does not apply to the length given at creation: it stays 8, and only the
    // middle piece is held at 0.
    GroupSprite3x* tooShort = GroupSprite3x::create("bar", 8, "Skins");
    EXPECT_EQ(tooShort->getLength(), 8);
    EXPECT_EQ(piecesOf(tooShort)[1].size.width, 0);
}

TEST_F(GroupSpriteTest, StretchedPiecesRepeatTheirPictures) {
    openScreen();
    const auto dotsOf = [&](Node* skin) {
        skin->setPosition(48, 32);
        scene->addChild(skin);
        drawFrame();
        skin->removeFromParent();
        int dots = 0;
        // These bounds cover the 14 by 12 points around (48, 32), from 41 to 54 and from 26 to 37.
        // The skin can be detached before the count, since the pixels of the drawn frame are what
        // is read.
        for (int x = 41; x < 55; ++x) {
            for (int y = 26; y < 38; ++y) dots += rgbAt(x, y).r > 200;
        }
        return dots;
    };
    // Each repeat of a picture brings one white dot. The middle is 14 - 10 = 4 wide and its
    // picture 2, so a row has 1 + 2 + 1 = 4 dots, and likewise a column. The single picture of 4
    // by 3 fits 3 times 2 into 12 by 6.
    EXPECT_EQ(dotsOf(GroupSprite9x::create("frame", {14, 12}, "Skins")), 4 * 4);
    EXPECT_EQ(dotsOf(GroupSprite3x::create("bar", 14, "Skins")), 4);
    EXPECT_EQ(dotsOf(GroupSprite1x::createWithGroupName("frame0.pvr", {12, 6}, "Skins/")), 3 * 2);
}

TEST_F(GroupSpriteTest, MissingPicturesAreReportedAndTheSkinIsStillBuilt) {
    ExpectedAsserts asserts;
    // The third name holds printf directives, and the report must repeat them letter for letter.
    GroupSprite3x* bar = GroupSprite3x::create("bar0.pvr", "", "%s%n.pvr", 50, "Skins");
    EXPECT_EQ(piecesOf(bar)[2].size, Size(6, 6));
    EXPECT_EQ(asserts.take(), (Texts{"GroupSprite3x initWithFilesNamesName error, cant substract folder prefix?",
                                     "Image  not found!", "Image %s%n.pvr not found!"}));

    AutoreleasePool::drain();
    director->purgeCachedData();
    std::filesystem::remove_all(folder.path + "not_found");
    EXPECT_EQ(GroupSprite3x::create("a", 50, "F")->getLength(), 50);
    // Other reports may come before this one, so just the last is compared.
    EXPECT_EQ(asserts.take().back(), "Can't create GroupSprite3x. F/a0.pvr F/a1.pvr F/a2.pvr F");
    EXPECT_EQ(GroupSprite9x::create("a", {9, 9}, "F")->getSkinWidth(), 0);
    EXPECT_EQ(asserts.take().back(), "Can't create GroupSprite9x. a F");
    EXPECT_EQ(GroupSprite1x::createWithGroupName("a", {9, 9}, "F/")->getContentSize(), Size(9, 9));
    EXPECT_EQ(asserts.take(), Texts{"Image a not found!"});
}

}  // namespace
