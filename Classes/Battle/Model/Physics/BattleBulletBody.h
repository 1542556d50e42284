#pragma once

#include "Battle/Model/Utils/QKVec2.h"

class BattlePhysics;

// The physics record of one bullet. A bullet flies along straight segments that are traced in advance and followed by
// model time. BattlePhysics makes, owns and deletes it; the bullet hands it back through BattlePhysics::destroyBody.
class BattleBulletBody {
public:
    // The direction is a unit vector, the speed in physics units per millisecond. When no path can be traced the record
    // stays as it was.
    void launch(QKVec2<Fix16> position, QKVec2<Fix16> direction, Fix16 speed);
    void shiftDown(QKVec2<Fix16> offset);  // the path goes on from the shifted position
    void setGravity(Fix16 scale);          // bends the path down at each later reflection; 0 = not at all

    bool isLaunched() const;
    QKVec2<Fix16> getPosition() const;  // (0, 0) unless launched
    Fix16 getRotation() const;          // flight angle in radians
    Fix16 getProgress() const;          // along the segment, 0 to 1
    static Fix16 getRadius();

    int getBulletId() const;
};
