/*
 * Puts together the parameters of campaign battles, for one player or two, with the arena's size
 * taken from the battle settings. The solo form reuses the two-player one.
 */
#include "Battle/Model/BattleModelInitParams.h"

#include "GameLogic/Battle/BattleSettings.h"

BattleModelInitParams BattleModelInitParams::createForCampaign(BattlePlayerInfo player, Encounter encounter, int seed) {
    // The empty second player has id 0, which marks a solo battle.
    BattleModelInitParams params = createForCoop(std::move(player), {}, std::move(encounter), seed);
    params.kind = BattleKind::CAMPAIGN;
    return params;
}

BattleModelInitParams BattleModelInitParams::createForCoop(BattlePlayerInfo player1, BattlePlayerInfo player2,
                                                           Encounter encounter, int seed) {
    const BattleSettings& settings = *BattleSettings::instance();
    BattleModelInitParams params;
    params.seed = seed;
    params.player1 = std::move(player1);
    params.player2 = std::move(player2);
    params.kind = BattleKind::COOP_CAMPAIGN;
    // A height of 10 in the settings gives 11 rows.
    params.geometry = {settings.getArenaWidth(), settings.getArenaHeight() + 1};  // and the players' row
    params.encounter = std::move(encounter);
    return params;
}
