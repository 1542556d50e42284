/*
 * Keeps each edge and block under one index both here and in Box2D, and works out where a bullet's
 * ray ends. A block is added, moved to its cells and switched solid or not, and each such change
 * must reach both sides and keep the grid from going out of date. For a ray, castByBox2d gathers
 * what Box2D meets, contactAt turns each meeting into a point and an onward direction, and the
 * result lists the activators passed, then the surface that stops the bullet.
 */
#include "Battle/Model/Physics/BattleArena.h"

#include <algorithm>

namespace {

// The mirror image of the direction in a surface with this normal.
QKVec2<Fix16> reflect(QKVec2<Fix16> dir, QKVec2<Fix16> normal) {
    // Upright and level surfaces only flip one sign, which is exact and needs no sine or cosine.
    if (normal.y == Fix16(0)) return {-dir.x, dir.y};
    if (normal.x == Fix16(0)) return {dir.x, -dir.y};
    // Turns the reversed direction by twice the angle to the normal. A bullet falling straight
    // down on a surface whose normal points up and right at 45 degrees leaves to the right.
    const Fix16 angle = Fix16(2) * dir.getAngle(normal);
    const Fix16 s = sin(angle);
    const Fix16 c = cos(angle);
    const QKVec2<Fix16> back{-dir.x, -dir.y};
    return {back.x * c - back.y * s, back.y * c + back.x * s};
}

}  // namespace

BattleArena::BattleArena(BattleAreaGeometry geometry, QKRect2<Fix16> walls, int groundEdgeId, int topEdgeId)
    : geometry(geometry),
      walls(walls),
      farSides{(walls.x + walls.width).raw(), (Fix16(geometry.width) - walls.x).raw()},
      farEnds{(walls.y + walls.height).raw(), (Fix16(geometry.height) - walls.y).raw()} {
    const Fix16 right = walls.x + walls.width;
    const Fix16 top = walls.y + walls.height;
    const struct {
        int id;
        QKVec2<Fix16> from, to;
    } lines[EDGES] = {
        {groundEdgeId, {walls.x, walls.y}, {right, walls.y}},
        {topEdgeId, {walls.x, top}, {right, top}},
        {0, {walls.x, top}, {walls.x, walls.y}},
        {0, {right, top}, {right, walls.y}},
    };
    // The lines must stand in the order of the edge enum, since their places become the first
    // block indexes. Level edges run to the right and upright ones down, so the normals are (0,
    // -1) and (-1, 0), for opposite edges alike.
    for (int i = 0; i < EDGES; ++i) {
        const QKVec2<Fix16> way = lines[i].to - lines[i].from;
        b2Vec2 normal(way.y, -way.x);
        normal.Normalize();
        edges[i] = {lines[i].from, way, {normal.x, normal.y}, way.x * way.x + way.y * way.y};
        blocks.push_back({lines[i].id, Kind::OBSTACLE, true, false, {}, {}, {}, nullptr});
        box2d.addEdge(i, lines[i].from, lines[i].to);
    }
}

int BattleArena::addBlock(int id, QKVec2<int> size, Kind kind) {
    const QKVec2<Fix16> half{Fix16(size.x) * BATTLE_CELL_SIZE / Fix16(2), Fix16(size.y) * BATTLE_CELL_SIZE / Fix16(2)};
    const Block block{id, kind, true, false, {}, {0, 0}, half, &box2d.getShape(size)};
    int index;
    // Reusing a freed slot keeps the indexes of all other blocks valid, as nothing is ever erased
    // from the vector.
    if (freeIndexes.empty()) {
        index = static_cast<int>(blocks.size());
        blocks.push_back(block);
    } else {
        index = freeIndexes.back();
        freeIndexes.pop_back();
        blocks[index] = block;
    }
    box2d.addBlock(index, size);
    gridStale = true;
    return index;
}

void BattleArena::moveBlock(int index, QKRect2<int> area, QKVec2<Fix16> center) {
    Block& block = blocks[index];
    block.placed = true;
    block.cells = area;
    block.center = center;
    box2d.move(index, center);
    gridStale = true;
}

void BattleArena::setSolid(int index, bool solid) {
    if (blocks[index].solid == solid) return;
    blocks[index].solid = solid;
    box2d.setSolid(index, solid);
    // A block that vanishes from a good grid just has its cells cleared. One that appears may
    // share cells with another, and one that leaves an unusable grid may make it usable again, so
    // both need a rebuild.
    if (solid || gridStale || !gridUsable) {
        gridStale = true;
    } else {
        clearCells(blocks[index].cells);
    }
}

// As an obstacle the block stops bullets even if it was an activator, and it no longer gets the
// round corners of a mob.
void BattleArena::loseOwner(int index) {
    blocks[index].kind = Kind::OBSTACLE;
    gridStale = true;
}

// The index is dead after this: the next addBlock may hand it to another block.
void BattleArena::removeBlock(int index) {
    blocks[index].solid = false;
    freeIndexes.push_back(index);
    box2d.remove(index);
    gridStale = true;
}

BattlePhysics::Contact BattleArena::contactAt(const Block& block, QKVec2<Fix16> point, QKVec2<Fix16> dir,
                                              QKVec2<Fix16> normal) const {
    point = walls.clamp(point);
    // An activator doesn't turn the bullet, which flies on in its old direction.
    if (block.kind == Kind::ACTIVATOR) return {point, block.id, dir};
    if (block.kind == Kind::MOB) {
        // On a rounded corner the bullet bounces off the circle that the corner stands for, not off its cut.
        const QKVec2<Fix16> way = point - block.center;
        // Only a point beyond the half size both ways lies at a corner. With a half size of 10 by
        // 10 and a way of (-12, 11) the corner is (-10, 10), so the normal points along (-2, 1).
        if (abs(way.x) > block.half.x && abs(way.y) > block.half.y) {
            const Fix16 sideX = way.x < Fix16(0) ? -1 : 1;
            const Fix16 sideY = way.y < Fix16(0) ? -1 : 1;
            normal = {way.x - sideX * block.half.x, way.y - sideY * block.half.y};
            normal.normalize();
        }
    }
    return {point, block.id, reflect(dir, normal)};
}

void BattleArena::castByBox2d(const Ray& ray, std::vector<BattlePhysics::Contact>& contacts) {
    contacts.clear();
    BattlePhysics::Contact end{};
    bool found = false;
    box2d.rayCast(ray.start, ray.end,
                  [&](int index, QKVec2<Fix16> point, QKVec2<Fix16> normal, Fix16 fraction) -> Fix16 {
                      constexpr Fix16 quarterTurn = 1.5707963267948966;
                      const bool atStart = point == ray.from || point == ray.start;
                      // Skips a surface at the start only if its normal points along the flight.
                      // One that faces the bullet there, as in a nook between two blocks, still
                      // stops it.
                      if (atStart && abs(ray.dir.getAngle(normal)) < quarterTurn) return -1;  // the one it leaves

                      const Block& block = blocks[index];
                      const BattlePhysics::Contact contact = contactAt(block, point, ray.dir, normal);
                      if (block.kind == Kind::ACTIVATOR) {
                          contacts.push_back(contact);
                          // Tells Box2D to ignore this body and leave the ray at its length.
                          return -1;
                      }
                      end = contact;
                      found = true;
                      // Cuts the ray here, so Box2D reports nothing farther away and the last
                      // surface stored is the nearest.
                      return fraction;
                  });
    if (!found) {
        // The ray ended inside the walls without meeting a surface, so the activators found on the
        // way are dropped too.
        if (walls.contains(ray.end)) return contacts.clear();
        // It left through the point where two edges meet, and turns straight back there.
        const bool down = ray.dir.y < Fix16(0);
        const QKVec2<Fix16> corner{ray.dir.x < Fix16(0) ? walls.x : walls.x + walls.width,
                                   down ? walls.y : walls.y + walls.height};
        end = {corner, blocks[down ? GROUND_EDGE : TOP_EDGE].id, {-ray.dir.x, -ray.dir.y}};
    }

    // Activators behind the surface may have been met before it was. One just as far as the surface stays.
    contacts.push_back(end);
    // The surface was added last and the sort is stable, so an activator at the same distance
    // stays before it. With activators at 3 and 9 and the surface at 5, the order is 3, 5, 9, and
    // the loop below drops the 9.
    std::stable_sort(contacts.begin(), contacts.end(), [&](const auto& a, const auto& b) {
        return distance(ray.from, a.point) < distance(ray.from, b.point);
    });
    while (contacts.back().bodyId != end.bodyId) contacts.pop_back();
}
