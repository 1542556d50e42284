/*
 * Creates, finds and deletes the activators of a battle, held in one table by id. Deletion takes
 * two moves: an activator marks itself and raises hasUseless, and the next update clears the
 * marked ones. The grid queries test cell after cell through getActivatorAtCell().
 */
#include "Battle/Model/Activators/BattleActivatorsManager.h"

BattleActivatorsManager::~BattleActivatorsManager() {
    for (const auto& entry : activators) delete entry.second;
}

BattleActivator* BattleActivatorsManager::addActivator(int articleId) {
    return addActivator(ActivatorDataHolder::instance()->getActivator(articleId));
}

BattleActivator* BattleActivatorsManager::addActivator(const ActivatorArticle& article) {
    if (article.id == 0) {
        qkAssertFailed(__FILE__, __func__, 32, "article is empty");
        return nullptr;
    }
    BattleActivator* activator = new BattleActivator(context, article);
    context.logs.event(" + activator {} article {} ", activator->id, article.id);
    BattleLogNest nest(context.logs);
    // Goes into the table before init(), so its id can already be looked up while the body is
    // made.
    activators.insert(activator->id, activator);
    activator->init();
    return activator;
}

void BattleActivatorsManager::destroyActivator(int id) { destroyActivator(getActivator(id)); }

void BattleActivatorsManager::destroyActivator(BattleActivator* activator) {
    if (!activator) {
        qkAssertFailed(__FILE__, __func__, 82, "no activator to destroy");
        return;
    }
    context.logs.event(" - activator {}", activator->id);
    BattleLogNest nest(context.logs);
    // Out of the table first: the destructor notifies observers, and a lookup by id must not lead
    // them to an object that is half gone.
    activators.erase(activator->id);
    delete activator;
}

void BattleActivatorsManager::update(int) {
    if (!hasUseless) return;
    // Lowered before the deleting. An activator marked in the course of it raises the flag again
    // and is dealt with in the next update.
    hasUseless = false;
    deleteUseless(activators);
}

EntityTable<BattleActivator> BattleActivatorsManager::getActivatorsAtRadius(QKRect2<int> area, int radius) const {
    return getSomeAtRadius<BattleActivator>(area, radius, [&](QKVec2<int> cell) { return getActivatorAtCell(cell); });
}

EntityTable<BattleActivator> BattleActivatorsManager::getActivatorsAtDirection(QKVec2<int> start, int count,
                                                                               BattleDirection direction) const {
    return getSomeAtDirection<BattleActivator>(start, count, direction,
                                               [&](QKVec2<int> cell) { return getActivatorAtCell(cell); });
}
