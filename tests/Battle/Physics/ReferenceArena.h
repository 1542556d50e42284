/*
 * Gives the expected result for a bullet's ray by casting it through a plain Box2D world of four
 * edges and rounded blocks. Blocks are added, moved, hidden and removed by id, and the id travels
 * with each Box2D body as its user data, by which a hit finds its block again. A trace casts one
 * ray, gathers the activators on its way and the nearest obstacle, and then sorts them by
 * distance. The world is never stepped, so bodies change place only when they are moved.
 */
#pragma once

#include <algorithm>
#include <functional>
#include <map>
#include <vector>

#include "Battle/Model/Physics/BattlePhysics.h"
#include "Box2D.h"

// Hands what Box2D reports on a ray's way to a function.
class RayCaster : public b2RayCastCallback {
public:
    using Callback = std::function<Fix16(b2Fixture*, b2Vec2 point, b2Vec2 normal, Fix16 fraction)>;
    explicit RayCaster(Callback callback) : callback(std::move(callback)) {}
    // Box2D goes by the value returned: -1 passes over the fixture, and the given fraction cuts
    // the ray off at this point, so that only nearer ones follow.
    Fix16 ReportFixture(b2Fixture* fixture, const b2Vec2& point, const b2Vec2& normal, Fix16 fraction) override {
        return callback(fixture, point, normal, fraction);
    }

private:
    Callback callback;
};

// The arena as a plain Box2D world, and the rule by which a bullet flies through it, as simple as can be. The game's
// own way must give the same results to the last bit.
class ReferenceArena {
public:
    using Contact = BattlePhysics::Contact;

    ReferenceArena(QKRect2<Fix16> walls, int groundEdgeId, int topEdgeId, int columns, int rows)
        : world({0, -1}), walls(walls), groundEdgeId(groundEdgeId), topEdgeId(topEdgeId) {
        const Fix16 right = walls.x + walls.width;
        const Fix16 top = walls.y + walls.height;
        addEdge(groundEdgeId, {walls.x, walls.y}, {right, walls.y});
        addEdge(topEdgeId, {walls.x, top}, {right, top});
        addEdge(0, {walls.x, top}, {walls.x, walls.y});
        addEdge(0, {right, top}, {right, walls.y});
        const Fix16 margin = Fix16::fromRaw(7209);
        // 7209 is about 0.11 cells. The left and lower limits of this rectangle lie inside the
        // walls, the right and upper ones beyond them: 7209 + 9 * 65536 - 131 = 596902 against a
        // wall at 583270. bulletTrace therefore limits those two by the walls.
        startRect = {margin, margin, Fix16(columns) - Fix16::fromRaw(131), Fix16(rows) - Fix16::fromRaw(131)};
    }

    void add(int id, BattleBody::Kind kind, QKVec2<int> size) {
        const Fix16 halfX = Fix16(size.x) / Fix16(2), halfY = Fix16(size.y) / Fix16(2), radius = 0.1;
        const Fix16 cornerX[] = {halfX, -halfX, -halfX, halfX}, cornerY[] = {halfY, halfY, -halfY, -halfY};
        const int angles[] = {0, 102944, 205887, 308831};
        b2Vec2 vertices[12];
        for (int i = 0; i < 12; ++i) {
            // Each corner spans a quarter turn in three vertices, at 0, 45 and 90 degrees from its
            // first angle. They run counterclockwise from the right end of the upper right corner.
            const Fix16 angle = Fix16::fromRaw(angles[i / 3] + i % 3 * 102944 / 2);
            vertices[i] = {cornerX[i / 3] + radius * cos(angle), cornerY[i / 3] + radius * sin(angle)};
        }
        b2PolygonShape polygon;
        polygon.Set(vertices, 12);
        // The block lies at the origin, solid and owned, until move gives it its centre.
        blocks[id] = {createBody(id, polygon), kind, {halfX, halfY}, true};
    }
    void move(int id, QKVec2<Fix16> center) { blocks.at(id).body->SetTransform({center.x, center.y}, 0); }
    // An inactive body stays in the world but is not met by rays.
    void setSolid(int id, bool solid) { blocks.at(id).body->SetActive(solid); }
    // From now on the block is a bare obstacle: an activator no longer lets the bullet through,
    // and rounded corners use Box2D's own normal.
    void loseOwner(int id) { blocks.at(id).owned = false; }
    void remove(int id) {
        world.DestroyBody(blocks.at(id).body);
        blocks.erase(id);
    }

    std::vector<Contact> bulletTrace(QKVec2<Fix16> from, QKVec2<Fix16> dir) const {
        from = walls.clamp(from);
        // The ray begins about 0.001 cells ahead, so that it gets clear of the surface on which a
        // bounce leaves the bullet.
        const QKVec2<Fix16> off = startRect.clamp(from + dir * Fix16::fromRaw(66));
        const b2Vec2 start(std::min(off.x, walls.x + walls.width), std::min(off.y, walls.y + walls.height));
        const b2Vec2 end(from.x + dir.x * 20, from.y + dir.y * 20);
        std::vector<Contact> contacts;
        Contact hit{};
        bool missed = true;
        RayCaster caster([&](b2Fixture* fixture, b2Vec2 at, b2Vec2 surface, Fix16 fraction) -> Fix16 {
            QKVec2<Fix16> point{at.x, at.y}, normal{surface.x, surface.y};
            const bool atStart = point == from || at == start;
            // At the start, a surface whose normal is within a quarter turn of the direction is
            // being left, not struck, so it is passed over.
            if (atStart && abs(dir.getAngle(normal)) < Fix16::fromRaw(102944)) return -1;
            point = walls.clamp(point);
            const int id = static_cast<int>(reinterpret_cast<intptr_t>(fixture->GetBody()->GetUserData()));
            const auto found = blocks.find(id);
            // The edges are not among the blocks and keep the normal that Box2D reports.
            if (found != blocks.end() && found->second.owned) {
                const Block& block = found->second;
                if (block.kind == BattleBody::Kind::ACTIVATOR) {
                    // The bullet flies through an activator, so the direction stays and the ray
                    // goes on.
                    contacts.push_back({point, id, dir});
                    return -1;
                }
                const b2Vec2 center = block.body->GetPosition();
                const Fix16 dx = point.x - center.x, dy = point.y - center.y;
                // Beyond half the size on both axes, the point is on a rounded corner. The normal
                // then leads from the corner's centre to the point, not straight out of the
                // polygon's short side: offsets of 0.55 and -0.58 from a single block's centre
                // give (0.05, -0.08) before normalizing.
                if (abs(dx) > block.half.x && abs(dy) > block.half.y) {
                    const Fix16 signX = dx < Fix16(0) ? -1 : 1, signY = dy < Fix16(0) ? -1 : 1;
                    normal = {dx - signX * block.half.x, dy - signY * block.half.y};
                    normal.normalize();
                }
            }
            // Returning the fraction lets only nearer obstacles follow, so the last hit written is
            // the nearest.
            hit = {point, id, reflect(dir, normal)};
            missed = false;
            return fraction;
        });
        world.RayCast(&caster, start, end);
        // A ray that ends inside without an obstacle gives no contacts, not even the activators it
        // has met.
        if (missed && walls.contains({end.x, end.y})) return {};
        // It left the arena without a hit, so it slipped through where two edges meet.
        if (missed) hit = corner(dir);
        contacts.push_back(hit);
        // Box2D reports in no order of distance, and activators behind the obstacle may have come
        // before it was found. The obstacle is added last and the sort is stable, so at equal
        // distance it stays behind them; whatever lies after it is then dropped.
        std::stable_sort(contacts.begin(), contacts.end(), [&](const Contact& a, const Contact& b) {
            return distance(a.point, from) < distance(b.point, from);
        });
        while (contacts.back().bodyId != hit.bodyId) contacts.pop_back();
        return contacts;
    }

private:
    struct Block {
        // Belongs to the world, so it ends with DestroyBody and not with this entry.
        b2Body* body;
        BattleBody::Kind kind;
        QKVec2<Fix16> half;
        bool owned;
    };

    static QKVec2<Fix16> reflect(QKVec2<Fix16> dir, QKVec2<Fix16> normal) {
        // Against a flat side one sign changes, which is exact; the sine and cosine below would
        // bring in rounding.
        if (normal.y == Fix16(0)) return {-dir.x, dir.y};
        if (normal.x == Fix16(0)) return {dir.x, -dir.y};
        // Turns -dir by twice the angle from dir to the normal. The half turn between dir and -dir
        // doubles to a full one and drops out. Flying up at 90 degrees onto a normal of -58 gives
        // -90 - 296 = -386, the same as -26 degrees.
        const Fix16 angle = dir.getAngle(normal) * 2;
        return {-dir.x * cos(angle) - -dir.y * sin(angle), -dir.y * cos(angle) + -dir.x * sin(angle)};
    }

    // Between two edges.
    Contact corner(QKVec2<Fix16> dir) const {
        // A part of 0 counts as right or up.
        const bool left = dir.x < Fix16(0), down = dir.y < Fix16(0);
        const Fix16 x = left ? walls.x : walls.x + walls.width, y = down ? walls.y : walls.y + walls.height;
        return {{x, y}, down ? groundEdgeId : topEdgeId, {-dir.x, -dir.y}};
    }

    void addEdge(int id, b2Vec2 from, b2Vec2 to) {
        b2EdgeShape edge;
        edge.Set(from, to);
        createBody(id, edge);
    }

    b2Body* createBody(int id, const b2Shape& shape) {
        // The default definition is a static body at the origin, so an edge's coordinates are
        // those of the arena.
        const b2BodyDef resting;
        b2Body* body = world.CreateBody(&resting);
        body->SetUserData(reinterpret_cast<void*>(static_cast<intptr_t>(id)));
        // The fixture keeps its own copy of the shape, so the callers' local shapes may go out of
        // scope.
        body->CreateFixture(&shape, 0);
        return body;
    }

    b2World world;
    QKRect2<Fix16> walls, startRect;
    int groundEdgeId, topEdgeId;
    std::map<int, Block> blocks;
};
