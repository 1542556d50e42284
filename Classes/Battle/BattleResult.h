#pragma once

#include "Battle/Model/BattleModel.h"

enum class BattleStopReason : int {
    None = 0,
    Broken = 1,  // the partner's line was lost, or the game had to end it
    Left = 2,    // the local player gave up, or died for good
    Finished = 3,
};

// How a battle ended, for the battles controller.
struct BattleResult {
    int battleId;
    BattleStopReason stopReason;
    BattleModelResult modelResult;
};
