/*
 * Checks the model as a whole: how it turns elapsed time into fixed steps of 16 ms, when a command
 * makes it stop for good, and what it does with unusable parameters. Further tests cover its
 * destruction, new game data arriving in the middle of a battle, and the handover to another
 * thread. Most of them act through a Fight and then read what its ear has heard or which asserts
 * were raised.
 */
#include <gtest/gtest.h>

#include <thread>

#include "Battle/TestGame.h"
#include "support/Asserts.h"

TEST(BattleModel, DealsTimeOutInSteps) {
    TestGame game;
    Fight fight;
    BattleModel& model = *fight.model;
    EXPECT_EQ(model.state, BattleModelState::READY);
    model.update(0);
    EXPECT_EQ(model.state, BattleModelState::READY);
    // A double counts seconds and an int milliseconds. Sixty frames make 1000 ms, which is 62
    // steps or 992, with 8 left over. The 7 below brings that to 15, still too little, and the 1
    // after it to 16, one more step.
    for (int i = 0; i < 60; ++i) model.update(double{1.0f / 60.0f});
    EXPECT_EQ(model.state, BattleModelState::RUNNING);
    EXPECT_EQ(model.time, 992);
    model.update(7);
    EXPECT_EQ(model.time, 992);
    model.update(1);
    EXPECT_EQ(model.time, 1008);

    // The distance to the target is added to what was left over. 1028 is 20 away: one step, 4
    // left. 1048 is 24 away, 28 in all: one step, 12 left. 1056 leaves 12 again, and the 4 up to
    // 1060 then complete another step, past the target.
    for (const auto& [target, reached] : {std::pair(1028, 1024), {1048, 1040}, {1056, 1056}, {1060, 1072}}) {
        model.updateTo(target);
        EXPECT_EQ(model.time, reached) << target;
    }
    model.updateTo(1068);
    EXPECT_EQ(model.time, 1072) << "it never goes back";
    for (double strange : {-1e300, 0.0 / 0.0}) model.update(strange);
    EXPECT_EQ(model.time, 1072);
}

TEST(BattleModel, ALateCommandStopsIt) {
    TestGame game;
    Fight fight({}, 2);
    fight.stepTo(160);
    fight.ear->listenFor("");
    // Anything later than the current 160 is in time, and the step to 176 plays it.
    fight.attack(161);
    fight.step();
    EXPECT_EQ(fight.ear->take(), Texts{"playerAttack 1"});
    // The model already stands at 176, so a command for that same moment is late.
    fight.attack(176);
    EXPECT_EQ(fight.ear->take(), Texts{"modelCorruped"});
    // The corruption is told once; further late commands raise no new event.
    fight.attack(1);
    EXPECT_EQ(fight.ear->take(), Texts{});
    EXPECT_EQ(fight.model->state, BattleModelState::CORRUPTED);
    fight.step(10);
    EXPECT_EQ(fight.model->time, 176);
}

TEST(BattleModel, TakesWhatItCantPlay) {
    TestGame game;
    ExpectedAsserts asserts;
    {
        BattleModel untouched;
        untouched.update(100);
        EXPECT_EQ(untouched.time, 0);
    }
    {
        Fight fight(BattleModelInitParams{});
        EXPECT_EQ(asserts.take(), (Texts{"unknown battle kind", "invalid geometry size"}));
        EXPECT_EQ(fight.ear->take(), Texts{"turnStarted 0"});
        fight.step(10);
    }
    {
        Fight fight(BattleModelInitParams::createForCampaign({}, Encounter(List{TestGame::wave({{1, 1}})}), 1));
        // The encounter is dropped along with the missing player, hence no waves and no battle
        // state below, yet the calls on the director must still be harmless.
        EXPECT_EQ(asserts.take(), Texts{"player1 is empty"});
        fight.addMob(1, {4, 5}).death();
        fight.director().addLimitedActivator(1, 6);
        fight.director().stepFront_DEBUG();
        fight.step(100);
        EXPECT_EQ(fight.director().getTotalWavesNum(), 0);
        EXPECT_EQ(fight.director().state, BattleState::NONE);
    }
    {
        BattlePlayerInfo twin = TestGame::player(1);
        Fight fight(BattleModelInitParams::createForCoop(twin, twin, {}, 1));
        EXPECT_EQ(asserts.take(), Texts{"player already created"});
        EXPECT_EQ(fight.model->getPlayers().size(), 1u);
    }
}

TEST(BattleModel, TellsItsEndWhileAllIsThere) {
    TestGame game;
    Fight fight;
    fight.addMob(1, {4, 5});
    fight.addMob(1, {5, 5});
    fight.addActivator(1, {6, 5});
    fight.attack(16);
    fight.step(2);
    // The filter would let "bulletWillDestroyed" through too, so the list also shows that no
    // bullet is reported.
    fight.ear->listenFor("estr");
    fight.model.reset();
    EXPECT_EQ(fight.ear->take(), (Texts{"battleDestructing", "mobDestroy 3", "mobDestroy 4", "activatorDestroy 5"}));
}

// Data may come again while a battle runs. Mobs and activators go on as they began.
TEST(BattleModel, SurvivesNewGameData) {
    TestGame game;
    Fight fight(List(9, TestGame::wave({{3, 2}, {4, 2}, {7, 2}})));
    BattleActivator& bomb = fight.addActivator(6, {5, 5});
    // Emptying the catalogues after the first wave came proves that entities on the field don't
    // look their articles up again.
    for (const char* section : {"mobs", "activator", "abilities", "heroes", "boosters"}) deliver(section, List{});
    fight.attack(16);
    fight.step(100);
    bomb.activate();
    for (int i = 0; i < 8; ++i) fight.director().stepFront_DEBUG();
    EXPECT_LT(fight.player().hp, 150);
    // Only the ninth move may raise asserts, and which ones is left open; the eight before it ran
    // without this guard.
    ExpectedAsserts asserts;
    fight.director().stepFront_DEBUG();
    asserts.take();
}

TEST(BattleModel, MovesToAnotherThread) {
    TestGame game;
    Fight fight({TestGame::wave({{7, 1}})});
    Fight stays;
    BattleMob& poisoned = fight.addMob(2, {4, 5});
    BattleMob& dying = fight.addMob(1, {5, 5});
    poisoned.addPoision({100, 5});
    dying.death();
    fight.attack(16);
    fight.step(2);
    fight.ear->take();

    ExpectedAsserts asserts;
    // Wrong on purpose: the model can't be entered before it was left, nor stepped between leaving
    // and entering.
    fight.model->enterCurrentThread({});
    const BattlModelThreadDescr descr = fight.model->leaveCurrentThread();
    fight.step();
    EXPECT_EQ(asserts.take(),
              (Texts{"model is not leave native thread yet", "You can use this function only from native thread!"}));
    EXPECT_EQ(descr.observers.count(static_cast<BattleModelProtocol*>(fight.ear.get())), 0u);

    std::thread([&] {
        fight.model->enterCurrentThread(descr);
        fight.step(100);
        // The poison has taken 5 of the soldier's 30 points.
        EXPECT_EQ(poisoned.stats.hp, 25);
        EXPECT_EQ(fight.model->bulletsManager->getBullets().size(), 5u);
        EXPECT_EQ(fight.model->mobsManager->getMobs().size(), 2u) << "who died there is gone here";
        // Destroyed here because the model now belongs to this thread.
        fight.model.reset();
    }).join();
    EXPECT_EQ(fight.ear->take(), Texts{}) << "who stays behind hears nothing";
    stays.step(10);
}
