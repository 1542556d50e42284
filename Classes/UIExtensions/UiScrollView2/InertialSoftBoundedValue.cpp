#include "UIExtensions/UiScrollView2/InertialSoftBoundedValue.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <utility>

#include "Utils/GameUtils/GameUtils.h"
#include "Utils/TimeUtils.h"
#include "engine/Director.h"

namespace {

constexpr double softZoneFactor = 3;        // on the friction, in a rubber band
constexpr double snapDistance = 0.1f;       // nearer than this is on a bound
constexpr double restVelocity = 0.01f;      // slower than this is at rest
constexpr double shortestLeftover = 0.01f;  // of a frame, in seconds, that is worth another segment
constexpr int mostSegmentsAdded = 10;       // in one frame
constexpr double secondsPerMs = 0.001f;

bool isAt(double value, double bound) { return std::abs(value - bound) < snapDistance; }

double root(double square) { return std::sqrt(static_cast<float>(square)); }

}  // namespace

int64_t (*InertialSoftBoundedValue::timerMs)() = TimeUtils::getTimerMS;

double getStdFrictionByScreenWidth() {
    static const double friction = std::sqrt(double{engine::Director::getInstance()->getWinSize().width}) * 30.9f;
    return friction;
}

// Bounds.

void InertialSoftBoundedValue::init(double lowest, double low, double high, double highest, double window,
                                    double newFriction) {
    velocityWindow = window;
    friction = newFriction > 0 ? newFriction : getStdFrictionByScreenWidth();
    velocity = 0;
    windowDistance = 0;
    setBounds(lowest, low, high, highest, true);
}

void InertialSoftBoundedValue::init(double min, double max, double margin, double window, double newFriction) {
    init(min - margin, min, max, max + margin, window, newFriction);
}

void InertialSoftBoundedValue::setBounds(double lowest, double low, double high, double highest, bool reset) {
    if (low > 0) {
        softMin = softMax = 0;
        hardMin = -highest;
        hardMax = highest;
    } else {
        softMin = low;
        softMax = std::max(low, high);
        hardMin = std::min(low, lowest);
        hardMax = std::max(softMax, highest);
    }
    value = reset ? softMin : std::max(value, hardMin);
}

double InertialSoftBoundedValue::setValue(double newValue) {
    value = newValue < hardMin ? hardMin : std::min(newValue, hardMax);
    velocity = 0;
    windowDistance = 0;
    lastMoveTimeMs = 0;
    equationActive = niceMode = false;
    return value;
}

// The drag.

void InertialSoftBoundedValue::moveStart() {
    isDragging = true;
    niceMode = false;
    moveDistance = 0;
    lastMoveTimeMs = timerMs();
    windowDistance = velocity * velocityWindow;  // a value caught in flight keeps its speed for the next fling
}

double InertialSoftBoundedValue::move(double delta) {
    if (!isDragging) {
        moveStart();
        return value;
    }
    niceMode = linearMode = equationActive = false;
    const int64_t now = timerMs();
    double dt = static_cast<double>(now - std::exchange(lastMoveTimeMs, now)) * secondsPerMs;
    if (velocityWindow > 0 && dt > velocityWindow) {
        delta = delta * velocityWindow / dt;
        dt = velocityWindow;
    }
    if (dt > 0) processMove(delta, dt);
    return value;
}

void InertialSoftBoundedValue::moveEnd() {
    move(0);  // a finger that rested before it let go throws nothing
    isDragging = false;
    moveDistance = 0;
    lastMoveTimeMs = 0;
}

// One part for each zone that the step crosses; at least one, so that a step of 0 lets the velocity decay.
void InertialSoftBoundedValue::processMove(double delta, double dt) {
    do {
        const double half = delta / 2;
        double step = half, remaining = 0;
        const bool leavesEdge = (delta < 0 && isAt(value, softMin)) || (delta > 0 && isAt(value, softMax));
        if (value < softMin) {
            if (value + half < hardMin) {
                step = hardMin - value;
            } else if (value + half > softMin) {
                step = softMin - value;
                remaining = 2 * (half - step);
            }
        } else if (leavesEdge) {
            // This one step may pass the hard bound; the next comes back to it.
        } else if (value > softMax) {
            if (value + half > hardMax) {
                step = hardMax - value;
            } else if (value + half < softMax) {
                step = softMax - value;
                remaining = 2 * (half - step);
            }
        } else {
            step = value + delta < softMin ? softMin - value : value + delta > softMax ? softMax - value : delta;
            remaining = delta - step;
        }

        const double remainingTime = remaining != 0 ? dt * remaining / delta : 0;
        const double partTime = dt - remainingTime;
        if (velocityWindow > 0) {
            windowDistance = step + (1 - partTime / velocityWindow) * windowDistance;
            velocity = windowDistance / velocityWindow;
        } else {
            velocity = step / partTime;
        }
        moveDistance += step;
        value += step;
        delta = remaining;
        dt = remainingTime;
    } while (std::abs(delta) > FLT_EPSILON);
}

// Scripted moves.

void InertialSoftBoundedValue::niceMoveTo(double target, double duration) {
    linearMode = false;
    if (!(std::abs(target - value) > 0 && duration >= 0)) return;
    niceMode = duration > 0;
    startScript(target, duration);
}

void InertialSoftBoundedValue::linearMoveTo(double target, double duration) {
    niceMode = false;
    if (!(std::abs(target - value) > 0)) return;
    linearMode = duration > 0;
    startScript(target, duration);
}

void InertialSoftBoundedValue::startScript(double target, double duration) {
    // What is left of a fling would carry the value off its target afterwards.
    equationActive = false;
    velocity = 0;

    if (duration > 0) {
        equationTime = 0;
        equationDuration = duration;
        equationStart = value;
        equationTarget = target;
    } else {
        value = target;
    }
}

double InertialSoftBoundedValue::followScript(double dt) {
    equationTime += dt;
    const double way = equationTarget - equationStart;
    if (equationTime > equationDuration) {
        niceMode = linearMode = false;
        value = equationTarget;
    } else if (niceMode) {
        const auto part = static_cast<float>(equationTime / equationDuration);
        value = equationStart + way * GameUtils::movement_0_1_WithUniformAccelerationAndDeceleration(part);
    } else {
        value = equationStart + way * equationTime / equationDuration;
    }
    return value;
}

// Coasting.

double InertialSoftBoundedValue::updateValue(double dt, int depth) {
    if (niceMode || linearMode) return followScript(dt);
    if (isDragging) return value;
    if (!equationActive) {
        const bool atRest = softMin <= value && value <= softMax && std::abs(velocity) < restVelocity;
        if (atRest || !calculateMovingEquationKoeficient()) return value;
    }

    const double leftover = equationTime + dt - equationDuration;
    equationActive = leftover < 0;
    equationTime = equationActive ? equationTime + dt : equationDuration;
    const double t = equationTime;
    value = equationActive ? equationStart + equationVelocity * t + equationAcceleration * t * t / 2 : equationTarget;
    velocity = equationVelocity + equationAcceleration * t;
    return depth < mostSegmentsAdded && leftover > shortestLeftover ? updateValue(leftover, depth + 1) : value;
}

bool InertialSoftBoundedValue::calculateMovingEquationKoeficient() {
    snapToBounds();
    equationTime = 0;
    equationStart = value;
    equationVelocity = velocity;

    const double bandFriction = softZoneFactor * friction;
    if (value <= softMin && velocity < 0) {
        brake(bandFriction, hardMin, INFINITY);
    } else if (value >= softMax && velocity > 0) {
        brake(-bandFriction, -INFINITY, hardMax);
    } else if (value < softMin) {
        returnToEdge(softMin);
    } else if (value > softMax) {
        returnToEdge(softMax);
    } else if (softMin < value && value < softMax && velocity != 0) {
        brake(velocity > 0 ? -friction : friction, softMin, softMax);
    } else {
        return false;  // at rest; or back on an edge, where the way ends whatever speed is left
    }
    return true;
}

// A hard bound throws the value back at half its speed.
void InertialSoftBoundedValue::snapToBounds() {
    if (isAt(value, hardMin)) {
        value = hardMin;
        if (velocity < 0) velocity *= -0.5;
    } else if (isAt(value, softMin)) {
        value = softMin;
    } else if (isAt(value, softMax)) {
        value = softMax;
    } else if (isAt(value, hardMax)) {
        value = hardMax;
        if (velocity > 0) velocity *= -0.5;
    }
}

// The segment that ends where the value comes to rest, or earlier where it reaches one of the two limits.
void InertialSoftBoundedValue::brake(double deceleration, double lowest, double highest) {
    const double timeToRest = -velocity / deceleration;
    const double rest = value + velocity * timeToRest + deceleration * timeToRest * timeToRest / 2;
    equationAcceleration = deceleration;
    equationDuration = timeToRest;
    equationTarget = isAt(rest, lowest) ? lowest : isAt(rest, highest) ? highest : std::clamp(rest, lowest, highest);
    if (!isAt(rest, equationTarget)) equationDuration -= root(2 * (equationTarget - rest) / deceleration);
}

// Out of a rubber band the value speeds up for half the way and brakes for the other half. It is at rest or on its way.
void InertialSoftBoundedValue::returnToEdge(double edge) {
    const double pull = std::copysign(softZoneFactor * friction, edge - value);
    if (velocity != 0) {
        brake(-pull, pull > 0 ? -INFINITY : edge, pull > 0 ? edge : INFINITY);
        if (equationTarget == edge) return;
    }
    // Too slow to get there. So it is in the first half of a way that began at rest, some time ago.
    equationTime = velocity / pull;
    equationStart = value - pull * equationTime * equationTime / 2;
    equationVelocity = 0;
    equationAcceleration = pull;
    equationTarget = (equationStart + edge) / 2;
    equationDuration = root((edge - equationStart) / pull);
}
