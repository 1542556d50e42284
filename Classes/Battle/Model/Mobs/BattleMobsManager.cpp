/*
 * Owns the mobs through a table of plain pointers keyed by id. A mob enters it in addMob and
 * leaves when update finds it useless; the destructor deletes the rest.
 */
#include "Battle/Model/Mobs/BattleMobsManager.h"

BattleMobsManager::~BattleMobsManager() {
    for (const auto& entry : mobs) delete entry.second;
}

BattleMob* BattleMobsManager::addMob(int articleId) { return addMob(MobsDataHolder::instance()->getMob(articleId)); }

BattleMob* BattleMobsManager::addMob(const MobArticle& article) {
    // An id of 0 stands for an article that doesn't exist, so callers must be ready for null.
    if (article.id == 0) {
        qkAssertFailed(__FILE__, __func__, 35, "article is empty");
        return nullptr;
    }
    BattleMob* mob = new BattleMob(context, article);
    context.logs.event(" + mob {} article {} ", mob->id, article.id);
    BattleLogNest nest(context.logs);
    // Goes in before init, so the mob can already be found by its id while its body and abilities
    // are made.
    mobs.insert(mob->id, mob);
    mob->init();
    return mob;
}

void BattleMobsManager::update(int) {
    if (!hasUseless) return;
    // Lowered before deleting: if an observer makes another mob useless meanwhile, the flag stays
    // up for the next update.
    hasUseless = false;
    deleteUseless(mobs);
}

EntityTable<BattleMob> BattleMobsManager::getMobsAtRadius(QKRect2<int> area, int radius) const {
    return getSomeAtRadius<BattleMob>(area, radius, [&](QKVec2<int> cell) { return getMobAtCell(cell); });
}

EntityTable<BattleMob> BattleMobsManager::getMobsAtDirection(QKVec2<int> start, int count,
                                                             BattleDirection direction) const {
    return getSomeAtDirection<BattleMob>(start, count, direction, [&](QKVec2<int> cell) { return getMobAtCell(cell); });
}

bool BattleMobsManager::hasAlive() const {
    // A mob that got through is still marked alive until it is deleted, hence the second
    // condition.
    return std::any_of(mobs.begin(), mobs.end(),
                       [](const auto& entry) { return entry.second->alive && !entry.second->useless; });
}
