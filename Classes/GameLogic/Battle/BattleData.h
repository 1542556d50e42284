#pragma once

#include <string>

#include "Battle/BattleInitParams.h"
#include "Battle/BattleResult.h"
#include "GameLogic/Bonus/BonusResult.h"

// What BattlesController remembers of one battle on this device: what it was built from, how it ended, what it earned.
struct BattleData {
    static constexpr const char* kSolo = "solo";  // the tutorial's co-op battle, too: its partner is played here
    static constexpr const char* kCoop = "coop";

    bool isCoop() const { return type == kCoop; }
    bool isInProgress() const { return result.battleId == 0; }
    bool hasSurvived(int playerId) const;  // false for a stranger, and before the end

    Amf toAmf() const;  // the "fightData" of a finish request

    int id = 0;  // this device's number for it; 0: no battle
    std::string type;
    BattleInitParams initParams;
    BattleResult result{};
    BonusResult award;      // empty until the server has answered the finish request
    int resurrections = 0;  // bought so far
};

extern const BattleData nullBattleData;
