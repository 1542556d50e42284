#pragma once

#include <map>
#include <vector>

#include "GameLogic/Battle/BattleSettings.h"
#include "GameLogic/Bonus/BonusResult.h"
#include "GameLogic/Busters/BusterHolder.h"
#include "GameLogic/Hero/HeroDataHolder.h"
#include "GameLogic/Map/MapPointArticle.h"
#include "GameLogic/Money/MoneyHolder.h"
#include "GameLogic/Skill/PerksHolder.h"

namespace demo {

// The admin data that the server's rules need, in the game's own articles. The game's holders are no use here: they
// are one to a process and belong to the main thread of a client, which may run beside the server.
struct Catalogue {
    explicit Catalogue(const Amf& sections);  // by name; throws when they hold no campaign

    int placeOf(int pointId) const;  // in `points`; -1: there is no such point
    const MapPointArticle& point(int pointId) const;

    std::map<int, MoneyArticle> currencies;
    std::map<int, HeroArticle> heroes;
    std::map<int, AbilArticle> abilities;
    std::map<int, PerkArticle> perks;
    std::map<int, BusterArticle> boosters;
    std::map<int, ResurrectionArticle> resurrections;  // by number
    std::map<int, BonusResult> awards;                 // what each bonus gives
    std::vector<MapPointArticle> points;               // in the order in which they are played
    SkillValues defaultSkills;
    Money exchangeFrom, exchangeTo;
    int setback = 0;  // places by which a lost fight sets a user back
    int heroId = 0;   // who fights
    int preparingSeconds = 0;
    int coopFightSeconds = 0;
};

}  // namespace demo
