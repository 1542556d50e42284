#pragma once

#include <string>
#include <vector>

#include "Battle/Model/Players/BattlePlayerCommand.h"

// A battle's commands as a text file, one a line:
//     <play time> <player> attack <position> <start x> <start y> <direction x> <direction y>
//     <play time> <player> cast <slot>
//     <play time> <player> rise
// Times are ms of model time, places and directions 65536ths.
bool writeCommands(const std::string& path, const std::vector<BattlePlayerCommand>& commands);
bool readCommands(const std::string& path, std::vector<BattlePlayerCommand>& commands);
