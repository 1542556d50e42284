#pragma once

#include <map>
#include <memory>
#include <vector>

#include "Battle/Model/Physics/ArenaShape.h"
#include "Box2D.h"

// The resting bodies of the arena in Box2D's search tree, named by an index. Its rays tell of each body that they meet.
//
// Changes are noted, and carried out when a ray is cast, always in the order in which they were made: the tree's
// history decides which of two equally near bodies a ray meets last.
class Box2dArena {
public:
    void addEdge(int index, QKVec2<Fix16> from, QKVec2<Fix16> to);

    // A new block lies solid with its centre at the origin.
    void addBlock(int index, QKVec2<int> cells) { note({Change::ADD, index, cells.x, cells.y}); }
    void move(int index, QKVec2<Fix16> center) { note({Change::MOVE, index, center.x.raw(), center.y.raw()}); }
    void setSolid(int index, bool solid) { note({Change::SWITCH, index, solid, 0}); }
    void remove(int index) { note({Change::REMOVE, index, 0, 0}); }

    const ArenaShape& getShape(QKVec2<int> cells);  // stays valid

    // `report(index, point, normal, fraction)` answers how the ray goes on: -1 past this body, the reported fraction to
    // end here and hear of nearer ones only.
    template <class Report>
    void rayCast(QKVec2<Fix16> from, QKVec2<Fix16> to, Report report);

    void debugDraw(b2Draw& draw);

private:
    struct Block {
        ArenaShape shape;
        b2PolygonShape polygon;
        b2AABB box;  // about its centre
    };
    struct Body {
        const b2Shape* shape = nullptr;
        b2AABB box;
        b2Vec2 center;
        int proxy = -1;  // in the tree, while it is solid
    };
    struct Change {
        enum Kind { ADD, MOVE, SWITCH, REMOVE } kind;
        int index;
        int32_t x;
        int32_t y;
    };

    const Block& getBlock(QKVec2<int> cells);
    Body& getBody(int index);
    void note(Change change);
    void catchUp();
    void place(int index);
    void takeAway(Body& body);

    static b2Transform at(b2Vec2 center) {
        b2Transform transform;
        transform.SetIdentity();
        transform.p = center;
        return transform;
    }

    b2DynamicTree tree;
    std::vector<Body> bodies;
    std::vector<Change> changes;                  // not yet carried out, oldest first
    std::map<std::pair<int, int>, Block> blocks;  // by size in cells
    std::vector<std::unique_ptr<b2EdgeShape>> edges;
};

template <class Report>
void Box2dArena::rayCast(QKVec2<Fix16> from, QKVec2<Fix16> to, Report report) {
    struct Caster {
        Fix16 RayCastCallback(const b2RayCastInput& input, int32 proxy) {
            const int index = static_cast<int>(reinterpret_cast<intptr_t>(arena.tree.GetUserData(proxy)));
            const Body& body = arena.bodies[index];
            b2RayCastOutput hit;
            if (!body.shape->RayCast(&hit, input, at(body.center), 0)) return input.maxFraction;
            const b2Vec2 point = (1 - hit.fraction) * input.p1 + hit.fraction * input.p2;
            return report(index, QKVec2<Fix16>{point.x, point.y}, QKVec2<Fix16>{hit.normal.x, hit.normal.y},
                          hit.fraction);
        }
        const Box2dArena& arena;
        Report& report;
    };
    catchUp();
    b2RayCastInput input;
    input.p1 = {from.x, from.y};
    input.p2 = {to.x, to.y};
    input.maxFraction = 1;
    Caster caster{*this, report};
    tree.RayCast(&caster, input);
}
