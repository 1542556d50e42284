#pragma once

#include <unordered_map>

#include "GameLogic/Hero/HeroDataHolder.h"

// A hero that a user has: who it is, and how far its abilities have come.
struct Hero {
    Hero() = default;
    Hero(int heroId, const Amf& record);
    explicit Hero(const Amf& record);  // which names the hero itself, under "id"

    int getAbilLevelNum(int abilId) const;                // 0 for an ability that isn't the hero's
    const AbilLevel& getAbilLevel(int abilId) const;      // the one reached
    const AbilLevel& getNextAbilLevel(int abilId) const;  // nullAbilLevel at the top

    HeroArticle article;                      // our copy: the catalogue may be read again during a battle
    std::unordered_map<int, int> abilLevels;  // by ability id, as the user data has them
};
