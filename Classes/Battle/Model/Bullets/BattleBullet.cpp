/*
 * Handles a bullet from launch to hit: it sets the body going, deals damage and poison to mobs,
 * and grows stronger and heavier as it flies on. Movement is left to the physics body, which
 * init() creates and the destructor gives back, so init() must precede launch(). Hits feed the
 * power, while the time since launch and the height feed the gravity.
 */
#include "Battle/Model/Bullets/BattleBullet.h"

#include <algorithm>

#include "Battle/Model/BattleModel.h"
#include "Battle/Model/Mobs/BattleMob.h"
#include "Battle/Model/Physics/BattlePhysics.h"
#include "Battle/Model/Players/BattlePlayer.h"
#include "Battle/Model/Utils/BattleStateHash.h"
#include "Common/Numbers.h"
#include "GameLogic/Battle/BattleSettings.h"

BattleBullet::~BattleBullet() { context.model.physics->destroyBody(body); }

void BattleBullet::init(int newOwner, int newPower, PoisonArticle newPoison, bool isReversed) {
    body = context.model.physics->createBulletBody(id);
    owner = newOwner;
    power = newPower;
    poison = newPoison;
    reversed = isReversed;
}

void BattleBullet::launch(const QKVec2<Fix16>& position, const QKVec2<Fix16>& direction, Fix16 force) {
    context.logs.event(" + bullet {} owner {} ", id, owner);
    BattleLogNest nest(context.logs);
    context.logs.detail("pos: {}  dir: {}  force: {}", position, direction, force);
    QKVec2<Fix16> unit = direction;
    unit.normalize();
    // The direction is reduced to length 1, so the force alone sets the strength. It is given in
    // thousandths of a cell: 2000 stands for two cells.
    body->launch(position, unit, force * BATTLE_CELL_SIZE / 1000);
    launchTime = time();
    context.notifier.notify(&BattleModelProtocol::bulletLaunched, id, owner);
}

void BattleBullet::hit(BattleMob* mob) {
    // A mob that is already dead takes nothing and doesn't count as a hit.
    if (!mob->alive) return;
    const QKVec2<Fix16> offset = getPosition() - mob->body->getCenter();
    // The larger offset decides the side: (3, -2) is RIGHT and (1, -2) is DOWN. Equal amounts
    // count as vertical, so (2, -2) is DOWN too.
    const bool fromAside = abs(offset.x) > abs(offset.y);
    const Side side = fromAside             ? offset.x < Fix16(0) ? Side::LEFT : Side::RIGHT
                      : offset.y < Fix16(0) ? Side::DOWN
                                            : Side::TOP;
    mob->damage(getPower(), side);
    mob->hitOffset = offset;
    context.notifier.notify(&BattleMobProtocol::mobAffected, mob->id, electric ? "electrobullet" : "bullet");
    // The damage may just have killed it. Then the bullet's owner gets rage; poison goes only to a
    // survivor.
    if (!mob->alive) {
        getPlayer(owner)->addRage(mob->article.rageForKill);
    } else if (poison.power != 0) {
        mob->addPoision(poison);
    }
    // Counted after the damage, so a hit strengthens only those that follow.
    ++hits;
}

void BattleBullet::shiftDown(const QKVec2<Fix16>& offset) { body->shiftDown(offset); }

QKVec2<Fix16> BattleBullet::getPosition() const { return body->getPosition(); }

Fix16 BattleBullet::getRotation() const { return body->getRotation(); }

QKRect2<Fix16> BattleBullet::getRect() const {
    const Fix16 half = Fix16(0.1);  // of a cell
    const QKVec2<Fix16> center = getPosition();
    return {center.x - half, center.y - half, half + half, half + half};
}

int BattleBullet::getPowerGrade() const {
    // Hits beyond the setting: with a setting of 5, the seventh hit makes grade 2, and up to five
    // hits give 0.
    return std::max(0, wrappingDifference(hits, BattleSettings::instance()->getBulletOverPowerX()));
}

// Grows with the hits up to the setting's most. Should that be below 1, the bullet keeps its full power all the same.
Fix16 BattleBullet::getPowerFactor() const {
    const BattleSettings& settings = *BattleSettings::instance();
    // With 100 per mille a grade, grade 3 gives 1.3; a most of 1200 per mille holds it at 1.2.
    const Fix16 grown = Fix16(1) + Fix16(getPowerGrade()) * Fix16::fromPerMille(settings.getBulletOverPowerY());
    const Fix16 most = Fix16::fromPerMille(settings.getBulletOverPowerZ());
    return std::max(Fix16(1), std::min(grown, most));
}

Fix16 BattleBullet::getPower() const { return Fix16(power) * getPowerFactor(); }

bool BattleBullet::isSuperOwerPowered() const {
    // Exact comparison works because the capped factor is the very value compared with. With a
    // most below 1 the factor stays 1 and this is false.
    return getPowerFactor() == Fix16::fromPerMille(BattleSettings::instance()->getBulletOverPowerZ());
}

Fix16 BattleBullet::getGravityScale() const {
    // For its first eight seconds a bullet flies without gravity.
    if (wrappingDifference(time(), launchTime) < 8000) return 0;
    const Fix16 arenaHeight = arenaSize().y;
    const Fix16 y = getPosition().y;
    // The share of the arena's height, measured from the top for a reversed bullet.
    const Fix16 height = (reversed ? arenaHeight - y : y) / arenaHeight;
    const Fix16 below = 0.5;
    const Fix16 above = 1.5;
    if (height >= Fix16(1)) return above;
    if (height <= Fix16(0)) return below;
    // Blends evenly between the two: at a quarter of the height, 0.5 * 0.75 + 1.5 * 0.25 = 0.75.
    return below * (Fix16(1) - height) + above * height;
}

void BattleBullet::updateGravity() {
    // Works once per model time; further calls within the same step change nothing.
    if (gravityTime == time()) return;
    gravityTime = time();
    body->setGravity(getGravityScale());
}

void BattleBullet::addTo(BattleStateHash& hash) const {
    hash.add(id, owner, power, poison.delay, poison.power, reversed, launchTime, hits, electric, additional);
    body->addTo(hash);
}
