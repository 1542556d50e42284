#include "Battle/Model/Physics/BattlePhysics.h"

#include <algorithm>

#include "Battle/Model/Physics/BattleArena.h"
#include "QK/Debug/QKLog.h"

BattlePhysics::BattlePhysics(const int& modelTime, BattlePhysicsHost& host) : now(modelTime), host(host) {}

BattlePhysics::~BattlePhysics() {
    destroyUnusedBullets();
    for (BattleBulletBody* body : bulletBodies) delete body;
}

void BattlePhysics::init(BattleAreaGeometry newGeometry, int newGroundEdgeId, int newTopEdgeId) {
    if (newGeometry.width < 1 || newGeometry.height < 1) {
        qkAssertFailed(__FILE__, __func__, 38, "invalid geometry size");
    }
    geometry = newGeometry;

    const Fix16 width = Fix16(geometry.width) * BATTLE_CELL_SIZE;
    const Fix16 height = Fix16(geometry.height) * BATTLE_CELL_SIZE;
    const Fix16 margin = Fix16(0.1) * BATTLE_CELL_SIZE;
    const Fix16 groundDepth = Fix16(0.25) * BATTLE_CELL_SIZE;
    wallsRect = {margin, margin - groundDepth, width - margin * 2, height - margin * 2 + groundDepth};
    const Fix16 rim = Fix16::fromRaw(131);
    rayStartRect = {margin * 1.1, margin * 1.1, width - rim, height - rim};
    // That reaches beyond the right and the top edge, where a ray would find nothing any more.
    rayStartRect.width = std::min(rayStartRect.width, wallsRect.x + wallsRect.width - rayStartRect.x);
    rayStartRect.height = std::min(rayStartRect.height, wallsRect.y + wallsRect.height - rayStartRect.y);

    groundEdgeId = newGroundEdgeId;
    topEdgeId = newTopEdgeId;
    arena = std::make_unique<BattleArena>(geometry, wallsRect, groundEdgeId, topEdgeId);
    worldChanged = true;
}

BattleBody* BattlePhysics::createMobBody(int entityId, QKVec2<int> size, BattleBody::Kind kind) {
    worldChanged = true;
    const int block = arena->addBlock(
        entityId, size, kind == BattleBody::Kind::MOB ? BattleArena::Kind::MOB : BattleArena::Kind::ACTIVATOR);
    return new BattleBody(*this, block, size);
}

// The block stays until the end of the next update: no path that leads to it may end in nothing.
void BattlePhysics::destroyBody(BattleBody* body) {
    worldChanged = true;
    arena->loseOwner(body->block);
    bodiesToDestroy.push_back(body->block);
    delete body;
}

BattleBulletBody* BattlePhysics::createBulletBody(int bulletId) {
    BattleBulletBody* body = new BattleBulletBody(*this, bulletId);
    // Bullets move in the order of their ids, which is also that of their creation.
    size_t place = bulletBodies.size();
    while (place > 0 && (!bulletBodies[place - 1] || bulletBodies[place - 1]->bulletId > bulletId)) --place;
    if (place > 0 && bulletBodies[place - 1]->bulletId == bulletId) {
        bulletBodies[place - 1]->place = -1;  // whoever has the old one still gives it back
        bulletBodies[place - 1] = body;
        contactTimes[place - 1] = INT_MAX;
    } else {
        bulletBodies.insert(bulletBodies.begin() + place, body);
        contactTimes.insert(contactTimes.begin() + place, INT_MAX);
    }
    numberBullets();
    return body;
}

void BattlePhysics::destroyBody(BattleBulletBody* body) {
    body->speed = 0;  // it may be moving right now
    if (body->place >= 0) {
        bulletBodies[body->place] = nullptr;
        contactTimes[body->place] = INT_MAX;
        body->place = -1;
    }
    auto& queue = bulletBodiesToDestroy;
    if (std::find(queue.begin(), queue.end(), body) == queue.end()) queue.push_back(body);
}

void BattlePhysics::numberBullets() {
    for (size_t i = 0; i < bulletBodies.size(); ++i) {
        if (bulletBodies[i]) bulletBodies[i]->place = static_cast<int>(i);
    }
}

void BattlePhysics::update(int) {
    // The bodies rest, so there is no world to step.
    if (worldChanged) {
        worldChanged = false;  // first: a bullet that arrives now may kill, and the paths before it are stale again
        for (size_t i = 0; i < bulletBodies.size(); ++i) {
            if (bulletBodies[i]) bulletBodies[i]->retrace();
        }
    }
    if (now >= nextContactTime) moveBullets();
    if (!bulletBodiesToDestroy.empty()) destroyUnusedBullets();
    if (!bodiesToDestroy.empty()) destroyUnusedBodies();
}

void BattlePhysics::moveBullets() {
    // Which ones have arrived is found out for many at a time, without a guess for each. What they meet may end any of
    // them, and launch new ones.
    constexpr size_t MANY = 64;
    nextContactTime = INT_MAX;
    for (size_t first = 0, last; first < bulletBodies.size(); first = last) {
        last = std::min(first + MANY, bulletBodies.size());
        uint64_t arrived = 0;
        int next = INT_MAX;
        for (size_t i = first; i < last; ++i) {
            const int time = contactTimes[i];
            arrived |= static_cast<uint64_t>(time <= now) << (i - first);
            next = std::min(next, time <= now ? INT_MAX : time);
        }
        nextContactTime = std::min(nextContactTime, next);
        for (; arrived; arrived &= arrived - 1) {
            const size_t place = first + __builtin_ctzll(arrived);
            if (bulletBodies[place]) bulletBodies[place]->update();
            nextContactTime = std::min(nextContactTime, contactTimes[place]);
        }
    }
}

void BattlePhysics::destroyUnusedBullets() {
    bulletBodies.erase(std::remove(bulletBodies.begin(), bulletBodies.end(), nullptr), bulletBodies.end());
    size_t kept = 0;
    for (BattleBulletBody* body : bulletBodies) contactTimes[kept++] = contactTimes[body->place];
    contactTimes.resize(kept);
    numberBullets();
    for (BattleBulletBody* body : bulletBodiesToDestroy) delete body;
    bulletBodiesToDestroy.clear();
}

void BattlePhysics::destroyUnusedBodies() {
    for (int block : bodiesToDestroy) arena->removeBlock(block);
    bodiesToDestroy.clear();
}

std::vector<BattlePhysics::Contact> BattlePhysics::bulletTrace(QKVec2<Fix16> from, QKVec2<Fix16> dir) const {
    std::vector<Contact> contacts;
    bulletTrace(from, dir, contacts);
    return contacts;
}

void BattlePhysics::bulletTrace(QKVec2<Fix16> from, QKVec2<Fix16> dir, std::vector<Contact>& contacts) const {
    contacts.clear();
    const bool hasDirection = dir != QKVec2<Fix16>{0, 0};
    QK_ASSERT(hasDirection, "wrong dir");
    if (!hasDirection) return;
    if (!wallsRect.contains(from)) {
        const QKVec2<Fix16> inside = wallsRect.clamp(from);
        const bool isRounding = distance(from, inside) == Fix16(0);  // of a place on the way along a wall
        QK_ASSERT(isRounding, "launch bullet outside of arena");
        from = inside;
    }

    // A little ahead, lest the ray meets the surface that the bullet leaves.
    const QKVec2<Fix16> start = rayStartRect.clamp(from + dir * Fix16::fromRaw(66));
    const QKVec2<Fix16> end = from + dir * (BATTLE_CELL_SIZE * 20);
    const BattleArena::Ray ray{from, dir, start, end};
    if (!arena->castThroughGrid(ray, contacts)) arena->castByBox2d(ray, contacts);
    if (contacts.empty()) {
        std::stringstream text;
        text << "bulletTrace failed from " << from << " to " << dir;
        QKLog::logError(__FILE__, __func__, __LINE__, text.str());
    }
}

std::vector<QKVec2<Fix16>> BattlePhysics::bulletTrace(QKVec2<Fix16> from, QKVec2<Fix16> dir, Fix16 length,
                                                      int count) const {
    if (dir == QKVec2<Fix16>{0, 0}) return {};
    std::vector<QKVec2<Fix16>> points{from};
    std::vector<Contact> contacts;
    for (int i = 0; i < count && length > Fix16(0); ++i) {
        bulletTrace(from, dir, contacts);
        QK_ASSERT(!contacts.empty(), "no contacts");
        if (contacts.empty()) return points;
        from = contacts.back().point;
        dir = contacts.back().dir;

        const QKVec2<Fix16> last = points.back();
        const Fix16 segment = distance(last, from);
        if (segment > length) {
            const QKVec2<Fix16> way = (from - last) * length;
            from = last + QKVec2<Fix16>{way.x / segment, way.y / segment};
            length = 0;
        } else {
            length -= segment;
        }
        points.push_back(from);
        if (contacts.back().bodyId == groundEdgeId) break;
    }
    return points;
}

void BattlePhysics::debugDraw() {
    if (canvas) arena->debugDraw(*canvas);
}
