/*
 * Checks the arithmetic of rectangles, matrices, quaternions, vectors and point arrays against
 * results worked out by hand, or by undoing an operation and comparing with the start. Results
 * that pass through angles or inverses are compared with a small tolerance.
 */
#include "engine/Geometry.h"

#include <cmath>

#include "EngineTest.h"
#include "engine/Hooks.h"

using namespace engine;

namespace {

const float pi = 3.14159265f;

void expectNear(const Vec2& actual, const Vec2& expected) {
    EXPECT_TRUE(actual.fuzzyEquals(expected, 1e-4f)) << actual.x << ", " << actual.y;
}

}  // namespace

TEST(Geometry, RectanglesIncludeTheirEdges) {
    const Rect r(10, 20, 30, 40);
    for (const Vec2& inside : {Vec2(10, 20), Vec2(40, 60), Vec2(25, 40)}) EXPECT_TRUE(r.containsPoint(inside));
    // Every comparison with NAN is false, so the test for "inside" must be one that has to
    // succeed, not one that rules points out.
    for (const Vec2& outside : {Vec2(9.99f, 20), Vec2(40, 60.01f), Vec2(NAN, 40), Vec2(25, NAN)}) {
        EXPECT_FALSE(r.containsPoint(outside));
    }
    EXPECT_TRUE(r.intersectsRect({40, 60, 5, 5}));
    EXPECT_FALSE(r.intersectsRect({40.01f, 20, 5, 5}));
}

TEST(Geometry, MatrixStepsMultiplyOnTheRightAndInvert) {
    Mat4 m;
    // The step added last acts on the point first: (1, 1) is scaled to (2, 3), turned to (-3, 2)
    // and moved to (97, 52).
    m.translate({100, 50, 0});
    m.rotate({0, 0, 1}, pi / 2);
    m.scale({2, 3, 1});
    expectNear(m.apply(Vec2(1, 1)), {97, 52});  // scaled, turned, moved

    Mat4 inverse;
    ASSERT_TRUE(m.inverse(&inverse));
    expectNear(inverse.apply(Vec2(97, 52)), {1, 1});
    // The perspective fills the bottom row too, so an inverse meant for affine matrices would not
    // do.
    Mat4 tilted = Mat4::perspective(60, 1.5f, 1, 100) * m;
    tilted.rotate({1, 2, 3}, 0.7f);
    ASSERT_TRUE(tilted.inverse(&inverse));
    const Mat4 identity = tilted * inverse;
    // Indices 0, 5, 10 and 15 are the diagonal.
    for (int i = 0; i < 16; ++i) EXPECT_NEAR(identity.m[i], i % 5 == 0 ? 1 : 0, 1e-4) << i;

    // A scale of 0 flattens the matrix, so no inverse exists; the result is filled with NAN.
    m.scale({0, 1, 1});
    EXPECT_FALSE(m.inverse(&inverse));
    for (const float value : inverse.m) EXPECT_TRUE(std::isnan(value));
}

TEST(Geometry, DecomposedMatricesCanBePutTogetherAgain) {
    // Turns close to half a circle give a rotation matrix with a negative trace, which needs
    // another way to the quaternion than small turns do.
    for (const Quaternion& turn : {Quaternion({0, 0, 1}, 0.5f), Quaternion({1, 0, 0}, 3), Quaternion({0, 1, 0}, -2.9f),
                                   Quaternion({1, -2, 3}, 3.1f), Quaternion({0, 0, 1}, pi)}) {
        for (const Vec3& size : {Vec3(1, 1, 1), Vec3(2, 0.5f, 3), Vec3(2, 2, -1)}) {
            Mat4 m;
            m.translate({4, 5, 6});
            m.rotate(turn);
            m.scale(size);
            Vec3 scale, translation;
            Quaternion rotation;
            m.decompose(&scale, &rotation, &translation);
            Mat4 again;
            again.translate(translation);
            again.rotate(rotation);
            again.scale(scale);
            // Compares the matrices and not their parts, since a mirrored matrix can be split in
            // more than one way.
            for (int i = 0; i < 16; ++i) EXPECT_NEAR(again.m[i], m.m[i], 1e-4) << i;
        }
    }
}

TEST(Geometry, QuaternionsTurnTheShortWay) {
    // A quaternion and its negative mean the same turn. Both must lead through 90 / 3 = 30
    // degrees, not the long way round.
    const Quaternion none, quarter({0, 0, 1}, pi / 2), back(-quarter.x, -quarter.y, -quarter.z, -quarter.w);
    for (const Quaternion& to : {quarter, back}) {
        Mat4 m;
        m.rotate(Quaternion::slerp(none, to, 1 / 3.f));
        expectNear(m.apply(Vec2(1, 0)), {std::cos(pi / 6), std::sin(pi / 6)});
    }
    // The angle between equal quaternions is 0, and dividing by its sine would give NAN.
    EXPECT_EQ(Quaternion::slerp(none, none, 0.5f), none);
}

TEST(Geometry, AffineTransformBoundsARotatedRectangle) {
    // How frames turned a quarter in their texture are found.
    const Rect box = AffineTransform().translate(110, 0).rotate(1.57079633f).apply(Rect(1, 2, 30, 40));
    EXPECT_TRUE(box.fuzzyEquals({68, 1, 40, 30}, 1e-4f));
}

TEST(Geometry, VectorsNormaliseTurnAndAskTheGameForRoots) {
    Vec2 zero;
    zero.normalize();
    EXPECT_EQ(zero, Vec2());
    Vec3 x(1, 0, 0);
    x.cross({0, 1, 0});
    EXPECT_EQ(x, Vec3(0, 0, 1));
    Vec2 p(3, 1);
    p.rotate({1, 1}, pi / 2);
    expectNear(p, {1, 3});

    // The hook is shared by the whole process, so it is put back before the last check.
    const auto root = hooks().math.sqrt;
    hooks().math.sqrt = [](double) { return 7.0; };
    EXPECT_EQ(Vec2(3, 4).length(), 7);
    hooks().math.sqrt = root;
    EXPECT_EQ(Vec2(3, 4).length(), 5);
}

TEST(Geometry, PointArrayClampsItsIndex) {
    const PointArray points{{1, 2}, {3, 4}};
    EXPECT_EQ(points.at(-5), Vec2(1, 2));
    EXPECT_EQ(points.at(9), Vec2(3, 4));
    EXPECT_EQ(PointArray().at(0), Vec2());
}
