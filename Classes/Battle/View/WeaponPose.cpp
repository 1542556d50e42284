#include "Battle/View/WeaponPose.h"

#include <algorithm>
#include <cmath>

WeaponPose WeaponPose::forAim(engine::Vec2 direction, float minAngle, float maxAngle) {
    constexpr float pi = 3.1415927f;  // a float like the angle, or straight up would lie beyond its half
    const bool aims = !std::isnan(direction.x) && !std::isnan(direction.y);
    float angle = aims ? std::clamp(direction.getAngle(), 0.f, pi) : 0;

    const bool mirrored = angle > pi / 2;
    if (mirrored) angle = pi - angle;

    const float blend = maxAngle == minAngle ? 0.5f : (angle - minAngle) / (maxAngle - minAngle);
    return {mirrored, std::clamp(blend, 0.f, 1.f) * lastTime};
}
