/*
 * Flies a bullet along straight segments, taking its position from model time instead of stepping
 * it. Launching traces the way to the next surface and stores its end, the direction after it and
 * the contacts before it. Updating reports the contacts that were passed and, at progress 1,
 * bounces into the next segment. A collision report may end the flight, so isFlying is asked again
 * after it.
 */
#include "Battle/Model/Physics/BattleBulletBody.h"

#include <algorithm>

#include "Battle/Model/Physics/BattlePhysics.h"
#include "QK/Debug/QKLog.h"

namespace {

constexpr Fix16 DONE = 1;  // progress at the segment's end

constexpr Fix16 clampProgress(Fix16 progress) {
    return progress < Fix16(0) ? Fix16(0) : progress > DONE ? DONE : progress;
}

}  // namespace

void BattleBulletBody::launch(QKVec2<Fix16> position, QKVec2<Fix16> direction, Fix16 newSpeed) {
    std::vector<BattlePhysics::Contact>& trace = physics.traceBuffer;
    physics.bulletTrace(position, direction, trace);
    QK_ASSERT(!trace.empty(), "fail trace");
    if (trace.empty()) return;
    const BattlePhysics::Contact& last = trace.back();
    QK_ASSERT(physics.wallsRect.contains(last.point), "contact point out of arena");

    start = position;
    startDir = direction;
    end = last.point;
    endBodyId = last.bodyId;
    nextDir = last.dir;
    if (gravity != Fix16(0)) {
        // Turns the direction clockwise when it leads right and counterclockwise when it leads
        // left, so both bend downwards.
        const Fix16 down = nextDir.x >= Fix16(0) ? -gravity : gravity;
        const Fix16 s = sin(down);
        const Fix16 c = cos(down);
        nextDir = {nextDir.x * c - nextDir.y * s, nextDir.y * c + nextDir.x * s};
    }

    speed = newSpeed;
    const Fix16 length = distance(start, end);
    rate = speed / length;
    // The rate must stay positive, because expectContact divides by its raw value.
    if (rate <= Fix16(0)) rate = DONE;  // no length, or no speed
    launchTime = physics.now;

    contacts.clear();
    // Skips the last contact, which is the segment's end, and goes backwards so that the nearest
    // is popped first.
    for (size_t i = trace.size() - 1; i-- > 0;) {
        contacts.push_back({trace[i].bodyId, distance(start, trace[i].point) / length});
    }
    expectContact();
}

void BattleBulletBody::expectContact() {
    if (place < 0) return;
    const int32_t progress = (contacts.empty() ? DONE : contacts.back().progress).raw();
    // Rounds up to the first millisecond at which the progress is reached: 65536 at a raw rate of
    // 1000 gives 65535 / 1000 + 1 = 66.
    const int32_t flightTime = progress <= 0 ? 0 : (progress - 1) / rate.raw() + 1;
    const int time = flightTime < 32768 ? launchTime + flightTime : INT_MAX;  // later ones don't fit a Fix16
    physics.contactTimes[place] = time;
    // Only lowered here, so it is never later than this bullet's own time.
    physics.nextContactTime = std::min(physics.nextContactTime, time);
}

void BattleBulletBody::turn(QKVec2<Fix16> position, QKVec2<Fix16> direction) {
    // Told before launch replaces the segment, so the host still sees the old one.
    physics.host.bulletWillTurn(*this);
    launch(position, direction, speed);
}

void BattleBulletBody::update() {
    if (!isFlying()) return;
    const Fix16 progress = getProgress();
    while (!contacts.empty() && progress >= contacts.back().progress) {
        const int bodyId = contacts.back().bodyId;
        // Removed before the report, since a relaunch from within it would refill the list.
        contacts.pop_back();
        expectContact();
        physics.host.processBulletBodyCollision(bulletId, bodyId);
        if (!isFlying()) return;  // whoever heard of it destroyed the bullet
    }
    if (progress >= DONE) {
        bounce();
    }
}

void BattleBulletBody::bounce() {
    const bool isSideWall = endBodyId == 0;  // nobody cares for these
    if (!isSideWall) physics.host.processBulletBodyCollision(bulletId, endBodyId);
    if (isFlying()) turn(end, nextDir);
}

void BattleBulletBody::retrace() {
    if (progressNow() >= DONE) {
        bounce();
    } else {
        turn(getPosition(), directionNow());
    }
}

void BattleBulletBody::shiftDown(QKVec2<Fix16> offset) {
    // Past the end the bullet leaves in nextDir at once, without the report that bounce makes.
    if (progressNow() >= DONE) {
        turn(end + offset, nextDir);
    } else {
        turn(getPosition() + offset, directionNow());
    }
}

void BattleBulletBody::setGravity(Fix16 scale) { gravity = scale / 180; }

Fix16 BattleBulletBody::progressNow() const { return Fix16(physics.now - launchTime) * rate; }

Fix16 BattleBulletBody::getProgress() const { return clampProgress(progressNow()); }

QKVec2<Fix16> BattleBulletBody::directionNow() const {
    QKVec2<Fix16> direction = end - start;
    // Squares of tiny ways round to zero: 100 raw units give 10000 / 65536, less than one raw
    // unit.
    if (direction.x * direction.x + direction.y * direction.y == Fix16(0)) return startDir;  // too short to tell
    direction.normalize();
    return direction;
}

QKVec2<Fix16> BattleBulletBody::getPosition() const {
    if (!isFlying()) return {0, 0};
    const Fix16 progress = getProgress();
    if (progress == DONE) return end;
    if (progress == Fix16(0)) return start;
    return start * (DONE - progress) + end * progress;
}

Fix16 BattleBulletBody::getRotation() const { return atan2(end.y - start.y, end.x - start.x); }
