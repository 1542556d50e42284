// From the end of a battle to its result, and back to the hub.

#include "Battle/Model/Directors/BattleDirectorCampaign.h"
#include "Battle/Model/Mobs/BattleMobsManager.h"
#include "Battle/Model/Players/BattlePlayer.h"
#include "GameLogic/Tutorial/TutorialController.h"
#include "UI/Coop/CoopTest.h"
#include "UI/OverBattle/BattleResultWindow.h"
#include "UI/Reconnect/ReconnectWindow.h"

using namespace engine;

namespace {

// Plays a battle to its end but leaves the closing request to the test. What matters is the time
// between the two: expectWaiting() describes the game before the answer, expectResult() the game
// after it.
class Result : public CoopTest {
protected:
    void beginAlone() {
        battles().requestSoloCampaignStart({});
        // The request has to be answered here, or it would still be waiting when the test takes
        // the closing one.
        answer("startFightCampaignSingle");
    }
    // Nothing is requested in a coop fight; the server's push starts it, and the battle then needs
    // some frames to open.
    void beginTogether(const Members& fight) {
        push("coopMatchStarted", fightData(fight));
        ASSERT_TRUE(playUntil([&] { return windows().back() == "BattleWindow"; }));
    }
    void win() {
        step();
        static_cast<BattleDirectorCampaign&>(*battle()->getModel().director).start();  // as the first shot does
        // Kills every living mob in each frame, so mobs that appear later are caught too, until
        // the battle is gone. The list is a copy, so a death that changes the manager's own can't
        // upset the loop.
        ASSERT_TRUE(playUntil([] {
            if (!battle()) return true;
            const auto mobs = battle()->getModel().mobsManager->getMobs();
            for (const auto& [id, mob] : mobs) {
                if (mob->alive) mob->death();
            }
            return false;
        }));
        settle();
    }
    void lose() {
        battle()->leaveBattle();
        settle();
    }
    // Two prizes, the caps and a single booster, which fill the two award slots in this order.
    static Members awardOfCaps(int caps) {
        const Members reward{{"choice", "money"}, {"moneyType", Money::kCaps}, {"money", caps}};
        const Members booster{{"choice", "booster"}, {"booster", 2}, {"count", 1}};
        return {{"data", Members{{"award", Members{{"a", reward}, {"b", booster}}}}}};
    }

    // The backdrop, with the circle above it, and no result yet.
    void expectWaiting() {
        EXPECT_EQ(windows(), Texts{"HubWindow"});
        // The order matters: the backdrop is at 0 and the circle above it at 1.
        ASSERT_EQ(manager->getOverlays().size(), 2u);
        EXPECT_EQ(classNameOf(manager->getOverlays().at(1)), "LoadingCircle");
        EXPECT_FALSE(takesInput());
    }
    void expectResult(bool victory) {
        ASSERT_EQ(windows(), (Texts{"HubWindow", "BattleResultWindow"}));
        EXPECT_TRUE(manager->getOverlays().empty());
        EXPECT_TRUE(takesInput());
        EXPECT_EQ(isShown("victoryHeader"), victory);
        EXPECT_EQ(isShown("defeatHeader"), !victory);
    }
    void expectToContinue() {
        click("continueBtn");
        EXPECT_EQ(windows(), Texts{"HubWindow"});
    }
};

TEST_F(Result, AVictoryWaitsForItsAward) {
    beginAlone();
    win();
    pass(20);  // so long that the hub below would hint at the next battle
    savePicture("result-waiting");
    expectWaiting();

    // The answer both ends the wait and brings the award, so 60 caps appear as x60 and the one
    // booster as x1.
    answer("finishFightCampaignSingle", awardOfCaps(60));
    savePicture("result-solo-victory");
    expectResult(true);
    EXPECT_TRUE(isShown("Scale9Sprite_2"));
    EXPECT_FALSE(isShown("Label_3"));
    EXPECT_EQ(textOf("cnt", find("awardSlot1")), "x60");
    EXPECT_EQ(textOf("cnt", find("awardSlot2")), "x1");
    expectToContinue();
}

TEST_F(Result, ADefeatShowsAtOnceAndOnlyOnce) {
    beginAlone();
    lose();
    savePicture("result-solo-defeat");
    // The closing request is still unanswered here: with nothing to win, there is nothing to wait
    // for.
    expectResult(false);
    EXPECT_FALSE(isShown("Scale9Sprite_2"));
    EXPECT_TRUE(isShown("Label_3"));

    answer("finishFightCampaignSingle");
    // The answer that comes later must not open a second result on top of the first.
    expectResult(false);
    pressBack();
    settle();
    EXPECT_EQ(windows(), Texts{"HubWindow"});
}

TEST_F(Result, ABattleThatIsBrokenOffHasNone) {
    beginAlone();
    // Breaking off differs from leaving: no result follows, and nothing is left waiting.
    battle()->breakBattle();
    settle();
    EXPECT_EQ(windows(), Texts{"HubWindow"});
    EXPECT_TRUE(manager->getOverlays().empty());
    EXPECT_TRUE(takesInput());
}

TEST_F(Result, TheOwnersVictoryNamesHisHelper) {
    beginTogether(owning(Match::STATUS_FIGHTING));
    win();
    wait(1);
    expectWaiting();

    // The owner closes a won fight with this command; a helper who has lost does it with
    // cancelResurrectFight.
    answer("coopFinishFight", awardOfCaps(60));
    savePicture("result-coop-victory");
    expectResult(true);
    EXPECT_EQ(textOf("name"), "Wilhelmina Saltmarsh");
    EXPECT_TRUE(showsFrame("avatar", "avatar_female.png"));
    expectToContinue();
    EXPECT_FALSE(battle());
}

// Until the server has answered, he who has left counts as fighting.
TEST_F(Result, ALeftFightIsNotLaunchedAgainByTheNewsOfAReconnect) {
    beginTogether(helping(Match::STATUS_FIGHTING));
    lose();
    // The state still says that the fight goes on, which would otherwise be a reason to start it.
    given({{"coopFight", helping(Match::STATUS_FIGHTING)}});
    EXPECT_FALSE(battle());

    answer("cancelResurrectFight");
    EXPECT_FALSE(battle());
    expectResult(false);
    expectToContinue();
}

TEST_F(Result, TheHelpersDefeatNamesTheOwner) {
    beginTogether(helping(Match::STATUS_FIGHTING));
    // Enough to kill the player. He is then asked something, and declining it is what sends the
    // request.
    battle()->getSelfPlayer()->damage(1000);
    settle();
    click("declineBtn");
    answer("cancelResurrectFight");
    savePicture("result-coop-defeat");
    expectResult(false);
    EXPECT_EQ(textOf("name"), "Wilhelmina Saltmarsh");
    // Shown even without an award, unlike after a defeat alone.
    EXPECT_TRUE(isShown("Scale9Sprite_2"));
    expectToContinue();
    EXPECT_FALSE(battle());
}

TEST_F(Result, InTheTutorialEvenADefeatWaitsAndTakesTheNextStep) {
    // The step before the battle's end and the one expected after it; the second pair skips 108.
    for (const auto& [before, after] : {std::pair{103, 104}, {107, 109}}) {
        beginAlone();
        givenTutorialStep(before);
        // Not lose(), as one step is enough to see the wait begin.
        battle()->leaveBattle();
        step();
        expectWaiting();

        answer("finishFightCampaignSingle");
        expectResult(false);
        EXPECT_EQ(tutorialStep(), after);
        // The new step is reported in a request of its own, after the closing one has been taken.
        answer("setTutorialGroupStep");
        // Ends the tutorial, so that the way back to the hub is free and the next round starts
        // from there.
        givenTutorialStep(static_cast<int>(kTutorialFinished));
        expectToContinue();
    }
}

TEST_F(Result, ComesThoughAReconnectBringsTheStepBeforeTheFirstBattle) {
    beginAlone();
    // The game is at 103 when the battle is lost, and the news then sets it back to 102. The
    // result must come all the same.
    user.tutorialController->switchStep(TutorialGroup{1}, TutorialStep{103}, true);
    lose();
    givenTutorialStep(102);
    answer("finishFightCampaignSingle");
    expectResult(false);
}

TEST_F(Result, TheLateAnswerToADefeatDoesNotEndTheNextBattlesWait) {
    beginAlone();
    lose();
    // Taken but not yet answered, so that it can arrive during the next battle's wait.
    const Amf defeat = takeRequest("finishFightCampaignSingle");
    expectToContinue();
    beginAlone();
    win();

    // This answer belongs to the first battle. The second must go on waiting for its own, which
    // carries the award.
    server.answer(defeat);
    settle();
    EXPECT_EQ(windows(), Texts{"HubWindow"});
    answer("finishFightCampaignSingle", awardOfCaps(60));
    expectResult(true);
}

TEST_F(Result, AResetDuringTheWaitFreesThePlayerAndTheNextWaitHasItsBackdrop) {
    // Static, because the hook's lambda captures nothing.
    static bool relaunched = false;
    ReconnectWindow::relaunch = [] { relaunched = true; };
    beginAlone();
    win();
    // Throws the closing request away, so the wait can end only by the reset.
    server.takeRequests();
    CoopUIController::destroy();
    manager->removeOverlays();
    open<ReconnectWindow>();
    wait(8);
    // The click works only if the reset has given input back to the player.
    click("conenctBtn");
    EXPECT_TRUE(relaunched);
    // Leaves just the hub, the lowest window, as the next battle expects it.
    manager->safeRemoveAllWindowsAfter(manager->stack.objectAtIndex(0));

    CoopUIController::instance();
    beginAlone();
    win();
    expectWaiting();
    manager->getOverlays().at(0)->removeFromParent();  // behind the controller's back
    answer("finishFightCampaignSingle");
    expectResult(true);
    // The answer had no award, so this label stands in its place even after a victory.
    EXPECT_TRUE(isShown("Label_3"));
}

TEST_F(Result, WithoutItsLayoutThePlayerIsBackInTheHub) {
    // Removed before the battle, so the failure comes only when the result is due. Backdrop and
    // circle have to go even so, or the hub would stay locked.
    removeLayout("layout/soloResult.amf");
    beginAlone();
    win();
    answer("finishFightCampaignSingle", awardOfCaps(60));
    EXPECT_EQ(asserts.take().back(), "fail load layout");
    EXPECT_EQ(windows(), Texts{"HubWindow"});
    EXPECT_TRUE(manager->getOverlays().empty());
    EXPECT_TRUE(takesInput());
}

}  // namespace
