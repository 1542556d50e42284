#include "Battle/Model/Players/BattlePlayerInfo.h"

#include <ostream>

std::ostream& operator<<(std::ostream& out, const BattlePlayerStats& stats) {
    return out << "hp: " << stats.hp << "\nhpMult: " << stats.hpMult << "\nbulletsNum: " << stats.bulletsNum
               << "\nbulletPower: " << stats.bulletPower << "\nbulletPowerMult: " << stats.bulletPowerMult
               << "\naimDist: " << stats.aimDist << "\n";
}
