#pragma once

#include "Battle/Model/Physics/BattlePhysics.h"
#include "Battle/Model/Players/BattlePlayerInfo.h"
#include "GameLogic/Map/MapPointArticle.h"

enum class BattleKind : int {
    CAMPAIGN = 1,
    COOP_CAMPAIGN = 2,
    TURN_PVP = 3,  // has no rules of its own
};

// Everything a battle model is built from. The battle is a function of these and of the commands played into it.
struct BattleModelInitParams {
    static BattleModelInitParams createForCampaign(BattlePlayerInfo player, Encounter encounter, int seed);
    static BattleModelInitParams createForCoop(BattlePlayerInfo player1, BattlePlayerInfo player2, Encounter encounter,
                                               int seed);

    int seed = 0;
    BattlePlayerInfo player1;
    BattlePlayerInfo player2;  // id 0 in a solo battle
    BattleKind kind{};
    BattleAreaGeometry geometry{0, 0};
    Encounter encounter;
};
