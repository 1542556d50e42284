#pragma once

#include <functional>
#include <map>
#include <vector>

#include "Battle/Model/Physics/ArenaShape.h"
#include "Box2D.h"

// Hands each fixture on the ray's way to a function, which answers how the ray goes on: -1 past this fixture, the
// reported fraction to end the ray here and hear of nearer ones only.
class RayCaster : public b2RayCastCallback {
public:
    using Callback = std::function<Fix16(b2Fixture*, b2Vec2 point, b2Vec2 normal, Fix16 fraction)>;

    explicit RayCaster(Callback callback) : callback(std::move(callback)) {}
    Fix16 ReportFixture(b2Fixture* fixture, const b2Vec2& point, const b2Vec2& normal, Fix16 fraction) override {
        return callback(fixture, point, normal, fraction);
    }

private:
    Callback callback;
};

// The arena as a Box2D world of resting bodies, which are named by an index. Changes are noted and carried out when
// somebody looks, always in the order in which they were made: it decides which of two equally near bodies a ray meets
// last.
class Box2dArena {
public:
    Box2dArena() : world({0, -1}) {}

    void addEdge(int index, QKVec2<Fix16> from, QKVec2<Fix16> to);

    // A new block lies solid with its centre at the origin.
    void addBlock(int index, QKVec2<int> cells) { note({Change::ADD, index, cells.x, cells.y}); }
    void move(int index, QKVec2<Fix16> center) { note({Change::MOVE, index, center.x.raw(), center.y.raw()}); }
    void setSolid(int index, bool solid) { note({Change::SWITCH, index, solid, 0}); }
    void remove(int index) { note({Change::REMOVE, index, 0, 0}); }

    const ArenaShape& getShape(QKVec2<int> cells);  // stays valid

    void rayCast(QKVec2<Fix16> from, QKVec2<Fix16> to, RayCaster::Callback callback);
    static int indexOf(const b2Fixture* fixture);

    void setDebugDraw(b2Draw* draw) { world.SetDebugDraw(draw); }
    void debugDraw();

private:
    struct Block {
        ArenaShape shape;
        b2PolygonShape polygon;
    };
    struct Change {
        enum Kind { ADD, MOVE, SWITCH, REMOVE } kind;
        int index;
        int32_t x;
        int32_t y;
    };

    void note(Change change);
    void catchUp();
    b2Body* createBody(int index);
    const Block& getBlock(QKVec2<int> cells);

    b2World world;
    std::vector<b2Body*> bodies;                  // by index; the world owns them
    std::vector<Change> changes;                  // not yet carried out, oldest first
    std::map<std::pair<int, int>, Block> blocks;  // by size in cells
};
