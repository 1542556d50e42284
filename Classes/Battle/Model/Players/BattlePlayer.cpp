/*
 * Runs one player's part in the battle by model time: attack, dash, abilities, health and rising
 * again. playCommand carries out the player's actions. An attack schedules its bullets through the
 * call manager; once all have left and the first has come down, checkDash starts a dash to that
 * place, and update moves the player along it. Times are in ms, with 0 standing for no attack, no
 * dash or no death. init has to run first, since it fills health, bullets, power and rage cap.
 */
#include "Battle/Model/Players/BattlePlayer.h"

#include <algorithm>
#include <climits>
#include <cmath>

#include "Battle/Model/BattleModel.h"
#include "Battle/Model/Bullets/BattleBulletsManager.h"
#include "Battle/Model/Directors/BattleDirectorCampaign.h"
#include "Battle/Model/Mobs/BattleMobsManager.h"
#include "Battle/Model/Physics/BattlePhysics.h"
#include "Battle/Model/Utils/BattleStateHash.h"
#include "Common/Numbers.h"
#include "GameLogic/Battle/BattleSettings.h"
#include "GameLogic/Busters/BusterHolder.h"

namespace {

// Up to the next whole number
int roundUp(Fix16 number) { return (number + Fix16::fromRaw(0x7FFF)).toInt(); }

// Adds perMille thousandths of base, rounded up: 10 with 500 gives 10 + 5 = 15. The bonus is
// computed in Fix16, so base and bonus have to fit its 16-bit whole part.
int withBonus(int base, int perMille) {
    return wrappingSum(base, roundUp(Fix16(base) * Fix16::fromPerMille(perMille)));
}

}  // namespace

BattlePlayer::BattlePlayer(BattleContext& context, const BattlePlayerInfo& info)
    : BattleEntity(context), id(info.id), info(info) {}

void BattlePlayer::init(Orientation newOrientation) {
    orientation = newOrientation;
    context.notifier.addObserver<BattleModelProtocol>(this);
    hp = getMaxHealth();
    bulletsNum = info.stats.bulletsNum;
    bulletPower = info.stats.bulletPower;
    for (int busterId : info.busters) {
        const BusterArticle& buster = BusterHolder::instance()->getBuster(busterId);
        const Amf& params = buster.getParamsForMight(info.might);
        switch (buster.type) {
            case BusterType::BULLET:
                bulletsNum = wrappingSum(bulletsNum, params.at("bulletNum").intValue());
                break;
            case BusterType::POWER:
                bulletPower = wrappingSum(bulletPower, params.at("powerInc").intValue());
                break;
            case BusterType::BOMB:
                bombParams = params;
                break;
            case BusterType::NONE:
                break;
        }
    }
    // The cap is the cost of the primary ability plus a percentage: with a setting of 50 and a
    // cost of 200 it is 200 * 1.5 = 300.
    const Fix16 headroom = Fix16(wrappingSum(BattleSettings::instance()->getRageCap(), 100)) / Fix16(100);
    rageCap = roundUp(Fix16(getRageToAbil(AbilSlot::Primary)) * headroom);
}

void BattlePlayer::update(int) {
    if (dashStartTime < 1) return;
    if (isDashing()) {
        // The share of the way done so far. 100 ms into a dash of 400 ms from 2 to 6 it is 0.25,
        // which gives 2 * 0.75 + 6 * 0.25 = 3. The duration can't be 0 here, as isDashing would be
        // false.
        const Fix16 done = std::clamp(Fix16(time() - dashStartTime) / dashDuration, Fix16(0), Fix16(1));
        setPosition(dashFrom * (Fix16(1) - done) + dashTo * done);
    } else {
        // The last step lands exactly on the target, and comes before endDash, which sets dashTo
        // to 0.
        setPosition(dashTo);
        endDash();
    }
}

void BattlePlayer::playCommand(const BattlePlayerCommand& command) {
    const int lateness = time() - command.applyTime;
    QK_ASSERT(lateness < 17, "outdated action play request " << lateness);
    // A part of the command counts when its playerId is above 0, and only the first such part is
    // carried out.
    if (command.attack.playerId > 0) {
        if (position != command.attack.position) {
            std::ostringstream text;
            text << "position async " << position - command.attack.position;
            QKLog::logError(__FILE__, __func__, __LINE__, text.str());
            setPosition(command.attack.position);
        }
        setAim(command.attack.aimStart, command.attack.aimDir);
        castAttack();
    } else if (command.abil.playerId > 0) {
        castAbil(command.abil.slot);
    } else if (command.rise.playerId > 0) {
        rise();
    }
}

// Place and aim

void BattlePlayer::setPosition(Fix16 x) {
    if (!isDashing()) context.logs.event(" <=> player {} to {:.30}\n ", id, x);
    position = x;
    context.notifier.notify(&BattleModelProtocol::playerMoved, id);
}

void BattlePlayer::setAim(QKVec2<Fix16> start, QKVec2<Fix16> dir) {
    context.logs.event(" \\|/ player {} to a: {} , r: {} \n ", id, start, dir);
    aimStart = start;
    aimDir = dir;
}

// Both distances are in tenths: 45 from the stats and 5 from buffs give 50 / 10 = 5.
Fix16 BattlePlayer::getAimDist() const { return (Fix16(info.stats.aimDist) + Fix16(getBuffsSumm().aimDist)) / 10; }

std::vector<QKVec2<Fix16>> BattlePlayer::getAimTrace(QKVec2<Fix16> start, QKVec2<Fix16> dir) const {
    return context.model.physics->bulletTrace(start, dir, getAimDist(), 10);
}

// Attack

bool BattlePlayer::canAttack() const { return !dead && !isCharging() && !isDashing() && performedBullets == 0; }

// Takes power, count, poison and electricity before it counts down the buffs, so a buff on its
// last step still works for this attack. The aim isn't fixed here: launchBullet reads it when each
// bullet leaves.
void BattlePlayer::castAttack() {
    const bool allowed = canAttack();
    QK_ASSERT(allowed, "can't attack");
    if (!allowed) return;
    context.logs.event(" ! player {} pos: {} rot: {}", id, position, aimDir);
    {
        BattleLogNest nest(context.logs);
        awaitingGroundHit = true;
        shotBulletIds.clear();
        endDash();  // one that has just run out hasn't been put away yet

        const bool electric = getBuffsSumm().powerMult > 0;
        const int power = getBulletPower();
        const int count = getBulletsNum();
        // Counted in full before the first launch; until launchBullet has brought it back to 0,
        // canAttack refuses and no dash begins.
        performedBullets = wrappingSum(performedBullets, count);
        for (int i = 0; i < count; ++i) {
            // Bullets leave 125 ms apart, and those beyond the player's own number count as
            // additional. With 3 own and 2 from buffs, i = 3 and i = 4 are additional, after 375
            // and 500 ms.
            context.callManager.perform(
                QKFuncCreate(this, &BattlePlayer::launchBullet, power, poison, electric, i >= bulletsNum),
                static_cast<float>(125 * i));
        }

        for (Buffs& buff : buffs) --buff.steps;
        buffs.erase(std::remove_if(buffs.begin(), buffs.end(), [](const Buffs& buff) { return buff.steps < 1; }),
                    buffs.end());
        // Poison wears off by attacks, like the buffs; the bullets scheduled above were given it
        // already.
        if (poison.power != 0 && --poisonStepsLeft <= 0) poison = {0, 0};
        lastAttackTime = time();
    }
    context.notifier.notify(&BattleModelProtocol::playerAttack, id);
}

void BattlePlayer::launchBullet(int power, PoisonArticle bulletPoison, bool electric, bool additional) {
    // Comes before the check for death: otherwise the bullets dropped there would never be counted
    // off, and canAttack would still refuse after a rise.
    --performedBullets;
    if (dead) return;
    BattleBullet* bullet =
        context.model.bulletsManager->addBullet(id, power, bulletPoison, orientation == Orientation::DOWN);
    shotBulletIds.push_back(bullet->id);
    bullet->electric = electric;
    bullet->additional = additional;
    bullet->launch(aimStart, aimDir, 15);
    QK_ASSERT(performedBullets >= 0, "whong performedBullets value " << performedBullets);
    checkDash();
}

// The first bullet that comes down tells where to dash.
void BattlePlayer::bulletWithGroundCollision(BattleBullet* bullet, int edgeId) {
    if (!awaitingGroundHit || edgeId != context.model.physics->getGroundEdgeId()) return;
    if (std::find(shotBulletIds.begin(), shotBulletIds.end(), bullet->id) == shotBulletIds.end()) return;
    const Fix16 margin = 0.75;
    // The target stays 0.75 away from both sides: in an arena 7 wide, 0.2 becomes 0.75 and 6.9
    // becomes 6.25. It is thus above 0, which checkDash reads as having a target.
    dashTo = std::max(margin, std::min(bullet->getPosition().x, arenaSize().x - margin));
    awaitingGroundHit = false;
    checkDash();
}

// Called after a launch and at the first landing, as either may come last; the one that completes
// the conditions starts the dash. Once the reload is over, no dash begins.
void BattlePlayer::checkDash() {
    if (performedBullets != 0 || dashTo <= Fix16(0) || !isCharging() || isDashing()) return;
    dashFrom = position;
    dashStartTime = time();
    const Fix16 thousand = 1000;
    // The setting is in thousandths of a length unit per second, hence two divisions; 1000000
    // itself would not fit into a Fix16. With 8000 the speed is about 0.008 per ms, and a way of 4
    // takes about 500 ms.
    const Fix16 speed = Fix16(BattleSettings::instance()->getDashPerSec()) / thousand / thousand;  // per ms
    dashDuration = (abs(dashTo - dashFrom) / speed).toInt();
    context.notifier.notify(&BattleModelProtocol::playerDash, id, dashTo, dashDuration);
}

// Zero in dashStartTime means no dash and in dashTo no target, so the next attack can't start with
// an old one.
void BattlePlayer::endDash() {
    dashStartTime = 0;
    dashDuration = 0;
    dashFrom = 0;
    dashTo = 0;
}

bool BattlePlayer::isDashing() const { return dashStartTime > 0 && time() < wrappingSum(dashStartTime, dashDuration); }

bool BattlePlayer::isCharging() const {
    return lastAttackTime > 0 && time() < wrappingSum(lastAttackTime, BattleSettings::instance()->getReloadDuration());
}

// The share of the reload that has passed: 500 ms into 2000 ms gives 0.25. When the reload is over
// it drops to 0.
Fix16 BattlePlayer::getChargingLeftNormalised() const {
    if (!isCharging()) return 0;
    return Fix16(time() - lastAttackTime) / Fix16(BattleSettings::instance()->getReloadDuration());
}

BattlePlayer::Buffs BattlePlayer::getBuffsSumm() const {
    Buffs sum{0, 0, 0, 0};
    for (const Buffs& buff : buffs) {
        if (buff.steps < 1) continue;
        sum.steps = wrappingSum(sum.steps, buff.steps);
        sum.bulletsNum = wrappingSum(sum.bulletsNum, buff.bulletsNum);
        sum.powerMult = wrappingSum(sum.powerMult, buff.powerMult);
        sum.aimDist = wrappingSum(sum.aimDist, buff.aimDist);
    }
    return sum;
}

int BattlePlayer::getBulletsNum() const { return wrappingSum(bulletsNum, getBuffsSumm().bulletsNum); }

// Each buff adds its own bonus, a per mille of bulletPower and not of the growing total, rounded
// up by itself. With power 15 and two buffs of 100 that is 15 + 2 + 2 = 19, where one bonus of 200
// would give 18. The bonus from the stats comes on top of this sum.
int BattlePlayer::getBulletPower() const {
    int power = bulletPower;
    for (const Buffs& buff : buffs) {
        if (buff.steps < 1) continue;
        const float bonus = static_cast<float>(wrappingProduct(buff.powerMult, bulletPower)) / 1000.0f;
        power = toInt(static_cast<double>(power) + static_cast<double>(std::ceil(bonus)));
    }
    return withBonus(power, info.stats.bulletPowerMult);
}

void BattlePlayer::addPoison(PoisonArticle newPoison, int steps) {
    context.logs.event(" P player: {} steps: {} ", id, steps);
    poison = newPoison;
    poisonSteps = steps;
    poisonStepsLeft = steps;
}

// Abilities

bool BattlePlayer::canAbil() const { return canAttack() && rage >= getRageToAbil(AbilSlot::Primary); }

int BattlePlayer::getRageToAbil(AbilSlot slot) const { return info.hero.article.getAbilForSlot(slot).rage; }

void BattlePlayer::addRage(int amount) { rage = std::min(wrappingSum(rage, amount), rageCap); }

void BattlePlayer::castAbil(AbilSlot slot) {
    const AbilArticle& article = info.hero.article.getAbilForSlot(slot);
    const int level = info.hero.getAbilLevelNum(article.id);
    const char* refusal = !canAttack()                    ? "can't abil"
                          : article.id == 0 || level <= 0 ? "no abil in slot"
                          : rage < article.rage           ? "not enough rage"
                                                          : nullptr;
    QK_ASSERT(!refusal, refusal);
    if (refusal) return;
    applyAbil(article.id, level);
    context.notifier.notify(&BattleModelProtocol::playerAbilCasted, id, article.id);
    // Paid last, so applyAbil and the observers still see the rage without this deduction.
    rage = wrappingDifference(rage, article.rage);
}

void BattlePlayer::applyAbil(int abilId, int levelNum) {
    context.logs.event(" A player {} article: {} level: {}", id, abilId, levelNum);
    BattleLogNest nest(context.logs);
    const AbilArticle& article = HeroDataHolder::instance()->getAbil(abilId);
    QK_ASSERT(article.id != 0, "no abil " << abilId);
    if (article.id == 0) return;
    const AbilLevel& level = article.getLevel(levelNum);
    QK_ASSERT(level.level != 0, "no level " << levelNum);
    if (level.level == 0) return;

    const std::string& kind = article.choice;
    context.logs.event(" kind: {}", kind);
    const auto read = [&](const char* key, const char* logFormat) {
        const int value = level.params.at(key).intValue();
        context.logs.event(logFormat, value);
        return value;
    };
    const auto bottomRow = [](const BattleMob* mob) { return mob->body->getCellRect().y; };
    // A copy of the list, so the loops below don't walk the manager's container while damage is at
    // work. Hidden mobs are left out for all three kinds that strike.
    const auto visibleMobs = [&] {
        std::vector<BattleMob*> mobs;
        for (const auto& entry : context.model.mobsManager->getMobs()) {
            if (!entry.second->hidden) mobs.push_back(entry.second);
        }
        return mobs;
    };

    if (kind == "hitAll") {
        const int damage = read("damage", " damage: {}");
        for (BattleMob* mob : visibleMobs()) mob->damage(damage, Side::NONE);
    } else if (kind == "hitFirst") {
        const int damage = read("damage", " damage: {}");
        const std::vector<BattleMob*> mobs = visibleMobs();
        // The lowest row is found first, then all mobs in it are struck, not just one.
        int lowest = INT_MAX;
        for (BattleMob* mob : mobs) lowest = std::min(lowest, bottomRow(mob));
        for (BattleMob* mob : mobs) {
            if (bottomRow(mob) == lowest) mob->damage(damage, Side::NONE);
        }
    } else if (kind == "hitStrongest") {
        const int damage = read("damage", " damage: {}");
        const int num = read("num", " num: {}");
        std::vector<BattleMob*> mobs = visibleMobs();
        // By age among equals, so that all devices choose the same
        std::stable_sort(mobs.begin(), mobs.end(), [&](const BattleMob* a, const BattleMob* b) {
            // More health first, then the lower row, then the smaller column.
            if (a->stats.hp != b->stats.hp) return a->stats.hp > b->stats.hp;
            if (bottomRow(a) != bottomRow(b)) return bottomRow(a) < bottomRow(b);
            return a->body->getAnchorCell().x < b->body->getAnchorCell().x;
        });
        const int count = std::min(num, static_cast<int>(mobs.size()));
        for (int i = 0; i < count; ++i) mobs[i]->damage(damage, Side::NONE);
    } else if (kind == "pushOut") {
        const int steps = read("steps", " steps: {}");
        for (int i = 0; i < steps; ++i) context.model.director->stepBack();
    } else if (kind == "freeze") {
        const int msec = read("msec", " msec: {}");
        const auto director = dynamic_cast<BattleDirectorCampaign*>(context.model.director.get());
        QK_ASSERT(director, "wrong battle mode");
        if (director) director->freezeWaveTimer(msec);
    }
}

// Life

int BattlePlayer::getMaxHealth() const { return withBonus(info.stats.hp, info.stats.hpMult); }

// hp may fall below 0 and is reported like that. Observers hear of the new hp before the death.
void BattlePlayer::damage(int amount) {
    const int before = hp;
    hp = wrappingDifference(hp, amount);
    context.logs.event(" x player {} hp: {} - {} = {}", id, before, amount, hp);
    BattleLogNest nest(context.logs);
    context.notifier.notify(&BattleModelProtocol::playerHpChanged, id, hp, getMaxHealth());
    checkDead();
}

// Doesn't bring back the dead: dead stays set until rise, whatever hp becomes.
void BattlePlayer::heal(int amount) {
    const int before = hp;
    hp = std::min(getMaxHealth(), wrappingSum(hp, amount));
    context.logs.event(" x player {} hp: {} + {} = {}", id, before, amount, hp);
    BattleLogNest nest(context.logs);
    context.notifier.notify(&BattleModelProtocol::playerHpChanged, id, hp, getMaxHealth());
    checkDead();
}

// Works once per life; dead and deathTime are set before the notice, so observers find them ready.
void BattlePlayer::checkDead() {
    if (dead || hp > 0) return;
    context.logs.event(" DEATH player {}", id);
    BattleLogNest nest(context.logs);
    dead = true;
    deathTime = time();
    context.notifier.notify(&BattleModelProtocol::playerDied, id);
}

// A point in time and not a length: death at 30000 with a cooldown of 5000 gives 35000. For the
// living it is 0.
int BattlePlayer::getRiseCooldown() const {
    return dead ? wrappingSum(deathTime, BattleSettings::instance()->getResurrectionCooldown()) : 0;
}

bool BattlePlayer::isRiseExpired() const {
    if (!dead) return false;
    // The row looked up is that of the next rise, as riseCount holds the past ones. Number 0 means
    // there is none, and then the wait is over at once.
    return time() >= getRiseCooldown() || BattleSettings::instance()->getResurrection(riseCount + 1).number == 0;
}

void BattlePlayer::rise() {
    context.logs.event(" RISE player {}", id);
    BattleLogNest nest(context.logs);
    deathTime = 0;
    ++riseCount;
    dead = false;
    // Observers still find the old hp here; full health comes with the next notice.
    context.notifier.notify(&BattleModelProtocol::playerRised, id);

    const int maxHealth = getMaxHealth();
    context.logs.event("   player {} hp: {} = {}", id, hp, maxHealth);
    hp = maxHealth;
    context.notifier.notify(&BattleModelProtocol::playerHpChanged, id, hp, maxHealth);

    const ResurrectionArticle& row = BattleSettings::instance()->getResurrection(riseCount);
    if (row.number == 0) return;
    // Null in other modes, where moveMobs still works but the other extras are reported and
    // skipped.
    const auto campaign = dynamic_cast<BattleDirectorCampaign*>(context.model.director.get());
    for (const Amf& add : row.adds) {
        const std::string choice = add.at("choice").stringValue();
        if (choice == "moveMobs") {
            const int steps = add.at("moveDistance").intValue();
            for (int i = 0; i < steps; ++i) context.model.director->stepBack();
        } else if (choice != "freezeScale" && choice != "addBombs") {
            QK_ASSERT(false, "unknown type " << add.at("choice"));
        } else if (!campaign) {
            QK_ASSERT(false, "wrong battle mode");
        } else if (choice == "freezeScale") {
            campaign->freezeWaveTimer(add.at("seconds").intValue());  // in ms, whatever its name says
        } else {
            campaign->addLimitedActivator(add.at("count").intValue(), add.at("activatorArticle").intValue());
        }
    }
}

// Adds the values in a fixed order, buffs and bullet ids in that of their vectors. New state that
// steers the battle belongs here too, or the hash won't show a difference in it.
void BattlePlayer::addTo(BattleStateHash& hash) const {
    hash.add(id, position, hp, rage, rageCap, dead, aimStart, aimDir, bulletsNum, bulletPower);
    for (const Buffs& buff : buffs) hash.add(buff.steps, buff.bulletsNum, buff.powerMult, buff.aimDist);
    hash.add(poison.delay, poison.power, poisonSteps, poisonStepsLeft);
    hash.add(lastAttackTime, performedBullets, awaitingGroundHit);
    for (int bulletId : shotBulletIds) hash.add(bulletId);
    hash.add(dashStartTime, dashDuration, dashFrom, dashTo, deathTime, riseCount);
}
