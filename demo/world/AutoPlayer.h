#pragma once

#include <optional>

#include "Battle/Model/BattleModel.h"
#include "Battle/Model/Players/BattlePlayer.h"

// A simple player: shoots where the most mobs are hit, casts when his rage allows it, and rises once. It sees what a
// person sees, and decides the same for the same battle.
class AutoPlayer {
public:
    explicit AutoPlayer(int playerId) : playerId(playerId) {}

    // What he does now, to be played after the delay in ms; nothing while he can't act.
    std::optional<BattlePlayerCommand> decide(const BattleModel& battle, int delay);

    // A good direction for a shot from there.
    static QKVec2<Fix16> aim(const BattleModel& battle, QKVec2<Fix16> start);

private:
    const int playerId;
    int casts = 0;
    bool risen = false;
};
