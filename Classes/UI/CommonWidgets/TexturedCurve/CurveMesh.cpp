/*
 * Turns a polyline into a textured band. At each point a rib is laid across the line, its two ends
 * are the borders, and where ribs cross in a bend their ends are merged. The texture coordinate
 * along the band follows the distance walked, and neighbouring ribs are joined by triangles.
 */
#include "UI/CommonWidgets/TexturedCurve/CurveMesh.h"

#include <algorithm>
#include <cmath>
#include <numeric>

using namespace engine;

namespace {

constexpr size_t foldReach = 999;  // how many later points a rib is tested against; bounds the cost of long curves

bool isOutside(double value, double end, double otherEnd) {
    // Lets rounding errors pass; on a level segment both ends have the same y, so the slightest
    // error would otherwise count as a miss.
    constexpr double tolerance = 1e-9;
    return std::min(end, otherEnd) - value > tolerance || value - std::max(end, otherEnd) > tolerance;
}

// Inside a sharp bend the band would lie over itself. There the ribs, from the middles to this border, cross: the
// points of all ribs that cross, also by way of others, move to their average.
void removeFolds(const std::vector<Vec2>& middles, std::vector<Vec2>& border) {
    const size_t count = border.size();
    std::vector<size_t> joined(count);  // leads to the one point that stands for a group
    std::iota(joined.begin(), joined.end(), 0);
    // Follows the links to the group's representative and shortens the path on the way. If ribs 2
    // and 3 cross and 3 and 4 do, all three end up in one group even if 2 and 4 don't cross.
    const auto groupOf = [&](size_t k) {
        while (joined[k] != k) k = joined[k] = joined[joined[k]];
        return k;
    };
    for (size_t k = 0; k < count; ++k) {
        for (size_t later = k + 1; later < count && later <= k + foldReach; ++later) {
            const auto crossing = intersection(middles[k], border[k], middles[later], border[later]);
            if (crossing && *crossing != border[k] && *crossing != border[later]) joined[groupOf(later)] = groupOf(k);
        }
    }

    std::vector<Vec2> sums(count);
    std::vector<float> members(count);
    for (size_t k = 0; k < count; ++k) {
        sums[groupOf(k)] += border[k];
        ++members[groupOf(k)];
    }
    // Every representative counts at least itself, so there is no division by zero, and a point
    // alone in its group keeps its place.
    for (size_t k = 0; k < count; ++k) border[k] = sums[groupOf(k)] / members[groupOf(k)];
}

// Folds a growing length into 0 to span: even passes run forward, odd ones backward. With a span
// of 0.5, 0.625 is an eighth into the second pass and gives 0.375, while 1.125 gives 0.125.
float backAndForth(float length, float span) {
    if (span == 0) return 0;
    const float rest = std::fmod(length, span);
    return std::fmod(std::trunc(length / span), 2.f) == 0 ? rest : span - rest;
}

}  // namespace

std::optional<Vec2> intersection(Vec2 a, Vec2 b, Vec2 c, Vec2 d) {
    const double x1 = a.x, y1 = a.y, x2 = b.x, y2 = b.y, x3 = c.x, y3 = c.y, x4 = d.x, y4 = d.y;
    const double determinant = (x1 - x2) * (y3 - y4) - (y1 - y2) * (x3 - x4);
    // Also holds for a segment whose ends coincide.
    if (determinant == 0) return {};
    const double e = x1 * y2 - x2 * y1, f = x3 * y4 - x4 * y3;
    const double x = (e * (x3 - x4) - (x1 - x2) * f) / determinant;
    if (isOutside(x, x1, x2) || isOutside(x, x3, x4)) return {};
    const double y = (e * (y3 - y4) - (y1 - y2) * f) / determinant;
    if (isOutside(y, y1, y2) || isOutside(y, y3, y4)) return {};
    return Vec2(static_cast<float>(x), static_cast<float>(y));
}

CurveMesh CurveMesh::build(const std::vector<Vec2>& points, const Rect& region, const Size& textureSize, bool repeats) {
    const size_t count = points.size();
    CurveMesh mesh;
    // Three vertices a point make 65535 at the limit, so the highest index is 65534.
    if (count < 2 || count > mostPoints) return mesh;

    std::vector<Vec2> lefts, middles, rights;
    for (size_t k = 0; k < count; ++k) {
        // An inner point takes its direction from both neighbours, so its rib halves the corner;
        // the first and last point have only one neighbour to go by.
        const Vec2 along = (points[std::min(k + 1, count - 1)] - points[k > 0 ? k - 1 : 0]).getNormalized();
        const Vec2 across = Vec2(-along.y, along.x) * (region.size.width * 0.5f);
        const Vec2 left = points[k] + across, right = points[k] - across;
        lefts.push_back(left);
        middles.push_back((left + right) / 2);
        rights.push_back(right);
        mesh.extent.width = std::max({mesh.extent.width, std::abs(2 * left.x), std::abs(2 * right.x)});
        mesh.extent.height = std::max({mesh.extent.height, std::abs(2 * left.y), std::abs(2 * right.y)});
    }
    // The extent needs no update afterwards, because an average of points inside the rectangle
    // lies inside it too.
    removeFolds(middles, lefts);
    removeFolds(middles, rights);

    const float uStart = region.origin.x / textureSize.width, uSpan = region.size.width / textureSize.width;
    const float vStart = region.origin.y / textureSize.height, vSpan = region.size.height / textureSize.height;
    // Ribs one region height apart get 0.05, 1.05 and 2.05 heights, which fold to 0.05, 0.95 and
    // 0.05.
    float length = repeats ? 0 : static_cast<float>(0.05 * vSpan);  // so no turn lies on the region's very edge
    for (size_t k = 0; k < count; ++k) {
        if (k > 0) length += vSpan * (points[k].distance(points[k - 1]) / region.size.height);
        const float v = vStart + (repeats ? length : backAndForth(length, vSpan));
        const auto add = [&](const Vec2& place, float u) {
            mesh.vertices.push_back({place.x, place.y, 0, 255, 255, 255, 255, u, v});
        };
        add(lefts[k], uStart);
        add(points[k], static_cast<float>(uStart + 0.5 * uSpan));
        add(rights[k], uStart + uSpan);
    }

    // Vertices 0 to 2 are one rib and 3 to 5 the next; each half of the band between them gets two
    // triangles.
    for (size_t first = 0; first < 3 * (count - 1); first += 3) {
        for (const size_t corner : {0, 1, 3, 1, 4, 3, 1, 2, 4, 2, 5, 4}) {
            mesh.indices.push_back(static_cast<uint16_t>(first + corner));
        }
    }
    return mesh;
}
