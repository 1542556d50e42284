#pragma once

#include <map>
#include <string>
#include <vector>

#include "Battle/Model/Physics/BattlePhysics.h"

// A battle just big enough for the physics: entities are ids, and what is reported becomes lines of text.
class TestBattle final : public BattlePhysicsHost {
public:
    explicit TestBattle(int width = 9, int height = 12, int lastId = 0) : lastId(lastId), physics(*this) {
        physics.init({width, height});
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
        bullets[id] = id;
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

    int time() const override { return now; }
    int nextEntityId() override { return ++lastId; }
    BattleBullet* getBullet(int id) override { return find<BattleBullet>(bullets, id); }
    BattleMob* getMob(int id) override { return find<BattleMob>(mobs, id); }
    BattleActivator* getActivator(int id) override { return find<BattleActivator>(activators, id); }

    void bulletWithMobCollision(BattleBullet* bullet, BattleMob* mob) override {
        report("mob", idOf(bullet), idOf(mob));
    }
    void bulletWithActivatorCollision(BattleBullet* bullet, BattleActivator* activator) override {
        report("activator", idOf(bullet), idOf(activator));
    }
    void bulletWithGroundCollision(BattleBullet* bullet, int edgeId) override { report("edge", idOf(bullet), edgeId); }
    void destroyBullet(BattleBullet* bullet) override {
        const int id = idOf(bullet);
        if (!quiet) events.push_back("destroy " + std::to_string(id));
        physics.destroyBody(bulletBodies.at(id));
        bulletBodies.erase(id);
        bullets.erase(id);
    }

    bool isLogging() const override { return logging; }
    void log(const std::string& line) override { events.push_back(std::string(nesting, '>') + line); }
    void nestIn() override { ++nesting; }
    void nestOut() override { --nesting; }

    int now = 0;
    int lastId;
    int nesting = 0;
    bool logging = false;
    bool quiet = false;               // no events
    std::vector<std::string> events;  // "mob 7 3": bullet 7 struck mob 3
    std::map<int, BattleBody*> bodies;
    std::map<int, BattleBulletBody*> bulletBodies;
    std::map<int, int> bullets, mobs,
        activators;  // the ids of those that exist; a pointer to one stands for the entity
    void (*onReport)(TestBattle&, int bulletId, int bodyId) = nullptr;
    BattlePhysics physics;

private:
    template <class T>
    static T* find(std::map<int, int>& entities, int id) {
        const auto entity = entities.find(id);
        return entity == entities.end() ? nullptr : reinterpret_cast<T*>(&entity->second);
    }
    template <class T>
    static int idOf(T* entity) {
        return *reinterpret_cast<int*>(entity);
    }

    int add(std::map<int, int>& entities, BattleBody::Kind kind, QKVec2<int> anchor, QKVec2<int> size) {
        const int id = nextEntityId();
        entities[id] = id;
        bodies[id] = physics.createMobBody(id, size, kind);
        bodies[id]->setAnchorCell(anchor);
        return id;
    }

    void report(const char* what, int bulletId, int bodyId) {
        if (quiet) return;
        events.push_back(std::string(nesting, '>') + what + ' ' + std::to_string(bulletId) + ' ' +
                         std::to_string(bodyId));
        if (onReport) onReport(*this, bulletId, bodyId);
    }
};
