// The campaign's data must let anybody through the tutorial, and ask for more than luck at its end. Boosters must help.

#include <gtest/gtest.h>

#include <random>
#include <tuple>

#include "Battle/Model/Activators/BattleActivatorsManager.h"
#include "Battle/Model/Directors/BattleDirector.h"
#include "Battle/Model/Players/BattlePlayersManager.h"
#include "GameLogic/Busters/BusterHolder.h"
#include "GameLogic/Map/MapHolder.h"
#include "GameLogic/Skill/SkillsHolder.h"
#include "world/AutoPlayer.h"
#include "world/DemoGame.h"

namespace {

// He has bought nothing, takes his time, and shoots anywhere.
bool beginnerSurvives(int pointId, int seed) {
    constexpr int thinkingMs = 1500;
    const SkillValues& skills = SkillsHolder::instance()->getDefaultSkills();
    BattlePlayerInfo info;
    info.id = 1;
    info.hero = Hero(1, Amf());
    info.stats.hp = skills.at("hp");
    info.stats.bulletsNum = skills.at("bullets");
    info.stats.bulletPower = skills.at("power");
    BattleModel battle;
    battle.init(
        BattleModelInitParams::createForCampaign(info, MapHolder::instance()->getPoint(pointId).encounter, seed));

    AutoPlayer player(info.id);
    // The battle and the dice share the seed, so a point gives the same result in each run.
    std::mt19937 dice(seed);
    while (battle.director->state != BattleState::FINISHED && !battle.getPlayer(info.id)->dead) {
        // Only the moment of the shot is the AutoPlayer's choice. Its aim is replaced below.
        if (auto command = player.decide(battle, 1)) {
            // Hundredths of a half turn, from 15 to 84, or about 27 to 151 degrees. A draw of 35
            // gives 50, which is straight up.
            const Fix16 angle = Fix16::fromRaw(FIX16_PI / 100 * static_cast<int>(15 + dice() % 70));
            command->attack.aimDir = {cos(angle), sin(angle)};
            battle.playersManager->performCommand(*command);
        }
        // Time passes with or without a command, or the loop could stand still.
        battle.updateTo(battle.time + thinkingMs);
    }
    return !battle.getPlayer(info.id)->dead;
}

TEST(Difficulty, TheFirstPointsAreWonWithoutAimingAndTheLastIsNot) {
    SkillsHolder::instance();
    ASSERT_TRUE(DemoGame::load("demo/data"));
    // The id serves as the seed too.
    for (const int pointId : {1, 2, 3}) EXPECT_TRUE(beginnerSurvives(pointId, pointId)) << pointId;
    EXPECT_FALSE(beginnerSurvives(MapHolder::instance()->getLastPoint(), 1));
}

// One with a misspelt kind or parameter would be sold, and do nothing.
TEST(Difficulty, EachBoosterChangesTheBattle) {
    ASSERT_TRUE(DemoGame::load("demo/data"));
    // Returns what a booster can change here: bullets, their power and the number of activators.
    // One that works on anything else needs its own value in this tuple, or the test will call it
    // useless.
    const auto battleWith = [](const std::vector<int>& boosters) {
        BattlePlayerInfo info = DemoGame::player(0);
        info.busters = boosters;
        BattleModel battle;
        battle.init(BattleModelInitParams::createForCampaign(info, DemoGame::encounter(), 1));
        // Some turns pass before the comparison, for effects that don't show at the start.
        for (int turn = 0; turn < 3; ++turn) battle.director->switchTurn();
        const BattlePlayer& player = *battle.getPlayer(info.id);
        return std::tuple(player.getBulletsNum(), player.getBulletPower(),
                          battle.activatorsManager->getActivators().size());
    };
    const auto without = battleWith({});
    for (const auto& [id, booster] : BusterHolder::instance()->getBusters()) {
        // Both battles have the same player, encounter and seed, which leaves the booster as the
        // only difference.
        EXPECT_NE(battleWith({id}), without) << booster.title;
    }
}

}  // namespace
