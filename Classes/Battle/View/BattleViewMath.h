#pragma once

#include <string>

#include "Battle/Model/Utils/QKVec2.h"
#include "engine/Geometry.h"

// The measures of the battle screen, and what it shows for the model's numbers. No nodes.
namespace BattleViewMath {

constexpr int skeletonGroup = 10;  // of all figures of the battle; the window releases it

float deviceScale();  // of the drawings, which are made for big devices: 0.5, 0.65 or 1
float cellSize();     // points

// Between the model's cells and the points of the arena node.
engine::Vec2 toVec2(QKVec2<Fix16> cells);
QKVec2<Fix16> toFix16(engine::Vec2 cells);
engine::Vec2 toPoints(QKVec2<Fix16> cells);

// How full the rage bar is. The ability's button hides the bar's middle, so it jumps over that once the cost is
// reached.
float rageProgress(int rage, int cost, int cap);

float bulletRotation(Fix16 flightAngle);  // degrees clockwise, of a picture that points up

struct BulletLook {
    bool own = true;
    bool poisoned = false;
    bool electric = false;
    bool superOverPowered = false;
    bool overPowered = false;
    bool additional = false;
};
const std::string& bulletFrameName(const BulletLook& look);

}  // namespace BattleViewMath
