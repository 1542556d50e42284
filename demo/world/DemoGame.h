#pragma once

#include <string>

#include "Battle/Model/BattleModelInitParams.h"

// The made-up game data in demo/data, for programs that play battles without a server.
namespace DemoGame {

// Hands every section in the folder to the game's data holders, as the loader of admin data does. False, with the
// reason on stderr, when a file can't be read.
bool load(const std::string& path);

BattlePlayerInfo player(int number);  // 0 or 1
Encounter encounter();                // of the campaign's last point

}  // namespace DemoGame
