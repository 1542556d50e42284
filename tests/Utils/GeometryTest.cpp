/*
 * Checks the flat geometry helpers, angles, quaternions and matrices against results worked out by
 * hand. The 2d functions take Vec3 but calculate in x and y, so many cases carry an odd z to show
 * what becomes of it. A missing intersection is reported as a point of NaNs, which isNowhere()
 * recognises. Exact comparison is used where the values are exact in binary, and a tolerance where
 * sines or roots come in.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "Utils/GameUtils/GameUtils.h"
#include "Utils/MathUtils2d.h"

using engine::Mat4;
using engine::Quaternion;
using engine::Vec2;
using engine::Vec3;

namespace engine {
// These two must be in the namespace of their types, or googletest doesn't find them and prints
// raw bytes in its messages.
void PrintTo(const Vec3& v, std::ostream* out) { *out << "(" << v.x << ", " << v.y << ", " << v.z << ")"; }
void PrintTo(const Quaternion& q, std::ostream* out) {
    *out << "(" << q.x << ", " << q.y << ", " << q.z << ", " << q.w << ")";
}
}  // namespace engine

namespace {

// The last corner is joined to the first, so the closing edge isn't written out.
const MathUtils2d::Polygon triangle = {{0, 0, 0}, {10, 0, 0}, {0, 10, 0}};
const MathUtils2d::Polygon square = {{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}};

// NaN is unequal even to itself, so comparing with == would never succeed.
bool isNowhere(const Vec3& p) { return std::isnan(p.x) && std::isnan(p.y) && std::isnan(p.z); }

// Compares the components, so q and -q count as different although they are the same rotation. The
// signs in the expected values therefore matter.
bool near(const Quaternion& a, const Quaternion& b) {
    return std::fabs(a.x - b.x) + std::fabs(a.y - b.y) + std::fabs(a.z - b.z) + std::fabs(a.w - b.w) < 1e-5f;
}

}  // namespace

TEST(MathUtils2d, FindsTheClosestPoints) {
    const Vec3 a(1, 1, 5), b(3, 1, 5);
    // The nearest place is held between the ends: x is 0, 2 and 9, and the results are 1, 2 and 3.
    // The z of both ends is 5, but the result lies at 0.
    EXPECT_EQ(MathUtils2d::closest_point_on_segment_from_point(a, b, {0, 4, 9}), Vec3(1, 1, 0));
    EXPECT_EQ(MathUtils2d::closest_point_on_segment_from_point(a, b, {2, 4, 9}), Vec3(2, 1, 0));
    EXPECT_EQ(MathUtils2d::closest_point_on_segment_from_point(a, b, {9, 4, 9}), Vec3(3, 1, 0));
    EXPECT_EQ(MathUtils2d::closest_point_on_segment_from_point(a, a, {9, 4, 9}), Vec3(1, 1, 0));
    // Unlike the segment, the line isn't limited to its two points, so x stays 9.
    EXPECT_EQ(closest_point_on_line_from_point(a, b, {9, 4, 9}), Vec3(9, 1, 0));

    // A point inside comes back untouched, with its z, while one outside is moved to the border at
    // z 0.
    EXPECT_EQ(MathUtils2d::closest_point_on_polygon_from_point(triangle, {1, 2, 3}), Vec3(1, 2, 3));
    EXPECT_EQ(MathUtils2d::closest_point_on_polygon_from_point(triangle, {5, -2, 3}), Vec3(5, 0, 0));
    EXPECT_EQ(MathUtils2d::closest_point_on_polygon_edge_from_point(triangle, {1, 2, 0}), Vec3(0, 2, 0));
    // The centre is equally far from all four edges. The answer lies on the edge from the last
    // corner to the first, so that one is tried first and a tie doesn't replace it.
    EXPECT_EQ(MathUtils2d::closest_point_on_polygon_edge_from_point(square, {0, 0, 0}), Vec3(-1, 0, 0)) << "the first";
    EXPECT_EQ(MathUtils2d::closest_point_on_polygon_edge_from_point({a, b}, {2, 0, 0}), Vec3(2, 1, 0));
    // A single corner has no edge, and the point itself is returned.
    EXPECT_EQ(MathUtils2d::closest_point_on_polygon_edge_from_point({a}, {2, 0, 7}), Vec3(2, 0, 7));
}

TEST(MathUtils2d, KnowsWhatLiesInside) {
    // Points on the two legs count as inside. The last point is level with the top corner, where
    // counting crossed edges easily goes wrong.
    const std::pair<Vec3, bool> cases[] = {{{1, 1, 0}, true},  {{0, 0, 0}, true},   {{5, 0, 0}, true},
                                           {{6, 6, 0}, false}, {{-1, 5, 0}, false}, {{1, 10, 0}, false}};
    for (const auto& [point, inside] : cases) {
        EXPECT_EQ(MathUtils2d::point_in_polygon(point, triangle), inside) << testing::PrintToString(point);
    }
    // Two corners enclose nothing, even for a point right between them.
    EXPECT_FALSE(MathUtils2d::point_in_polygon({0, 0, 0}, {{-1, -1, 0}, {1, 1, 0}}));
}

TEST(MathUtils2d, IntersectsSegments) {
    struct {
        Vec3 a1, a2, b1, b2;
        bool meet;
        Vec3 point;
    } const cases[] = {
        {{0, 0, 0}, {2, 2, 0}, {0, 2, 0}, {2, 0, 0}, true, {1, 1, 0}},
        {{2, 2, 0}, {0, 0, 0}, {2, 0, 0}, {0, 2, 0}, true, {1, 1, 0}},
        {{0, 0, 0}, {1, 1, 0}, {1, 1, 0}, {2, 0, 0}, true, {1, 1, 0}},
        {{0, 0, 0}, {2, 0, 0}, {1, 0, 0}, {3, 0, 0}, true, {1, 0, 0}},  // overlapping
        {{0, 0, 0}, {2, 0, 0}, {0, 1, 0}, {2, 1, 0}, false, {}},        // parallel
        {{0, 0, 0}, {2, 0, 0}, {3, 0, 0}, {4, 0, 0}, false, {}},
        {{0, 0, 0}, {1, 1, 0}, {0, 2, 0}, {2, 0.5f, 0}, false, {}},
    };
    // Segments that overlap from x 1 to 2 give the start of the overlap. In the last case the
    // lines would meet at x = 8 / 7, just past the end of the first segment at 1, so there is no
    // point.
    for (const auto& c : cases) {
        const Vec3 point = MathUtils2d::segments_intersection(c.a1, c.a2, c.b1, c.b2);
        EXPECT_TRUE(c.meet ? point == c.point : isNowhere(point)) << testing::PrintToString(point);
    }
}

TEST(MathUtils2d, IntersectsSegmentsWithLinesAndRaysWithPolygons) {
    const Vec3 o(0, 0, 0), right(5, 0, 0);
    EXPECT_EQ(MathUtils2d::intersection_point_segment_with_line({1, -1, 0}, {1, 1, 0}, o, right), Vec3(1, 0, 0));
    // The crossing at x 10 lies beyond both o and right, which shows that they define an endless
    // line, while the first two points limit the segment.
    EXPECT_EQ(MathUtils2d::intersection_point_segment_with_line({9, -1, 0}, {11, 1, 0}, o, right), Vec3(10, 0, 0));
    EXPECT_TRUE(isNowhere(MathUtils2d::intersection_point_segment_with_line({1, 1, 0}, {1, 2, 0}, o, right)));
    EXPECT_TRUE(isNowhere(MathUtils2d::intersection_point_segment_with_line({1, 1, 0}, {2, 1, 0}, o, right)));

    const auto hit = [](const MathUtils2d::Polygon& polygon, Vec3 from, Vec3 direction) {
        return MathUtils2d::intersection_point_ray_with_polygon(polygon, {from, direction});
    };
    // From inside, the ray gives the place where it leaves the polygon.
    EXPECT_EQ(hit(square, {0, 0, 0}, {1, 0, 0}), Vec3(1, 0, 0));
    EXPECT_EQ(hit(square, {0, 0, 0}, {0, -1, 0}), Vec3(0, -1, 0));
    EXPECT_EQ(hit(square, {-5, 0, 0}, {1, 0, 0}), Vec3(-1, 0, 0)) << "the nearer one";
    EXPECT_TRUE(isNowhere(hit(square, {-5, 0, 0}, {-1, 0, 0})));
    EXPECT_TRUE(isNowhere(hit({}, {0, 0, 0}, {1, 0, 0})));
}

TEST(Rotation, TurnsPicturesTowardsPlaces) {
    // Zero points down from (1, 1), and the angle grows clockwise: left is 90 and up is 180, while
    // right is -90. The z of 9 plays no part.
    const std::pair<Vec3, float> cases[] = {{{1, 0, 9}, 0}, {{0, 1, 9}, 90}, {{1, 2, 9}, 180}, {{2, 1, 9}, -90}};
    for (const auto& [to, angle] : cases) EXPECT_NEAR(GameUtils::angleTo({1, 1, 0}, to), angle, 1e-3);
    // A single turn is added or taken off, so 600 gives 240. Both limits are left as they are.
    const std::pair<float, float> angles[] = {{540, 180}, {-181, 179}, {600, 240}, {180, 180}, {-180, -180}};
    for (const auto& [angle, inRange] : angles) EXPECT_EQ(GameUtils::angleToRange_minus180_plus180(angle), inRange);
}

TEST(Rotation, EasesInAndOut) {
    // The curve is 3t² - 2t³: for 0.25 that is 0.1875 - 0.03125 = 0.15625. Outside 0 to 1 it stays
    // at the nearer end.
    const std::pair<float, float> cases[] = {{-3, 0}, {0, 0}, {0.25f, 0.15625f}, {0.5f, 0.5f}, {0.75f, 0.84375f},
                                             {1, 1},  {7, 1}};
    for (const auto& [t, value] : cases) {
        EXPECT_EQ(GameUtils::movement_0_1_WithUniformAccelerationAndDeceleration(t), value);
    }
    EXPECT_EQ(GameUtils::getProjectedPointOnLineFast({7, 5}, {1, 1}, {2, 1}), Vec2(7, 1));
    // Two equal points give no direction, and the division of zero by zero ends in NaN.
    EXPECT_TRUE(std::isnan(GameUtils::getProjectedPointOnLineFast({7, 5}, {1, 1}, {1, 1}).x));
}

TEST(Rotation, ConvertsAnglesAndQuaternions) {
    const Quaternion quarter = GameUtils::quaternionFromRotation3D({0, 0, 90});
    // A turn of 90 about z gives a negative z component, while the same turn about x gives a
    // positive one. Reading the quaternion back yields -90, not 90, so the pair doesn't round-trip
    // on z.
    EXPECT_TRUE(near(quarter, {0, 0, -0.7071068f, 0.7071068f})) << testing::PrintToString(quarter);
    EXPECT_NEAR(GameUtils::rotation3DFromQuaternion(quarter).z, -90, 1e-3);
    EXPECT_TRUE(near(GameUtils::quaternionFromRotation3D({90, 0, 0}), {0.7071068f, 0, 0, 0.7071068f}));
    EXPECT_TRUE(near(GameUtils::quaternionFromRotation3D({90, 90, 0}), {0.5f, 0.5f, -0.5f, 0.5f}));

    struct {
        Vec3 from, to;
        Quaternion turn;
    } const cases[] = {
        {{1, 0, 0}, {2, 0, 0}, {}},
        {{1, 0, 0}, {0, 3, 0}, {0, 0, 0.7071068f, 0.7071068f}},
        {{1, 0, 0}, {-1, 0, 0}, {0, 0, -1, 0}},
        {{0, 2, 0}, {0, -1, 0}, {-1, 0, 0, 0}},
    };
    // The lengths of the vectors don't matter, only their directions. Opposite vectors have no
    // axis of their own, so one at right angles is picked, and w = 0 makes it a half turn.
    for (const auto& c : cases) {
        const Quaternion turn = GameUtils::rotationFromVectorToVector(c.from, c.to);
        EXPECT_TRUE(near(turn, c.turn)) << testing::PrintToString(turn);
    }
}

TEST(Matrices, InterpolateAndCompareByBytes) {
    Mat4 a, b;
    a.translate({2, 4, 0});
    b.translate({4, 8, 0});
    Mat4 middle;
    middle.translate({3, 6, 0});
    EXPECT_TRUE(GameUtils::isMatEquals(GameUtils::lerpMat(a, b, 0.5f), middle));
    // A factor below 0 is held at the first matrix, and NaN ends up at the second.
    EXPECT_TRUE(GameUtils::isMatEquals(GameUtils::lerpMat(a, b, -1), a));
    EXPECT_TRUE(GameUtils::isMatEquals(GameUtils::lerpMat(a, b, NAN), b));

    Mat4 scaled;
    scaled.translate({2, 4, 0});
    scaled.scale({3, 3, 3});
    // The x movement of 2 comes out multiplied by the scale, 2 * 3 = 6, even with a factor of 0.
    EXPECT_EQ(GameUtils::lerpMat(scaled, scaled, 0).m[12], 6) << "the movement is scaled";

    Mat4 zero = Mat4::zero();
    EXPECT_TRUE(GameUtils::isMatZero(zero));
    // Negative zero equals zero as a number but has its sign bit set, so the comparison by bytes
    // tells them apart.
    zero.m[5] = -0.0f;
    EXPECT_FALSE(GameUtils::isMatZero(zero));
}
