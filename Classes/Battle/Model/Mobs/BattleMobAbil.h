#pragma once

#include "Battle/Model/BattleEntity.h"
#include "Battle/Model/Protocols/BattleModelProtocol.h"
#include "Battle/Model/Utils/EntityTable.h"
#include "GameLogic/Battle/MobsDataHolder.h"

// What a mob does at the end or the start of a turn while it is on the field. The mob owns it.
class BattleMobAbil : public BattleEntity, public BattleModelProtocol {
public:
    BattleMobAbil(BattleContext& context, int mobId)
        : BattleEntity(context), id(context.nextEntityId()), mobId(mobId) {}

    virtual void addTo(BattleStateHash&) const {}

    const int id;
    const int mobId;  // its owner's

protected:
    EntityTable<BattleMob> getMobsAtRadius(int radius) const;  // around the owner, which is one of them

    // The frame of every act: who it is, then what it does.
    template <class Effect>
    void cast(const char* logFormat, const char* handler, Effect effect);
};

// Acts in every turn of a row, counted while its owner is on the field.
class BattleMobPeriod {
public:
    explicit BattleMobPeriod(int turns) : turns(turns) {}
    bool next();

    const int turns;  // below 1: never
    int counter = 0;
};

// Heals the mobs around its owner when a turn ends.
class BattleMobAbilHeal final : public BattleMobAbil {
public:
    BattleMobAbilHeal(BattleContext& context, int mobId, const Amf& record);
    void turnFinishing(int turn) override;
    void addTo(BattleStateHash& hash) const override;

private:
    const int radius;  // cells
    BattleMobPeriod period;
};

// Shoots at all players when a turn ends.
class BattleMobAbilDamage final : public BattleMobAbil {
public:
    BattleMobAbilDamage(BattleContext& context, int mobId, const Amf&) : BattleMobAbil(context, mobId) {}
    void turnFinishing(int turn) override;
};

// Makes the mobs around its owner stronger for the turn that begins.
class BattleMobAbilInspire final : public BattleMobAbil {
public:
    BattleMobAbilInspire(BattleContext& context, int mobId, const Amf& record);
    void turnStarted(int turn) override;
    void addTo(BattleStateHash& hash) const override;

private:
    const int radius;  // cells
    BattleMobPeriod period;
    const MobStats stats;  // the bonus in per mille
};
