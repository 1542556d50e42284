#pragma once

#include "engine/Geometry.h"

namespace jw {

// The points x for which normal . x + distance is 0.
struct Plane {
    Plane(const engine::Vec3& point, const engine::Vec3& normal) : normal(normal), distance(-normal.dot(point)) {}

    engine::Vec3 normal;  // of any length
    float distance;
};

}  // namespace jw
