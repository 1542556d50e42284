#pragma once

#include <iosfwd>
#include <string>
#include <vector>

#include "GameLogic/Hero/Hero.h"

// A player's numbers at the start of a battle, from skills and boosters.
struct BattlePlayerStats {
    static BattlePlayerStats getDefault() { return {150, 0, 5, 10, 0, 5}; }

    int hp = 0;
    int hpMult = 0;           // per mille on top
    int bulletsNum = 0;       // in one attack
    int bulletPower = 0;      // hit points
    int bulletPowerMult = 0;  // per mille on top
    int aimDist = 0;          // length of the aim line, in tenths of a cell
};
bool operator==(const BattlePlayerStats& a, const BattlePlayerStats& b);
std::ostream& operator<<(std::ostream& out, const BattlePlayerStats& stats);

// One player as a battle gets to know him.
struct BattlePlayerInfo {
    int id = 0;  // the user's; 0: nobody
    int gender = 0;
    std::string name;
    Hero hero;
    BattlePlayerStats stats;
    int might = 0;  // the level of his boosters
    std::vector<int> busters;
};
