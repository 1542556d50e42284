/*
 * Checks a textured band that follows a polyline, from its geometry to its pixels. The static
 * helpers that cross segments, sample Bezier curves and splines, and crop lines are tested on
 * plain points. Then curves are built from a frame or a file, and their mesh is read back as
 * polylines, one rail at a time, for comparison with isNear. Where input is refused, the test
 * takes the recorded messages right afterwards, so that each group of calls is matched with its
 * own texts.
 */
#include "UI/CommonWidgets/TexturedCurve/TexturedCurve.h"

#include <cmath>

#include "support/Screen.h"
#include "support/WidgetTest.h"

using namespace engine;
using Curve = TexturedCurve;
using Polyline = Curve::Polyline;

namespace {

// The four-iterator std::equal also fails when the lengths differ, so a missing or doubled vertex
// is noticed. A NaN coordinate fails too, because its distance is never below the limit. On
// failure only the actual points are printed.
testing::AssertionResult isNear(const Polyline& line, const Polyline& expected) {
    const auto close = [](Vec2 a, Vec2 b) { return a.distance(b) < 0.001f; };
    if (std::equal(line.begin(), line.end(), expected.begin(), expected.end(), close))
        return testing::AssertionSuccess();
    testing::AssertionResult failure = testing::AssertionFailure();
    for (const Vec2& point : line) failure << "(" << point.x << ", " << point.y << ") ";
    return failure;
}

class TexturedCurveTest : public WidgetTest {
protected:
    TexturedCurveTest() { folder.write("band.png", picture(20, 64)); }

    // 20 points wide, in a texture of 100 x 200.
    Curve* fromFrame(float height, const Polyline& line = {{0, 0}, {1, 1}}) {
        // The frame begins at (10, 100) in the 100 x 200 texture, so u runs from 0.1 to 0.3 and v
        // starts at 0.5, whatever the height.
        folder.write("atlas.png", picture(100, 200));
        Texture* texture = SpriteFactory::getTexture("atlas.png");
        return Curve::create(SpriteFrame::create(texture, {10, 100, 20, height}, false, {}, {}), line);
    }
    // Rail 0 is the left border, 1 the centre line, 2 the right border.
    static Polyline railOf(const Curve* curve, size_t rail, float Vertex::*x = &Vertex::x,
                           float Vertex::*y = &Vertex::y) {
        Polyline line;
        const std::vector<Vertex>& vertices = curve->getMesh().vertices;
        // Vertices lie in threes, one for each rail, so a step of 3 from the rail's index stays on
        // that rail. The member pointers choose whether positions or texture coordinates are read.
        for (size_t i = rail; i < vertices.size(); i += 3) line.emplace_back(vertices[i].*x, vertices[i].*y);
        return line;
    }
    static Polyline textureOf(const Curve* curve, size_t rail) { return railOf(curve, rail, &Vertex::u, &Vertex::v); }

    ExpectedAsserts asserts;
};

TEST_F(TexturedCurveTest, SegmentsCrossUpToTheirEnds) {
    EXPECT_EQ(intersection({0, 0}, {4, 4}, {0, 2}, {6, 2}), Vec2(2, 2));
    // A shared end point counts as a crossing.
    EXPECT_EQ(intersection({0, 0}, {4, 4}, {4, 4}, {9, 0}), Vec2(4, 4));
    // Segments on the same straight line have no single crossing, even though these two overlap.
    EXPECT_FALSE(intersection({0, 0}, {4, 4}, {1, 1}, {9, 9}));
    // The second segment passes at y = 5, beyond the first one's end at y = 4.
    EXPECT_FALSE(intersection({0, 0}, {0, 4}, {-1, 5}, {1, 5}));
    // The ends have a tiny tolerance: a gap of 5e-10 still counts as touching, one of 2e-9
    // doesn't.
    EXPECT_TRUE(intersection({-1, 0}, {0, 0}, {5e-10f, -1}, {5e-10f, 1}));
    EXPECT_FALSE(intersection({-1, 0}, {0, 0}, {2e-9f, -1}, {2e-9f, 1}));
}

TEST_F(TexturedCurveTest, SamplesBezierCurves) {
    // The curve proper starts and ends one unit inside the given ends, on the way to the control
    // point. Its middle is therefore 0.25 * (1, 0) + 0.5 * (100, 0) + 0.25 * (100, 99) = (75.25,
    // 24.75), not (75, 25).
    EXPECT_TRUE(isNear(Curve::getLineQuadBezier({0, 0}, {100, 0}, {100, 100}, 2),
                       {{0, 0}, {1, 0}, {75.25f, 24.75f}, {100, 99}, {100, 100}}));
    // The start is its own control point, so it has no inset and appears once. With 0 segments the
    // inset point before the end still comes.
    EXPECT_TRUE(isNear(Curve::getLineQuadBezier({0, 0}, {0, 0}, {0, 100}, 0), {{0, 0}, {0, 99}, {0, 100}}));
    // Here nothing is inset. At t = 0.5, x is 64 * 3/8 + 128 / 8 = 40 and y is 64 * 3/8 * 2 = 48.
    EXPECT_TRUE(isNear(Curve::getLineCubicBezier({0, 0}, {0, 64}, {64, 64}, {128, 0}, 4),
                       {{0, 0}, {11, 36}, {40, 48}, {81, 36}, {128, 0}}));
}

TEST_F(TexturedCurveTest, ControlPointsContinueTheStraightPieces) {
    // The first piece runs along y = 0 and the last along x = 30, so their extensions meet at (30,
    // 0).
    EXPECT_EQ(Curve::getQuadControlByFourPoints({0, 0}, {10, 0}, {30, 20}, {30, 60}), Vec2(30, 0));
    EXPECT_EQ(Curve::getQuadControlByFourPoints({0, 0}, {10, 0}, {30, 20}, {60, 20}), Vec2(10, 10));  // parallel
    Vec2 first, second;
    Curve::getCubicControlByFourPoints(first, second, {-5, 0}, {0, 0}, {260, 420}, {260, 500});
    EXPECT_TRUE(isNear({first, second}, {{140, 80}, {230, 260}}));
}

TEST_F(TexturedCurveTest, ASplinePassesItsPointsAndSwingsPastTheLast) {
    const PointArray controls{{0, 0}, {64, 0}};
    // Two steps go to each control. The first two reach (64, 0), the other two swing 7 beyond it
    // and come back.
    EXPECT_TRUE(
        isNear(Curve::getLineCardinalSpline(controls, -0.75f, 4), {{0, 0}, {32, 0}, {64, 0}, {71, 0}, {64, 0}}));
    EXPECT_EQ(Curve::getLineCardinalSpline(controls, -0.75f, 0), (Polyline{{0, 0}}));

    // Of these only the stretch between the inner points is left; an outer point that is one of them is not added.
    EXPECT_TRUE(isNear(Curve::getLineCardinalSplineByFourPoints({0, -64}, {0, 0}, {64, 0}, {64, -64}, 8),
                       {{0, 0}, {32, 14}, {64, 0}}));
    EXPECT_TRUE(isNear(Curve::getLineCardinalSplineByFourPoints({0, 0}, {0, 0}, {64, 0}, {64, 0}, 4),
                       {{0, 0}, {32, 0}, {64, 0}}));
    // With tension 0 the pull is weaker, and only the end has an outer point of its own, so the
    // middle rises by just 4.
    EXPECT_TRUE(isNear(Curve::getLineCardinalSplineByControlAndPoints({0, 0}, {{0, 0}, {64, 0}}, {64, -64}, 6, 0),
                       {{0, 0}, {32, 4}, {64, 0}}));
    EXPECT_TRUE(Curve::getLineCardinalSplineByControlAndPoints({}, {{1, 1}}, {}, 6, 0).empty());
    EXPECT_EQ(asserts.take(), Texts{"not enough pionts"});
}

TEST_F(TexturedCurveTest, CroppingKeepsTheDirectionAndNeedsTwoVertices) {
    Polyline line{{0, 0}, {10, 0}, {20, 0}, {30, 0}, {40, 0}};
    // The crop points are given against the line's direction, yet the result still runs from left
    // to right. The vertices at 10 and 30 give way to the crop points, and 20 stays between them.
    Curve::cropVertListByTwoPoints(line, {35, 0}, {9, 1});
    const Polyline cropped{{9, 1}, {20, 0}, {35, 0}};
    EXPECT_EQ(line, cropped);
    // (19, 0) and (21, 0) both lie nearest to the vertex at 20, which would leave a single one,
    // and NaN is near to none. The line must come through unchanged, since the second round uses
    // it again.
    for (const Vec2 to : {Vec2(21, 0), Vec2(NAN, 0)}) {
        Curve::cropVertListByTwoPoints(line, {19, 0}, to);
        EXPECT_EQ(line, cropped);
        EXPECT_EQ(asserts.take(), Texts{"fail to cropVertListByTwoPoints"});
    }
}

TEST_F(TexturedCurveTest, AVertexFallsAtEveryPassOverAFrame) {
    const Curve* curve = fromFrame(10);
    // The frame is 10 high, so cuts fall at 10, 20 and 40. The one due at 30 is already a vertex
    // and isn't doubled, and the piece of zero length at 25 is kept without a cut.
    EXPECT_TRUE(isNear(curve->splitFotNotRepeat({{0, 0}, {25, 0}, {25, 0}, {30, 0}, {45, 0}}),
                       {{0, 0}, {10, 0}, {20, 0}, {25, 0}, {25, 0}, {30, 0}, {40, 0}, {45, 0}}));
    // A frame without height can't set a cutting distance, so the line keeps its two vertices and
    // v stays at 0.5.
    EXPECT_TRUE(isNear(textureOf(fromFrame(0), 0), {{0.1f, 0.5f}, {0.1f, 0.5f}}));
}

TEST_F(TexturedCurveTest, AFrameRunsBackAndForthAndAFileOnAndOn) {
    const Curve* frame = fromFrame(50, {{0, 0}, {0, 100}});
    // The frame covers v from 0.5 to 0.75, drawn in by 0.0125 at both ends. The line is two frames
    // long, so v climbs for 50 units and then returns instead of jumping.
    EXPECT_TRUE(isNear(textureOf(frame, 2), {{0.3f, 0.5125f}, {0.3f, 0.7375f}, {0.3f, 0.5125f}}));

    const Curve* file = Curve::create("band.png", {{0, 0}, {0, 100}});
    // A file's texture repeats, so no vertex is added and v simply grows to 100 / 64 = 1.5625.
    EXPECT_TRUE(isNear(textureOf(file, 1), {{0.5f, 0}, {0.5f, 1.5625f}}));
    EXPECT_EQ(railOf(file, 0), (Polyline{{-10, 0}, {-10, 100}}));
    EXPECT_EQ(file->getContentSize(), Size(20, 200));
}

TEST_F(TexturedCurveTest, TheInsideOfASharpBendCollapses) {
    Curve* curve = Curve::create("band.png", {{0, 0}, {4, 0}, {4, 4}});
    // The rail on the inside would have its vertices at (0, 10), (-3.0711, 7.0711) and (-6, 4), in
    // the wrong order for such short pieces. All three move to their mean, (-3.0237, 7.0237). The
    // outer rail is left as it is.
    EXPECT_TRUE(isNear(railOf(curve, 0), Polyline(3, {-3.0237f, 7.0237f})));
    EXPECT_TRUE(isNear(railOf(curve, 2), {{0, -10}, {11.0711f, -7.0711f}, {14, 4}}));

    curve->reinit({{-50, 0}, {0, 0}, {4, 0}, {4, -4}, {4, -50}});
    const Vec2 fold(-3.0237f, -7.0237f);
    // Now the bend goes the other way and folds the right rail. Only the three vertices around the
    // bend merge; the far ends keep their own places.
    EXPECT_TRUE(isNear(railOf(curve, 2), {{-50, -10}, fold, fold, fold, {-6, -50}}));
}

TEST_F(TexturedCurveTest, RefusesWhatMakesNoBand) {
    EXPECT_FALSE(Curve::create(nullptr, {{0, 0}, {1, 1}}));
    EXPECT_FALSE(Curve::create("band.png", {{0, 0}}));
    EXPECT_FALSE(Curve::create("gone.png", {{0, 0}, {1, 1}}));
    EXPECT_EQ(asserts.take(), (Texts{"SpriteFrame is null", "not enough vertexes", "fail to create texture"}));

    Curve* curve = fromFrame(10);
    scene->addChild(curve);
    // The curve starts with a valid line, so this also shows that a refused one doesn't leave the
    // old band on the screen. The last line would need 1e9 cuts at a frame height of 10.
    for (const Polyline& line : {Polyline(), Polyline{{5, 5}}, Polyline{{0, 0}, {1e10f, 0}}}) {
        EXPECT_FALSE(curve->reinit(line));
        step();
        EXPECT_EQ(director->getRenderer()->getDrawnBatches(), 0u);
    }
}

TEST_F(TexturedCurveTest, DrawsThePictureAlongTheLineWhileItIsOnTheScreen) {
    openScreen();
    // Red marks the left half of the picture and green its first 8 rows, so a pixel's colour tells
    // both its side of the line and how far along it lies.
    folder.write("stripes.png",
                 picture(8, 16, [](int x, int y) { return Color3(x < 4 ? 255 : 0, y < 8 ? 255 : 0, 255); }));
    Curve* curve = Curve::create("stripes.png", {{0, 20}, {80, 20}});
    curve->setPosition(500, 0);
    scene->addChild(curve);
    drawFrame();
    EXPECT_EQ(director->getRenderer()->getDrawnBatches(), 0u);

    curve->setPosition(10, 10);
    for (int frame = 0; frame < 2; ++frame) drawFrame();
    // The band starts at x = 10 and the picture is 16 long, so 74 is four repeats later and must
    // show the same colours. The centre line is at y = 30 with 4 on either side, which leaves y =
    // 35 black.
    for (const int pass : {10, 74}) {
        EXPECT_EQ(rgbAt(pass + 4, 32), Color3(255, 255, 255));
        EXPECT_EQ(rgbAt(pass + 12, 32), Color3(255, 0, 255));
        EXPECT_EQ(rgbAt(pass + 4, 28), Color3(0, 255, 255));
        EXPECT_EQ(rgbAt(pass + 4, 35), Color3());
    }
}

}  // namespace
