#pragma once

#include "Battle/Model/Activators/BattleActivator.h"
#include "Battle/Model/BattleEntity.h"
#include "Battle/Model/Utils/GridQueries.h"

// Owns the activators of a battle.
class BattleActivatorsManager final : public BattleEntity {
public:
    explicit BattleActivatorsManager(BattleContext& context) : BattleEntity(context) {}
    ~BattleActivatorsManager() override;

    BattleActivator* addActivator(int articleId);  // not placed yet; null for an article that doesn't exist
    BattleActivator* addActivator(const ActivatorArticle& article);
    void destroyActivator(int id);
    void destroyActivator(BattleActivator* activator);
    void update(int ms);  // deletes the useless ones

    const EntityTable<BattleActivator>& getActivators() const { return activators; }
    BattleActivator* getActivator(int id) const { return activators.find(id); }
    BattleActivator* getActivatorAtCell(QKVec2<int> cell) const { return getSomeAtCell(activators, cell); }
    EntityTable<BattleActivator> getActivatorsAtRadius(QKRect2<int> area, int radius) const;
    EntityTable<BattleActivator> getActivatorsAtDirection(QKVec2<int> start, int count,
                                                          BattleDirection direction) const;

    bool hasUseless = false;  // set by the activator that has become so

private:
    EntityTable<BattleActivator> activators;
};
