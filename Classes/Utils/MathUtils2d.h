#pragma once

#include <vector>

#include "engine/Camera.h"

// Geometry of the plane z = 0, on the engine's 3D vectors. A polygon closes from its last point to its first. Where
// there is no intersection, all three coordinates of the result are NaN.
class MathUtils2d {
public:
    using Vec3 = engine::Vec3;
    using Polygon = std::vector<Vec3>;

    static Vec3 closest_point_on_segment_from_point(Vec3 a, Vec3 b, Vec3 p);
    static bool point_in_polygon(Vec3 p, const Polygon& polygon);
    static Vec3 closest_point_on_polygon_edge_from_point(const Polygon& polygon, Vec3 p);
    static Vec3 closest_point_on_polygon_from_point(const Polygon& polygon, Vec3 p);  // p itself when it lies inside

    static Vec3 segments_intersection(const Vec3& a1, const Vec3& a2, const Vec3& b1, const Vec3& b2);
    static Vec3 intersection_point_segment_with_line(const Vec3& s1, const Vec3& s2, const Vec3& l1, const Vec3& l2);
    static Vec3 intersection_point_ray_with_polygon(const Polygon& polygon, const engine::Ray& ray);  // the nearest

    MathUtils2d() = delete;
};

engine::Vec3 closest_point_on_line_from_point(engine::Vec3 a, engine::Vec3 b, engine::Vec3 p);

// Whether the segments 1-2 and 3-4 meet, ends included, and where; of segments that overlap, point 3.
bool intersect(float x1, float y1, float x2, float y2, float x3, float y3, float x4, float y4, float& ix, float& iy);
