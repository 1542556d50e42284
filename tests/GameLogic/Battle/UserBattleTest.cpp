// Real battles, from the controller's start to the server's award.

#include "Battle/Network/TestSession.h"
#include "GameLogic/Battle/Battles.h"
#include "GameLogic/Damaged.h"
#include "relay/Hub.h"
#include "world/HeadlessBattle.h"

namespace {

// Runs the controller of Battles against a battle that really plays, without a screen, over a
// relay held in memory. Nothing moves by itself: time passes only in frame(), so a test decides
// what happens between two frames.
class RealBattle : public Battles {
protected:
    RealBattle() { HeadlessBattle::install(); }
    // The active battle is static and would outlive a test that stopped at a failed ASSERT. It is
    // broken off here, while the hub and the base fixture still exist.
    ~RealBattle() override {
        if (battle()) battle()->breakBattle();
    }

    static UserBattle* battle() { return UserBattle::activeBattle; }

    // Both clocks have to move by the same step, a tenth of a second, or the relay and the game
    // would drift apart.
    void frame() {
        hub.advance(100);
        QKSingleton<QKCallManager>::instance()->tick(0.1f);
    }
    // Gives up after 6000 frames, ten minutes of game time, so a battle that hangs fails the test
    // instead of stopping the run. The condition is asked before the first frame and once more at
    // the end, so it must not change anything.
    template <class Condition>
    [[nodiscard]] bool playUntil(Condition condition) {
        for (int frames = 0; frames < 6000 && !condition(); ++frames) frame();
        return condition();
    }
    [[nodiscard]] bool playToTheEnd() {
        return playUntil([] { return !battle(); });
    }
    // The purse is remembered at the moment of the call. A battle that ends before anything is
    // paid gives false, so callers may use battle() after a true.
    [[nodiscard]] bool playUntilHePays() {
        return playUntil([&, before = purse()] { return !battle() || purse() != before; }) && battle();
    }

    // The user's match, and the partner's device in its room.
    std::unique_ptr<TestSession> launchWithPartner() {
        // The match has to be in the user's data before the launch, and the launch has to come
        // before joining, which reads the running battle's parameters.
        given({{"coopFight", owning(3)}});
        battles().launchCoopBattle();
        return joinAsPartner();
    }
    // The partner gets the same parameters but for his own id, which brings him into the same room
    // with the same battle. There must be an active battle.
    std::unique_ptr<TestSession> joinAsPartner() {
        BattleInitParams params = battle()->getParams();
        params.selfPlayerId = kOther;
        return std::make_unique<TestSession>(params);
    }

    // Mobs that kill who only looks on.
    static void beOverrun() {
        // Call it before the start of the battle that is to be lost.
        deliverMap(List(8, TestGame::wave({{2, 6}})));
        HeadlessBattle::manner.fights = false;
    }

    relay::Hub hub;
};

}  // namespace

TEST_F(RealBattle, AloneOrWithTheTwinIsWonAndRewarded) {
    battles().requestSoloCampaignStart({});
    server.answer(server.takeRequest());
    ASSERT_TRUE(playToTheEnd());
    EXPECT_EQ(sent(), Texts{"finishFightCampaignSingle {fightData={owner=7 players={7={alive=true}} pointId=12}}"});
    EXPECT_EQ(screens.battle.result.stopReason, BattleStopReason::Finished);

    deliverMap(List(5, TestGame::wave({{1, 2}})));
    HeadlessBattle::manner.fights = false;  // it is all up to the twin
    battles().requestTutorCoopStart({});
    // The first battle's award arrives when the second start has already been asked for. It must
    // still be credited to battle 1, hence "awarded 1" between the two ends below.
    server.answer(request, awardOf(10));
    server.answer(server.takeRequest());
    ASSERT_TRUE(playToTheEnd());
    EXPECT_EQ(
        sent(),
        Texts{"finishFightCampaignSingle {fightData={owner=7 players={7={alive=true} 8={alive=true}} pointId=12}}"});
    EXPECT_EQ(screens.take(), (Texts{"finished 1", "awarded 1", "finished 2"}));
    EXPECT_EQ(purse(), (Purse{110, 4, 2}));
}

TEST_F(RealBattle, WhoDiesPaysToRiseAndIsSetBackWhenHeDiesForGood) {
    beOverrun();
    battles().requestSoloCampaignStart({});
    server.answer(server.takeRequest());
    // The price is taken before the server has answered: the purse is checked while the request is
    // still open.
    ASSERT_TRUE(playUntilHePays());
    EXPECT_EQ(sent(), Texts{"resurrectFight {isCoopFight=false resurrectNumber=1}"});
    EXPECT_EQ(purse(), (Purse{80, 7, 2}));
    frame();
    EXPECT_FALSE(battle()->getSelfPlayer()->dead);  // alone he needn't wait for the answer
    server.answer(request);

    ASSERT_TRUE(playToTheEnd());
    EXPECT_EQ(sent(), Texts{"finishFightCampaignSingle {fightData={owner=7 players={7={alive=false}} pointId=12}}"});
    // A lost battle is settled by the server's answer like a won one, and that is when the user is
    // set back to point 11.
    server.answer(request);
    EXPECT_EQ(screens.take(), (Texts{"finished 1", "awarded 1"}));
    EXPECT_EQ(nextPoint(), 11);
}

TEST_F(RealBattle, LeftIsALossAndBrokenOffIsNotReported) {
    battles().requestSoloCampaignStart({});
    // Drops the start request unanswered. The battle is there all the same, so it begins with the
    // asking and not with the answer.
    sent();
    battle()->leaveBattle();
    EXPECT_EQ(sent(), Texts{"finishFightCampaignSingle {fightData={owner=7 players={7={alive=false}} pointId=12}}"});
    EXPECT_EQ(screens.battle.result.stopReason, BattleStopReason::Left);

    battles().requestSoloCampaignStart({});
    sent();
    // By the time the screen hears of the end, the battle must no longer be the active one, so
    // that the screen can start another from there.
    screens.onFinished = [] { EXPECT_EQ(battle(), nullptr); };
    battle()->breakBattle();
    EXPECT_EQ(sent(), Texts{});
    EXPECT_EQ(screens.battle.result.stopReason, BattleStopReason::Broken);
    EXPECT_FALSE(screens.battle.hasSurvived(kUser));
    EXPECT_EQ(screens.take(), (Texts{"finished 1", "finished 2"}));
}

TEST_F(RealBattle, WithAPartnerEndsTheSameOnBothDevices) {
    int shown = 0;
    HeadlessBattle::manner.onShown = [&] { ++shown; };
    given({{"coopFight", owning(3)}});
    battles().launchCoopBattle();
    // Three seconds without a partner: the battle exists but must not be shown yet.
    for (int i = 0; i < 30; ++i) frame();
    EXPECT_EQ(shown, 0);

    const auto partner = joinAsPartner();
    // The two sides may end some frames apart, so both are waited for before their results are
    // compared.
    ASSERT_TRUE(playUntil([&] { return !battle() && !partner->battle; }));
    EXPECT_EQ(shown, 1);
    // One report names both players, 7 and 9.
    EXPECT_EQ(sent(),
              Texts{"coopFinishFight {fightData={owner=7 players={7={alive=true} 9={alive=true}} pointId=12}}"});
    EXPECT_EQ(partner->fullResult.stopReason, BattleStopReason::Finished);
    EXPECT_TRUE(partner->fullResult.modelResult.players.at(kUser).alive);
}

TEST_F(RealBattle, WithAPartnerHeRisesOnlyWhenTheServerAgrees) {
    beOverrun();
    const auto partner = launchWithPartner();
    partner->isEndless = true;
    ASSERT_TRUE(playUntilHePays());
    // A whole second without an answer, where the lone player got up after one frame. Rising early
    // would let the two devices differ about who is alive.
    for (int i = 0; i < 10; ++i) frame();
    EXPECT_TRUE(battle()->getSelfPlayer()->dead);
    EXPECT_EQ(sent(), Texts{"resurrectFight {isCoopFight=true resurrectNumber=1}"});

    server.answer(request);
    // The rise has to travel through the relay, so the partner's device gets some frames to hear
    // of it too.
    for (int i = 0; i < 10; ++i) frame();
    EXPECT_FALSE(battle()->getSelfPlayer()->dead);
    EXPECT_FALSE(partner->player(kUser).dead);
}

TEST_F(RealBattle, ALineLostBeforeTheStartLetsItBeLaunchedAgain) {
    hub.setReachable(false);  // who never reached the room tries again by himself
    given({{"coopFight", owning(3)}});
    battles().launchCoopBattle();
    for (int i = 0; i < 30; ++i) frame();
    hub.setReachable(true);
    for (int i = 0; i < 60; ++i) frame();
    EXPECT_EQ(screens.take(), Texts{"started 1"});

    // Cuts the user's own line while he is still waiting for his partner. The match stays in his
    // data, so the second launch below needs nothing new from the server.
    hub.cut("7");
    ASSERT_TRUE(playToTheEnd());
    EXPECT_EQ(screens.battle.result.stopReason, BattleStopReason::Broken);

    battles().launchCoopBattle();
    const auto partner = joinAsPartner();
    ASSERT_TRUE(playToTheEnd());
    EXPECT_EQ(screens.battle.result.stopReason, BattleStopReason::Finished);
}

TEST_F(RealBattle, MayBeBrokenOffAndReplacedAsItIsShown) {
    bool replaced = false;
    HeadlessBattle::manner.onShown = [&] {
        // The new battle starts inside the end of the old one, which itself happens inside the
        // showing of the old one. Whoever called onShown thus returns to find another battle
        // active and must not touch the first any more.
        screens.onFinished = [&] { battles().requestSoloCampaignStart({}); };
        battle()->breakBattle();
        // Otherwise the end of the second battle would start a third.
        screens.onFinished = nullptr;
        replaced = true;
    };
    const auto partner = launchWithPartner();
    ASSERT_TRUE(playUntil([&] { return replaced; }));
    EXPECT_EQ(battle()->getParams().battleId, 2);
    EXPECT_EQ(battles().getBattleInProgress().id, 2);
}

// The sanitizers are the judges here, and the time limit. Without a room's name the battle runs at once.
TEST_F(RealBattle, SurvivesADamagedMatch) {
    HeadlessBattle::manner.rises = false;
    int launched = 0;
    for (unsigned seed = 0; seed < 60; ++seed) {
        // The seed alone decides the damage, so the seed printed on failure is enough to repeat
        // it.
        std::mt19937 dice(seed);
        Amf state = damaged(owning(3), 5, dice);
        // These are put right after the damage, whatever the dice did to them, so that enough
        // matches get as far as a battle.
        state["status"] = 3;
        state["pointId"] = 12;
        state.unset("fightId");
        given({{"coopFight", state}});
        battles().launchCoopBattle();
        launched += battle() != nullptr;
        for (int i = 0; i < 30 && battle(); ++i) frame();
        if (battle()) battle()->breakBattle();
        // Holds for matches that never launched as well: a refused one must not stay behind as the
        // battle in progress.
        ASSERT_EQ(battles().getBattleInProgress().id, 0) << seed;
    }
    // Without this the test would also pass if damaged matches were simply all refused.
    EXPECT_GT(launched, 30);
    // How many asserts the damage raises is not the point here, so they are taken without being
    // compared.
    asserts.take();
}
