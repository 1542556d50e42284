#pragma once

#include <string>

#include "Battle/Model/BattleModelInitParams.h"

// Everything a battle on this device is built from: the model's part, and what its session needs. The two devices of a
// co-op battle differ only in battleId and selfPlayerId, which the model doesn't know.
struct BattleInitParams : BattleModelInitParams {
    static BattleInitParams createForCampaign(int battleId, BattlePlayerInfo player, int pointId, Encounter encounter,
                                              int seed);
    // With a partner whom this device plays.
    static BattleInitParams createForTutorCoop(int battleId, BattlePlayerInfo player1, BattlePlayerInfo player2,
                                               int pointId, Encounter encounter, int seed);
    static BattleInitParams createForCoop(int battleId, BattlePlayerInfo player1, BattlePlayerInfo player2, int pointId,
                                          Encounter encounter, std::string roomName, int coopStartTime, int seed);

    int battleId = 0;  // the battles controller's number for it; each device counts its own
    int pointId = 0;   // on the map
    int firstPlayerUid = 0;
    int coopStartTime = 0;        // s of server time; 0: the partner is waited for without end
    std::string roomName;         // where the devices meet; empty: no network, however many players there are
    int selfPlayerId = 0;         // the local user's
    bool relayProtocol5 = false;  // nobody sets it
};
