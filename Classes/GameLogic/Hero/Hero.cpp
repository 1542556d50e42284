#include "GameLogic/Hero/Hero.h"

#include <algorithm>

Hero::Hero(int heroId, const Amf& record) : article(HeroDataHolder::instance()->getHero(heroId)) {
    const Amf& abilities = record.at("abilities");
    if (!abilities.isArray()) return;
    for (const auto& entry : abilities) abilLevels.emplace(Amf(entry.first).intValue(), entry.second.intValue());
}

Hero::Hero(const Amf& record) : Hero(record.at("id").intValue(), record) {}

int Hero::getAbilLevelNum(int abilId) const {
    const bool ours = std::any_of(article.abils.begin(), article.abils.end(),
                                  [&](const auto& slot) { return slot.second == abilId; });
    if (!ours) return 0;
    const auto found = abilLevels.find(abilId);
    return found == abilLevels.end() ? 1 : found->second;
}

const AbilLevel& Hero::getAbilLevel(int abilId) const {
    const int level = getAbilLevelNum(abilId);
    return level < 1 ? nullAbilLevel : HeroDataHolder::instance()->getAbil(abilId).getLevel(level);
}

const AbilLevel& Hero::getNextAbilLevel(int abilId) const {
    const int level = getAbilLevelNum(abilId);
    return level < 0 ? nullAbilLevel : HeroDataHolder::instance()->getAbil(abilId).getLevel(level + 1);
}
