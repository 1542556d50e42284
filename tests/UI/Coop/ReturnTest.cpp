// Coming back into a battle that has gone on in its room.

#include <algorithm>

#include "Battle/Model/Players/BattlePlayer.h"
#include "Battle/View/BattleWindow.h"
#include "UI/Coop/CoopTest.h"
#include "support/Sections.h"

namespace {

// A test calls begin() to get a battle in which the player soon dies, loses the connection in one
// of two ways, and waits with playUntilBackIn() for the battle that replaces the broken one. The
// replacement has a battleId one higher, which is how the tests tell the two apart.
class Return : public CoopTest {
protected:
    // Many lines come, and fast. The first one kills him. The other player stands, so the battle goes on.
    Return() {
        Amf settings = sections.at("battleSettings");
        settings["turnDuration"] = 1000;
        deliver("battleSettings", settings);
        Amf points = sections.at("mapPoints");
        const Amf line = points[0]["encounter"][0];
        for (int i = 0; i < 30; ++i) points[0]["encounter"].add(line);
        deliver("mapPoints", points);
        given({{"skills", Members{{"hp", -99}}}});
    }

    void begin() {
        Members fight = owning(Match::STATUS_FIGHTING);
        fight["fightId"] = "match " + std::to_string(++matches);
        fight["helperParams"]["skills"]["hp"] = 1000000;
        push("coopMatchStarted", fightData(fight));
        // A failed ASSERT leaves only begin(); the calling test goes on with its own next line.
        ASSERT_TRUE(playUntilOnTop("BattleWindow"));
        // The window is on top before the player can act, so the attack waits until canAttack()
        // holds.
        ASSERT_TRUE(playUntil([] { return self().canAttack(); }));
        battle()->attack(userId, {self().position, 0.5}, {0, 1});
    }
    void loseTheLine() { relayHub.cut(std::to_string(userId)); }
    void answerIntoADeadLine(const std::string& command) {
        // The delay holds only while the answer is handled, so what the battle sends to the room
        // in response is stuck. Nothing is cut here: the test still expects the next battle,
        // though it never calls loseTheLine() in this case.
        relayHub.setDelay(std::to_string(userId), 1000000, 0);
        answer(command);
        relayHub.setDelay(std::to_string(userId), 0, 0);  // the next line is good
    }

    static const BattlePlayer& self() { return *battle()->getSelfPlayer(); }
    // battle() comes first because self() dereferences it, and during a relaunch there may be no
    // battle.
    static bool isAlive() { return battle() && !self().dead; }
    [[nodiscard]] bool playUntilOnTop(const std::string& window) {
        return playUntil([&] { return windows().back() == window; });
    }
    [[nodiscard]] bool playUntilBackIn(int battleId) {
        // Two waits, since a relaunched battle exists before its window opens. The id keeps the
        // old battle from being taken for the new one.
        return playUntil([&] { return battle() && battle()->getParams().battleId == battleId; }) &&
               playUntil([] { return Screens::findOpenWindow<BattleWindow>(); });
    }

    int matches = 0;  // each has a room of its own
};

TEST_F(Return, WhoIsDeadByThenIsOfferedToRise) {
    begin();
    ASSERT_TRUE(playUntilOnTop("ResurrectionWindow"));
    loseTheLine();
    // The first battle has the id 1, so its replacement is 2.
    ASSERT_TRUE(playUntilBackIn(2));
    settle();
    EXPECT_EQ(windows(), (Texts{"HubWindow", "BattleWindow", "ResurrectionWindow"}));
    click("acceptBtn");
    answer("resurrectFight");
    ASSERT_TRUE(playUntilOnTop("BattleWindow"));
    EXPECT_TRUE(isAlive());
}

// The server's answer may come in time, before the loss is noticed, long before that, on a way back that takes longer
// than the offer holds, or when he is there.
TEST_F(Return, ARiseThatHeHasPaidForIsGivenOnceWhateverTheRoomHasHeard) {
    enum When { InTime, BeforeTheLossIsNoticed, LongBeforeThat, OnTheWayBack, InTheNewBattle };
    // All five cases end in the same checks below: one rise, one payment, one resurrection
    // counted.
    for (const When when : {InTime, BeforeTheLossIsNoticed, LongBeforeThat, OnTheWayBack, InTheNewBattle}) {
        SCOPED_TRACE(when);
        // Each pass starts from 100 caps again. The rise costs 20, so 80 is right both after the
        // click and at the end; a second charge would show there.
        givenMoney(100, 10);
        begin();
        ASSERT_TRUE(playUntilOnTop("ResurrectionWindow"));
        settle();
        const int battleId = battle()->getParams().battleId;
        click("acceptBtn");
        EXPECT_EQ(balance(Money::kCaps), 80);

        if (when == InTime) {
            answer("resurrectFight");
            ASSERT_TRUE(playUntil(isAlive));
        }
        if (when == LongBeforeThat) {
            answerIntoADeadLine("resurrectFight");
        } else {
            loseTheLine();
        }
        // No frame is played between the cut and this answer, so the battle can't have reacted to
        // the loss yet.
        if (when == BeforeTheLossIsNoticed) answer("resurrectFight");
        if (when == OnTheWayBack) {
            relayHub.setReachable(false);
            int frames = 0;
            // The condition counts its own calls and holds on the 81st. The answer then comes
            // while the relay still can't be reached.
            ASSERT_TRUE(playUntil([&] { return ++frames > 80; }));
            answer("resurrectFight");
            relayHub.setReachable(true);
        }
        ASSERT_TRUE(playUntilBackIn(battleId + 1));
        if (when == InTheNewBattle) {
            settle();
            // He is dead in the new battle, but the paid request is still open, so no second offer
            // may cover the battle, unlike in the test above.
            EXPECT_EQ(windows().back(), "BattleWindow");
            EXPECT_FALSE(isAlive());
            answer("resurrectFight");
        }
        ASSERT_TRUE(playUntil(isAlive));
        settle();
        EXPECT_EQ(windows().back(), "BattleWindow");
        // This is the log of the new battle. The rise has to be in it even when it was given in
        // the old one, and just once.
        const auto& log = battle()->getCommandLog();
        const auto isRise = [](const BattlePlayerCommand& command) { return command.rise.playerId == userId; };
        EXPECT_EQ(std::count_if(log.begin(), log.end(), isRise), 1);
        EXPECT_EQ(balance(Money::kCaps), 80);
        EXPECT_EQ(battles().getResurrectionsNum(), 1);
        // Ends this battle, so that the next pass can begin a match of its own.
        push("coopFightCanceled");
    }
}

TEST_F(Return, FromTheBackgroundHeHearsFromTheRoomWhatHeHasMissed) {
    begin();
    ASSERT_TRUE(playUntil([] { return battle()->getModel().time > 3000; }));
    server.passInBackground(1);
    // The new battle is there at once and starts from time 0. It has to pass 3000 again by the
    // time its window opens, which shows that it has caught up with the old one.
    EXPECT_EQ(battle()->getParams().battleId, 2);
    EXPECT_EQ(battle()->getModel().time, 0);
    ASSERT_TRUE(playUntilBackIn(2));
    EXPECT_GT(battle()->getModel().time, 3000);
}

}  // namespace
