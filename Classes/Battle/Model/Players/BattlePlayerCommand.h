#pragma once

#include <string>

#include "Battle/Model/Utils/QKVec2.h"
#include "GameLogic/Hero/HeroDataHolder.h"

// Who acts, when the command was made and when it is played, in ms of model time.
struct BattleCommandHeader {
    int playerId = 0;  // at least 1 in a command, and in the one of its parts that is filled
    int sendTime = 0;
    int applyTime = 0;
};

struct BattlePlayerAttackCommand : BattleCommandHeader {
    Fix16 position{0};  // where the player stood on the device that made the command
    QKVec2<Fix16> aimStart{0, 0};
    QKVec2<Fix16> aimDir{0, 1};

    std::string toString() const;  // for the log of the battle network
};

struct BattlePlayerAbilCommand : BattleCommandHeader {
    AbilSlot slot{};
};

struct BattlePlayerRiseCommand : BattleCommandHeader {};

// Everything a player does in a battle: an attack, an ability or a resurrection. Two devices that play the same
// commands from the same seed compute the same battle.
struct BattlePlayerCommand : BattleCommandHeader {
    BattlePlayerAttackCommand attack;
    BattlePlayerAbilCommand abil;
    BattlePlayerRiseCommand rise;
};

// The order of playing. Commands of one player for one moment count as the same, whatever they hold.
inline bool operator<(const BattlePlayerCommand& a, const BattlePlayerCommand& b) {
    return a.applyTime != b.applyTime ? a.applyTime < b.applyTime : a.playerId < b.playerId;
}
