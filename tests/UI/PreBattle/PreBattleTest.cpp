// The window before a battle: what it shows, what the player chooses there, and the three ways into a fight.
#include "Battle/ClientBattle.h"
#include "Battle/View/BattleWindow.h"
#include "GameLogic/Battle/BattlesController.h"
#include "GameLogic/Busters/BusterController.h"
#include "UI/Buy/BuyWindow.h"
#include "UI/Lobby/LobbyTest.h"
#include "UI/OverBattle/BattleSearchWindow.h"
#include "UI/OverBattle/PreBattleWindow.h"
#include "UI/Screens/Screens.h"
#include "support/Sections.h"

using namespace engine;

namespace {

// Joins the lobby to real client battles, so a tap on the fight button can be followed from the
// window through the request to the battle itself. The player owns two of the first booster, none
// of the second and one of the third, which gives the tests a slot of each kind.
class BeforeTheBattle : public LobbyTest {
protected:
    using Ids = std::vector<int>;
    static constexpr int bombs = 1, powder = 2, grapeshot = 126005;  // the demo's boosters, from left to right

    BeforeTheBattle() {
        // The controller reaches battles through these two hooks, and they have to be set before a
        // test starts a fight.
        BattlesController::createBattle = ClientBattle::create;
        BattlesController::activeBattle = []() -> ClientBattleBase* { return ClientBattle::activeBattle; };
        given({{"boosters", Members{{"1", 2}, {"126005", 1}}}});
    }
    ~BeforeTheBattle() override {
        // The active battle is static, so one that a test has left running would still be there
        // for the next test.
        if (ClientBattle::activeBattle) ClientBattle::activeBattle->leaveBattle();
    }

    // The window offers the point after lastPoint, whether or not it is among the captured ones.
    // With lastPoint 3 and points 3 and 4 captured it offers point 4, and that is then a repeated
    // win.
    void givenMap(int lastPoint, const Ids& captured) {
        Members points;
        for (int id : captured) points[std::to_string(id)] = Members{{"count", 1}};
        given({{"map", Members{{"lastPoint", lastPoint}, {"points", points}}}});
    }

    // The slots have child nodes of the same names, so the search has to begin at the slot and not
    // at the screen.
    void tapBooster(const char* slot) { tap(find("bg", find(slot))); }
    // Gives the count and the choice as one text, such as "x2 selected". On the way it checks that
    // exactly one of the two marks is shown, so a slot that shows both or neither fails here.
    std::string boosterState(const char* slot) const {
        const bool selected = isShown("busterSelect", find(slot));
        EXPECT_NE(selected, isShown("busterUnselect", find(slot)));
        return textOf("cnt", find(slot)) + (selected ? " selected" : "");
    }
    // A slot without an award has no counter and is passed over, so the length of the list also
    // tells how many awards are shown.
    Texts awardCounts() const {
        Texts counts;
        for (const char* slot : {"award1", "award2", "award3"}) {
            if (find("cnt", find(slot))) counts.push_back(textOf("cnt", find(slot)));
        }
        return counts;
    }
    // Takes the common beginning of the node names: "onePlayer" leads to "onePlayerLbl",
    // "onePlayersBtn" and "onePlayerSelector". Both sides are checked, since a choice must also
    // take the marks off the other one.
    void expectChosen(const std::string& chosen, const std::string& other) const {  // "onePlayer" and "twoPlayer"
        const auto colourOf = [&](const std::string& name) { return static_cast<Label*>(find(name))->getTextColor(); };
        EXPECT_EQ(colourOf(chosen + "Lbl"), Color4(0x2E, 0x70, 0x72, 255));
        EXPECT_EQ(colourOf(other + "Lbl"), Color4(0x4D, 0x48, 0x58, 255));
        EXPECT_TRUE(showsFrame(chosen + "sBtn", "mode-bg.png"));
        EXPECT_TRUE(showsFrame(other + "sBtn", "mode-bg-2.png"));
        EXPECT_TRUE(isShown(chosen + "Selector"));
        EXPECT_FALSE(isShown(other + "Selector"));
    }
    // Takes one request from the server and compares the booster ids in their order, so a wrong
    // order fails as well as a wrong set.
    void expectRequest(const std::string& command, const Ids& boosters) {
        const Amf request = server.takeRequest();
        EXPECT_EQ(request.at("rc").stringValue(), command);
        Ids sent;
        for (const Amf& id : request.at("boosters").vecValue()) sent.push_back(id.intValue());
        EXPECT_EQ(sent, boosters);
    }
    // Reads the battle in progress, so it is of use only after a fight has begun.
    const BattleInitParams& battleParams() const { return user.battlesController->getBattleInProgress().initParams; }
};

TEST_F(BeforeTheBattle, ItShowsTheNextPointWithTheAwardOfAFirstOrALaterWin) {
    // The second case offers point 7, not yet captured, with three awards. In the third, point 4
    // has been captured before and two smaller awards are left. Each window is closed before the
    // next map, so every case is read from a window that was opened with its own data.
    const struct {
        int lastPoint;
        Ids captured;
        const char *level, *cost;
        Texts awards;
    } cases[] = {{0, {}, "1", "1", {"x60", "x1"}},
                 {6, {5, 6}, "7", "2", {"x240", "x2", "x5"}},
                 {3, {3, 4}, "4", "2", {"x60", "x20"}}};
    for (const auto& [lastPoint, captured, level, cost, awards] : cases) {
        givenMap(lastPoint, captured);
        ASSERT_TRUE(open<PreBattleWindow>());
        savePicture(std::string("prebattle-") + level);
        EXPECT_EQ(textOf("levelValLbl"), level);
        EXPECT_EQ(textOf("fightCostLbl"), cost);
        EXPECT_EQ(textOf("fightCostLblTop"), cost);
        EXPECT_EQ(awardCounts(), awards);
        EXPECT_EQ(textOf("pointNum"), "");
        tap("btnClose");
        settle();
        ASSERT_EQ(manager->stack.count(), 0);
    }

    given({{"gender", static_cast<int>(Gender::Girl)}});
    // The number of the point is for the display of statistics and was empty above. The map is
    // still that of the last case, so it is 4, the same as the level.
    director->setDisplayStats(true);
    open<PreBattleWindow>();
    EXPECT_TRUE(showsFrame("soloAvatar", "female.png"));
    EXPECT_EQ(textOf("pointNum"), "4");
}

TEST_F(BeforeTheBattle, ASoloBattleBeginsWithTheChosenBoostersInTheOrderOfTheirSlots) {
    open<PreBattleWindow>();
    // The third booster is chosen first, and the first one is switched on, off and on again. The
    // request still names the first before the third: the slots give the order, not the taps.
    tapBooster("booster3");
    tapBooster("booster1");
    tapBooster("booster1");
    EXPECT_EQ(boosterState("booster1"), "x2");
    tapBooster("booster1");
    EXPECT_EQ(boosterState("booster1"), "x2 selected");
    savePicture("prebattle-boosters");

    tap("fightBtn");
    settle();
    expectRequest("startFightCampaignSingle", {bombs, grapeshot});
    EXPECT_EQ(battleParams().player1.busters, (Ids{bombs, grapeshot}));
    // The fight costs one of the ten energy.
    EXPECT_EQ(balance(Money::kEnergy), 9);
    EXPECT_TRUE(topWindow<BattleWindow>());
    EXPECT_EQ(manager->stack.count(), 1);
}

TEST_F(BeforeTheBattle, AMissingBoosterIsBoughtAndThenChosen) {
    open<PreBattleWindow>();
    EXPECT_TRUE(showsFrame("icon", "booster_power.png", find("booster2")));
    // With none in stock a tap opens the purchase instead of choosing. The purchase itself chooses
    // nothing: the slot then reads "x1" without a mark, and it takes a second tap to send the
    // booster into the fight.
    tapBooster("booster2");
    settle();
    ASSERT_TRUE(topWindow<BuyWindow>());
    savePicture("prebattle-buy");
    tap("buyBtn");
    settle();
    EXPECT_EQ(takeRequests(), Texts{"purchaseBooster boosterId=2 count=1"});
    EXPECT_EQ(boosterState("booster2"), "x1");
    EXPECT_EQ(boosterState("booster1"), "x2");

    tapBooster("booster2");
    tap("fightBtn");
    expectRequest("startFightCampaignSingle", {powder});
}

TEST_F(BeforeTheBattle, ItFollowsTheUserData) {
    open<PreBattleWindow>();
    tapBooster("booster1");
    // The new section replaces the old one as a whole: the third booster isn't in it and drops to
    // "x0". The choice of the first outlives its change from two to one. The open window follows
    // all this, and the loss of energy as well, without being opened again.
    given({{"boosters", Members{{"1", 1}, {"2", 3}}}});
    EXPECT_EQ(boosterState("booster1"), "x1 selected");
    EXPECT_EQ(boosterState("booster2"), "x3");
    EXPECT_EQ(boosterState("booster3"), "x0");
    givenMoney(100, 0, 1200);
    EXPECT_TRUE(showsFrame("fightBtn", "btn-big-locked.png"));
}

TEST_F(BeforeTheBattle, ABoosterStaysChosenUntilTheLastOneIsGone) {
    open<PreBattleWindow>();
    tapBooster("booster1");
    // Two in stock: 2 - 1 = 1 keeps the choice, 1 - 1 = 0 ends it, and 0 + 5 = 5 doesn't bring it
    // back, so the player has to choose anew.
    for (const auto& [change, state] : {std::pair{-1, "x1 selected"}, {-1, "x0"}, {5, "x5"}}) {
        user.busterController->addBuster(bombs, change);
        EXPECT_EQ(boosterState("booster1"), state);
    }
}

TEST_F(BeforeTheBattle, WithoutEnergyTheButtonOffersSomeAndThenFights) {
    givenMoney(30, 0, 1200);
    open<PreBattleWindow>();
    savePicture("prebattle-locked");
    EXPECT_TRUE(showsFrame("fightBtn", "btn-big-locked.png"));
    tap("fightBtn");
    settle();
    ASSERT_TRUE(topWindow<BuyWindow>());
    tap("buyBtn");
    settle();
    EXPECT_EQ(takeRequests(), Texts{"buyEnergy"});

    // The button is unlocked while its window stays open, as the purchase changes the balance that
    // it watches. Five energy are bought and the fight takes one, hence 4 at the end.
    EXPECT_TRUE(showsFrame("fightBtn", "btn-big-orange.png"));
    tap("fightBtn");
    expectRequest("startFightCampaignSingle", {});
    EXPECT_EQ(balance(Money::kEnergy), 4);
}

TEST_F(BeforeTheBattle, TwoPlayersQueueAndTheWindowStays) {
    auto* window = open<PreBattleWindow>();
    expectChosen("onePlayer", "twoPlayer");
    tap("twoPlayerSelector");
    expectChosen("twoPlayer", "onePlayer");
    savePicture("prebattle-together");
    tap("onePlayerSelector");  // hidden, and still a button
    expectChosen("onePlayer", "twoPlayer");

    tap("twoPlayerSelector");
    tapBooster("booster3");
    tap("fightBtn");
    settle();
    // Queueing for a partner starts no battle: the same window is still open and the energy is
    // still 10.
    expectRequest("coopQueueIn", {grapeshot});
    EXPECT_EQ(Screens::findOpenWindow<PreBattleWindow>(), window);
    EXPECT_EQ(balance(Money::kEnergy), 10);
}

TEST_F(BeforeTheBattle, TheTutorialLeadsOverItsControlsIntoABattleForTwo) {
    // The hint must name the right layout, and the zone that takes the tap must lie over the
    // control, to within one unit.
    const auto expectHintOver = [&](const char* hint, const char* control) {
        EXPECT_EQ(shownHint(), hint);
        EXPECT_TRUE(centreOf(find("tapZone")).fuzzyEquals(centreOf(find(control)), 1)) << control;
    };
    givenTutorialStep(105);
    // Opening the window shows the first hint and moves the step from 105 to 106 at once, before
    // the player has tapped anything. The second hint does the same with 107.
    open<PreBattleWindow>();
    savePicture("hint3");
    expectHintOver("layout/beginnerTutor3.amf", "twoPlayerSelector");
    EXPECT_EQ(tutorialStep(), 106);
    // While a hint is shown, a tap outside its zone must not reach the control beneath. If it did,
    // the fight would begin before the choice of two players.
    tap("fightBtn");  // beside the zone

    tap("tapZone");
    step();
    savePicture("hint4");
    expectChosen("twoPlayer", "onePlayer");
    expectHintOver("layout/beginnerTutor4.amf", "fightBtn");
    EXPECT_EQ(tutorialStep(), 107);

    tap("tapZone");
    // The search lasts about three seconds. After 28 frames of 0.1, which is 2.8 seconds, it is
    // still on the screen and nothing has been sent. Three more frames make 3.1, and the battle is
    // requested.
    step(28, 0.1f);
    savePicture("prebattle-search");
    EXPECT_TRUE(topWindow<BattleSearchWindow>());
    EXPECT_EQ(takeRequests(), Texts{});
    step(3, 0.1f);
    // The partner of the tutorial doesn't come from the queue: the command is the one for a single
    // player, while the battle's parameters do hold a second player.
    expectRequest("startFightCampaignSingle", {});
    EXPECT_NE(battleParams().player2.id, 0);
    settle();
    EXPECT_TRUE(topWindow<BattleWindow>());
    EXPECT_EQ(manager->stack.count(), 1);
}

TEST_F(BeforeTheBattle, TheTutorialWaitsForItsChoiceAndItsSearchEndsWithTheWindow) {
    givenTutorialStep(106);
    auto* window = open<PreBattleWindow>();
    // Step 106 waits for the choice of two players. Choosing one player shows no hint and leaves
    // the step where it is.
    tap("onePlayerSelector");
    EXPECT_EQ(shownHint(), "");
    EXPECT_EQ(tutorialStep(), 106);

    givenTutorialStep(107);
    tap("fightBtn");  // whatever the mode
    EXPECT_TRUE(topWindow<BattleSearchWindow>());
    // The window goes while its search is running. Forty frames make four seconds, longer than the
    // search takes, so a timer that outlived its window would show here as a request.
    window->safeRemove();
    step(40, 0.1f);
    EXPECT_EQ(takeRequests(), Texts{});
}

TEST_F(BeforeTheBattle, AnIncompleteLayoutStillLeadsIntoTheBattle) {
    // The nodes are taken out of all three layouts that make up the window. The second booster's
    // slot is among them, and the third must not move up into its place.
    const Texts panel{"booster2", "levelLbl", "fightLbl", "award2", "btnClose"};
    removeFromLayout("layout/prebattle.amf", panel);
    removeFromLayout("layout/preBattleOwner.amf", {"onePlayerLbl", "onePlayerSelector", "twoPlayersBtn", "soloAvatar"});
    removeFromLayout("layout/busterButton.amf", {"busterSelect", "busterUnselect", "cnt", "icon"});
    ASSERT_TRUE(open<PreBattleWindow>());
    tapBooster("booster3");  // still has the third booster
    tap("fightBtn");
    expectRequest("startFightCampaignSingle", {grapeshot});
    // A lookup that finds no child is the one kind of report allowed here. Position 0 means that
    // the text begins with it, so an assert of any other kind fails the test.
    for (const std::string& report : asserts.take()) EXPECT_EQ(report.find("fail to FIND child: "), 0u) << report;
}

TEST_F(BeforeTheBattle, WithoutItsOwnBlockOrWithFewBoostersItOpensForOnePlayer) {
    removeFromLayout("layout/prebattle.amf", {"ownerBlock"});
    // Only the first booster is left in the table, so the second slot stays empty. A change in the
    // stock of a booster without a filled slot must then pass without harm.
    deliver("boosters", std::vector<Amf>{sections.at("boosters")[0]});
    givenMap(2, {});  // the next point's award has no booster
    ASSERT_TRUE(open<PreBattleWindow>());
    EXPECT_EQ(asserts.take().size(), 1u);
    EXPECT_FALSE(find("twoPlayerSelector"));
    EXPECT_TRUE(find("booster2")->getChildren().empty());
    user.busterController->addBuster(powder, 1);

    tap("fightBtn");
    // With no selector to tap, the choice of one player holds from the start.
    expectRequest("startFightCampaignSingle", {});
}

TEST_F(BeforeTheBattle, WithoutALayoutOrAPointNothingOpens) {
    givenTutorialStep(105);
    // A refused window must leave no trace: no step of the tutorial is taken, and a change of
    // boosters afterwards finds no listener.
    const auto expectRefused = [&](const char* report) {
        EXPECT_FALSE(open<PreBattleWindow>());
        EXPECT_EQ(asserts.take().back(), report);
        EXPECT_EQ(tutorialStep(), 105);
        user.busterController->addBuster(bombs, 1);  // its panel no longer listens
    };
    // Nothing is undone between the cases, so the faults pile up, and each call looks for the
    // report of the newest one. Another order of the cases would change which report comes last.
    removeLayout("layout/preBattleOwner.amf");
    expectRefused("fail load layout");
    removeLayout("layout/prebattle.amf");
    expectRefused("fail to init ui");
    deliver("mapPoints", Amf(Amf::Array));
    expectRefused("point not found");
}

}  // namespace
