#pragma once

#include <string>

#include "Battle/Model/Utils/QKVec2.h"

// Where an effect reaches from its cell.
enum class BattleDirection : int {
    NONE = 0,
    LEFT = 1,
    TOP = 2,
    RIGHT = 3,
    BOTTOM = 4,
    TOP_LEFT = 5,
    TOP_RIGHT = 6,
    BOTTOM_LEFT = 7,
    BOTTOM_RIGHT = 8,
    ROUND = 9,  // all around
};

BattleDirection battleDirectionFromString(const std::string& name);  // "left", "top_right", "*"; NONE for others
QKVec2<int> cellStep(BattleDirection direction);                     // from cell to cell; (0, 0) for NONE and ROUND
