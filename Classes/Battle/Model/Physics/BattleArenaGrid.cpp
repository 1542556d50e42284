#include <algorithm>
#include <cstdlib>

#include "Battle/Model/Physics/BattleArena.h"

// How a ray finds its way through the grid without Box2D, to the same last bit.
//
// Box2D cuts a ray at a block's twelve edges one after the other, each in rounded arithmetic, and every hit shortens
// the ray for the bodies that it looks at later. Where the ray strikes the middle of a flat side, only that side's own
// two products and quotient are left in the result, and where it passes at some distance, none. Everything between is
// cut edge by edge, like there. What Box2D answers then depends on its order in three cases only: two hits are equally
// near, or a ray grazes a corner so closely that the rounding of a shortened ray decides, or it begins on a surface.
// These are left to it.

namespace {

constexpr int32_t CELL = 65536;
constexpr int32_t RIM = 6554;            // of a block around its cells: a bullet's radius
constexpr int32_t CORNER_MIDDLE = 4635;  // the rim's share in x and y in the middle of a rounded corner

// Distances in raw units below which rounding may decide. Hits come in steps of a ray's length / 65536, that is 20.
constexpr int32_t CLOSE = 64;
constexpr int32_t CLEARANCE = 128;

constexpr int32_t WHOLE = 65536;  // the fraction at a ray's end
constexpr int32_t CELL_FRACTION = WHOLE / 19;
constexpr int32_t SHORT = CELL_FRACTION / 8;
constexpr int32_t LONGEST = 21 * CELL;  // a ray's length is about 20
constexpr int32_t SHORTEST = 19 * CELL;

int32_t raw(Fix16 number) { return number.raw(); }

int lowestBit(uint32_t bits) { return __builtin_ctz(bits); }
int highestBit(uint32_t bits) { return 31 - __builtin_clz(bits); }
constexpr uint32_t bitsFrom(int first) { return ~0u << first; }
constexpr uint32_t bitsUpTo(int last) { return (2u << last) - 1; }

}  // namespace

// A ray in raw numbers. How far it passes a point is told by a cross product with its way.
struct BattleArena::GridRay {
    static constexpr int64_t clearance = int64_t{CLEARANCE} * LONGEST;

    GridRay(int32_t x, int32_t y, int32_t dx, int32_t dy)
        : x(x), y(y), dx(dx), dy(dy), breadth(std::abs(dx)), height(std::abs(dy)) {
        // A corner reaches farthest out with one of its three points.
        const int64_t tip = int64_t{RIM} * std::max(breadth, height);
        const int64_t middle = int64_t{CORNER_MIDDLE} * (breadth + height);
        corner = std::max(tip, middle);
    }

    int32_t x, y;     // of its start
    int32_t dx, dy;   // to its end
    int32_t breadth;  // |dx|
    int32_t height;   // |dy|
    int64_t corner;   // how far a block's rounded corner reaches out towards a passing ray
};

struct BattleArena::Hit {
    enum { NONE = -1, UNCLEAR = -2 };

    int32_t fraction;  // of the ray's way
    int edge;          // of the block's outline, or one of these
};

void BattleArena::buildGrid() {
    gridStale = false;
    gridUsable =
        geometry.width >= 1 && geometry.width <= GRID_SIZE && geometry.height >= 1 && geometry.height <= GRID_SIZE;
    if (!gridUsable) return;
    usedRows = 0;
    std::fill_n(rows, geometry.height, 0);
    std::fill_n(activatorRows, geometry.height, 0);
    for (size_t i = EDGES; i < blocks.size(); ++i) {
        const Block& block = blocks[i];
        if (!block.solid) continue;
        const QKRect2<int>& area = block.cells;
        if (!block.placed || area.x < 0 || area.y < 0 || area.width < 1 || area.height < 1 ||
            area.x + area.width > geometry.width || area.y + area.height > geometry.height) {
            gridUsable = false;
            return;
        }
        const uint32_t columns = bitsFrom(area.x) & bitsUpTo(area.x + area.width - 1);
        for (int row = area.y; row < area.y + area.height; ++row) {
            if (rows[row] & columns) {
                gridUsable = false;
                return;
            }
            rows[row] |= columns;
            usedRows |= 1u << row;
            if (block.kind == Kind::ACTIVATOR) activatorRows[row] |= columns;
            std::fill_n(&cells[row][area.x], area.width, static_cast<int16_t>(i));
        }
    }
}

bool BattleArena::isActivatorNear(int column, int row) const {
    const uint32_t columns = bitsFrom(std::max(column - 1, 0)) & bitsUpTo(std::min(column + 1, GRID_SIZE - 1));
    for (int i = std::max(row - 1, 0); i <= std::min(row + 1, geometry.height - 1); ++i) {
        if (activatorRows[i] & columns) return true;
    }
    return false;
}

bool BattleArena::castThroughGrid(const Ray& ray, std::vector<BattlePhysics::Contact>& contacts) {
    if (gridStale) buildGrid();
    if (!gridUsable) return false;
    const GridRay way{raw(ray.start.x), raw(ray.start.y), raw(ray.end.x - ray.start.x), raw(ray.end.y - ray.start.y)};
    const int64_t squaredLength = int64_t{way.dx} * way.dx + int64_t{way.dy} * way.dy;
    if (squaredLength < int64_t{SHORTEST} * SHORTEST || squaredLength > int64_t{LONGEST} * LONGEST) return false;

    constexpr int MOST_ACTIVATORS = 16;
    Hit activatorHits[MOST_ACTIVATORS];
    int activators[MOST_ACTIVATORS];
    int activatorCount = 0;
    Hit nearest{INT32_MAX, Hit::NONE};
    int struck = -1;
    bool tie = false;
    int32_t unclear = INT32_MAX;

    // Row by row, in each the cells whose blocks the ray may touch.
    constexpr int32_t MARGIN = RIM + CLOSE;
    const bool up = way.dy >= 0;
    const int64_t slope = way.dy ? int64_t{way.dx} * CELL / way.dy : 0;
    int32_t endX = way.x + way.dx;
    int32_t endY = way.y + way.dy;
    const int firstRow =
        up ? std::max((way.y - MARGIN) >> 16, 0) : std::min((way.y + MARGIN) >> 16, geometry.height - 1);
    uint32_t rowsAhead = usedRows & (up ? bitsFrom(firstRow) : bitsUpTo(firstRow));
    while (rowsAhead) {
        const int row = up ? lowestBit(rowsAhead) : highestBit(rowsAhead);
        rowsAhead ^= 1u << row;
        const int32_t bottom = row * CELL - MARGIN;
        const int32_t top = (row + 1) * CELL + MARGIN;
        const int32_t enterY = up ? std::max(way.y, bottom) : std::min(way.y, top);
        if (up ? enterY > endY : enterY < endY) break;
        const int32_t leaveY = up ? std::min(endY, top) : std::max(endY, bottom);
        const int32_t enterX = way.x + static_cast<int32_t>((enterY - way.y) * slope >> 16);
        const int32_t leaveX = leaveY == endY ? endX : way.x + static_cast<int32_t>((leaveY - way.y) * slope >> 16);
        const int left = (std::min(enterX, leaveX) - MARGIN) >> 16;
        const int right = (std::max(enterX, leaveX) + MARGIN) >> 16;
        if (right < 0 || left >= geometry.width) break;

        uint32_t columns = rows[row] & bitsFrom(std::max(left, 0)) & bitsUpTo(std::min(right, geometry.width - 1));
        for (; columns; columns &= columns - 1) {
            const int index = cells[row][lowestBit(columns)];
            if (index == struck) continue;
            const Hit hit = castAtBlock(way, index);
            if (hit.edge == Hit::NONE || hit.fraction > WHOLE) continue;
            if (hit.edge == Hit::UNCLEAR) {
                unclear = std::min(unclear, hit.fraction - (blocks[index].kind == Kind::ACTIVATOR ? CELL_FRACTION : 0));
            } else if (blocks[index].kind == Kind::ACTIVATOR) {
                if (std::find(activators, activators + activatorCount, index) != activators + activatorCount) continue;
                if (activatorCount == MOST_ACTIVATORS) return false;
                activators[activatorCount] = index;
                activatorHits[activatorCount++] = hit;
            } else if (hit.fraction < nearest.fraction) {
                nearest = hit;
                struck = index;
                tie = false;
                endX = way.x + static_cast<int32_t>(int64_t{way.dx} * hit.fraction >> 16);
                endY = way.y + static_cast<int32_t>(int64_t{way.dy} * hit.fraction >> 16);
            } else if (hit.fraction == nearest.fraction) {
                tie = true;
            }
        }
    }

    // The arena's edges matter unless the hit lies well inside them. A ray that begins close to one may strike it.
    const int32_t wallLeft = raw(walls.x);
    const int32_t wallRight = raw(walls.x + walls.width);
    const int32_t wallBottom = raw(walls.y);
    const int32_t wallTop = raw(walls.y + walls.height);
    const auto isInside = [&](int32_t x, int32_t y) {
        return x > wallLeft + CLOSE && x < wallRight - CLOSE && y > wallBottom + CLOSE && y < wallTop - CLOSE;
    };
    const bool hitInside = isInside(endX, endY);
    const bool startInside = isInside(way.x, way.y);
    if (!startInside || !hitInside) {
        // Which of the two ahead comes first shows on which side the ray passes the corner between them.
        const int64_t toSide = int64_t{way.height} * (way.dx >= 0 ? wallRight - way.x : way.x - wallLeft);
        const int64_t toEnd = int64_t{way.breadth} * (way.dy >= 0 ? wallTop - way.y : way.y - wallBottom);
        const int side = way.dx >= 0 ? RIGHT_EDGE : LEFT_EDGE;
        const int end = way.dy >= 0 ? TOP_EDGE : GROUND_EDGE;
        for (int i = 0; i < EDGES; ++i) {
            if (startInside && i != side && i != end) continue;
            if (startInside && i == (toSide < toEnd ? end : side) && std::abs(toSide - toEnd) > way.clearance) continue;
            const int32_t fraction = castAtEdge(way, edges[i]);
            if (fraction < 0 || fraction > nearest.fraction) continue;
            tie = fraction == nearest.fraction;
            nearest.fraction = fraction;
            struck = i;
        }
    }
    if (struck < 0 || tie || nearest.fraction == 0 || unclear <= nearest.fraction) return false;
    // Behind a block, activators were not looked for.
    if (struck >= EDGES && (!hitInside || nearest.fraction < SHORT) && isActivatorNear(endX >> 16, endY >> 16))
        return false;

    const auto pointAt = [&](int32_t fraction) {
        const Fix16 part = Fix16::fromRaw(fraction);
        return ray.start * (Fix16(1) - part) + ray.end * part;
    };
    const QKVec2<Fix16> point = pointAt(nearest.fraction);
    if (point == ray.from) return false;
    const Block& block = blocks[struck];
    const QKVec2<Fix16> normal = struck < EDGES ? edges[struck].normal : block.shape->normals[nearest.edge];
    const BattlePhysics::Contact end = contactAt(block, point, ray.dir, normal);

    contacts.clear();
    if (activatorCount) {
        // Of those behind the surface Box2D may report some, and one that is no farther from the start than the surface
        // would stay: where the edges cut both ways short, or where lengths are too small to differ.
        const Fix16 length = distance(ray.from, end.point);
        Fix16 lengths[MOST_ACTIVATORS];
        for (int i = 0; i < activatorCount; ++i) {
            const QKVec2<Fix16> place = pointAt(activatorHits[i].fraction);
            const BattlePhysics::Contact contact = contactAt(blocks[activators[i]], place, ray.dir, {});
            const Fix16 way = distance(ray.from, contact.point);
            if (place == ray.from || (activatorHits[i].fraction > nearest.fraction && way <= length)) return false;
            if (way > length) continue;
            size_t at = contacts.size();
            for (; at > 0 && lengths[at - 1] >= way; --at) {
                if (lengths[at - 1] == way) return false;
                lengths[at] = lengths[at - 1];
            }
            lengths[at] = way;
            contacts.insert(contacts.begin() + at, contact);
        }
    }
    contacts.push_back(end);
    return true;
}

BattleArena::Hit BattleArena::castAtBlock(const GridRay& ray, int index) const {
    const Block& block = blocks[index];
    const int32_t centerX = raw(block.center.x);
    const int32_t centerY = raw(block.center.y);
    const int32_t halfX = raw(block.half.x) + RIM;
    const int32_t halfY = raw(block.half.y) + RIM;
    const int32_t wayX = centerX - ray.x;
    const int32_t wayY = centerY - ray.y;

    // Behind the ray's start.
    if (ray.dx >= 0 ? wayX < -halfX - CLOSE : wayX > halfX + CLOSE) return {0, Hit::NONE};
    if (ray.dy >= 0 ? wayY < -halfY - CLOSE : wayY > halfY + CLOSE) return {0, Hit::NONE};

    // Cross products with the ray's way: how far, and on which side, it passes a point.
    const int64_t passes = int64_t{ray.dx} * wayY - int64_t{ray.dy} * wayX;
    const int64_t reach =
        int64_t{ray.height} * raw(block.half.x) + int64_t{ray.breadth} * raw(block.half.y) + ray.corner;
    if (std::abs(passes) > reach + ray.clearance) return {0, Hit::NONE};
    const int64_t breadthX = int64_t{ray.height} * halfX;
    const int64_t breadthY = int64_t{ray.breadth} * halfY;

    // The middle of the side that faces it from below or above, then of the one from the left or right.
    constexpr int32_t CORNER = RIM + CLOSE;  // a flat side ends this far inside, or a little less
    const ArenaShape& shape = *block.shape;
    const int64_t sideways = (ray.dx >= 0) == (ray.dy >= 0) ? 1 : -1;
    if (std::abs(passes - sideways * breadthY) < breadthX - int64_t{ray.height} * CORNER - ray.clearance) {
        const int32_t ahead = ray.dy >= 0 ? wayY - halfY : -wayY - halfY;
        if (ahead < -CLOSE) return {0, Hit::NONE};
        if (ahead > CLOSE) {
            const int edge = ray.dy >= 0 ? ArenaShape::BOTTOM : ArenaShape::TOP;
            const int32_t normal = raw(shape.normals[edge].y);
            const int32_t numerator = fix16_mul(normal, raw(shape.vertices[edge].y) + wayY);
            return {fix16_div(numerator, fix16_mul(normal, ray.dy)), edge};
        }
    } else if (std::abs(passes + sideways * breadthX) < breadthY - int64_t{ray.breadth} * CORNER - ray.clearance) {
        const int32_t ahead = ray.dx >= 0 ? wayX - halfX : -wayX - halfX;
        if (ahead < -CLOSE) return {0, Hit::NONE};
        if (ahead > CLOSE) {
            const int edge = ray.dx >= 0 ? ArenaShape::LEFT : ArenaShape::RIGHT;
            const int32_t normal = raw(shape.normals[edge].x);
            const int32_t numerator = fix16_mul(normal, raw(shape.vertices[edge].x) + wayX);
            return {fix16_div(numerator, fix16_mul(normal, ray.dx)), edge};
        }
    }
    return castAtOutline(ray, index);
}

// Edge by edge, as Box2D does it.
BattleArena::Hit BattleArena::castAtOutline(const GridRay& ray, int index) const {
    const Block& block = blocks[index];
    const ArenaShape& shape = *block.shape;
    const QKVec2<Fix16> start{Fix16::fromRaw(ray.x) - block.center.x, Fix16::fromRaw(ray.y) - block.center.y};
    const QKVec2<Fix16> way{Fix16::fromRaw(ray.dx), Fix16::fromRaw(ray.dy)};

    Fix16 distances[ArenaShape::VERTICES];
    Fix16 speeds[ArenaShape::VERTICES];
    Hit hit{0, Hit::NONE};
    for (int i = 0; i < ArenaShape::VERTICES; ++i) {
        const QKVec2<Fix16> normal = shape.normals[i];
        const QKVec2<Fix16> toEdge = shape.vertices[i] - start;
        distances[i] = normal.x * toEdge.x + normal.y * toEdge.y;
        speeds[i] = normal.x * way.x + normal.y * way.y;
        if (speeds[i] == Fix16(0)) {
            if (distances[i] < Fix16(0)) return {0, Hit::NONE};
        } else if (speeds[i] < Fix16(0) && distances[i] < Fix16::fromRaw(hit.fraction) * speeds[i]) {
            hit = {raw(distances[i] / speeds[i]), i};
        }
    }
    if (hit.edge == Hit::NONE) return hit;
    if (hit.fraction < 0) return {0, Hit::UNCLEAR};  // an overflow

    // The ray must not have left through another edge by then.
    bool unclear = false;
    for (int i = 0; i < ArenaShape::VERTICES; ++i) {
        const int64_t speed = raw(speeds[i]);
        if (speed <= 0) continue;
        const int64_t inside = raw(distances[i]) * int64_t{WHOLE} - speed * hit.fraction;
        const int64_t rounding = speed + 2 * WHOLE;
        if (inside < -rounding) return {0, Hit::NONE};
        if (inside < rounding) unclear = true;
    }
    return unclear ? Hit{hit.fraction, Hit::UNCLEAR} : hit;
}

// As Box2D does it; -1 for a miss.
int32_t BattleArena::castAtEdge(const GridRay& ray, const Edge& edge) const {
    const QKVec2<Fix16> start{Fix16::fromRaw(ray.x), Fix16::fromRaw(ray.y)};
    const QKVec2<Fix16> way{Fix16::fromRaw(ray.dx), Fix16::fromRaw(ray.dy)};
    const Fix16 speed = edge.normal.x * way.x + edge.normal.y * way.y;
    if (speed == Fix16(0) || edge.squaredLength == Fix16(0)) return -1;
    const QKVec2<Fix16> toEdge = edge.start - start;
    const Fix16 fraction = (edge.normal.x * toEdge.x + edge.normal.y * toEdge.y) / speed;
    if (fraction < Fix16(0) || fraction > Fix16(1)) return -1;
    const QKVec2<Fix16> along = start + way * fraction - edge.start;
    const Fix16 place = (along.x * edge.way.x + along.y * edge.way.y) / edge.squaredLength;
    return place < Fix16(0) || place > Fix16(1) ? -1 : raw(fraction);
}
