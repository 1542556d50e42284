/*
 * Writes an attack as indented lines for reading; Fix16 values print as floats, so the text can't
 * restore their exact bits.
 */
#include "Battle/Model/Players/BattlePlayerCommand.h"

#include <sstream>

std::string BattlePlayerAttackCommand::toString() const {
    std::ostringstream out;
    out << "    playerId: " << playerId << "\n    sendTime: " << sendTime << "\n    applyTime: " << applyTime
        << "\n    attack\n    position: " << position << "\n    aimStart: " << aimStart.x << ", " << aimStart.y
        << "\n    aimDir: " << aimDir.x << ", " << aimDir.y << "\n";
    return out.str();
}
