/*
 * Lets mobs act on turn events: healing and shooting come when a turn is finishing, inspiring when
 * it starts. A hidden owner does nothing, and healing and inspiring also wait for their period.
 * The effect then runs through cast, which logs it, applies it and notifies observers last.
 */
#include "Battle/Model/Mobs/BattleMobAbil.h"

#include "Battle/Model/BattleModel.h"
#include "Battle/Model/Mobs/BattleMobsManager.h"
#include "Battle/Model/Players/BattlePlayer.h"
#include "Battle/Model/Utils/BattleStateHash.h"

BattleMobAbil::BattleMobAbil(BattleMob& owner)
    : BattleEntity(owner.context), id(context.nextEntityId()), owner(owner) {}

template <class Effect>
void BattleMobAbil::cast(const char* logFormat, Effect effect) const {
    context.logs.event(logFormat, owner.id, id);
    BattleLogNest nest(context.logs);
    effect();
    context.notifier.notify(&BattleMobProtocol::mobAbilCast, owner.id);
}

EntityTable<BattleMob> BattleMobAbil::getMobsAtRadius(int radius) const {
    return context.model.mobsManager->getMobsAtRadius(owner.body->getCellRect(), radius);
}

BattleMobPeriod::BattleMobPeriod(const Amf& record) : period(record.at("period").intValue()) {}

// Counts every call, so it must be called once a turn. With a period of 3 it answers true on the
// third, sixth and ninth call.
bool BattleMobPeriod::next() {
    ++turnCounter;
    return period > 0 && turnCounter % period == 0;
}

void BattleMobPeriod::addTo(BattleStateHash& hash) const { hash.add(turnCounter); }

BattleMobAbilHeal::BattleMobAbilHeal(BattleMob& owner, const Amf& record)
    : BattleMobAbil(owner), radius(record.at("radius").intValue()), period(record) {}

void BattleMobAbilHeal::turnFinishing(int) {
    // The order matters: for a hidden owner next isn't called, so the turns that he misses don't
    // count.
    if (owner.hidden || !period.next()) return;
    cast(" A mob: {} heal by abil {} ", [&] {
        for (const auto& entry : getMobsAtRadius(radius)) {
            BattleMob& mob = *entry.second;
            // The share is of the healed mob's maxHp, not the owner's: a heal of 150 gives 30 hit
            // points to a mob with a maxHp of 200. The owner doesn't heal himself.
            if (&mob != &owner) mob.heal(perMilleOf(mob.stats.getStats().maxHp, owner.stats.getStats().heal));
        }
    });
}

void BattleMobAbilDamage::turnFinishing(int) {
    if (owner.hidden) return;
    cast(" A mob: {} damage by abil {} ", [&] {
        for (const auto& entry : getPlayers()) entry.second->damage(owner.stats.getStats().shoot);
    });
}

BattleMobAbilInspire::BattleMobAbilInspire(BattleMob& owner, const Amf& record)
    : BattleMobAbil(owner), radius(record.at("radius").intValue()), period(record), stats(record.at("stats")) {}

void BattleMobAbilInspire::turnStarted(int) {
    if (owner.hidden || !period.next()) return;
    cast(" A mob: {} inspire by abil {} ", [&] {
        for (const auto& entry : getMobsAtRadius(radius)) {
            const MobKind kind = entry.second->article.kind;
            // Bosses of these two kinds get no bonus, even when one of them is the owner.
            if (kind != MobKind::MINI_BOSS && kind != MobKind::MIDI_BOSS) entry.second->inspire(stats);
        }
    });
}
