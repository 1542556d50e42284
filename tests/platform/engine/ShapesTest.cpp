/*
 * Draws lines, points, filled areas and progress pictures, then reads single pixels back to see
 * where they end. Each test opens the screen, puts one node into a new scene, draws a frame and
 * compares colours, with y counted upwards. Shapes pile up in a DrawNode until clear, so later
 * checks see the earlier shapes as well.
 */
#include "engine/Shapes.h"

#include <cmath>

#include "EngineTest.h"
#include "support/Screen.h"

using namespace engine;

namespace {
const Color4 red{255, 0, 0, 255}, black{0, 0, 0, 255};
const Color4F redPaint{1, 0, 0, 1}, greenPaint{0, 1, 0, 1};
}  // namespace

TEST(DrawNode, LinesAndPointsKeepTheirWidth) {
    openScreen();
    DrawNode* shapes = DrawNode::create();
    // The uneven scale moves the ends but must not thicken the strokes: 2.125 * 4 = 8.5 is the
    // middle of row 8 and 0.5625 * 8 = 4.5 the middle of column 4, and their neighbours stay
    // black. The point at 8 * 8 = 64 with size 6 covers columns 61 to 66.
    shapes->setScale(8, 4);
    shapes->setOpacity(10);  // no tint
    runNewScene()->addChild(shapes);
    shapes->drawLine({1, 2.125f}, {4, 2.125f}, redPaint);  // 8 to 32, in the row 8
    shapes->drawLine({0.5625f, 0}, {0.5625f, 8}, redPaint);
    shapes->drawPoint({8, 5}, 6, redPaint);
    drawFrame();
    EXPECT_EQ(colorAt(8, 8), red);
    EXPECT_EQ(colorAt(31, 8), red);
    EXPECT_EQ(colorAt(32, 8), black);
    EXPECT_EQ(colorAt(20, 9), black);
    EXPECT_EQ(colorAt(20, 7), black);
    EXPECT_EQ(colorAt(4, 20), red);
    EXPECT_EQ(colorAt(3, 20), black);
    EXPECT_EQ(colorAt(5, 20), black);
    for (const int x : {61, 66}) EXPECT_EQ(colorAt(x, 20), red) << x;
    for (const int x : {60, 67}) EXPECT_EQ(colorAt(x, 20), black) << x;

    shapes->clear();
    drawFrame();
    EXPECT_EQ(colorAt(8, 8), black);
}

TEST(DrawNode, FillsAreasInOrder) {
    openScreen();
    DrawNode* shapes = DrawNode::create();
    runNewScene()->addChild(shapes);
    const Vec2 corners[] = {{0, 0}, {20, 0}, {20, 20}, {0, 20}};
    shapes->drawSolidPolygon(corners, 4, greenPaint);
    shapes->drawSolidCircle({50.5f, 30.5f}, 10, 0, 100, redPaint);
    // Four segments make a diamond; the flag adds one line, from the centre to the corner at x
    // 70.5.
    shapes->drawCircle({50.5f, 30.5f}, 20, 0, 4, true, redPaint);
    drawFrame();
    EXPECT_EQ(colorAt(19, 19), Color4(0, 255, 0, 255));
    EXPECT_EQ(colorAt(20, 20), black);
    for (const int x : {41, 58}) EXPECT_EQ(colorAt(x, 30), red) << x;
    // Inside the square around the filled circle, but about 11.3 from its centre and so beyond the
    // radius of 10.
    EXPECT_EQ(colorAt(42, 38), black);
    EXPECT_EQ(colorAt(65, 30), red);    // the line from the centre
    EXPECT_EQ(colorAt(35, 30), black);  // none there

    // The corners come in reverse order and must still span 10 to 20. The rectangle joins what is
    // already there, and the new position moves both by one.
    shapes->drawSolidRect({20, 20}, {10, 10}, redPaint);
    shapes->setPosition(1, 0);
    drawFrame();
    EXPECT_EQ(colorAt(11, 10), red);
    EXPECT_EQ(colorAt(10, 10), Color4(0, 255, 0, 255));

    // More than one command takes.
    shapes->clear();
    for (int i = 0; i < 20000; ++i) shapes->drawLine({0, 5.5f}, {20, 5.5f}, greenPaint);
    // Added last, so it has to cover the green lines even when the shapes are split over several
    // commands.
    shapes->drawLine({0, 5.5f}, {20, 5.5f}, redPaint);
    drawFrame();
    EXPECT_EQ(colorAt(10, 5), red);
}

TEST(ProgressTimer, SweepsClockwiseFromTheTop) {
    openScreen();
    const auto texture = makeTexture(1, {red});
    Sprite* sprite = Sprite::createWithTexture(texture, {0, 0, 40, 20});
    ProgressTimer* timer = ProgressTimer::create(sprite);
    EXPECT_EQ(timer->getContentSize(), Size(40, 20));
    EXPECT_EQ(timer->getPercentage(), 0);
    timer->setPosition(20, 10);
    runNewScene()->addChild(timer);
    // Eight points around the centre, clockwise from just right of the top.
    const Vec2 around[] = {{21, 19}, {39, 19}, {39, 1}, {21, 1}, {18, 1}, {1, 1}, {1, 18}, {18, 18}};
    const struct {
        float percentage;
        // How many of the points, counted in order, are red. The pairs 24 and 26, 49 and 51, 74
        // and 76 lie on either side of a quarter turn. Negative values and NAN show nothing,
        // infinity shows the whole.
        int shown;
    } table[] = {{0, 0},  {-5, 0}, {NAN, 0}, {5, 1},  {24, 2},  {26, 2},      {49, 4},
                 {51, 4}, {74, 6}, {76, 6},  {95, 7}, {100, 8}, {INFINITY, 8}};
    for (const auto& row : table) {
        timer->setPercentage(row.percentage);
        drawFrame();
        for (int i = 0; i < 8; ++i) {
            const auto [x, y] = std::pair(static_cast<int>(around[i].x), static_cast<int>(around[i].y));
            EXPECT_EQ(colorAt(x, y), i < row.shown ? red : black) << row.percentage << " " << x << " " << y;
        }
    }
    // The value is kept as given; only the drawing limits it.
    EXPECT_EQ(timer->getPercentage(), INFINITY);
    EXPECT_EQ(ProgressTimer::create(nullptr), nullptr);
}

TEST(ProgressTimer, ShowsTheRightPartOfThePicture) {
    openScreen();
    const auto texture = makeTexture(2, {red, {0, 255, 0, 255}, {0, 0, 255, 255}, {255, 255, 255, 255}});
    Sprite* sprite = Sprite::createWithTexture(texture);
    ProgressTimer* timer = ProgressTimer::create(sprite);
    timer->setScale(10);
    timer->setPosition(10, 10);
    timer->setPercentage(75);
    timer->setOpacity(128);
    runNewScene()->addChild(timer);
    drawFrame();
    // Blended over opaque black: 255 * 128 / 255 = 128 for green, and 128 * 128 / 255 + 127 = 191
    // for alpha. The missing quarter is the upper left one, where red would be.
    EXPECT_EQ(colorAt(15, 15), Color4(0, 128, 0, 191));
    EXPECT_EQ(colorAt(15, 5), Color4(128, 128, 128, 191));
    EXPECT_EQ(colorAt(5, 5), Color4(0, 0, 128, 191));
    EXPECT_EQ(colorAt(5, 15), black);
}
