// The owner's way from the queue into the battle, and every way back.

#include <climits>

#include "QK/Observer/Observer.h"
#include "UI/Coop/CoopTest.h"
#include "UI/OverBattle/BattleSearchWindow.h"

using namespace engine;

namespace {

// queue() brings the player into the search. From there the tests push the server's news, move its
// clock or cut the relay, and compare the whole list of windows, so a window left behind fails
// them too.
class Search : public CoopTest {
protected:
    void queue() {
        click(gate);
        click("twoPlayerSelector");
        tap("fightBtn");
        // The search starts with this answer, which carries the match in its searching state; the
        // tap alone only sends the request.
        answer("coopQueueIn", fightData(owning(Match::STATUS_SEARCHING)));
    }
    void startMatch() { push("coopMatchStarted", fightData(owning(Match::STATUS_FIGHTING))); }
    // The list must match exactly, so the search window has to be gone as well.
    [[nodiscard]] bool playUntilTheBattleShows() {
        return playUntil([&] { return windows() == Texts{"HubWindow", "BattleWindow"}; });
    }
    void refreshAfter(int seconds) {
        server.setTime(in(seconds));
        // The four frames let the labels refresh. The count follows the server's clock and not
        // these frames: 5 seconds after 30s it reads 25s, though one more second of frames was
        // played.
        step(4, 0.25f);
    }
    // The count label brings its own leading space, as in " 1s", so the two join without a
    // separator.
    std::string status() const { return textOf("statusLabel") + textOf("countLabel"); }

    const Texts choosing{"HubWindow", "PreBattleWindow"};
    const Texts searching{"HubWindow", "PreBattleWindow", "BattleSearchWindow"};
};

TEST_F(Search, LeadsThroughItsThreeStatesIntoTheBattle) {
    queue();
    ASSERT_EQ(windows(), searching);
    savePicture("search-finding");
    EXPECT_EQ(status(), "Finding a neighbor... 30s");
    EXPECT_TRUE(isShown("cancelBtn"));
    EXPECT_FALSE(isShown("cancelInactive"));
    refreshAfter(5);
    EXPECT_EQ(status(), "Finding a neighbor... 25s");

    push("coopMatchPreparing", fightData(owning(Match::STATUS_PREPARING)));
    savePicture("search-waiting");
    // The agreement has its own, shorter countdown, which replaces that of the search.
    EXPECT_EQ(status(), "Waiting for agreement... 12s");
    EXPECT_TRUE(isShown("cancelBtn"));
    const Node* plate = find("statusBack");
    const Rect words = find("statusLabel")->getBoundingBox();
    const Rect seconds = find("countLabel")->getBoundingBox();
    // The two labels are laid out as one line: 26 from the left edge of the plate to the words,
    // the seconds right behind them, and 26 again to the right edge. A change of either text has
    // to move both.
    EXPECT_NEAR(words.getMinX(), 26, 0.01);
    EXPECT_NEAR(words.getMaxX(), seconds.getMinX(), 0.01);
    EXPECT_NEAR(plate->getContentSize().width - seconds.getMaxX(), 26, 0.01);

    startMatch();
    savePicture("search-preparing");
    // The window for choosing is closed by now, so nothing but the hub is left below the search.
    EXPECT_EQ(windows(), (Texts{"HubWindow", "BattleSearchWindow"}));
    EXPECT_EQ(status(), "Preparing for battle...");
    EXPECT_TRUE(isShown("cancelInactive"));
    tap("cancelInactive");
    EXPECT_EQ(takeRequests(), Texts{});

    startMatch();  // told twice
    ASSERT_TRUE(playUntilTheBattleShows());
    // An id of 1 proves that the second message has not launched a second battle.
    EXPECT_EQ(battle()->getParams().battleId, 1);
}

TEST_F(Search, CancellingWaitsForTheServerBehindALateCircle) {
    queue();
    // The back button must not leave the search; only the cancel button does.
    pressBack();
    settle();
    EXPECT_EQ(windows(), searching);

    tap("cancelBtn");
    // This tap is made while the first cancel has no answer yet. Input is blocked at once, but the
    // circle comes only later, so a quick answer passes without it.
    tap("cancelBtn");
    EXPECT_FALSE(takesInput());
    EXPECT_FALSE(LockScreenController::instance()->isCircleShown());
    wait(1);
    EXPECT_TRUE(LockScreenController::instance()->isCircleShown());
    push("coopSearchEnded");  // news during the wait are left for its end
    EXPECT_EQ(windows(), searching);

    // With the answer the search closes, and the news held back during the wait must not disturb
    // the window below.
    answer("coopQueueOut");
    EXPECT_EQ(windows(), choosing);
    click("btnClose");
    EXPECT_EQ(windows(), Texts{"HubWindow"});
}

TEST_F(Search, ACancelThatComesTooLateEndsInTheBattle) {
    queue();
    tap("cancelBtn");
    startMatch();
    // The match has started, but the battle waits until the open cancel request is settled.
    EXPECT_FALSE(battle());
    // The refusal settles it: the player is told why, and the start that was held back is carried
    // out.
    server.refuse(takeRequest("coopQueueOut"), "FIGHT_ALREADY_STARTED");
    EXPECT_TRUE(showsText(scene, "The battle is already beginning."));
    ASSERT_TRUE(playUntilTheBattleShows());
    EXPECT_TRUE(takesInput());
}

TEST_F(Search, GoesOnWhenTheHelperIsSilentAndEndsAtItsDeadline) {
    queue();
    push("coopMatchPreparing", fightData(owning(Match::STATUS_PREPARING)));
    refreshAfter(13);
    // 13 seconds are more than the 12 for the agreement, so the search goes on. It keeps its first
    // deadline: 30 - 13 = 17.
    EXPECT_EQ(status(), "Finding a neighbor... 17s");
    // 18 seconds exceed the 17 that are left, so the search ends by itself, without news from the
    // server.
    pass(18);
    EXPECT_EQ(windows(), choosing);
    EXPECT_TRUE(takesInput());
}

TEST_F(Search, ALineLostInTheRoomLaunchesTheBattleAgain) {
    queue();
    Members justBegun = owning(Match::STATUS_FIGHTING);
    // The match starts at this very moment, so the time allowed for the partner is not over yet
    // and the search window still covers the battle.
    justBegun["startTime"] = in(0);
    push("coopMatchStarted", fightData(justBegun));
    int frames = 0;
    ASSERT_TRUE(playUntil([&] { return ++frames > 30; }));

    relayHub.cut(std::to_string(userId));
    // The cut replaces battle 1 by battle 2 while the search window stays on top.
    ASSERT_TRUE(playUntil([] { return battle() && battle()->getParams().battleId == 2; }));
    EXPECT_EQ(windows(), (Texts{"HubWindow", "BattleSearchWindow"}));
    server.setTime(in(25));  // the partner never comes
    EXPECT_TRUE(playUntilTheBattleShows());
}

TEST_F(Search, AFightThatIsCancelledOrOverdueIsBrokenOffWithoutAResult) {
    queue();
    startMatch();
    ASSERT_TRUE(playUntilTheBattleShows());
    push("coopFightCanceled");
    EXPECT_FALSE(battle());
    EXPECT_EQ(windows(), Texts{"HubWindow"});

    // With the relay out of reach the second battle can't get going, and 900 seconds later it is
    // overdue. It has to vanish as the cancelled one did, leaving the hub and no result window.
    relayHub.setReachable(false);
    queue();
    startMatch();
    server.setTime(in(900));
    settle();
    EXPECT_FALSE(battle());
    EXPECT_EQ(windows(), Texts{"HubWindow"});
    EXPECT_TRUE(takesInput());
}

TEST_F(Search, EachRoleAndStatusHasItsScreen) {
    // A row holds the match, the window expected on top and the asserts expected on the way. When
    // the player has both roles, the owner's screen wins; a match between two others leaves the
    // hub. A helper in a searching match is reported, while the unknown status 77 is passed over
    // silently.
    const struct {
        Members match;
        const char* top;
        Texts asserts = {};
    } cases[] = {
        {owning(Match::STATUS_SEARCHING), "BattleSearchWindow"},
        {helping(Match::STATUS_PREPARING), "PreBattleHelpWindow"},
        {owning(Match::STATUS_PREPARING), "BattleSearchWindow"},
        {owning(Match::STATUS_FIGHT_OVER), "HubWindow"},
        {match(Match::STATUS_PREPARING, userId, userId), "BattleSearchWindow"},
        {match(Match::STATUS_FIGHTING, otherId, otherId + 1), "HubWindow"},
        {helping(Match::STATUS_SEARCHING), "HubWindow", {"whong helper battle status"}},
        {helping(Match::Status{77}), "HubWindow"},
    };
    for (const auto& one : cases) {
        // one is a reference into the array, so the difference is the index of the row, from 0.
        SCOPED_TRACE(&one - cases);
        given({{"coopFight", one.match}});
        settle();
        EXPECT_EQ(asserts.take(), one.asserts);
        EXPECT_EQ(windows().back(), one.top);
        // The hub and at most one window: the screen of the row before must have gone.
        EXPECT_LE(windows().size(), 2u);
    }
}

TEST_F(Search, NothingShowsUntilTheGameHasStarted) {
    // Has to be cleared before the match is given, or the search would open at once.
    started = false;
    given({{"coopFight", owning(Match::STATUS_SEARCHING)}});
    EXPECT_EQ(windows(), Texts{"HubWindow"});
    started = true;
    Observer<GameLoadingProtocol>::notify(nullptr, &GameLoadingProtocol::gameStarted, nullptr);
    EXPECT_EQ(windows(), (Texts{"HubWindow", "BattleSearchWindow"}));

    manager->lastStackWindow()->clcClose(nullptr);  // by anybody, while the search goes on
    // Closing the window doesn't end the search, so it is open again right away.
    EXPECT_EQ(windows(), (Texts{"HubWindow", "BattleSearchWindow"}));
}

TEST_F(Search, TheTutorialsSearchOnlyCountsDown) {
    givenTutorialStep(107);
    Window::showExt<BattleSearchWindow>(&BattleSearchWindow::initForTutor, 3);
    // Neither this news nor the end of the search below may touch the tutorial's window, which
    // runs on its own 3 seconds.
    push("coopMatchPreparing", fightData(owning(Match::STATUS_PREPARING)));
    EXPECT_EQ(status(), "Finding a neighbor... 3s");
    EXPECT_FALSE(isShown("cancelBtn"));
    push("coopSearchEnded");
    // 3 - 2 leaves 1. After that the time is past, and the label is empty instead of showing zero
    // or less.
    for (const char* expected : {" 1s", "", ""}) {
        refreshAfter(2);
        EXPECT_EQ(textOf("countLabel"), expected);
    }

    // The smallest int is the extreme of a time gone by and must leave the count empty as well.
    topWindow<BattleSearchWindow>()->changeState(BattleSearchWindow::STATE_TUTOR, INT_MIN);
    EXPECT_EQ(textOf("countLabel"), "");
}

TEST_F(Search, SkullsComeAndGoWithinTheirParentEvenAnEmptyOne) {
    queue();
    Node* skull = find("skull1");
    Node* homeless = find("skull2");
    // This parent has no height and hardly any width, so there is no room to pick a place in. The
    // skull must stay at the origin.
    homeless->getParent()->setContentSize({0.5f, 0});
    const Vec2 first = skull->getPosition();
    // Both start at the opposite end, so the first frame replaces them.
    uint8_t faintest = 255;
    uint8_t brightest = 0;
    // 120 frames of 0.1 make 12 seconds, enough for a skull to fade almost fully both ways and to
    // change its place.
    for (int frame = 0; frame < 120; ++frame) {
        step(1, 0.1f);
        ASSERT_TRUE(Rect(Vec2(), skull->getParent()->getContentSize()).containsPoint(skull->getPosition()));
        faintest = std::min(faintest, skull->getOpacity());
        brightest = std::max(brightest, skull->getOpacity());
    }
    EXPECT_NE(skull->getPosition(), first);
    EXPECT_LT(faintest, 30);
    EXPECT_GT(brightest, 225);
    EXPECT_EQ(homeless->getPosition(), Vec2());
}

TEST_F(Search, CanBeCancelledOnABrokenLayout) {
    removeFromLayout("layout/searchBattle.amf", {"back", "statusLabel", "countLabel", "statusBack", "skull1"});
    queue();
    pass(2);
    // The missing nodes have to be reported. take() also empties the list, so the check of the
    // last assert below sees only new ones.
    EXPECT_FALSE(asserts.take().empty());
    tap("cancelBtn");
    answer("coopQueueOut");
    EXPECT_EQ(windows(), choosing);

    // Without the whole layout the window can't be built; the failure is reported and the windows
    // stay as they were.
    removeLayout("layout/searchBattle.amf");
    given({{"coopFight", owning(Match::STATUS_SEARCHING)}});
    EXPECT_EQ(asserts.take().back(), "fail load layout");
    EXPECT_EQ(windows(), choosing);
}

}  // namespace
