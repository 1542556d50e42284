// Battles that need no partner's device.

#include <gtest/gtest.h>

#include "Battle/Network/TestSession.h"
#include "support/Asserts.h"

namespace {

// Ticks whole battles through the shared call manager, with no relay room, and checks the model
// between the ticks. A test sets up a TestGame, then a TestSession, whose battle plays a command
// only when frames() lets model time go on; so the order is command, frames(), check. A battle
// that ends deletes itself and leaves session.battle null, and from then on a test reads the
// results that the session kept.
constexpr float FRAME = 0.016f;  // s
const QKVec2<Fix16> UP{0, 1};

// Ticks the one call manager that the sessions share, so battles alive at the same time move on
// together. With the default dt a frame is one model step: 10 frames make 160 ms.
void frames(int count, float dt = FRAME) {
    for (int i = 0; i < count; ++i) QKSingleton<QKCallManager>::instance()->tick(dt);
}

BattleInitParams soloParams(const List& waves = {}) {
    BattleInitParams params = BattleInitParams::createForCampaign(3, TestGame::player(7), 5, Encounter(waves), 1);
    params.selfPlayerId = 7;
    return params;
}

std::map<int, bool> alive(const BattleResult& result) {
    std::map<int, bool> players;
    for (const auto& entry : result.modelResult.players) players[entry.first] = entry.second.alive;
    return players;
}

}  // namespace

TEST(OfflineBattle, IsBuiltFromItsParameters) {
    TestGame game;
    const BattleInitParams solo = soloParams({TestGame::wave({{1, 2}})});
    EXPECT_EQ(solo.kind, BattleKind::CAMPAIGN);
    EXPECT_EQ(solo.geometry.width, 10);
    EXPECT_EQ(solo.geometry.height, 12);
    EXPECT_EQ(solo.battleId, 3);
    EXPECT_EQ(solo.pointId, 5);
    EXPECT_EQ(solo.firstPlayerUid, 7);
    EXPECT_EQ(solo.encounter.waves.size(), 1u);
    EXPECT_EQ(solo.roomName, "");

    const BattleInitParams coop = coopParams(9, "match", 1000);
    EXPECT_EQ(coop.kind, BattleKind::COOP_CAMPAIGN);
    EXPECT_EQ(coop.firstPlayerUid, 7);
    EXPECT_EQ(coop.player2.id, 9);
    EXPECT_EQ(coop.coopStartTime, 1000);
    EXPECT_EQ(coop.roomName, "match");

    TestSession alone(solo), second(coopParams(9, "")), stranger(coopParams(11, ""));
    EXPECT_EQ(alone.battle->getSelfPlayer(), &alone.player(7));
    EXPECT_EQ(alone.battle->getOpponentPlayer(), nullptr);
    EXPECT_EQ(second.battle->getSelfPlayer(), &second.player(9));
    EXPECT_EQ(second.battle->getOpponentPlayer(), &second.player(7));
    EXPECT_EQ(stranger.battle->getSelfPlayer(), nullptr);
    EXPECT_EQ(stranger.battle->getOpponentPlayer(), nullptr);
}

TEST(OfflineBattle, PlaysCommandsInTheNextStep) {
    TestGame game;
    TestSession session(soloParams());
    session.battle->attack(7, {5, 0.5}, UP);  // time hasn't begun
    frames(10);
    EXPECT_EQ(session.model().time, 160);
    EXPECT_TRUE(session.player(7).canAttack());

    session.battle->attack(7, {5, 0.5}, UP);
    session.battle->attack(8, {5, 0.5}, UP);  // nobody
    EXPECT_TRUE(session.player(7).canAttack());
    frames(1);
    EXPECT_FALSE(session.player(7).canAttack());

    // A second command for the same moment is refused.
    frames(100);
    ExpectedAsserts asserts;
    session.battle->attack(7, {5, 0.5}, UP);
    session.battle->abil(AbilSlot::Primary);
    // Only the second command raises the assertion; the attack stands and is played in the next
    // frame.
    EXPECT_EQ(asserts.take(), Texts{"action already performed"});
    frames(1);
    EXPECT_FALSE(session.player(7).canAttack());

    // A battle built anew from the commands is the same.
    frames(20);
    // The rebuild has to replay the commands given so far to reach the same time and hash. models
    // is then 2, one for the first build and one for this.
    const uint64_t before = session.model().stateHash();
    const int time = session.model().time;
    session.battle->recreateModel_DEBUG();
    EXPECT_EQ(session.model().time, time);
    EXPECT_EQ(session.model().stateHash(), before);
    EXPECT_EQ(session.models, 2);
}

TEST(OfflineBattle, LosesNoTimeButThatOfAPause) {
    TestGame game;
    TestSession session(soloParams());
    frames(60, 1.0f / 60);
    // 60 frames of 1/60 s are 1000 ms, which hold 62 whole steps of 16 ms, or 992 ms; the other 8
    // ms are carried over.
    EXPECT_EQ(session.model().time, 992);
    session.battle->setPaused(true);
    frames(10, 1);
    session.battle->attack(7, {5, 0.5}, UP);
    EXPECT_EQ(session.model().time, 992);
    session.battle->setPaused(false);
    frames(1);
    // The 10 s of the pause are dropped, but the 8 ms from before it are kept: 8 + 16 = 24 ms
    // gives one step, and 992 + 16 = 1008.
    EXPECT_EQ(session.model().time, 1008);
    EXPECT_FALSE(session.player(7).canAttack());
}

TEST(OfflineBattle, LetsThePartnerShootOnceForEachReadiness) {
    TestGame game;
    TestSession session(coopParams(7, ""));
    frames(20, 0.125f);
    EXPECT_EQ(session.autoAttacks[9], 0);  // the fight begins with the first shot
    session.battle->attack(7, {5, 0.5}, UP);
    frames(1);
    ASSERT_EQ(session.model().director->state, BattleState::NONE);
    frames(1);
    ASSERT_EQ(session.model().director->state, BattleState::FIGHT);
    session.autoAttacks.clear();

    session.battle->setPaused(true);  // his countdown goes on
    // 11 frames of 0.125 s are 1.375 s and too few; the twelfth makes 1.5 s and brings the shot.
    frames(11, 0.125f);
    EXPECT_EQ(session.autoAttacks[9], 0);
    frames(1, 0.125f);
    EXPECT_EQ(session.autoAttacks[9], 1);
    session.battle->attack(9, {5, 0.5}, UP);
    // Another 2.5 s would do for a second shot, but this is still the same readiness, as the
    // paused model hasn't played the first.
    frames(20, 0.125f);
    EXPECT_EQ(session.autoAttacks[9], 1);

    session.battle->setPaused(false);
    frames(1);
    EXPECT_FALSE(session.player(9).canAttack());
    while (!session.player(9).canAttack()) frames(1, 0.125f);
    // The countdown begins again once 9 is ready: 1.25 s bring nothing, 1.5 s the next shot.
    frames(10, 0.125f);
    EXPECT_EQ(session.autoAttacks[9], 1);
    frames(2, 0.125f);
    EXPECT_GE(session.autoAttacks[9], 2);
    EXPECT_EQ(session.autoAttacks.size(), 1u);
}

TEST(OfflineBattle, BringsPlayersBackInOrder) {
    TestGame game;
    game.set({{"resurrection", List{Record{{"number", 1}}, Record{{"number", 2}}}}});
    TestSession session(soloParams());
    // This reference is good only while the battle goes on, for a battle that ends deletes itself.
    ClientBattleBase& battle = *session.battle;
    frames(1);
    EXPECT_FALSE(battle.isRessurectInProgress());
    for (int rise = 1; rise <= 2; ++rise) {
        session.player(7).damage(1000);
        frames(10);
        battle.resurrect();
        battle.resurrectAccepted(rise);  // the server's word counts in co-op only
        EXPECT_TRUE(battle.isRessurectInProgress());
        EXPECT_TRUE(session.player(7).dead);
        // The rise is played by the next step; until then the player stays dead and the
        // resurrection counts as in progress.
        frames(1);
        EXPECT_FALSE(battle.isRessurectInProgress());
        EXPECT_FALSE(session.player(7).dead);
    }
    EXPECT_NE(session.battle, nullptr);
}

TEST(OfflineBattle, EndsOnceAndSaysHow) {
    TestGame game;
    {
        SCOPED_TRACE("won, with one of the players dead");
        TestSession session(coopParams(7, "", 0, {TestGame::wave({{1, 1}})}));
        session.battle->attack(7, {5, 0.5}, UP);
        frames(1);
        session.player(9).damage(1000);
        session.model().director->setState(BattleState::FINISHED);
        // The battle must still stand after this call, as the next lines reach the model through
        // it.
        session.battle->breakBattle();  // too late
        // What the model does before the session looks changes nothing any more.
        session.model().director->start();
        session.player(7).damage(1000);
        frames(1);
        ASSERT_EQ(session.battle, nullptr);
        EXPECT_EQ(session.fullResult.battleId, 1);
        EXPECT_EQ(session.fullResult.stopReason, BattleStopReason::Finished);
        // fullResult has 7 alive, as at the moment of FINISHED, although it is fetched after his
        // death; result is taken while the battle is being deleted and shows the model as it then
        // stands.
        EXPECT_EQ(alive(session.fullResult), (std::map<int, bool>{{7, true}, {9, false}}));
        EXPECT_EQ(session.result.stopReason, BattleStopReason::Finished);
        EXPECT_EQ(alive(session.result), (std::map<int, bool>{{7, false}, {9, false}}));
    }
    {
        SCOPED_TRACE("dead, and not to rise again");
        TestSession session(coopParams(7, ""));
        frames(1);
        // One death doesn't end a co-op battle; it takes the second, and the reason is then Left,
        // not Finished.
        session.player(9).damage(1000);
        frames(1);
        ASSERT_NE(session.battle, nullptr);
        session.player(7).damage(1000);
        frames(1);
        ASSERT_EQ(session.battle, nullptr);
        EXPECT_EQ(session.result.stopReason, BattleStopReason::Left);
    }
    {
        SCOPED_TRACE("broken off");
        TestSession session(soloParams());
        ExpectedAsserts asserts;
        session.battle->getResult();
        EXPECT_EQ(asserts.take(), Texts{"stop reason is not set"});
        session.battle->setStopReason(BattleStopReason::Left);
        // The second attempt to set a reason asserts, yet the battle still ends, at once and
        // without a frame.
        session.battle->breakBattle();
        EXPECT_EQ(asserts.take(), Texts{"stop reason already set"});
        EXPECT_EQ(session.battle, nullptr);
        EXPECT_EQ(session.result.stopReason, BattleStopReason::Left);
    }
    // Would run a callback that a deleted battle had left in the shared call manager.
    frames(1);  // nobody is left to be called
}
