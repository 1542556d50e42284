// The helper's way: the call, the invitation and his preparation.

#include "GameLogic/Tutorial/TutorialController.h"
#include "UI/Coop/CoopTest.h"
#include "UI/Exit/ExitWindow.h"
#include "UI/OverBattle/BattleResultWindow.h"
#include "UI/OverBattle/CoopInviteOverlay.h"
#include "UI/OverBattle/CoopInviteWindow.h"
#include "UI/OverBattle/PreBattleHelpWindow.h"
#include "UI/Settings/SettingsWindow.h"
#include "support/Sections.h"

using namespace engine;

namespace {

constexpr const char* notRequired = "Your help is no longer required.";

// Leads the helper from the call to the preparation. Each step builds on the one before: accept()
// needs pickUp(), which needs invite(), and all of them expect to start with only the hub open.
class Invite : public CoopTest {
protected:
    using CoopTest::CoopTest;

    // The invitation is for point 3, unlike the matches, which are on point 1. The invitation
    // window shows this number as its level.
    void invite(int seconds = 10, Gender gender = Gender::Girl) {
        const Members invitation{{"inviteId", 5},
                                 {"pointId", 3},
                                 {"cooldown", in(seconds)},
                                 {"ownerName", otherName},
                                 {"ownerGender", static_cast<int>(gender)}};
        push("inviteCoop", {{"data", Members{{"inviteData", invitation}}}});
    }
    void pickUp(int seconds = 10) {
        invite(seconds);
        click("coopInvite");
        // A failed ASSERT leaves only this helper, and the calling test goes on.
        ASSERT_EQ(windows(), (Texts{"HubWindow", "CoopInviteWindow"}));
    }
    void accept() {
        pickUp();
        // Only tapped, because answer() first needs the request and then settles by itself.
        tap("acceptBtn");
        answer("coopAcceptInvite", fightData(helping(Match::STATUS_PREPARING)));
        ASSERT_EQ(windows(), preparing);
    }

    // Overlays of other kinds may be present, so they are told apart by type.
    int countCalls() const {
        int count = 0;
        for (const Node* overlay : manager->getOverlays())
            count += dynamic_cast<const CoopInviteOverlay*>(overlay) != nullptr;
        return count;
    }
    // The call must be on show when this is used.
    static Node* callTab() { return Screens::findOverlay<CoopInviteOverlay>()->getChildren().at(0); }

    const Texts preparing{"HubWindow", "PreBattleHelpWindow"};
};

// --- the call

TEST_F(Invite, TheCallShowsWhereNoOtherScreenStandsInItsWay) {
    invite(60);
    EXPECT_EQ(countCalls(), 0);  // the hub rings by itself
    // With the hub on top there is no call, so something else has to be opened over it first.
    click(house);
    invite(60);
    savePicture("call");
    EXPECT_EQ(countCalls(), 1);

    const std::function<void()> obstacles[] = {
        [&] { open<ExitWindow>(); },
        [&] { open<BattleResultWindow>(nullBattleData); },
        [&] { open<CoopInviteWindow>(); },
    };
    // An obstacle only hides the call. The invitation lives on beneath it, and the call returns
    // once the obstacle is closed, without another push.
    for (const auto& show : obstacles) {
        show();
        EXPECT_EQ(countCalls(), 0) << windows().back();
        manager->lastStackWindow()->clcClose(nullptr);
        settle();
        EXPECT_EQ(countCalls(), 1);
    }

    // The player's own search, his own preparation and an unfinished tutorial each keep the call
    // away.
    const Members busy[] = {{{"coopFight", owning(Match::STATUS_SEARCHING)}},
                            {{"coopFight", helping(Match::STATUS_PREPARING)}},
                            {{"tutorialGroupSteps", Members{{"1", 105}}}}};
    for (const Members& userData : busy) {
        given(userData);
        settle();
        EXPECT_EQ(countCalls(), 0) << windows().back();
    }
    // What was given stays in force, so both the tutorial and the match have to be ended before
    // the call can return.
    givenTutorialStep(static_cast<int>(kTutorialFinished));
    push("coopSearchEnded");
    EXPECT_EQ(countCalls(), 1);

    battles().requestSoloCampaignStart({});
    // Checked without settling: the call goes as soon as the battle is requested, and it is back
    // as soon as the battle is broken off.
    EXPECT_EQ(countCalls(), 0);
    battle()->breakBattle();
    EXPECT_EQ(countCalls(), 1);
    // The invitation was for 60 s at most, so 61 are enough to outlast it.
    pass(61);
    EXPECT_EQ(countCalls(), 0);
}

class InviteOnATallScreen : public Invite {
protected:
    InviteOnATallScreen() : Invite({1080, 2160}) {}
};

TEST_F(InviteOnATallScreen, TheCallSitsAtTheLeftEdgeAndOpensOneInvitation) {
    open<SettingsWindow>();
    invite();
    ASSERT_EQ(countCalls(), 1);
    // Half of the 702 units of the usual width, to the left of the middle. The next lines check
    // that this is the very edge of the screen.
    EXPECT_NEAR(callTab()->getPosition().x, -351, 0.01);
    // The middle of the tab's left side in its own coordinates, turned into a place on the screen.
    const Vec2 leftMiddle = callTab()->convertToWorldSpace({0, callTab()->getContentSize().height / 2});
    EXPECT_NEAR(leftMiddle.x, 0, 0.01);
    EXPECT_NEAR(leftMiddle.y, director->getWinSize().height / 2, 0.01);

    // Not settled before the next call, so the tap and the request to show come together and must
    // still give one window.
    tap(callTab());
    CoopInviteWindow::showUnlessOpen();
    settle();
    const Texts invited{"HubWindow", "SettingsWindow", "CoopInviteWindow"};
    EXPECT_EQ(windows(), invited);

    // The windows' names would be the same for the old and the new one; only the id shows that
    // another has been opened.
    const int first = manager->lastStackWindow()->windowId;
    manager->lastStackWindow()->clcClose(nullptr);
    CoopInviteWindow::showUnlessOpen();  // one that is closing doesn't count
    settle();
    EXPECT_EQ(windows(), invited);
    EXPECT_NE(manager->lastStackWindow()->windowId, first);
    EXPECT_EQ(countCalls(), 0);
}

// --- the invitation

TEST_F(Invite, TellsWhoCallsAndWhatItCosts) {
    // Looks the label up at each call, because a second window is opened later in the test.
    const auto costColor = [&] { return static_cast<Label*>(find("cost"))->getTextColor(); };
    pickUp(7);
    savePicture("invite");
    EXPECT_EQ(textOf("name"), "Wilhelmina Saltmarsh");
    EXPECT_EQ(textOf("level"), "3");
    EXPECT_EQ(textOf("cost"), "1");
    EXPECT_EQ(costColor(), Color4(0x4D, 0x48, 0x58, 255));
    EXPECT_TRUE(showsFrame("hero", "female.png"));

    // With these sums the cost of 1 changes its colour. A caller who has chosen no gender gets a
    // picture of his own.
    givenMoney(100, 0, 3000);
    invite(10, Gender::NotChosen);
    open<CoopInviteWindow>();
    EXPECT_EQ(costColor(), Color4(0xD6, 0x26, 0x14, 255));
    EXPECT_TRUE(showsFrame("hero", "stranger.png"));
}

TEST_F(Invite, CountsDownAndGoesWhenItExpires) {
    Amf settings = sections.at("battleSettings");
    // This time is the full length of the bar, so with 5 of 10 s left it is 100 of 200 wide.
    settings["coopPreparingTime"] = 10;
    deliver("battleSettings", settings);
    const double deadline = in(12);
    pickUp(12);
    // Seconds are rounded up, so 11.2 shows as 12 and 0.25 as 1, and at 0 the number is gone. The
    // bar stays at its full 200 while more than 10 s are left.
    const struct {
        double secondsLeft;
        const char* text;
        float barWidth;  // of 200, for 10 s
    } moments[] = {{11.2, "need your help... 12s", 200},
                   {5, "need your help... 5s", 100},
                   {0.25, "need your help... 1s", 5},
                   {0, "need your help...", 0}};
    for (const auto& moment : moments) {
        server.setTime(deadline - moment.secondsLeft);
        // A tiny step refreshes the window with the clock practically still. Settling waits until
        // after the loop, so that the text at 0 s can still be read.
        step(1, 0.001f);
        EXPECT_EQ(textOf("cooldown"), moment.text);
        EXPECT_NEAR(static_cast<Sprite*>(find("cooldownProgress"))->getTextureRect().size.width, moment.barWidth, 1);
    }
    settle();
    EXPECT_EQ(windows(), Texts{"HubWindow"});
    // An expired invitation goes without a word to the server, unlike one that is declined.
    EXPECT_EQ(takeRequests(), Texts{});

    // With the invitation gone the window refuses to open at all.
    EXPECT_FALSE(open<CoopInviteWindow>());
    EXPECT_EQ(asserts.take(), Texts{"no invite"});
}

TEST_F(Invite, IsDeclinedInThreeWaysAndStaysUntilTheServerHasHeard) {
    const std::function<void()> ways[] = {[&] { tap("declineBtn"); }, [&] { tap("close"); }, [&] { pressBack(); }};
    for (const auto& decline : ways) {
        pickUp();
        decline();
        settle();
        // The window stays until the rejection is answered, and only then does the hub come back.
        EXPECT_TRUE(topWindow<CoopInviteWindow>());
        answer("coopRejectInvite");
        EXPECT_EQ(windows(), Texts{"HubWindow"});
    }
}

TEST_F(Invite, AWithdrawalIsToldOnlyToWhoLooksAtIt) {
    // Here the invitation was never opened, so its end passes without a message.
    invite();
    push("coopInviteCanceled");
    EXPECT_FALSE(showsText(scene, notRequired));

    pickUp();
    push("coopInviteCanceled");
    savePicture("invite-withdrawn");
    EXPECT_TRUE(showsText(scene, notRequired));
    EXPECT_EQ(windows(), Texts{"HubWindow"});
}

TEST_F(Invite, WhoAcceptsTooLateIsBackInTheHub) {
    // The layout is changed before the window is built from it. Without these parts it must still
    // open, accept and close.
    removeFromLayout("layout/coopInvite.amf", {"name", "level", "cost", "cooldown", "cooldownProgress", "hero"});
    pickUp();
    EXPECT_FALSE(asserts.take().empty());
    tap("acceptBtn");
    // The refusal takes the same way out as a withdrawal: the message, the hub, and input that
    // works again.
    server.refuse(takeRequest("coopAcceptInvite"), "ERROR_NO_INVITE");
    settle();
    EXPECT_TRUE(showsText(scene, notRequired));
    EXPECT_EQ(windows(), Texts{"HubWindow"});
    EXPECT_TRUE(takesInput());
}

// --- the preparation

TEST_F(Invite, TheHelperGetsReadyPaysOnceAndFights) {
    given({{"boosters", Members{{"1", 1}, {"2", 1}}}});
    accept();
    EXPECT_EQ(textOf("ownerName"), "Wilhelmina Saltmarsh");
    EXPECT_TRUE(showsFrame("avatar", "avatar_female.png"));
    EXPECT_EQ(textOf("helpTimer"), "12s");

    tap(find("bg", find("booster2")));
    savePicture("helper");
    // Tapped without settling, so that the request can be examined while it is still unanswered.
    tap("fightBtn");
    const Amf ready = takeRequest("coopStartFight");
    // One of each booster is owned, but only the chosen one, 2, is sent.
    ASSERT_EQ(ready.at("boosters").size(), 1);
    EXPECT_EQ(ready.at("boosters").vecValue()[0].intValue(), 2);
    // The match is still in preparation, so the window stays open. A second click on the button
    // must neither send nor charge anything.
    server.answer(ready, fightData(helping(Match::STATUS_PREPARING)));
    click("fightBtn");
    EXPECT_EQ(takeRequests(), Texts{});
    // 10 before, less the price of 1, however often the button was clicked.
    EXPECT_EQ(balance(Money::kEnergy), 9);

    // The fight begins with the server's news, not with the helper's own click.
    push("coopMatchStarted", fightData(helping(Match::STATUS_FIGHTING)));
    EXPECT_EQ(windows(), (Texts{"HubWindow", "BattleSearchWindow"}));
    EXPECT_EQ(textOf("statusLabel"), "Preparing for battle...");
    EXPECT_TRUE(playUntil([&] { return windows() == Texts{"HubWindow", "BattleWindow"}; }));
}

TEST_F(Invite, ALongNameShrinksToItsPlateOnEveryScreen) {
    const auto expectOnPlate = [&](const char* name) {
        SCOPED_TRACE(windows().back());
        savePicture("long-name-" + windows().back());
        EXPECT_EQ(textOf(name), otherName);
        const Node* label = find(name);
        // The bounding box is in the parent's coordinates and includes the scale, so this is the
        // edge as seen on the plate. It has to end 26 before the plate does.
        const float rightEdge = label->getBoundingBox().origin.x + label->getBoundingBox().size.width;
        EXPECT_NEAR(label->getParent()->getContentSize().width - rightEdge, 26, 1);
    };
    pickUp();
    // The usual name fits and must not be shrunk.
    EXPECT_EQ(find("name")->getScale(), 1);
    push("coopInviteCanceled");

    // Changed before the next invitation is built, since the name is copied into it then.
    otherName = "Wilhelmina Saltmarsh of the Lower Mudflats";
    pickUp();
    expectOnPlate("name");
    tap("acceptBtn");
    answer("coopAcceptInvite", fightData(helping(Match::STATUS_PREPARING)));
    expectOnPlate("ownerName");

    // The result window needs only a record, so no battle is fought for it.
    BattleData record;
    record.type = BattleData::kCoop;
    record.initParams.player1.name = otherName;
    open<BattleResultWindow>(record);
    expectOnPlate("name");
}

TEST_F(Invite, EveryOtherEndOfThePreparationLeadsBackToTheHub) {
    // For the ways in which the player leaves himself: the window has to wait until the server has
    // let him out of the queue.
    const auto leaveBy = [&](const std::function<void()>& gesture) {
        gesture();
        settle();
        EXPECT_EQ(windows(), preparing);
        answer("coopQueueOut");
    };
    // The last two ends come from outside, by a cancelled match or by the time running out, and so
    // no answer is given for them.
    const std::function<void()> ends[] = {
        [&] { leaveBy([&] { tap("btnClose"); }); },
        [&] { leaveBy([&] { pressBack(); }); },
        [&] { push("coopMatchCanceled"); },
        [&] {
            // Of 12 s at most half a second is left, which rounds up to 1s. One more second ends
            // the preparation.
            server.pass(11.5);
            EXPECT_EQ(textOf("helpTimer"), "1s");
            pass(1);
        },
    };
    for (const auto& end : ends) {
        accept();
        end();
        // The difference of the pointers is the index of the way that failed.
        EXPECT_EQ(windows(), Texts{"HubWindow"}) << &end - ends;
        EXPECT_TRUE(takesInput());
    }
    // None of the four ways has cost any energy.
    EXPECT_EQ(balance(Money::kEnergy), 10);
}

TEST_F(Invite, ThePreparationIsOnlyForTheHelperOfAKnownPoint) {
    // Without the controller nothing reacts to the states given here, so the window is tested on
    // its own.
    CoopUIController::destroy();
    Members nowhere = helping(Match::STATUS_PREPARING);
    nowhere["pointId"] = 999;
    // Each state is wrong in one respect and has its own message, so no check can hide behind
    // another.
    const std::pair<Members, const char*> cases[] = {{{{"status", 0}}, "no coop state"},
                                                     {helping(Match::STATUS_FIGHTING), "wrong coop status"},
                                                     {owning(Match::STATUS_PREPARING), "wrong coop helper"},
                                                     {nowhere, "point not found"}};
    for (const auto& [state, message] : cases) {
        given({{"coopFight", state}});
        EXPECT_FALSE(open<PreBattleHelpWindow>());
        EXPECT_EQ(asserts.take(), Texts{message});
    }

    given({{"coopFight", helping(Match::STATUS_PREPARING)}});
    open<PreBattleHelpWindow>();
    // Two seconds past the deadline the timer stands at 0s and doesn't go below it.
    pass(14);  // nobody closes it
    EXPECT_EQ(textOf("helpTimer"), "0s");

    removeFromLayout("layout/prebattle.amf", {"helperBlock"});
    EXPECT_TRUE(open<PreBattleHelpWindow>());
    // Lets the countdown run although there is no label to show it.
    pass(1);
    EXPECT_FALSE(find("helpTimer"));
    asserts.take();
}

}  // namespace
