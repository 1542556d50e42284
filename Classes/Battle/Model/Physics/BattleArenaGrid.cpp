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
constexpr int32_t HALF = CELL / 2;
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

// A ray in raw numbers. Most of its way is followed in a mirrored arena, in which it leads to the right and up.
struct BattleArena::GridRay {
    int32_t x, y;          // of its start
    int32_t dx, dy;        // to its end
    int32_t signX, signY;  // -1 where it leads to the left or down and the arena is mirrored, else 0

    int32_t mirrorX(int32_t way) const { return (way ^ signX) - signX; }
    int32_t mirrorY(int32_t way) const { return (way ^ signY) - signY; }
};

struct BattleArena::Hit {
    enum { NONE = -1, UNCLEAR = -2, LEVEL = -3, UPRIGHT = -4 };

    int32_t fraction;  // of the ray's way
    int edge;          // of the block's outline; or one of these, the last two for the middle of a flat side
};

// What decides how a ray meets a block of this size, wherever it stands. Cross products with the ray's way, which is
// `breadth` wide and `height` high.
struct BattleArena::Sight {
    Sight() = default;
    Sight(int32_t breadth, int32_t height, int32_t halfX, int32_t halfY)
        : halfX(halfX + RIM),
          halfY(halfY + RIM),
          toBottom(int64_t{breadth} * (halfY + RIM)),
          toLeft(int64_t{height} * (halfX + RIM)) {
        // A corner reaches farthest out with one of its three points.
        const int64_t tip = int64_t{RIM} * std::max(breadth, height);
        const int64_t middle = int64_t{CORNER_MIDDLE} * (breadth + height);
        reach = int64_t{height} * halfX + int64_t{breadth} * halfY + std::max(tip, middle) + CLEARANCE_PRODUCT;
        // Flat sides end with the cells, or a little before.
        bottom = int64_t{height} * (halfX - CLOSE) - CLEARANCE_PRODUCT;
        left = int64_t{breadth} * (halfY - CLOSE) - CLEARANCE_PRODUCT;
    }

    int32_t halfX, halfY;      // of the block with its rim
    int64_t toBottom, toLeft;  // from the block's centre to the middle of these sides
    int64_t reach;             // a ray that passes the centre farther away misses the block
    int64_t bottom, left;      // one that passes the middle of a side less far away strikes its flat part
};

void BattleArena::buildGrid() {
    gridStale = false;
    gridUsable = false;
    const int width = geometry.width;
    const int height = geometry.height;
    if (width < 1 || width > GRID_SIZE || height < 1 || height > GRID_SIZE) return;
    usedRows[0] = usedRows[1] = 0;
    for (auto* rows : {blockRows[0], blockRows[1], activatorRows}) std::fill_n(rows, height, 0);
    for (size_t i = EDGES; i < blocks.size(); ++i) {
        const Block& block = blocks[i];
        if (!block.solid) continue;
        const QKRect2<int>& area = block.cells;
        if (!block.placed || area.x < 0 || area.y < 0 || area.width < 1 || area.height < 1 ||
            area.x + area.width > width || area.y + area.height > height) {
            return;
        }
        const bool small = area.width == 1 && area.height == 1;
        if (block.kind == Kind::ACTIVATOR && !small) return;  // none is
        for (int row = area.y; row < area.y + area.height; ++row) {
            usedRows[0] |= 1u << row;
            usedRows[1] |= 1u << (height - 1 - row);
            for (int column = area.x; column < area.x + area.width; ++column) {
                if (blockRows[0][row] >> column & 1) return;
                blockRows[0][row] |= 1u << column;
                blockRows[1][row] |= 1u << (width - 1 - column);
                if (block.kind == Kind::ACTIVATOR) activatorRows[row] |= 1u << column;
                cells[row][column] = static_cast<int16_t>(small ? i : -i);
            }
        }
    }
    gridUsable = true;
}

void BattleArena::clearCells(const QKRect2<int>& area) {
    const uint32_t columns = bitsFrom(area.x) & bitsUpTo(area.x + area.width - 1);
    const int fromRight = geometry.width - area.x - area.width;
    const uint32_t mirroredColumns = bitsFrom(fromRight) & bitsUpTo(fromRight + area.width - 1);
    for (int row = area.y; row < area.y + area.height; ++row) {
        blockRows[0][row] &= ~columns;
        blockRows[1][row] &= ~mirroredColumns;
        activatorRows[row] &= ~columns;
    }
}

// Beside or behind the point, and later than that.
bool BattleArena::mayMeetActivator(const GridRay& ray, QKVec2<Fix16> point, int32_t fraction) const {
    const int column = raw(point.x) >> 16;
    const int row = raw(point.y) >> 16;
    const uint32_t near = bitsFrom(std::max(column - 1, 0)) & bitsUpTo(std::min(column + 1, GRID_SIZE - 1));
    for (int i = std::max(row - 1, 0); i <= std::min(row + 1, geometry.height - 1); ++i) {
        for (uint32_t columns = activatorRows[i] & near; columns; columns &= columns - 1) {
            const Hit hit = castAtOutline(ray, cells[i][__builtin_ctz(columns)]);
            if (hit.edge != Hit::NONE && hit.fraction > fraction) return true;
        }
    }
    return false;
}

bool BattleArena::castThroughGrid(const Ray& ray, std::vector<BattlePhysics::Contact>& contacts) {
    if (gridStale) buildGrid();
    if (!gridUsable) return false;
    GridRay way{raw(ray.start.x), raw(ray.start.y), raw(ray.end.x - ray.start.x), raw(ray.end.y - ray.start.y), 0, 0};
    if (way.dx == INT32_MIN || way.dy == INT32_MIN) return false;  // has no mirror image
    way.signX = way.dx >> 31;
    way.signY = way.dy >> 31;
    const int32_t breadth = way.mirrorX(way.dx);
    const int32_t height = way.mirrorY(way.dy);
    const int64_t squaredLength = int64_t{breadth} * breadth + int64_t{height} * height;
    if (squaredLength < int64_t{SHORTEST} * SHORTEST || squaredLength > int64_t{LONGEST} * LONGEST) return false;

    // The mirrored arena. Its columns and rows are counted from where the ray comes from.
    const int32_t startX = way.mirrorX(way.x) + (way.signX & geometry.width * CELL);
    const int32_t startY = way.mirrorY(way.y) + (way.signY & geometry.height * CELL);
    int32_t endX = startX + breadth;
    int32_t endY = startY + height;
    const int64_t slope = height ? int64_t{breadth} * CELL / height : 0;
    const Sight ofCell(breadth, height, HALF, HALF);
    Sight ofBlock;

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
    constexpr int32_t PASSED = RIM + 2 * BEHIND;  // with the rounding of the slope
    uint32_t rowsAhead = usedRows[-way.signY] & bitsFrom(std::max((startY - PASSED) >> 16, 0));
    for (; rowsAhead; rowsAhead &= rowsAhead - 1) {
        const int row = __builtin_ctz(rowsAhead);
        const int32_t enterY = std::max(startY, row * CELL - MARGIN);
        if (enterY > endY) break;
        const int32_t leaveY = std::min(endY, (row + 1) * CELL + MARGIN);
        const int32_t enterX = startX + static_cast<int32_t>((enterY - startY) * slope >> 16);
        const int32_t leaveX = leaveY == endY ? endX : startX + static_cast<int32_t>((leaveY - startY) * slope >> 16);
        const int firstColumn = std::max((enterX - PASSED) >> 16, 0);
        const int lastColumn = std::min((leaveX + MARGIN) >> 16, GRID_SIZE - 1);
        if (firstColumn >= geometry.width) break;

        const int realRow = (row ^ way.signY) + (way.signY & geometry.height);
        uint32_t columns = blockRows[-way.signX][realRow] & bitsFrom(firstColumn) & bitsUpTo(lastColumn);
        for (; columns; columns &= columns - 1) {
            const int column = __builtin_ctz(columns);
            const int realColumn = (column ^ way.signX) + (way.signX & geometry.width);
            int index = cells[realRow][realColumn];
            int32_t wayX = column * CELL + HALF - startX;
            int32_t wayY = row * CELL + HALF - startY;
            const Sight* sight = &ofCell;
            if (index < 0) {
                index = -index;
                if (index == struck) continue;
                const Block& block = blocks[index];
                wayX = way.mirrorX(raw(block.center.x) - way.x);
                wayY = way.mirrorY(raw(block.center.y) - way.y);
                ofBlock = Sight(breadth, height, raw(block.half.x), raw(block.half.y));
                sight = &ofBlock;
            }
            const Hit hit = castAtBlock(way, *sight, wayX, wayY, index);
            if (hit.edge == Hit::NONE || hit.fraction > WHOLE) continue;

            const bool activator = activatorRows[realRow] >> realColumn & 1;
            if (hit.edge == Hit::UNCLEAR) {
                unclear = std::min(unclear, activator ? hit.fraction - CELL_FRACTION : hit.fraction);
            } else if (activator) {
                if (activatorCount == MOST_ACTIVATORS) return false;
                activators[activatorCount] = index;
                activatorHits[activatorCount++] = hit;
            } else if (hit.fraction < nearest.fraction) {
                nearest = hit;
                struck = index;
                tie = false;
                endX = startX + static_cast<int32_t>(int64_t{breadth} * hit.fraction >> 16);
                endY = startY + static_cast<int32_t>(int64_t{height} * hit.fraction >> 16);
                if (hit.edge <= Hit::LEVEL) break;  // the blocks to the right come clearly later
            } else if (hit.fraction == nearest.fraction) {
                tie = true;
            }
        }
    }

    // The arena's edges ahead matter unless the hit lies well inside them, and those behind if the ray begins at one.
    const int32_t toSide = farSides[-way.signX] - startX;
    const int32_t toEnd = farEnds[-way.signY] - startY;
    const bool startInside = toSide < raw(walls.width) - BEHIND && toEnd < raw(walls.height) - BEHIND;
    const bool hitInside = endX - startX < toSide - CLOSE && endY - startY < toEnd - CLOSE;
    if (!startInside || !hitInside) {
        // Which of the two ahead comes first shows on which side the ray passes the corner between them.
        const int64_t passes = int64_t{breadth} * toEnd - int64_t{height} * toSide;
        if (startInside && std::abs(passes) > CLEARANCE_PRODUCT) {
            const bool side = passes > 0;
            const int index = side ? RIGHT_EDGE + way.signX : TOP_EDGE + way.signY;
            const Edge& edge = edges[index];
            const int32_t normal = side ? raw(edge.normal.x) : raw(edge.normal.y);
            const int32_t toEdge = side ? raw(edge.start.x) - way.x : raw(edge.start.y) - way.y;
            const int32_t fraction = fractionTo(normal, toEdge, side ? way.dx : way.dy);
            if (fraction > WHOLE) return false;
            if (fraction <= nearest.fraction) {
                tie = fraction == nearest.fraction;
                nearest = {fraction, side ? Hit::UPRIGHT : Hit::LEVEL};
                struck = index;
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

    const int32_t farX = way.x + way.dx;
    const int32_t farY = way.y + way.dy;
    const auto pointAt = [&](int32_t part) -> QKVec2<Fix16> {
        const int32_t rest = WHOLE - part;
        return {Fix16::fromRaw(times(rest, way.x) + times(part, farX)),
                Fix16::fromRaw(times(rest, way.y) + times(part, farY))};
    };
    const QKVec2<Fix16> point = pointAt(nearest.fraction);
    if (point == ray.from) return false;
    // Behind a block, activators were not looked for.
    if (struck >= EDGES && (!hitInside || nearest.fraction < SHORT) && mayMeetActivator(way, point, nearest.fraction)) {
        return false;
    }
    const Block& block = blocks[struck];
    BattlePhysics::Contact end;
    if (nearest.edge <= Hit::LEVEL) {
        const int32_t turnX = -(nearest.edge == Hit::UPRIGHT);
        const int32_t turnY = ~turnX;
        end = {walls.clamp(point),
               block.id,
               {Fix16::fromRaw((raw(ray.dir.x) ^ turnX) - turnX), Fix16::fromRaw((raw(ray.dir.y) ^ turnY) - turnY)}};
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
            const Fix16 wayThere = distance(ray.from, contact.point);
            if (place == ray.from || (activatorHits[i].fraction > nearest.fraction && wayThere <= length)) return false;
            if (wayThere > length) continue;
            size_t at = contacts.size();
            for (; at > 0 && lengths[at - 1] >= wayThere; --at) {
                if (lengths[at - 1] == wayThere) return false;
                lengths[at] = lengths[at - 1];
            }
            lengths[at] = wayThere;
            contacts.insert(contacts.begin() + at, contact);
        }
    }
    contacts.push_back(end);
    return true;
}

// The block's centre lies `wayX`, `wayY` from the ray's start, in the mirrored arena.
[[gnu::always_inline]] inline BattleArena::Hit BattleArena::castAtBlock(const GridRay& ray, const Sight& sight,
                                                                        int32_t wayX, int32_t wayY, int index) const {
    if (wayX + sight.halfX < -BEHIND || wayY + sight.halfY < -BEHIND) return {0, Hit::NONE};
    const int64_t passes = int64_t{ray.mirrorX(ray.dx)} * wayY - int64_t{ray.mirrorY(ray.dy)} * wayX;
    if (std::abs(passes) > sight.reach) return {0, Hit::NONE};

    const bool bottom = std::abs(passes - sight.toBottom) < sight.bottom;
    const bool left = std::abs(passes + sight.toLeft) < sight.left;
    if (bottom | left) {
        const int32_t ahead = bottom ? wayY - sight.halfY : wayX - sight.halfX;
        if (ahead < -CLOSE) return {0, Hit::NONE};
        if (ahead > CLOSE) {
            const Block& block = blocks[index];
            const ArenaShape& shape = *block.shape;
            const int edge = bottom ? (ray.signY ? ArenaShape::TOP : ArenaShape::BOTTOM)
                                    : (ray.signX ? ArenaShape::RIGHT : ArenaShape::LEFT);
            const int32_t normal = bottom ? raw(shape.normals[edge].y) : raw(shape.normals[edge].x);
            const int32_t way = bottom ? raw(shape.vertices[edge].y + block.center.y) - ray.y
                                       : raw(shape.vertices[edge].x + block.center.x) - ray.x;
            return {fractionTo(normal, way, bottom ? ray.dy : ray.dx), bottom ? Hit::LEVEL : Hit::UPRIGHT};
        }
    }
    return castAtCorner(ray, index);
}

// The ray enters through the edge whose ends it passes on different sides.
BattleArena::Hit BattleArena::castAtCorner(const GridRay& ray, int index) const {
    constexpr uint32_t ALL = (1u << ArenaShape::VERTICES) - 1;
    const Block& block = blocks[index];
    const ArenaShape& shape = *block.shape;
    const int32_t startX = ray.x - raw(block.center.x);
    const int32_t startY = ray.y - raw(block.center.y);
    uint32_t leftOfRay = 0;
    uint32_t rightOfRay = 0;
#pragma GCC unroll 12
    for (int i = 0; i < ArenaShape::VERTICES; ++i) {
        const int64_t passes = int64_t{ray.dx} * (raw(shape.vertices[i].y) - startY) -
                               int64_t{ray.dy} * (raw(shape.vertices[i].x) - startX);
        leftOfRay |= static_cast<uint32_t>(passes > CLEARANCE_PRODUCT) << i;
        rightOfRay |= static_cast<uint32_t>(passes < -CLEARANCE_PRODUCT) << i;
    }
    if (leftOfRay == ALL || rightOfRay == ALL) return {0, Hit::NONE};
    const uint32_t nextRightOfRay = rightOfRay >> 1 | rightOfRay << (ArenaShape::VERTICES - 1);
    const uint32_t entered = leftOfRay & nextRightOfRay & ALL;
    if (entered) {
        const int edge = __builtin_ctz(entered);
        const int32_t normalX = raw(shape.normals[edge].x);
        const int32_t normalY = raw(shape.normals[edge].y);
        const int32_t way =
            times(normalX, raw(shape.vertices[edge].x) - startX) + times(normalY, raw(shape.vertices[edge].y) - startY);
        if (way > CLOSE) return {0, Hit::NONE};
        if (way < -CLOSE) return {fix16_div(way, times(normalX, ray.dx) + times(normalY, ray.dy)), edge};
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
