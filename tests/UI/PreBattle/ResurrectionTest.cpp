// The offer to rise again, in a battle on its screen.
#include "Battle/Screen/BattleScreenTest.h"
#include "GameLogic/Money/MoneyController.h"
#include "UI/OverBattle/ResurrectionWindow.h"
#include "UI/Screens/Screens.h"
#include "UIExtensions/ScreenLock/LoadingCircleWidget.h"
#include "support/Sections.h"

using namespace engine;

namespace {

// The demo has two resurrections, for 20 and 50 caps, and six seconds to decide.
class Resurrection : public BattleScreenTest {
protected:
    // The two seconds or frames of a helper matter less than its place: settings of the battle are
    // delivered before this call, as the battle is started with them.
    void begin() {
        start({wave({{SEXTON, 3}})});
        step(2);
    }
    // The damage is far beyond the hero's health, and settling gives the offer time to open.
    void die() {
        self().damage(100000);
        settle();
    }
    // Waits for both ends of the rise, the hero alive and the window gone, so the next death meets
    // a clean screen. A failed assertion here leaves this helper only, and the test goes on.
    void riseAgain() {
        tap("acceptBtn");
        ASSERT_TRUE(playUntil([] { return !self().dead && !Screens::findFirstWindow<ResurrectionWindow>(); }));
    }
    // Adds the difference to the present balance, which may be negative: from 100 down to 19 it
    // adds -81.
    void givenCaps(int caps) {
        MoneyController& wallet = *user.moneyController;
        wallet.addMoney(MoneySet(Money(caps - balance(Money::kCaps), Money::kCaps), true), false);
    }
    // Changes one entry in a copy of the whole section and delivers that, so the other settings of
    // the battle keep their values.
    void givenSetting(const std::string& name, const Amf& value) {
        Amf settings = sections.at("battleSettings");
        settings[name] = value;
        deliver("battleSettings", settings);
    }
    // The timer is found through the parent it shares with the label, and it has to be that
    // parent's first progress timer.
    float percentage() const {
        return childrenOf<ProgressTimer>(find("timerProgressLabel")->getParent()).at(0)->getPercentage();
    }
    static ResurrectionWindow* offer() { return Screens::findOpenWindow<ResurrectionWindow>(); }

    ExpectedAsserts asserts;
};

TEST_F(Resurrection, EachOneHasItsPriceUntilNoneIsLeft) {
    begin();
    die();
    ASSERT_TRUE(offer());
    savePicture("rise");
    EXPECT_EQ(textOf("riseNum"), "1/2");
    EXPECT_EQ(textOf("costTop"), "20");
    EXPECT_EQ(textOf("costBottom"), "20");
    EXPECT_FALSE(isShown("acceptLockedBtn"));
    EXPECT_TRUE(isShown("Sprite_11"));
    EXPECT_NEAR(find("Sprite_11")->getPosition().y, 55.9, 0.01);  // of the lower row, which comes last
    EXPECT_NEAR(find("costTop")->getPosition().y, 58.5, 0.01);
    EXPECT_EQ(textOf("cnt", find("slot1")), "x3");
    // The bonuses stand evenly about the middle, so the first and the second slot mirror each
    // other.
    EXPECT_NEAR(find("slot1")->getPosition().x, -find("slot2")->getPosition().x, 0.01);
    riseAgain();
    // The first rise takes 20 of 100 caps and the second takes 50 of the remaining 80, which
    // leaves 30.
    EXPECT_EQ(balance(Money::kCaps), 80);
    EXPECT_EQ(server.takeRequest().at("resurrectNumber").intValue(), 1);

    die();
    EXPECT_EQ(textOf("riseNum"), "2/2");
    EXPECT_EQ(textOf("costTop"), "50");
    riseAgain();
    EXPECT_EQ(balance(Money::kCaps), 30);

    // Both resurrections are used up, so the window refuses to open and reports the number it
    // looked for.
    EXPECT_FALSE(Window::show<ResurrectionWindow>());
    EXPECT_EQ(asserts.take(), Texts{"no resurrection number 3"});
}

// A rise pushes lines out at the top. What is out there at a rebuild must have its view by the time it comes back.
TEST_F(Resurrection, TheScreenFollowsTheFieldOutAndBackInAlsoAcrossARebuild) {
    // Plays the same course twice, and only the second round rebuilds the model while cells are
    // out of the field. The first shows that the screen keeps up without a rebuild.
    for (const bool rebuild : {false, true}) {
        SCOPED_TRACE(rebuild ? "rebuilt" : "not rebuilt");
        givenCaps(100);
        // A weak bullet and a hero with very much health keep the fight going until two lines have
        // been added.
        start(std::vector<Amf>(4, wave({{SEXTON, 2}}, {1, 5})), [](BattleInitParams& params) {
            params.player1.stats.bulletPower = 1;
            params.player1.stats.hp = 100000;
        });
        step(2);
        shootAt({0, 1});
        ASSERT_TRUE(playUntil([] { return rules().addedLinesNum == 2; }));

        battle()->resurrect();  // a living hero rises too, and no wound from outside is lost in the rebuild
        step(2);
        const auto isAnyCellOut = [] {
            const auto& cells = model().activatorsManager->getActivators();
            return std::any_of(cells.begin(), cells.end(), [](const auto& cell) { return cell.second->hidden; });
        };
        // Without a cell outside there would be nothing to bring back, and the loop below would
        // pass without checking anything.
        ASSERT_TRUE(isAnyCellOut());
        if (rebuild) battle()->recreateModel_DEBUG();

        // Compares screen and model after every quarter of a second until the last hidden cell is
        // back. The limit of 200 frames ends a run in which one never returns.
        for (int frame = 0; isAnyCellOut(); ++frame) {
            ASSERT_LT(frame, 200);
            step(1, 0.25f);
            ASSERT_TRUE(showsTheModel()) << "at " << model().time;
        }
        battle()->leaveBattle();
    }
}

TEST_F(Resurrection, OnceAcceptedItTakesNoOtherAnswerAndItsTimeStands) {
    begin();
    die();
    // Holds a reference, because the window is still read after it has left the screen.
    const RefPtr<ResurrectionWindow> window(offer());
    const std::string seconds = textOf("timerProgressLabel");
    // The points are taken in advance, since the first answer changes what the button contains.
    // The frames between the answers take no time, so all three arrive before the battle can move
    // on. One payment of 20 and a battle that still runs show that only the first counted.
    const Vec2 answers[] = {centreOf(find("acceptBtn")), centreOf(find("acceptBtn")), centreOf(find("declineBtn"))};
    for (const Vec2& point : answers) {
        press(point);
        lift(point);
        step(1, 0);
    }
    savePicture("rise-accepted");
    ASSERT_TRUE(battle());
    EXPECT_EQ(balance(Money::kCaps), 80);
    EXPECT_FALSE(find("costTop", window));
    EXPECT_EQ(childrenOf<LoadingCircleWidget>(find("acceptBtn", window)).size(), 1u);

    ASSERT_TRUE(playUntil([] { return !self().dead && !battle()->isRessurectInProgress(); }));
    // An update during the closing must not write a new time over the one at which the player
    // accepted.
    window->update(0);  // while it closes
    EXPECT_EQ(textOf("timerProgressLabel", window), seconds);
}

TEST_F(Resurrection, TheCountdownFollowsTheBattlesClockToItsEnd) {
    givenSetting("resurrectionCooldown", 10000);
    begin();
    self().damage(100000);
    ASSERT_TRUE(playUntil(offer));
    // The hero keeps the moment at which his time runs out, so the moment of death lies 10000
    // before it.
    const int death = self().getRiseCooldown() - 10000;
    const int now = model().time;
    // Seconds are rounded up and the percentage is not. After 2500 there are 7500 left, shown as 8
    // and 75 percent; after 8999 there are 1001, shown as 2; at 9000 exactly 1000 are left, shown
    // as 1.
    for (const auto& [elapsed, seconds, percent] :
         {std::tuple{2500, "8", 75.0}, {8999, "2", 10.01}, {9000, "1", 10.0}, {9999, "1", 0.01}}) {
        model().time = death + elapsed;
        offer()->update(0);
        EXPECT_EQ(textOf("timerProgressLabel"), seconds);
        EXPECT_NEAR(percentage(), percent, 0.001);
    }
    // The battle's clock goes back to where it was, so the rest is played from the true time.
    model().time = now;

    step(27, 0.1f);  // it refreshes by itself
    EXPECT_EQ(textOf("timerProgressLabel"), "8");
    savePicture("rise-later");
    // Nobody answers, so the end of the countdown ends the battle and closes the windows.
    ASSERT_TRUE(playUntil([&] { return !battle() && manager->stack.count() == 0; }, 0.5f));
    EXPECT_FALSE(record().hasSurvived(userId));
}

TEST_F(Resurrection, WithoutTheMoneyHeCanOnlyGiveUp) {
    begin();
    // One cap short of the price. The lock is settled when the offer opens, so the 100 caps that
    // come later don't lift it, and neither the back button nor a tap outside closes the offer.
    givenCaps(19);
    die();
    savePicture("rise-locked");
    EXPECT_FALSE(isShown("acceptBtn"));
    EXPECT_TRUE(isShown("acceptLockedBtn"));
    EXPECT_EQ(textOf("costLockedTop"), "20");

    givenCaps(100);
    tap("acceptLockedBtn");
    pressBack();
    tap(Vec2(5, 5));
    settle();
    ASSERT_TRUE(offer());
    EXPECT_EQ(takeRequests(), Texts{});

    tap("declineBtn");
    settle();
    EXPECT_EQ(record().result.stopReason, BattleStopReason::Left);
    EXPECT_EQ(server.takeRequest().at("rc").stringValue(), "finishFightCampaignSingle");
    EXPECT_EQ(manager->stack.count(), 0);
}

TEST_F(Resurrection, AnOfferHoldsThoughTheWalletIsEmptiedMeanwhile) {
    begin();
    die();
    // The offer was affordable when it opened, and that is what counts for the rise. The payment
    // fails with a report, and no request is sent.
    givenCaps(0);
    riseAgain();
    EXPECT_EQ(asserts.take(), Texts{"not enough money"});
    EXPECT_EQ(takeRequests(), Texts{});
}

TEST_F(Resurrection, AnUnknownBonusOrAMissingNodeIsLeftOut) {
    Amf table = sections.at("battleSettings").at("resurrection");
    table[0]["adds"][1]["type"]["choice"] = "wings";
    givenSetting("resurrection", table);
    const Texts missing{"slot3", "timerProgress", "timerProgressLabel", "riseNum", "declineBtn", "Label_10"};
    removeFromLayout("layout/resuscitation.amf", missing);
    begin();
    die();
    // One report for each missing node and one for the unknown bonus, whose slot stays empty while
    // the first one is filled.
    EXPECT_EQ(asserts.take().size(), missing.size() + 1);
    EXPECT_TRUE(find("icon", find("slot1")));
    EXPECT_TRUE(find("slot2")->getChildren().empty());
    riseAgain();
    EXPECT_EQ(asserts.take().size(), 1u);  // the battle doesn't know it either
}

TEST_F(Resurrection, WithoutABattleItsButtonsDoNothing) {
    ASSERT_TRUE(open<ResurrectionWindow>());
    EXPECT_EQ(asserts.take(), Texts{"no battle in proress"});
    // Two taps bring a single report between them, and no caps are taken.
    tap("declineBtn");
    tap("acceptBtn");
    EXPECT_EQ(asserts.take(), Texts{"no active battle"});
    EXPECT_EQ(balance(Money::kCaps), 100);
}

}  // namespace
