/*
 * Keeps the living bullets by id and turns what the physics reports by body id into notifications
 * with the objects themselves. What a strike on a mob or an activator does is left to whoever
 * hears of it; here the ground and the lifetime end a bullet. destroyBullet takes it out of the
 * table, announces its end and then frees it, while the destructor frees without announcing
 * anything.
 */
#include "Battle/Model/Bullets/BattleBulletsManager.h"

#include <climits>

#include "Battle/Model/Activators/BattleActivatorsManager.h"
#include "Battle/Model/BattleModel.h"
#include "Battle/Model/Physics/BattlePhysics.h"
#include "Battle/Model/Protocols/BattleModelProtocol.h"
#include "Common/Numbers.h"
#include "GameLogic/Battle/BattleSettings.h"

BattleBulletsManager::~BattleBulletsManager() {
    for (const auto& entry : bullets) delete entry.second;
}

BattleBullet* BattleBulletsManager::addBullet(int owner, int power, PoisonArticle poison, bool reversed) {
    BattleBullet* bullet = new BattleBullet(context);
    bullets.insert(bullet->id, bullet);
    bullet->init(owner, power, poison, reversed);
    // A new bullet's launch time starts at 0, so the bound goes back to 0, and the next update
    // past one lifetime looks at all bullets again.
    earliestLaunch = 0;
    return bullet;
}

void BattleBulletsManager::destroyBullet(int id) { destroyBullet(getBullet(id)); }

void BattleBulletsManager::destroyBullet(BattleBullet* bullet) {
    if (!bullet) {
        qkAssertFailed(__FILE__, __func__, 58, "no bullet to destroy");
        return;
    }
    context.logs.event(" - bullet {} owner {} ", bullet->id, bullet->owner);
    BattleLogNest nest(context.logs);
    bullets.erase(bullet->id);
    // It is out of the table already, so a lookup by id finds nothing, but the pointer holds until
    // all have heard; nobody may keep it.
    context.notifier.notify(&BattleModelProtocol::bulletWillDestroyed, bullet);
    delete bullet;
}

void BattleBulletsManager::update(int) {
    // All live equally long, so nothing happens before the oldest one's time. A sum that wraps is over at once.
    const int lifetime = BattleSettings::instance()->getBulletTTL();
    if (wrappingSum(earliestLaunch, lifetime) >= time() && lifetime <= INT_MAX - time()) return;

    // Ids are gathered first, because destruction changes the table being walked.
    std::vector<int> over;
    earliestLaunch = time();
    for (const auto& entry : bullets) {
        const int launchTime = entry.second->launchTime;
        earliestLaunch = std::min(earliestLaunch, launchTime);
        // With a lifetime of 10000, a bullet launched at 3000 lives through 13000 and goes at the
        // first update after it.
        if (wrappingSum(launchTime, lifetime) < time()) over.push_back(entry.first);
    }
    for (int id : over) {
        if (getBullet(id)) destroyBullet(id);  // whoever heard of one end may have brought about another
    }
}

void BattleBulletsManager::processBulletBodyCollision(int bulletId, int bodyId) {
    BattleBullet* bullet = getBullet(bulletId);
    if (!bullet) return;

    const int groundEdgeId = context.model.physics->getGroundEdgeId();
    // The top edge is only announced; the ground also ends the bullet.
    if (bodyId == groundEdgeId || bodyId == context.model.physics->getTopEdgeId()) {
        context.notifier.notify(&BattleModelProtocol::bulletWithGroundCollision, bullet, bodyId);
        // Whoever heard of it may have destroyed it already.
        if (bodyId == groundEdgeId && getBullet(bulletId)) destroyBullet(bullet);
    } else if (BattleMob* mob = getMob(bodyId)) {
        context.logs.event(" * bullet {} mob {}", bulletId, bodyId);
        BattleLogNest nest(context.logs);
        context.notifier.notify(&BattleModelProtocol::bulletWithMobCollision, bullet, mob);
    } else if (BattleActivator* activator = context.model.activatorsManager->getActivator(bodyId)) {
        context.logs.event(" * bullet {} activator {}", bulletId, bodyId);
        BattleLogNest nest(context.logs);
        context.notifier.notify(&BattleModelProtocol::bulletWithActivatorCollision, bullet, activator);
    }
}

void BattleBulletsManager::bulletWillTurn(BattleBulletBody& body) {
    if (BattleBullet* bullet = getBullet(body.getBulletId())) bullet->updateGravity();
}

// A copy, which stays whole while the caller destroys bullets.
std::set<int> BattleBulletsManager::getBulletIds() const {
    std::set<int> ids;
    for (const auto& entry : bullets) ids.insert(entry.first);
    return ids;
}

std::vector<BattleBullet*> BattleBulletsManager::getPlayerBullets(int playerId) const {
    std::vector<BattleBullet*> found;
    for (const auto& entry : bullets) {
        if (entry.second->owner == playerId) found.push_back(entry.second);
    }
    return found;
}
