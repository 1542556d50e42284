/*
 * Breaks debug shapes into straight segments and hands them one by one to a callback from the
 * caller, which decides where they appear. The shapes keep no drawing state, so a changed field
 * shows at the next draw.
 */
#include "UI/Dev/DebugShapes.h"

#include <array>
#include <cmath>

using namespace engine;

namespace {

template <class Points>
void drawClosed(const Points& points, const Color4F& color, const DrawSegment3dFunc& segment) {
    // The remainder leads the last point back to the first: four points give 0-1, 1-2, 2-3 and
    // 3-0. An empty list draws nothing.
    for (size_t i = 0; i < points.size(); ++i) segment(points[i], points[(i + 1) % points.size()], color);
}

}  // namespace

void DebugAABB::draw(const DrawSegment3dFunc& segment) const {
    const auto& [min, max] = aabb;
    const std::array<Vec3, 4> front = {
        {{min.x, max.y, max.z}, {min.x, min.y, max.z}, {max.x, min.y, max.z}, {max.x, max.y, max.z}}};
    const std::array<Vec3, 4> back = {
        {{max.x, max.y, min.z}, {max.x, min.y, min.z}, {min.x, min.y, min.z}, {min.x, max.y, min.z}}};
    drawClosed(front, color, segment);
    drawClosed(back, color, segment);
    // With four edges in front and four behind, these four along z complete the twelve of the box.
    for (const Vec3& corner : front) segment(corner, {corner.x, corner.y, min.z}, color);
}

void DebugStar::draw(const DrawSegment3dFunc& segment) const {
    // Keeps the diagonals about as long as the straight arms: for a size of 1 they reach 0.75 *
    // 1.414, about 1.06.
    const float slant = size * 0.75f;
    const Vec3 arms[] = {{size, 0, 0}, {0, size, 0}, {0, 0, size}, {slant, slant, 0}, {-slant, slant, 0}};
    for (const Vec3& arm : arms) segment(center - arm, center + arm, color);
}

void DebugRound::draw(const DrawSegment3dFunc& segment) const {
    std::array<Vec3, 8> corners;
    for (size_t i = 0; i < corners.size(); ++i) {
        // Steps of 45 degrees from the top: corner 0 lies at (0, radius) from the centre, corner 2
        // at (radius, 0).
        const auto angle = static_cast<float>(static_cast<double>(i) * M_PI_4);
        corners[i] = center + Vec3(std::sin(angle), std::cos(angle), 0) * radius;
    }
    drawClosed(corners, color, segment);
}

void DebugPolygon::draw(const DrawSegment3dFunc& segment) const { drawClosed(points, color, segment); }

void DebugNodePos::draw(const DrawSegment2dFunc& segment) const {
    // Without a node the points are passed on as they are; with one they are local to it and
    // follow its moves.
    if (!node) return segment(from, to, color);
    segment(node->convertToWorldSpace(from), node->convertToWorldSpace(to), color);
}
