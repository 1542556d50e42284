#pragma once

#include <string>

#include "Battle/Model/BattleModel.h"

// The battle field as text for a terminal: mobs with their hit points, pick-up cells, bullets, players.
std::string drawField(const BattleModel& battle, bool colours);
