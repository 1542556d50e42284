#pragma once

#include "engine/Geometry.h"

// How a hero holds his weapon for an aim. He is drawn facing right, and raises the weapon in an animation of two
// seconds that is never played: it stands at the moment that has the right angle.
struct WeaponPose {
    static constexpr float lastTime = 1.9999999f;  // at 2 s the loop would be back at its start

    // The angles are those of the weapon at time 0 and at lastTime, in radians. An aim below the horizon, or none
    // (NaN), is level and to the right.
    static WeaponPose forAim(engine::Vec2 direction, float minAngle, float maxAngle);

    bool mirrored = false;  // he faces left
    float trackTime = 0;    // s
};
