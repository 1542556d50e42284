#pragma once

#include <vector>

#include "Battle/Model/Utils/QKVec2.h"

class BattlePhysics;

// The physics record of one bullet. A bullet flies along straight segments that are traced in advance and followed by
// model time. BattlePhysics makes, owns and deletes it; the bullet hands it back through BattlePhysics::destroyBody.
class BattleBulletBody {
public:
    // The direction is a unit vector, the speed in physics units per millisecond. When no path can be traced, the
    // record stays as it was.
    void launch(QKVec2<Fix16> position, QKVec2<Fix16> direction, Fix16 speed);
    void shiftDown(QKVec2<Fix16> offset);  // flies on from the shifted position
    void setGravity(Fix16 scale);          // bends each path traced from now on down at its end; 0: not at all

    bool isLaunched() const { return speed > Fix16(0); }
    QKVec2<Fix16> getPosition() const;  // (0, 0) unless launched
    Fix16 getRotation() const;          // flight angle in radians
    Fix16 getProgress() const;          // on the segment, 0 to 1
    static Fix16 getRadius() { return Fix16(0.1) * BATTLE_CELL_SIZE; }

    int getBulletId() const { return bulletId; }

    // All that decides how the bullet flies on, for a sum over the battle's state.
    template <class Hash>
    void addTo(Hash& hash) const {
        hash.add(bulletId, gravity, start, startDir, end, nextDir, speed, rate, launchTime, endBodyId);
        for (const IntermediateContact& contact : contacts) hash.add(contact.bodyId, contact.progress);
    }

    BattleBulletBody(const BattleBulletBody&) = delete;
    BattleBulletBody& operator=(const BattleBulletBody&) = delete;

private:
    friend class BattlePhysics;

    // An activator on the way.
    struct IntermediateContact {
        int bodyId;
        Fix16 progress;
    };

    BattleBulletBody(BattlePhysics& physics, int bulletId) : physics(physics), bulletId(bulletId) {}
    ~BattleBulletBody() = default;

    void update();   // reports what the bullet has reached
    void retrace();  // the arena has changed
    void bounce();   // off the surface at the segment's end
    void turn(QKVec2<Fix16> position, QKVec2<Fix16> direction);
    bool isFlying() const { return speed >= Fix16::fromRaw(1); }
    Fix16 progressNow() const;  // beyond 1 once the end is passed
    QKVec2<Fix16> directionNow() const;
    void expectContact();  // tells the physics when to look again

    BattlePhysics& physics;
    const int bulletId;
    int place = -1;    // among the physics' records; -1 when it is no longer there
    Fix16 gravity{0};  // radians by which nextDir is turned down

    QKVec2<Fix16> start{0, 0};
    QKVec2<Fix16> startDir{0, 0};  // in which it was launched there
    QKVec2<Fix16> end{0, 0};       // where it strikes the surface that turns it back
    QKVec2<Fix16> nextDir{0, 0};   // in which it leaves there
    Fix16 speed{0};                // units per ms; 0 also once the bullet is gone
    Fix16 rate{0};                 // progress per ms
    int launchTime = 0;            // model time at the segment's start
    int endBodyId = 0;
    std::vector<IntermediateContact> contacts;  // still ahead, the nearest last
};
