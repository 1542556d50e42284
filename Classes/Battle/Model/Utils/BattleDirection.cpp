/*
 * Translates the names of directions into enum values and these into steps on the field, where y
 * grows upwards.
 */
#include "Battle/Model/Utils/BattleDirection.h"

BattleDirection battleDirectionFromString(const std::string& name) {
    const char* const names[] = {"left",      "top",         "right",        "bottom", "top_left",
                                 "top_right", "bottom_left", "bottom_right", "round"};
    int number = 0;
    for (const char* known : names) {
        // Counts from 1 because 0 is NONE, so the names must stand in the enum's order: "right" is
        // the third and gives RIGHT = 3.
        ++number;
        if (name == known) return static_cast<BattleDirection>(number);
    }
    return name == "*" ? BattleDirection::ROUND : BattleDirection::NONE;
}

QKVec2<int> cellStep(BattleDirection direction) {
    switch (direction) {
        case BattleDirection::LEFT:
            return {-1, 0};
        case BattleDirection::TOP:
            return {0, 1};
        case BattleDirection::RIGHT:
            return {1, 0};
        case BattleDirection::BOTTOM:
            return {0, -1};
        case BattleDirection::TOP_LEFT:
            return {-1, 1};
        case BattleDirection::TOP_RIGHT:
            return {1, 1};
        case BattleDirection::BOTTOM_LEFT:
            return {-1, -1};
        case BattleDirection::BOTTOM_RIGHT:
            return {1, -1};
        // ROUND has no single step; a caller that adds this one stays on its cell.
        default:
            return {0, 0};
    }
}
