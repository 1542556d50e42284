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
constexpr int32_t BEHIND = 16;  // a surface this far behind a ray's start is not met
constexpr int32_t CLOSE = 64;
constexpr int32_t CLEARANCE = 128;

constexpr int32_t WHOLE = 65536;  // the fraction at a ray's end
constexpr int32_t CELL_FRACTION = WHOLE / 19;
constexpr int32_t SHORT = CELL_FRACTION / 8;
constexpr int32_t LONGEST = 21 * CELL;  // a ray's length is about 20
constexpr int32_t SHORTEST = 19 * CELL;
// How far a ray passes a point is told by the cross product with its way.
constexpr int64_t CLEARANCE_PRODUCT = int64_t{CLEARANCE} * LONGEST;

int32_t raw(Fix16 number) { return number.raw(); }

int lowestBit(uint32_t bits) { return __builtin_ctz(bits); }
int highestBit(uint32_t bits) { return 31 - __builtin_clz(bits); }
constexpr uint32_t bitsFrom(int first) { return ~0u << first; }
constexpr uint32_t bitsUpTo(int last) { return (2u << last) - 1; }

// Fix16's product where it can't overflow: of a position or a way with something about as long as one, or shorter.
inline int32_t times(int32_t a, int32_t b) {
    const int64_t product = int64_t{a} * b;
    return static_cast<int32_t>((product + 0x8000 + (product >> 63)) >> 16);
}

// Where a ray meets a line across an axis: both ways are measured along the line's normal.
inline int32_t fractionTo(int32_t normal, int32_t way, int32_t wholeWay) {
    return fix16_div(times(normal, way), times(normal, wholeWay));
}

}  // namespace

// A ray in raw numbers. Most of its way is followed as if it led to the right and up; these turn a number round for
// that.
struct BattleArena::GridRay {
    GridRay(int32_t x, int32_t y, int32_t dx, int32_t dy)
        : x(x), y(y), dx(dx), dy(dy), signX(dx >> 31), signY(dy >> 31), breadth(alongX(dx)), height(alongY(dy)) {
        // A corner reaches farthest out with one of its three points.
        const int64_t tip = int64_t{RIM} * std::max(breadth, height);
        const int64_t middle = int64_t{CORNER_MIDDLE} * (breadth + height);
        corner = std::max(tip, middle) + CLEARANCE_PRODUCT;
    }

    int32_t alongX(int32_t way) const { return (way ^ signX) - signX; }
    int32_t alongY(int32_t way) const { return (way ^ signY) - signY; }

    int32_t x, y;          // of its start
    int32_t dx, dy;        // to its end
    int32_t signX, signY;  // -1 where it leads to the left or down, else 0
    int32_t breadth;       // |dx|
    int32_t height;        // |dy|
    int64_t corner;        // how far a block's rounded corner reaches out towards a passing ray, with some clearance
};

struct BattleArena::Hit {
    enum { NONE = -1, UNCLEAR = -2, LEVEL = -3, UPRIGHT = -4 };

    int32_t fraction;  // of the ray's way
    int edge;          // of the block's outline; or one of these, the last two for the middle of a flat side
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
        if (block.kind == Kind::ACTIVATOR && (area.width > 1 || area.height > 1)) return;  // none is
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

inline bool BattleArena::isInside(int32_t x, int32_t y, int32_t margin) const {
    const uint32_t width = raw(walls.width) - 2 * margin;
    const uint32_t height = raw(walls.height) - 2 * margin;
    return (static_cast<uint32_t>(x - raw(walls.x) - margin) < width) &
           (static_cast<uint32_t>(y - raw(walls.y) - margin) < height);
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
    const bool hitInside = isInside(endX, endY, CLOSE);
    const bool startInside = isInside(way.x, way.y, BEHIND);
    if (!startInside || !hitInside) {
        // Which of the two ahead comes first shows on which side the ray passes the corner between them.
        const int32_t wallLeft = raw(walls.x);
        const int32_t wallRight = raw(walls.x + walls.width);
        const int32_t wallBottom = raw(walls.y);
        const int32_t wallTop = raw(walls.y + walls.height);
        const int64_t toSide = int64_t{way.height} * (way.signX ? way.x - wallLeft : wallRight - way.x);
        const int64_t toEnd = int64_t{way.breadth} * (way.signY ? way.y - wallBottom : wallTop - way.y);
        if (startInside && std::abs(toSide - toEnd) > CLEARANCE_PRODUCT) {
            int edge;
            int side;
            int32_t fraction;
            if (toSide < toEnd) {
                edge = way.signX ? LEFT_EDGE : RIGHT_EDGE;
                side = Hit::UPRIGHT;
                fraction = fractionTo(raw(edges[edge].normal.x), raw(edges[edge].start.x) - way.x, way.dx);
            } else {
                edge = way.signY ? GROUND_EDGE : TOP_EDGE;
                side = Hit::LEVEL;
                fraction = fractionTo(raw(edges[edge].normal.y), raw(edges[edge].start.y) - way.y, way.dy);
            }
            if (fraction > WHOLE) return false;
            if (fraction <= nearest.fraction) {
                tie = fraction == nearest.fraction;
                nearest = {fraction, side};
                struck = edge;
            }
        } else {
            for (int i = 0; i < EDGES; ++i) {
                const int32_t fraction = castAtEdge(way, edges[i]);
                if (fraction < 0 || fraction > nearest.fraction) continue;
                tie = fraction == nearest.fraction;
                nearest = {fraction, i == LEFT_EDGE || i == RIGHT_EDGE ? Hit::UPRIGHT : Hit::LEVEL};
                struck = i;
            }
        }
    }
    if (struck < 0 || tie || nearest.fraction == 0 || unclear <= nearest.fraction) return false;
    // Behind a block, activators were not looked for.
    if (struck >= EDGES && (!hitInside || nearest.fraction < SHORT) && isActivatorNear(endX >> 16, endY >> 16))
        return false;

    const int32_t farX = way.x + way.dx;
    const int32_t farY = way.y + way.dy;
    const auto pointAt = [&](int32_t part) -> QKVec2<Fix16> {
        const int32_t rest = WHOLE - part;
        return {Fix16::fromRaw(times(rest, way.x) + times(part, farX)),
                Fix16::fromRaw(times(rest, way.y) + times(part, farY))};
    };
    const QKVec2<Fix16> point = pointAt(nearest.fraction);
    if (point == ray.from) return false;
    const Block& block = blocks[struck];
    BattlePhysics::Contact end;
    if (nearest.edge == Hit::LEVEL) {
        end = {walls.clamp(point), block.id, {ray.dir.x, -ray.dir.y}};
    } else if (nearest.edge == Hit::UPRIGHT) {
        end = {walls.clamp(point), block.id, {-ray.dir.x, ray.dir.y}};
    } else {
        end = contactAt(block, point, ray.dir, block.shape->normals[nearest.edge]);
    }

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

inline BattleArena::Hit BattleArena::castAtBlock(const GridRay& ray, int index) const {
    const Block& block = blocks[index];
    const int32_t halfX = raw(block.half.x);
    const int32_t halfY = raw(block.half.y);
    const int32_t wayX = ray.alongX(raw(block.center.x) - ray.x);
    const int32_t wayY = ray.alongY(raw(block.center.y) - ray.y);

    // Behind the ray's start, or beside its way.
    if ((wayX < -halfX - RIM - BEHIND) | (wayY < -halfY - RIM - BEHIND)) return {0, Hit::NONE};
    const int64_t passes = int64_t{ray.breadth} * wayY - int64_t{ray.height} * wayX;
    const int64_t breadth = int64_t{ray.height} * halfX;
    const int64_t height = int64_t{ray.breadth} * halfY;
    if (std::abs(passes) > breadth + height + ray.corner) return {0, Hit::NONE};

    // The middle of the side that it meets from below, then of the one from the left. Flat sides end with the cells, or
    // a little before.
    const ArenaShape& shape = *block.shape;
    const int64_t toBottom = passes - height - int64_t{ray.breadth} * RIM;
    if (std::abs(toBottom) < breadth - int64_t{ray.height} * CLOSE - CLEARANCE_PRODUCT) {
        const int32_t ahead = wayY - halfY - RIM;
        if (ahead < -CLOSE) return {0, Hit::NONE};
        if (ahead > CLOSE) {
            const int edge = ray.signY ? ArenaShape::TOP : ArenaShape::BOTTOM;
            return {fractionTo(raw(shape.normals[edge].y), raw(shape.vertices[edge].y) + raw(block.center.y) - ray.y,
                               ray.dy),
                    Hit::LEVEL};
        }
    }
    const int64_t toLeft = passes + breadth + int64_t{ray.height} * RIM;
    if (std::abs(toLeft) < height - int64_t{ray.breadth} * CLOSE - CLEARANCE_PRODUCT) {
        const int32_t ahead = wayX - halfX - RIM;
        if (ahead < -CLOSE) return {0, Hit::NONE};
        if (ahead > CLOSE) {
            const int edge = ray.signX ? ArenaShape::RIGHT : ArenaShape::LEFT;
            return {fractionTo(raw(shape.normals[edge].x), raw(shape.vertices[edge].x) + raw(block.center.x) - ray.x,
                               ray.dx),
                    Hit::UPRIGHT};
        }
    }
    return castAtOutline(ray, index);
}

// Edge by edge, as Box2D does it.
BattleArena::Hit BattleArena::castAtOutline(const GridRay& ray, int index) const {
    const Block& block = blocks[index];
    const ArenaShape& shape = *block.shape;
    const int32_t startX = ray.x - raw(block.center.x);
    const int32_t startY = ray.y - raw(block.center.y);

    int32_t ways[ArenaShape::VERTICES];  // from the start to the edge, and the whole ray's, along the edge's normal
    int32_t wholeWays[ArenaShape::VERTICES];
    Hit hit{0, Hit::NONE};
    for (int i = 0; i < ArenaShape::VERTICES; ++i) {
        const int32_t normalX = raw(shape.normals[i].x);
        const int32_t normalY = raw(shape.normals[i].y);
        const int32_t whole = times(normalX, ray.dx) + times(normalY, ray.dy);
        const int32_t way =
            times(normalX, raw(shape.vertices[i].x) - startX) + times(normalY, raw(shape.vertices[i].y) - startY);
        ways[i] = way;
        wholeWays[i] = whole;
        if (whole < 0) {
            if (way < fix16_mul(hit.fraction, whole)) hit = {fix16_div(way, whole), i};
        } else if (whole == 0 && way < 0) {
            return {0, Hit::NONE};
        }
    }
    if (hit.edge == Hit::NONE) return hit;
    if (hit.fraction < 0) return {0, Hit::UNCLEAR};  // an overflow

    // The ray must not have left through another edge by then.
    bool unclear = false;
    for (int i = 0; i < ArenaShape::VERTICES; ++i) {
        const int64_t whole = wholeWays[i];
        if (whole <= 0) continue;
        const int64_t inside = ways[i] * int64_t{WHOLE} - whole * hit.fraction;
        const int64_t rounding = whole + 2 * WHOLE;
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
