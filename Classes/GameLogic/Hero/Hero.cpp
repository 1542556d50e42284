/*
 * Answers which level a hero's ability has reached, and what that level and the next one are, by
 * joining the user's stored levels with the ability catalogue. Both level lookups start from
 * getAbilLevelNum, which first checks that the ability sits in one of the hero's slots.
 */
#include "GameLogic/Hero/Hero.h"

#include <algorithm>

#include "GameLogic/AdminData.h"

Hero::Hero(int heroId, const Amf& record) : article(HeroDataHolder::instance()->getHero(heroId)) {
    forEachKeyed(record.at("abilities"), [&](const std::string& name, const Amf& level) {
        abilLevels.emplace(idOrZero(name), level.intValue());
    });
}

Hero::Hero(const Amf& record) : Hero(record.at("id").intValue(), record) {}

int Hero::getAbilLevelNum(int abilId) const {
    const bool ours = std::any_of(article.abils.begin(), article.abils.end(),
                                  [&](const auto& slot) { return slot.second == abilId; });
    if (!ours) return 0;
    const auto found = abilLevels.find(abilId);
    // A hero's ability without a stored level counts as level 1, so its next level is 2.
    return found == abilLevels.end() ? 1 : found->second;
}

const AbilLevel& Hero::getAbilLevel(int abilId) const {
    const int level = getAbilLevelNum(abilId);
    return level < 1 ? nullAbilLevel : HeroDataHolder::instance()->getAbil(abilId).getLevel(level);
}

const AbilLevel& Hero::getNextAbilLevel(int abilId) const {
    const int level = getAbilLevelNum(abilId);
    // INT_MAX has no successor: adding 1 would overflow.
    if (level < 0 || level == INT_MAX) return nullAbilLevel;
    return HeroDataHolder::instance()->getAbil(abilId).getLevel(level + 1);
}
