#pragma once

#include <vector>

#include "Battle/Model/Physics/BattleBody.h"
#include "Battle/Model/Physics/BattleBulletBody.h"
#include "Battle/Model/Physics/BattlePhysicsHost.h"

class b2Draw;

struct BattleAreaGeometry {
    int width;  // in cells
    int height;
};

// The battle's physics: four walls, one resting body per mob or activator, and a record per flying bullet. One per
// model, which creates it, calls init once and update on every step. It must outlive all mobs, activators and bullets.
class BattlePhysics {
public:
    // One contact of a traced segment.
    struct Contact {
        QKVec2<Fix16> point;
        int bodyId;         // entity id of the mob or activator, id of the top or ground edge, 0 for a side wall
        QKVec2<Fix16> dir;  // the bullet's direction after the contact
    };

    explicit BattlePhysics(BattlePhysicsHost& battle);
    ~BattlePhysics();
    void init(BattleAreaGeometry geometry);

    // The body starts at anchor cell (0, 0), solid. The caller owns it until destroyBody.
    BattleBody* createMobBody(int entityId, QKVec2<int> size, BattleBody::Kind kind);
    void destroyBody(BattleBody* body);

    // The record stays ours; the bullet keeps it until destroyBody.
    BattleBulletBody* createBulletBody(int bulletId);
    void destroyBody(BattleBulletBody* body);

    // One step of the model: bullets move on, and what they reach is reported through the host.
    void update(int ms);

    // Where a bullet flies: the activators that it crosses, nearest first, then the surface that turns it back. Empty
    // when nothing lies ahead.
    std::vector<Contact> bulletTrace(QKVec2<Fix16> from, QKVec2<Fix16> dir) const;
    // The aim line: the points of the path, at most `length` long and `count` segments.
    std::vector<QKVec2<Fix16>> bulletTrace(QKVec2<Fix16> from, QKVec2<Fix16> dir, Fix16 length, int count) const;

    void setDebugDraw(b2Draw* draw);  // null: none
    void debugDraw();

    QKRect2<Fix16> getWallsRect() const;
    int getGroundEdgeId() const;
    int getTopEdgeId() const;

    bool worldChanged = false;  // set by whoever changes what bullets may strike: the next update traces all paths anew
};
