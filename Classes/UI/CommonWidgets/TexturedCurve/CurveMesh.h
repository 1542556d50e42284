#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "engine/Render.h"

// Where the segments a-b and c-d cross, ends included. Parallel ones don't.
std::optional<engine::Vec2> intersection(engine::Vec2 a, engine::Vec2 b, engine::Vec2 c, engine::Vec2 d);

// A band of triangles along a polyline, as wide as a region of a texture, whose height runs along it.
struct CurveMesh {
    static constexpr size_t mostPoints = 21845;  // that 16-bit indices reach

    // Empty for fewer than two points, and for too many. A texture that `repeats` runs on and on; any other runs
    // through the region forward and backward in turn.
    static CurveMesh build(const std::vector<engine::Vec2>& points, const engine::Rect& region,
                           const engine::Size& textureSize, bool repeats);

    std::vector<engine::Vertex> vertices;  // of each point: left, centre, right
    std::vector<uint16_t> indices;
    engine::Size extent;  // of a rectangle around the origin that holds it all
};
