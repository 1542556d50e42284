#pragma once

#include <climits>
#include <memory>
#include <vector>

#include "Battle/Model/Physics/BattleBody.h"
#include "Battle/Model/Physics/BattleBulletBody.h"
#include "Battle/Model/Physics/BattlePhysicsHost.h"

class BattleArena;
class b2Draw;

struct BattleAreaGeometry {
    int width;  // in cells
    int height;
};

// The battle's physics: four edges, a resting block for each mob and activator, and a record for each flying bullet.
// One per model, which creates it, calls init once and update on every step. It outlives all mobs, activators and
// bullets.
class BattlePhysics {
public:
    // What a bullet meets on its way.
    struct Contact {
        QKVec2<Fix16> point;
        int bodyId;         // entity id of the mob or activator, id of the top or ground edge, 0 for a side wall
        QKVec2<Fix16> dir;  // in which the bullet flies on

        friend bool operator==(const Contact& a, const Contact& b) {
            return a.point == b.point && a.bodyId == b.bodyId && a.dir == b.dir;
        }
    };

    BattlePhysics(const int& modelTime, BattlePhysicsHost& host);  // both outlive it; the time is in ms
    ~BattlePhysics();
    void init(BattleAreaGeometry geometry, int groundEdgeId, int topEdgeId);  // ids no entity has

    // Solid, at anchor cell (0, 0). It is the caller's until destroyBody.
    BattleBody* createMobBody(int entityId, QKVec2<int> size, BattleBody::Kind kind);
    void destroyBody(BattleBody* body);

    // It stays ours; the bullet may use it until destroyBody.
    BattleBulletBody* createBulletBody(int bulletId);
    void destroyBody(BattleBulletBody* body);

    // One step of the model: reports what bullets have reached by now.
    void update(int ms);

    // The activators that a bullet flies through, nearest first, then the surface that turns it back. Empty when
    // nothing lies ahead.
    std::vector<Contact> bulletTrace(QKVec2<Fix16> from, QKVec2<Fix16> dir) const;
    // The aim line: start and corners of the path, at most `length` long and of `count` segments.
    std::vector<QKVec2<Fix16>> bulletTrace(QKVec2<Fix16> from, QKVec2<Fix16> dir, Fix16 length, int count) const;

    void setDebugDraw(b2Draw* draw) { canvas = draw; }  // not ours; null: none
    void debugDraw();

    const QKRect2<Fix16>& getWallsRect() const { return wallsRect; }  // its sides are the arena's edges
    int getGroundEdgeId() const { return groundEdgeId; }
    int getTopEdgeId() const { return topEdgeId; }

    // Set by whoever changes what bullets can strike: the next update traces all paths anew.
    bool worldChanged = false;

private:
    friend class BattleBody;
    friend class BattleBulletBody;

    void bulletTrace(QKVec2<Fix16> from, QKVec2<Fix16> dir, std::vector<Contact>& contacts) const;
    void moveBullets();
    void numberBullets();
    void destroyUnusedBullets();
    void destroyUnusedBodies();

    const int& now;
    BattlePhysicsHost& host;
    BattleAreaGeometry geometry{0, 0};
    QKRect2<Fix16> wallsRect{0, 0, 0, 0};
    QKRect2<Fix16> rayStartRect{0, 0, 0, 0};  // a bullet's ray begins within
    std::unique_ptr<BattleArena> arena;       // null until init
    int topEdgeId = 0;
    int groundEdgeId = 0;

    std::vector<BattleBulletBody*> bulletBodies;           // by bullet id; null where the record is gone
    std::vector<int> contactTimes;                         // of each of these: it reaches nothing before
    std::vector<BattleBulletBody*> bulletBodiesToDestroy;  // until the end of the next update
    std::vector<int> bodiesToDestroy;  // blocks of the arena, in the order in which they lost their owners
    int nextContactTime = INT_MAX;     // no bullet reaches anything before this model time
    std::vector<Contact> traceBuffer;
    b2Draw* canvas = nullptr;
};
