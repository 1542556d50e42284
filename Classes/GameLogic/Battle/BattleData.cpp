/*
 * Reads from a battle's stored result whether a player is alive, and packs the point, the first
 * player as owner and each player's fate for the server.
 */
#include "GameLogic/Battle/BattleData.h"

const BattleData nullBattleData;

bool BattleData::hasSurvived(int playerId) const {
    const auto& players = result.modelResult.players;
    const auto found = players.find(playerId);
    return found != players.end() && found->second.alive;
}

Amf BattleData::toAmf() const {
    Amf fightData(Amf::Array);
    fightData["pointId"] = initParams.pointId;
    fightData["owner"] = initParams.firstPlayerUid;
    for (const auto& [playerId, player] : result.modelResult.players) {
        fightData["players"][std::to_string(playerId)]["alive"] = player.alive;
    }
    return fightData;
}
