/*
 * Compares and prints a player's starting numbers. Both functions list the fields by hand, so a
 * new field must be added to each, or stats that differ in it would count as equal.
 */
#include "Battle/Model/Players/BattlePlayerInfo.h"

#include <ostream>

bool operator==(const BattlePlayerStats& a, const BattlePlayerStats& b) {
    return a.hp == b.hp && a.hpMult == b.hpMult && a.bulletsNum == b.bulletsNum && a.bulletPower == b.bulletPower &&
           a.bulletPowerMult == b.bulletPowerMult && a.aimDist == b.aimDist;
}

std::ostream& operator<<(std::ostream& out, const BattlePlayerStats& stats) {
    return out << "hp: " << stats.hp << "\nhpMult: " << stats.hpMult << "\nbulletsNum: " << stats.bulletsNum
               << "\nbulletPower: " << stats.bulletPower << "\nbulletPowerMult: " << stats.bulletPowerMult
               << "\naimDist: " << stats.aimDist << "\n";
}
