/*
 * Runs the main lobby window against a simulated server and checks what it shows and where it
 * leads. The tests change state by user data, server pushes, purchases or passing time, then read
 * labels, frames and visibility back from the node tree, or look at the window stack after taps
 * and back presses. Some first rewrite the layout file to find out which nodes the window can do
 * without. Windows open and close over several frames, so most checks of the stack come after
 * settle().
 */
#include "GameLogic/Money/MoneyController.h"
#include "UI/Exit/ExitWindow.h"
#include "UI/House/HouseWindow.h"
#include "UI/Hub/HubWindow.h"
#include "UI/Lobby/LobbyTest.h"
#include "UI/OverBattle/CoopInviteWindow.h"
#include "UI/OverBattle/PreBattleWindow.h"
#include "UI/Settings/SettingsWindow.h"

using namespace engine;

class Hub : public LobbyTest {
protected:
    using LobbyTest::LobbyTest;

    // The expiry is an absolute server time, so an invitation built early already loses seconds
    // while the test goes on.
    Members invitation(int gender, int seconds) const {
        return {{"inviteId", 3},       {"pointId", 1},          {"ownerId", 9},
                {"ownerName", "Olaf"}, {"ownerGender", gender}, {"cooldown", server.now() + seconds}};
    }
    void invite(int gender, int seconds) {
        server.push("inviteCoop", {{"data", Members{{"inviteData", invitation(gender, seconds)}}}});
    }
    // Asks the parent, because the node named coopInvite is not the one whose visibility is
    // switched.
    bool isCalling() const { return find("coopInvite")->getParent()->isVisible(); }
    // Quarter-second frames, four to a second: idle(9) makes 36 steps. One long step would not
    // show at which second something happens.
    void idle(int seconds) { step(4 * seconds, 0.25f); }

    static constexpr Vec2 house = centre + Vec2(-172, 170), gate = centre + Vec2(112, -195);  // in the picture
    const std::string softHint = "layout/beginnerTutor9.amf";
};

// The third number is the time until the energy is full, at 120 seconds a point. With 7 of 10, 305
// seconds are left: two whole points and 65 seconds for the next, hence 01:05. The bar is 140 wide
// at 7/10, so 200 is its full width.
TEST_F(Hub, CountsEnergyDownAndUp) {
    givenMoney(125, 7, 2 * 120 + 65);
    open<HubWindow>();
    savePicture("hub");
    EXPECT_EQ(textOf("ammoLbl"), "125");
    EXPECT_EQ(textOf("energyLbl"), "7/10");
    EXPECT_FLOAT_EQ(find("energyProgress")->getContentSize().width, 140);
    EXPECT_TRUE(isShown("energyRegenCD"));
    EXPECT_EQ(textOf("energyRegenCD"), "01:05");

    // 305 - 70.5 leaves 234.5 seconds. One point has arrived, one whole point still follows the
    // next, and the remaining 114.5 is rounded up to 115, shown as 01:55.
    server.pass(70.5);
    EXPECT_EQ(textOf("energyLbl"), "8/10");
    EXPECT_EQ(textOf("energyRegenCD"), "01:55");
    // Now 5.5 seconds past the full time: the energy stops at ten and the countdown's background
    // goes.
    server.pass(240);
    EXPECT_EQ(textOf("energyLbl"), "10/10");
    EXPECT_FALSE(isShown("erergyRegenBg"));
}

TEST_F(Hub, FollowsPurchasesAndTheServerAtOnce) {
    open<HubWindow>();
    user.moneyController->requestExchange();
    EXPECT_EQ(textOf("ammoLbl"), "70");
    // Bought energy may exceed the limit. The label shows the excess while the bar stays at its
    // full width of 200.
    EXPECT_EQ(textOf("energyLbl"), "15/10");
    EXPECT_FLOAT_EQ(find("energyProgress")->getContentSize().width, 200);

    givenMoney(4, 0, 1200);
    EXPECT_EQ(textOf("ammoLbl"), "4");
    EXPECT_EQ(textOf("energyLbl"), "0/10");
}

TEST_F(Hub, ShowsTheChosenHero) {
    given({{"gender", 0}});
    open<HubWindow>();
    user.requestChangeGender(Gender::Girl);
    EXPECT_TRUE(showsFrame("avatar", "avatar_female.png"));
}

TEST_F(Hub, LeadsToEachWindowAndBack) {
    const HubWindow* hub = open<HubWindow>();
    // The places are worked out once, while the hub is the top window, and stay valid because the
    // loop comes back to it after each way. buyAmmoBtn is expected to open nothing, so its row
    // names the hub itself.
    const std::pair<Vec2, const std::type_info&> ways[] = {
        {house, typeid(HouseWindow)},
        {centreOf(find("houseLbl")), typeid(HouseWindow)},
        {gate, typeid(PreBattleWindow)},
        {centreOf(find("bgLbl")), typeid(PreBattleWindow)},
        {centreOf(find("btnSettings")), typeid(SettingsWindow)},
        {centreOf(find("buyAmmoBtn")), typeid(HubWindow)},
    };
    for (const auto& [place, type] : ways) {
        // Drops what sounded earlier, such as the click or music of the previous round, so that
        // the comparison below sees this tap alone.
        takeSounds();
        tap(place);
        settle();
        const Window& top = *manager->lastStackWindow();
        EXPECT_STREQ(typeid(top).name(), type.name());
        EXPECT_EQ(takeSounds(), Texts{"zombie_UI_tap2"});
        // Pressing back on the hub itself would open the exit popup and spoil the count below.
        if (&top != hub) pressBack();
        settle();
        ASSERT_EQ(manager->stack.count(), 1);
    }
    tap("avatar");
    EXPECT_EQ(takeSounds(), Texts{"zombie_UI_tap1"});
}

TEST_F(Hub, BackAsksBeforeLeaving) {
    open<HubWindow>();
    pressBack();
    settle();
    ASSERT_TRUE(topWindow<ExitWindow>());
    savePicture("exit");
    // Had this tap closed the popup, the next back press would have opened it again; had it
    // reached the house, another window would be left. In both cases the stack would not end at
    // one.
    tap(house);  // beside the popup
    pressBack();
    settle();
    ASSERT_EQ(manager->stack.count(), 1);

    pressBack();
    settle();
    tap("btnClose");
    settle();
    ASSERT_EQ(manager->stack.count(), 1);
    EXPECT_EQ(countJavaCalls("closeApplication"), 0);

    pressBack();
    settle();
    tap("buyBtn");
    settle();
    EXPECT_EQ(countJavaCalls("closeApplication"), 1);
    // Confirming asks Java to close the application but leaves the popup where it is.
    EXPECT_TRUE(topWindow<ExitWindow>());
}

TEST_F(Hub, OnlyTheDevelopersHubCanBeClosed) {
    // Twice the centre is the upper right corner of the screen; the point lies 4 units inside it.
    const Vec2 corner = centre * 2 - Vec2(4, 4);
    open<HubWindow>(true);
    tap(corner);
    EXPECT_EQ(manager->stack.count(), 0);

    open<HubWindow>();
    tap(corner);
    EXPECT_TRUE(Screens::findOpenWindow<HubWindow>());
}

TEST_F(Hub, StartsTheMusicExceptBeforeTheFirstBattle) {
    // The first pair spells out its type so that the bare braces after it can be converted to the
    // same one.
    for (const auto& [tutorial, music] : {std::pair{101, Texts{}}, {102, {}}, {104, {"zombie_music_lobby_loop"}}}) {
        givenTutorialStep(tutorial);
        open<HubWindow>();
        EXPECT_EQ(takeSounds(), music) << tutorial;
        // Empties the stack, so that the next round opens a new hub under its own tutorial step.
        manager->safeRemoveAllWindowsAfter(nullptr);
    }
}

TEST_F(Hub, ACallRingsUntilItExpires) {
    open<HubWindow>();
    EXPECT_FALSE(isCalling());
    invite(2, 30);
    settle();
    savePicture("hub-call");
    EXPECT_TRUE(isCalling());
    EXPECT_TRUE(showsFrame("inviteAvatar", "female.png"));
    EXPECT_FALSE(isShown("coopInviteBouble"));

    tap("coopInvite");
    settle();
    ASSERT_TRUE(topWindow<CoopInviteWindow>());
    topWindow<CoopInviteWindow>()->safeRemove();
    // One second more than the 30 that the call was given. No push announces the end, so the hub
    // has to notice it from the time.
    server.pass(31);
    EXPECT_FALSE(isCalling());
}

TEST_F(Hub, AnEarlierCallIsShownButNoneInTheTutorial) {
    // Pushed before there is a hub: the window must pick up a call already waiting when it opens,
    // not just react to new ones.
    invite(1, 30);
    open<HubWindow>();
    EXPECT_TRUE(isCalling());
    givenTutorialStep(105);
    invite(1, 40);
    EXPECT_FALSE(isCalling());
}

TEST_F(Hub, ACallMayComeAndGoWithTheUserData) {
    open<HubWindow>();
    // The same call can arrive as a part of the user data instead of a push, and an empty object
    // there takes it back.
    given({{"coopInvite", invitation(2, 30)}});
    EXPECT_TRUE(isCalling());
    given({{"coopInvite", Members{}}});
    EXPECT_FALSE(isCalling());
}

TEST_F(Hub, HintsAfterTenIdleSeconds) {
    open<HubWindow>();
    // Three times nine seconds is well over ten in total, yet no hint comes, since each touch
    // starts the count again, even one that a node keeps for itself.
    for (int touches = 0; touches < 3; ++touches) {
        tap("avatar");  // which swallows the touch
        idle(9);
        ASSERT_EQ(shownHint(), "");
    }
    idle(1);
    EXPECT_EQ(shownHint(), softHint);
    idle(11);  // no second one

    tap("btnSettings");  // goes through the hint
    // The hub lies below the settings now and must not put its hint over them, however long that
    // takes.
    idle(11);
    ASSERT_TRUE(topWindow<SettingsWindow>());
    EXPECT_EQ(shownHint(), "");
    pressBack();
    // Time spent under the settings does not count: the ten seconds start anew after the return,
    // so 9 are too few and 9 + 2 are enough.
    idle(9);
    EXPECT_EQ(shownHint(), "");
    idle(2);
    EXPECT_EQ(shownHint(), softHint);
}

TEST_F(Hub, HintsOnlyToABeginnerWhoCanPay) {
    // Sets the wins at the first point of the map. 14 still make a beginner, 15 no longer do.
    const auto givenWins = [&](int count) {
        given({{"map", Members{{"lastPoint", 1}, {"points", Members{{"1", Members{{"count", count}}}}}}}});
    };
    givenWins(15);
    open<HubWindow>();
    idle(11);
    EXPECT_EQ(shownHint(), "");

    // Enough of a beginner now, but without energy. 1200 seconds are ten missing points at 120
    // each.
    givenMoney(0, 0, 1200);
    givenWins(14);
    idle(11);
    EXPECT_EQ(shownHint(), "");

    givenMoney(0, 1, 1080);
    // A single frame suffices, because the idle time went on counting while the hint was held back
    // for lack of energy.
    step();
    EXPECT_EQ(shownHint(), softHint);
}

TEST_F(Hub, NeedsSomeNodesOfItsLayout) {
    for (const std::string name : {"energyProgress", "energyLbl", "ammoLbl", "avatar", "topLeft", "topRight"}) {
        removeFromLayout("layout/hub.amf", {name});
        EXPECT_FALSE(open<HubWindow>());
        const Texts reports = asserts.take();
        ASSERT_FALSE(reports.empty());
        // Other reports may come first; the last one has to name the missing node.
        EXPECT_EQ(reports.back(), "no " + name);
    }
}

TEST_F(Hub, GoesWithoutTheOtherNodes) {
    removeFromLayout("layout/hub.amf",
                     {"houseClickZone", "btnSettings", "inviteAvatar", "erergyRegenBg", "energyRegenCD", "buyAmmoBtn",
                      "pveBtn", "garageLbl", "houseLbl", "bgLbl", "mailLbl", "coopInvite", "coopInviteBouble"});
    ASSERT_TRUE(open<HubWindow>());
    // The reports about missing optional nodes are dropped unchecked. What matters is that the
    // updates below, which concern some of the removed nodes, do no harm.
    asserts.take();
    invite(2, 30);
    givenMoney(3, 4, 700);
    EXPECT_EQ(textOf("energyLbl"), "4/10");
}

TEST_F(Hub, ItsCountersMayLieInTheGate) {
    Amf layout;
    ASSERT_TRUE(NodesFactory::readFile("layout/hub.amf", layout));
    // A reference into the layout, so that taking nodes out and adding them changes what is
    // written back below.
    Amf& nodes = layout["nodes"][0]["children"];
    const auto take = [&](const std::string& name) {
        int index = 0;
        while (nodes[index]["base"].getString("name", "") != name) ++index;
        const Amf node = nodes[index];
        nodes.unset(index);
        return node;
    };
    Amf gate = take("pveBtn");
    for (const char* name : {"topLeft", "topRight"}) gate["children"].add(take(name));
    // Added after both corners have become its children, so the stored gate contains them.
    nodes.add(gate);
    folder.write("layout/hub.amf", layout.serializeAmf());

    ASSERT_TRUE(open<HubWindow>());  // a button takes the gate's place
    // These updates reach the counters, the hero and the countdown at their new place in the tree.
    givenMoney(3, 4, 700);
    given({{"gender", 2}});
    server.pass(1);
}

class TallHub : public Hub {
protected:
    TallHub() : Hub({1080, 2160}) {}
};

TEST_F(TallHub, PinsItsCornersAndFitsItsSigns) {
    open<HubWindow>();
    savePicture("hub-tall");
    // The layout is 702 wide, so the scale is 1080 / 702 and the visible height 2160 * 702 / 1080
    // = 1404. From the centre the upper left corner is then at (-351, 702).
    EXPECT_LT(find("topLeft")->getPosition().distance({-351, 702}), 0.01f);
    EXPECT_LT(centreOf(find("topRight")).distance({1080, 2160}), 0.01f);
    for (const char* name : {"houseLbl", "bgLbl"}) {
        const Node* label = find(name);
        // The sign grows with its text: 26 units on either side make the 52, and the label's
        // middle sits at half its width plus 26.
        EXPECT_FLOAT_EQ(label->getParent()->getContentSize().width, label->getContentSize().width + 52) << name;
        EXPECT_FLOAT_EQ(label->getPositionX(), label->getContentSize().width / 2 + 26) << name;
    }
}
