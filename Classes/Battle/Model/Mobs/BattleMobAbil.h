#pragma once

#include "Battle/Model/BattleEntity.h"
#include "Battle/Model/Protocols/BattleModelProtocol.h"
#include "GameLogic/Battle/MobsDataHolder.h"

// What a mob does at the end or the start of a turn while it is on the field. The mob owns it.
class BattleMobAbil : public BattleEntity, public BattleModelProtocol {
public:
    explicit BattleMobAbil(BattleMob& owner);
    virtual void addTo(BattleStateHash&) const {}

    const int id;

protected:
    // Does it, and tells who did it.
    template <class Effect>
    void cast(const char* logFormat, Effect effect) const;
    EntityTable<BattleMob> getMobsAtRadius(int radius) const;  // around the owner, who is one of them

    BattleMob& owner;
};

// An ability that its owner uses in every so many turns, counted while he is on the field.
class BattleMobPeriod {
public:
    explicit BattleMobPeriod(const Amf& record);
    bool next();  // whether this is the turn
    void addTo(BattleStateHash& hash) const;

private:
    const int period;  // below 1: never
    int turnCounter = 0;
};

// Heals the mobs around its owner when a turn ends.
class BattleMobAbilHeal final : public BattleMobAbil {
public:
    BattleMobAbilHeal(BattleMob& owner, const Amf& record);
    void turnFinishing(int turn) override;
    void addTo(BattleStateHash& hash) const override { period.addTo(hash); }

private:
    const int radius;  // cells
    BattleMobPeriod period;
};

// Shoots at all players when a turn ends.
class BattleMobAbilDamage final : public BattleMobAbil {
public:
    BattleMobAbilDamage(BattleMob& owner, const Amf&) : BattleMobAbil(owner) {}
    void turnFinishing(int turn) override;
};

// Makes the mobs around its owner, and himself, stronger for the turn that begins.
class BattleMobAbilInspire final : public BattleMobAbil {
public:
    BattleMobAbilInspire(BattleMob& owner, const Amf& record);
    void turnStarted(int turn) override;
    void addTo(BattleStateHash& hash) const override { period.addTo(hash); }

private:
    const int radius;  // cells
    BattleMobPeriod period;
    const MobStats stats;  // the bonus in per mille
};
