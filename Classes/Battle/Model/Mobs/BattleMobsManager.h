#pragma once

#include "Battle/Model/BattleEntity.h"
#include "Battle/Model/Mobs/BattleMob.h"
#include "Battle/Model/Utils/GridQueries.h"

// Owns the mobs of a battle.
class BattleMobsManager final : public BattleEntity {
public:
    explicit BattleMobsManager(BattleContext& context) : BattleEntity(context) {}
    ~BattleMobsManager() override;

    BattleMob* addMob(int articleId);  // not placed yet; null for an article that doesn't exist
    BattleMob* addMob(const MobArticle& article);
    void update(int ms);  // deletes the useless ones

    const EntityTable<BattleMob>& getMobs() const { return mobs; }
    BattleMob* getMob(int id) const { return mobs.find(id); }
    BattleMob* getMobAtCell(QKVec2<int> cell) const { return getSomeAtCell(mobs, cell); }
    EntityTable<BattleMob> getMobsAtRadius(QKRect2<int> area, int radius) const;
    EntityTable<BattleMob> getMobsAtDirection(QKVec2<int> start, int count, BattleDirection direction) const;
    bool hasAlive() const;

    bool hasUseless = false;  // set by the mob that has become so

private:
    EntityTable<BattleMob> mobs;
};
