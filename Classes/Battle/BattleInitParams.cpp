/*
 * Fills in the parameters of a battle for one player, for two on this device, or for two devices
 * that meet in a room. The three factories build on each other and end in create(), which joins
 * the model's part to the session's. selfPlayerId keeps its default here, so the caller has to set
 * it.
 */
#include "Battle/BattleInitParams.h"

namespace {

BattleInitParams create(int battleId, int pointId, BattleModelInitParams model) {
    BattleInitParams params;
    // Assigns only the base part; the session's fields keep their defaults until they are set
    // below.
    static_cast<BattleModelInitParams&>(params) = std::move(model);
    params.battleId = battleId;
    params.pointId = pointId;
    // Read from params, because model has been moved from by now.
    params.firstPlayerUid = params.player1.id;
    return params;
}

}  // namespace

BattleInitParams BattleInitParams::createForCampaign(int battleId, BattlePlayerInfo player, int pointId,
                                                     Encounter encounter, int seed) {
    return create(battleId, pointId,
                  BattleModelInitParams::createForCampaign(std::move(player), std::move(encounter), seed));
}

BattleInitParams BattleInitParams::createForTutorCoop(int battleId, BattlePlayerInfo player1, BattlePlayerInfo player2,
                                                      int pointId, Encounter encounter, int seed) {
    return create(
        battleId, pointId,
        BattleModelInitParams::createForCoop(std::move(player1), std::move(player2), std::move(encounter), seed));
}

BattleInitParams BattleInitParams::createForCoop(int battleId, BattlePlayerInfo player1, BattlePlayerInfo player2,
                                                 int pointId, Encounter encounter, std::string roomName,
                                                 int coopStartTime, int seed) {
    BattleInitParams params =
        createForTutorCoop(battleId, std::move(player1), std::move(player2), pointId, std::move(encounter), seed);
    // A room name that isn't empty is what makes the session open a network connection.
    params.roomName = std::move(roomName);
    params.coopStartTime = coopStartTime;
    return params;
}
