#include <gtest/gtest.h>

#include "Battle/Heap.h"
#include "Battle/RandomBattle.h"

TEST(LongBattle, HoldsNoMoreMemoryAfterAnHour) {
    TestGame game;
    constexpr int MINUTE = 60000;
    RandomBattle battle(1);
    battle.params.encounter = battle.anyEncounter(3600);
    for (BattlePlayerInfo* player : {&battle.params.player1, &battle.params.player2}) {
        player->stats.hp = 1 << 30;
        player->stats.hpMult = 0;
    }
    TestGame::set({{"turnDuration", 1000}});
    battle.someComeLate = false;
    battle.commands.reserve(10000);

    std::vector<size_t> lowest(61, SIZE_MAX);  // of each minute: when the fewest bullets and mobs are about
    battle.play(60 * MINUTE, [&](BattleModel& model) {
        battle.hashes.clear();
        if (model.time == 16) {
            // The arena carries changes out in lots of some thousands; let it have room for them from now on.
            BattleActivator* activator = model.activatorsManager->addActivator(1);
            for (int i = 0; i < 5000; ++i) activator->setAnchorCell({0, 2});
        }
        size_t& inThisMinute = lowest[model.time / MINUTE];
        inThisMinute = std::min(inThisMinute, allocatedBytes());
    });
    EXPECT_EQ(battle.model->time, 60 * MINUTE);
    EXPECT_GT(battle.model->director->turnNum, 2000);
    EXPECT_LT(lowest[59], lowest[10] + 8000);
}
