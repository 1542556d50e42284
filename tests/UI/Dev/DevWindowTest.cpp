/*
 * Presses the buttons of the developer's window by their labels and checks what each leads to: a
 * screen on top, a request to the server, a battle of its own, a broken connection or a locked
 * screen. The fixture listens to the connection itself and notes each full reset and silent
 * reconnect, so the tests compare what has been heard. Delays are played as frames, four to a
 * second. The last test turns to the effects window, whose random look has to be repeatable.
 */
#include "UI/Dev/DevWindow.h"

#include "Battle/ClientBattle.h"
#include "Network/ServerConnection/ServerConnection.h"
#include "QK/Observer/Observer.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "UI/Buy/BuyWindow.h"
#include "UI/ChoiceHero/ChoiceHeroWindow.h"
#include "UI/Dev/EffectsWindow.h"
#include "UI/Hub/HubWindow.h"
#include "UI/Tutorial/TutorialOverlay.h"
#include "UIExtensions/SkeletAnimation/SkeletAnimation.h"
#include "engine/Label.h"
#include "relay/Hub.h"
#include "support/Asserts.h"
#include "support/ScreenTest.h"

using namespace engine;

namespace {

class DevWindowTest : public ScreenTest, public ServerProtocol {
protected:
    DevWindowTest() { Observer<ServerProtocol>::add(this); }

    template <class T>
    T* openWithArea(Vec2 area) {
        // Built by hand because the area is given to the constructor and the places of the
        // children depend on it.
        T* window = new T(area);
        EXPECT_TRUE(window->init());
        window->show();
        settle();
        return window;
    }
    // The corner that holds the close button in the default area.
    void tapClose() { tap(centre * 1.95f - Vec2(30, 30)); }
    void waitSeconds(int seconds) { step(seconds * 4, 0.25f); }

    void fullDisconnectWithFullReset(ReconnectReason reason, const std::string& text, const ServerErrorDesc&) override {
        // The reason is written as its number, so a reset reads like "5 error_test".
        resets.push_back(std::to_string(static_cast<int>(reason)) + " " + text);
    }
    void silentReconnectBegins() override { ++silentReconnects; }

    Texts resets;
    int silentReconnects = 0;
};

}  // namespace

TEST_F(DevWindowTest, FillsItsColumns) {
    openWithArea<DevWindow>({1000, 600});
    // Buttons fill a column from the top down and then go on in the next, 182 to the right: -409,
    // -227, -45, 137. A new button or space shifts those after it, so these places have to be
    // adjusted with it.
    const std::pair<const char*, Vec2> places[] = {
        {"UPD STATIC", {-409, 261}},   {"Battle", {-409, 163}},           {"HUB", {-409, -53}},
        {"determ test", {-409, -249}},  // a space has pushed it out of the area
        {"effects test", {-227, 241}},  // below the space that followed the break
        {"testQKFunc", {-45, 261}},    {"performSReconnect", {-45, -71}}, {"assert", {-45, -267}},
        {"buy", {137, 241}},           {"Coop web", {137, -53}},
    };
    for (const auto& [label, place] : places)
        EXPECT_TRUE(find(label)->getPosition().fuzzyEquals(place, 0.01f)) << label;
}

TEST_F(DevWindowTest, ALongTextStaysOnItsButton) {
    open<DevWindow>();
    const Node* button = find("performSReconnect");
    const auto* text = dynamic_cast<const Label*>(button->getChildren().at(1));
    ASSERT_TRUE(text);
    // The box of the label is in the coordinates of the button, so the text fits when it lies
    // between 0 and the button's width.
    EXPECT_GT(text->getBoundingBox().getMinX(), 0);
    EXPECT_LT(text->getBoundingBox().getMaxX(), button->getContentSize().width);
}

TEST_F(DevWindowTest, GoesOnlyWhenTheDataIsLoadedAgain) {
    // Static, so that the lambda can count without a capture.
    static int loads;
    DevWindow::loadStaticData = [] { ++loads; };
    const DevWindow* window = open<DevWindow>();
    savePicture("developer");
    // The corner and the back button close other windows, but must leave this one, and so must the
    // three buttons tapped next.
    tapClose();
    pressBack();
    tap("UI test");
    tap("determ test");
    tap("testQKFunc");
    settle();
    ASSERT_EQ(topWindow<DevWindow>(), window);

    tap("UPD STATIC");
    EXPECT_EQ(loads, 1);
    // Reloading the data closes the window, and nothing is left on the stack.
    EXPECT_EQ(topWindow<Window>(), nullptr);
}

TEST_F(DevWindowTest, OpensScreensAndHidesBelowThem) {
    DevWindow* window = open<DevWindow>();
    const std::pair<const char*, const std::type_info*> screens[] = {{"HUB", &typeid(HubWindow)},
                                                                     {"effects test", &typeid(EffectsWindow)},
                                                                     {"buy", &typeid(BuyWindow)},
                                                                     {"choiceHero", &typeid(ChoiceHeroWindow)}};
    for (const auto& [label, type] : screens) {
        tap(label);
        settle();
        Window* top = topWindow<Window>();
        // Compares the exact type, so a window derived from the expected one would not pass.
        ASSERT_TRUE(typeid(*top) == *type) << label;
        EXPECT_FALSE(window->isVisible()) << label;
        // The screen has to be taken away before the next label is tapped, since the developer's
        // window is hidden below it.
        top->safeRemove();
        settle();
        EXPECT_TRUE(window->isVisible()) << label;
    }
    tap("tutor");
    EXPECT_TRUE(TutorialOverlay::anyExist());
}

TEST_F(DevWindowTest, AsksForAPartner) {
    open<DevWindow>();
    tap("coop Battle");
    EXPECT_EQ(server.takeRequest().getString("rc", ""), "coopQueueIn");
}

TEST_F(DevWindowTest, AsksForASoloBattle) {
    open<DevWindow>();
    tap("Battle");
    EXPECT_EQ(server.takeRequest().getString("rc", ""), "startFightCampaignSingle");
}

TEST_F(DevWindowTest, StartsItsOwnCoopBattleWithoutTheServer) {
    // The battle finds its room in this hub, which runs inside the test and has to be there before
    // the button is tapped.
    const relay::Hub rooms;
    ExpectedAsserts asserts;
    open<DevWindow>();
    tap("Coop web");
    ASSERT_TRUE(ClientBattle::activeBattle);
    const BattleInitParams& params = ClientBattle::activeBattle->getParams();
    EXPECT_EQ(params.roomName, "test_room_for_web_13");
    EXPECT_EQ(params.player2.hero.article.id, 126023);
    // No server has sent the partner, so his stats must have been worked out here.
    EXPECT_GT(params.player2.stats.hp, 0);
    settle();
    ClientBattle::activeBattle->breakBattle();
    // Neither starting nor breaking off this battle may send the server a request.
    EXPECT_EQ(takeRequests(), Texts{});
    EXPECT_EQ(asserts.take().back(), "battle data not found for id 0");
}

TEST_F(DevWindowTest, BreaksTheConnectionAtOnce) {
    open<DevWindow>();
    tap("sreconnect");
    EXPECT_EQ(silentReconnects, 1);
    // The silent reconnect has to be finished by a login before the connection can be broken
    // again. Only the second break counts as a reset.
    server.logIn();
    tap("reconnect");
    EXPECT_EQ(resets, Texts{"5 error_test"});
}

TEST_F(DevWindowTest, BreaksTheConnectionLater) {
    open<DevWindow>();
    tap("performReconnect");
    // Nine seconds pass without effect and the tenth brings the reset, which fixes the delay at
    // ten.
    waitSeconds(9);
    EXPECT_EQ(resets, Texts{});
    waitSeconds(1);
    EXPECT_EQ(resets, Texts{"5 error_test"});
}

TEST_F(DevWindowTest, OnlyTheSilentReconnectOutlivesIt) {
    open<DevWindow>();
    tap("performReconnect");
    tap("performSReconnect");
    // This closes the window with both delayed breaks still to come. The full reset goes with it,
    // while the silent one still comes at ten seconds.
    tap("UPD STATIC");
    waitSeconds(9);
    EXPECT_EQ(silentReconnects, 0);
    waitSeconds(1);
    EXPECT_EQ(silentReconnects, 1);
    EXPECT_EQ(resets, Texts{});
    server.logIn();
}

TEST_F(DevWindowTest, LocksItsOwnButtonsForSevenSeconds) {
    ExpectedAsserts asserts;
    open<DevWindow>();
    tap("lockScreen");
    waitSeconds(6);
    // The lock also covers the window that set it: this tap must not reach the button, so no
    // assert is noted. A second later the same tap does.
    tap("assert");
    EXPECT_TRUE(LockScreenController::instance()->isCircleShown());
    EXPECT_EQ(asserts.take(), Texts{});
    waitSeconds(1);
    tap("assert");
    EXPECT_EQ(asserts.take(), Texts{"alarm"});
}

TEST_F(DevWindowTest, EffectsStandInTheSamePlacesEveryTime) {
    std::vector<Vec2> places;
    for (Node* child : openWithArea<EffectsWindow>({1000, 600})->getChildren()) {
        if (dynamic_cast<SkeletAnimation*>(child)) places.push_back(child->getPosition());
    }
    ASSERT_EQ(places.size(), 100u);
    // The first three of the hundred places are enough to notice a changed sequence.
    places.resize(3);
    EXPECT_EQ(places, (std::vector<Vec2>{{20, 223}, {-244, -227}, {-431, -227}}));

    SkeletAnimation* effect = EffectsWindow::createEffect();
    // One call more than the longest layer has frames: with 10 frames, 11 calls. An animation that
    // played only once would have stopped by then.
    for (int i = 0; i <= effect->getLongestLayerFramesCount(); ++i) effect->animate();
    EXPECT_FALSE(effect->getLayersContainer().at("img").front()->isStopped()) << "they go on";

    open<EffectsWindow>();
    tapClose();
    // Two effects windows were opened, and the corner has closed the upper one.
    EXPECT_EQ(manager->stack.getObjects().size(), 1u);
}
