/*
 * Finds nearest points and intersections for segments, lines, polygons and rays by their x and y.
 * The polygon functions walk the edges and hand each one to a segment function, keeping the
 * nearest result. The ray search treats the ray as a full line first and drops hits behind the
 * origin afterwards. A missing intersection travels as NaN coordinates.
 */
#include "Utils/MathUtils2d.h"

#include <cfloat>
#include <cmath>
#include <limits>

using engine::Ray;
using engine::Vec3;

namespace {

constexpr float parallel = 1e-10f;
constexpr float nan = std::numeric_limits<float>::quiet_NaN();
// NaN isn't equal even to itself, so test for it with isNowhere, not with ==.
const Vec3 nowhere(nan, nan, nan);

bool isNowhere(const Vec3& p) { return std::isnan(p.x) || std::isnan(p.y) || std::isnan(p.z); }

float dot(const Vec3& a, const Vec3& b) { return a.x * b.x + a.y * b.y; }

// A place on the way from a point, in the plane.
Vec3 along(const Vec3& from, const Vec3& way, float t) { return {from.x + way.x * t, from.y + way.y * t, 0}; }

// Whether the ranges a1..a2 and b1..b2 have nothing in common.
bool apart(float a1, float a2, float b1, float b2) {
    // Either range may come with its ends swapped. Ranges that only touch are not apart.
    const float low = a2 < a1 ? a2 : a1;
    const float high = a2 < a1 ? a1 : a2;
    return b1 > b2 ? high < b2 || b1 < low : high < b1 || b2 < low;
}

}  // namespace

Vec3 MathUtils2d::closest_point_on_segment_from_point(Vec3 a, Vec3 b, Vec3 p) {
    const Vec3 way = b - a;
    const float t = dot(p - a, way);
    const float square = dot(way, way);
    // Also catches a segment of no length, where t is 0, before anything is divided.
    if (t <= 0) return {a.x, a.y, 0};
    // t is still multiplied by the squared length: for (0, 0) to (10, 0) and the point (4, 3) it
    // is 40 of 100, which gives (4, 0).
    return square <= t ? Vec3(b.x, b.y, 0) : along(a, way, t / square);
}

Vec3 closest_point_on_line_from_point(Vec3 a, Vec3 b, Vec3 p) {
    const Vec3 way = b - a;
    // Not held between a and b, so the foot may lie beyond them. The two must differ, or the
    // result is NaN.
    return along(a, way, dot(p - a, way) / dot(way, way));
}

bool MathUtils2d::point_in_polygon(Vec3 p, const Polygon& polygon) {
    if (polygon.size() < 3) return false;
    bool inside = false;
    Vec3 previous = polygon.back();
    for (const Vec3& corner : polygon) {
        // An edge owns its lower end but not its upper one, so a corner shared by two rising edges
        // counts once. Level edges never cross, which also keeps the division below from a zero
        // divisor.
        const bool crosses = (corner.y <= p.y && p.y < previous.y) || (previous.y <= p.y && p.y < corner.y);
        if (crosses && p.x - corner.x < (previous.x - corner.x) * (p.y - corner.y) / (previous.y - corner.y)) {
            // Each crossing to the right of p flips the answer; an odd number means inside.
            inside = !inside;
        }
        previous = corner;
    }
    return inside;
}

Vec3 MathUtils2d::closest_point_on_polygon_edge_from_point(const Polygon& polygon, Vec3 p) {
    if (polygon.size() < 2) return p;
    // The candidates have z = 0 and distance counts z too, so a height left in p would distort the
    // comparison.
    p.z = 0;
    Vec3 best(FLT_MAX, FLT_MAX, FLT_MAX);
    float shortest = FLT_MAX;
    Vec3 previous = polygon.back();
    for (const Vec3& corner : polygon) {
        const Vec3 candidate = closest_point_on_segment_from_point(corner, previous, p);
        const float distance = candidate.distance(p);
        if (distance < shortest) {
            shortest = distance;
            best = candidate;
        }
        previous = corner;
    }
    return best;
}

Vec3 MathUtils2d::closest_point_on_polygon_from_point(const Polygon& polygon, Vec3 p) {
    // Here p comes back with its own z, while a point on the edge has z = 0.
    if (polygon.size() < 3 || point_in_polygon(p, polygon)) return p;
    return closest_point_on_polygon_edge_from_point(polygon, p);
}

bool intersect(float x1, float y1, float x2, float y2, float x3, float y3, float x4, float y4, float& ix, float& iy) {
    // A quick test of the bounding boxes. It also ensures that segments on one line overlap before
    // they get through below.
    if (apart(x1, x2, x3, x4) || apart(y1, y2, y3, y4)) return false;
    const float ax = x2 - x1, ay = y2 - y1;
    const float bx = x3 - x4, by = y3 - y4;
    const float cx = x1 - x3, cy = y1 - y3;
    // For (0, 0)-(4, 0) and (1, -1)-(1, 1), f = 8, d = 2 and e = 4: the meeting point is a quarter
    // along the first and halfway along the second, at (1, 0).
    const float f = bx * ay - ax * by;
    const float d = by * cx - bx * cy;
    const float e = ax * cy - ay * cx;
    // Both fractions d / f and e / f must lie in 0..1.
    const auto outside = [f](float part) { return f > 0 ? part < 0 || part > f : part > 0 || part < f; };
    // Compared without dividing, since f may be 0; then only d = e = 0 passes, which means one
    // common line.
    if (outside(d) || outside(e)) return false;
    if (std::fabs(f) <= parallel) {
        ix = x3;
        iy = y3;
    } else {
        const float part = d / f;
        ix = ax * part + x1;
        iy = ay * part + y1;
    }
    return true;
}

Vec3 MathUtils2d::segments_intersection(const Vec3& a1, const Vec3& a2, const Vec3& b1, const Vec3& b2) {
    Vec3 point;
    return intersect(a1.x, a1.y, a2.x, a2.y, b1.x, b1.y, b2.x, b2.y, point.x, point.y) ? point : nowhere;
}

Vec3 MathUtils2d::intersection_point_segment_with_line(const Vec3& s1, const Vec3& s2, const Vec3& l1, const Vec3& l2) {
    const Vec3 foot1 = closest_point_on_line_from_point(l1, l2, s1);
    const Vec3 foot2 = closest_point_on_line_from_point(l1, l2, s2);
    const Vec3 segment = s2 - s1;
    const Vec3 line = foot2 - foot1;
    const Vec3 gap = s1 - foot1;
    const float denominator = segment.x * line.y - line.x * segment.y;
    Vec3 point;
    if (std::fabs(denominator) > parallel) {
        // For (0, 2)-(2, -2) and the x axis the feet are (0, 0) and (2, 0), so the fraction is 4 /
        // 8 and the point (1, 0).
        point = along(s1, segment, (line.x * gap.y - gap.x * line.y) / denominator);
    } else {
        // Parallel, or so upright on the line that both feet are one.
        const float c = gap.x * segment.y - segment.x * gap.y;
        point = std::fabs(c) <= parallel || std::trunc(c) == 0 ? foot1 : foot2;
    }
    // A point on the segment has distances to its ends that add up to the length: on 0..4, a hit
    // at 5 gives 5 + 1 - 4 = 2 and is dropped. NaN fails the comparison as well, so a line of two
    // equal points ends as nowhere.
    return point.distance(s1) + point.distance(s2) - s1.distance(s2) <= 1e-7f ? point : nowhere;
}

Vec3 MathUtils2d::intersection_point_ray_with_polygon(const Polygon& polygon, const Ray& ray) {
    Vec3 nearest = nowhere;
    float shortest = FLT_MAX;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const Vec3 hit = intersection_point_segment_with_line(polygon[i], polygon[(i + 1) % polygon.size()], ray.origin,
                                                              ray.origin + ray.direction);
        if (isNowhere(hit)) continue;
        // With a direction of unit length in the plane, the unit vector to a hit differs from it
        // by about 0 ahead and 2 behind, so the limit of 1 tells them apart.
        const float distance = hit.distance(ray.origin);
        // A hit behind the origin lies the other way.
        if (distance <= shortest && (hit - ray.origin).getNormalized().distance(ray.direction) <= 1) {
            shortest = distance;
            nearest = hit;
        }
    }
    return nearest;
}
