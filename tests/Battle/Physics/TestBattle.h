#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "Battle/Model/Physics/BattlePhysics.h"

// A battle just big enough for the physics: entities are ids, and what is reported becomes lines of text.
class TestBattle final : public BattlePhysicsHost {
public:
    explicit TestBattle(int width = 9, int height = 12, int lastId = 0) : lastId(lastId), physics(now, *this) {
        const int groundEdgeId = nextEntityId();
        physics.init({width, height}, groundEdgeId, nextEntityId());
    }

    ~TestBattle() {
        for (const auto& [id, body] : bodies) physics.destroyBody(body);
    }

    int addMob(QKVec2<int> anchor, QKVec2<int> size = {1, 1}) { return add(mobs, BattleBody::Kind::MOB, anchor, size); }
    int addActivator(QKVec2<int> anchor) { return add(activators, BattleBody::Kind::ACTIVATOR, anchor, {1, 1}); }
    void remove(int id) {
        physics.destroyBody(bodies.at(id));
        bodies.erase(id);
        mobs.erase(id);
        activators.erase(id);
    }

    BattleBulletBody* addBullet() {
        const int id = nextEntityId();
        return bulletBodies[id] = physics.createBulletBody(id);
    }

    // The bullets' paths are those that they were launched on: nothing has changed since the last step.
    void settle() {
        physics.update(0);
        events.clear();
    }

    void step() {
        now += 16;
        physics.update(16);
    }

    int nextEntityId() { return ++lastId; }

    void processBulletBodyCollision(int bulletId, int bodyId) override {
        const bool isEdge = bodyId == physics.getGroundEdgeId() || bodyId == physics.getTopEdgeId();
        if (!isEdge && !bodies.count(bodyId)) return;  // removed, and not out of the way yet
        const char* what = isEdge ? "edge " : mobs.count(bodyId) ? "mob " : "activator ";
        if (!quiet) events.push_back(what + std::to_string(bulletId) + ' ' + std::to_string(bodyId));
        if (bodyId == physics.getGroundEdgeId() || endsBullets) endBullet(bulletId);
        if (killsMobs && mobs.count(bodyId)) bodies[bodyId]->setMaterial(false);
    }
    void endBullet(int id) {
        if (!quiet) events.push_back("destroy " + std::to_string(id));
        physics.destroyBody(bulletBodies.at(id));
        bulletBodies.erase(id);
    }

    int now = 0;
    int lastId;
    bool quiet = false;               // no events
    std::vector<std::string> events;  // "mob 7 3": bullet 7 struck mob 3
    std::map<int, BattleBody*> bodies;
    std::map<int, BattleBulletBody*> bulletBodies;
    std::set<int> mobs, activators;  // ids
    bool endsBullets = false;        // wherever they strike, not only at the ground
    bool killsMobs = false;          // a struck one is no longer solid
    BattlePhysics physics;

private:
    int add(std::set<int>& entities, BattleBody::Kind kind, QKVec2<int> anchor, QKVec2<int> size) {
        const int id = nextEntityId();
        entities.insert(id);
        bodies[id] = physics.createMobBody(id, size, kind);
        bodies[id]->setAnchorCell(anchor);
        return id;
    }
};
