/*
 * Derives a mob's current values from base values that never change. A change of bonuses or poison
 * rebuilds them all, while blows and healing alter only the hit points, which setHp keeps within
 * bounds.
 */
#include "Battle/Model/Mobs/BattleMobStuff.h"

#include <ostream>

#include "Battle/Model/Utils/BattleStateHash.h"
#include "Common/Numbers.h"
#include "QK/Debug/QKLog.h"

std::ostream& operator<<(std::ostream& out, Side side) {
    switch (side) {
        case Side::LEFT:
            return out << "LEFT";
        case Side::RIGHT:
            return out << "RIGHT";
        case Side::TOP:
            return out << "TOP";
        case Side::DOWN:
            return out << "DOWN";
        default:
            return out << "UNKNOWN";
    }
}

// Starts from base each time, so bonuses add up instead of multiplying. A shoot of 100 with a
// poison of 200 and bonuses of 500 and 100 becomes 100 + 20 + 60 = 180.
void BattleMobStats::recompute() {
    stats = base;
    stats.shoot = wrappingSum(stats.shoot, perMilleOf(base.shoot, poison));
    stats.damage = wrappingSum(stats.damage, perMilleOf(base.damage, poison));
    stats += base * getInspireStats();
}

MobStats BattleMobStats::getInspireStats() const {
    MobStats sum;
    for (const MobStats& bonus : inspires) sum += bonus;
    return sum;
}

void BattleMobStats::inspire(const MobStats& bonus) {
    inspires.push_back(bonus);
    recompute();
}

// Leaves hp alone, so it may exceed the lowered maxHp until the next blow or healing cuts it.
void BattleMobStats::resetInspires() {
    if (inspires.empty()) return;
    inspires.clear();
    recompute();
}

void BattleMobStats::damage(int amount, Side side) {
    // A blow of 40 against a defence of 250 holds off 10 and takes 30. A defence above 1000 would
    // give back more than the blow takes.
    const int heldOff = perMilleOf(amount, getDefence(side));
    setHp(wrappingSum(wrappingDifference(hp, amount), heldOff));
}

void BattleMobStats::heal(int amount) { setHp(wrappingSum(hp, amount)); }

void BattleMobStats::setHp(int newHp) {
    hp = newHp > stats.maxHp ? stats.maxHp : newHp;  // first this: a bonus can make maxHp negative
    if (hp < 1) hp = 0;
}

int BattleMobStats::getDefence(Side side) const {
    // NONE and values outside the enum get no defence; this check also keeps the index inside the
    // array.
    return side >= Side::LEFT && side <= Side::DOWN ? defences[static_cast<int>(side)] : 0;
}

void BattleMobStats::setDefence(Side side, int modifierId) {
    const bool known = side >= Side::LEFT && side <= Side::DOWN;
    QK_ASSERT(known, "unknown side");
    if (known) defences[static_cast<int>(side)] = MobsDataHolder::instance()->getModifier(modifierId).value;
}

void BattleMobStats::setPoison(int modifierId) {
    poison = MobsDataHolder::instance()->getModifier(modifierId).value;
    recompute();
}

void BattleMobStats::addTo(BattleStateHash& hash) const {
    hash.add(hp, poison, stats.maxHp, stats.shoot, stats.heal, stats.damage);
    for (int defence : defences) hash.add(defence);
}
