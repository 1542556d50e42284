/*
 * Tests the tutorial's overlay, first alone and then as the lobby windows use it. Alone, it lies
 * over a listener that writes down the touches and keys that get past it, which shows how the
 * three modes differ. The later tests follow the chain of hints through the real windows,
 * comparing the layout, the saved step and the requests after each tap.
 */
#include "UI/House/HouseWindow.h"
#include "UI/Hub/HubWindow.h"
#include "UI/Lobby/LobbyTest.h"
#include "UI/OverBattle/PreBattleWindow.h"

using namespace engine;
using Mode = TutorialOverlay::PassTouchMode;

// A hint over a listener that notes what reaches it.
class Overlay : public LobbyTest {
protected:
    Overlay() {
        Node* below = Node::create();
        // Placed behind the rest of the scene, so it hears what the overlay has let through.
        scene->addChild(below, -1);
        TouchListener* touches = TouchListener::create();
        touches->onTouchBegan = [this](Touch* touch, Event*) {
            // The number tells a real finger, 0 or 1 here, from a touch that the overlay sends
            // itself, which bears 255.
            reached.push_back("began " + std::to_string(touch->getID()));
            lastPlace = touch->getLocation();
            return true;
        };
        touches->onTouchEnded = [this](Touch*, Event*) { reached.push_back("ended"); };
        KeyListener* keys = KeyListener::create();
        // Press and release are both noted, so one back press that gets through leaves two
        // entries.
        keys->onKeyPressed = keys->onKeyReleased = [this](int, Event*) { reached.push_back("key"); };
        director->getEventDispatcher()->addSceneListener(touches, below);
        director->getEventDispatcher()->addSceneListener(keys, below);
    }

    void show(Mode mode) {
        // The old hint has to go first, as a second one is refused while it exists. The notes are
        // cleared after that, so each call starts from nothing.
        manager->removeOverlays();
        reached.clear();
        ASSERT_TRUE(TutorialOverlay::show(layout, mode));
        step();  // from here on only its parent holds it
    }

    const std::string layout = "layout/beginnerTutor2.amf";
    // One point in the tap zone of the layout and one clear of it, both measured from the middle
    // of the screen.
    static constexpr Vec2 inside = centre + Vec2(20, -200), outside = centre + Vec2(-200, 300);
    Texts reached;
    Vec2 lastPlace;
};

TEST_F(Overlay, EachModeLetsItsTouchesThrough) {
    // Named variables, because the table below holds references to them.
    const Texts nothing, finger{"began 0", "ended"}, relayed{"began 255", "ended"};
    const struct {
        Mode mode;
        Vec2 from, to;
        const Texts& wanted;
    } cases[] = {
        {Mode::Swallow, inside, inside, relayed},        {Mode::Swallow, inside, outside, nothing},
        {Mode::Swallow, outside, inside, nothing},       {Mode::PassInTapZone, inside, outside, finger},
        {Mode::PassInTapZone, outside, inside, nothing}, {Mode::PassAll, outside, outside, finger},
    };
    // Swallow wants the touch to begin and end in the zone and then sends its own. PassInTapZone
    // looks just at where it begins, so a drag out of the zone still counts. PassAll accepts it
    // anywhere.
    for (const auto& gesture : cases) {
        SCOPED_TRACE(&gesture - cases);
        show(gesture.mode);
        drag(gesture.from, gesture.to, 2);
        EXPECT_EQ(reached, gesture.wanted);
        // A gesture that got through also ends the hint; one that was held back leaves it
        // standing.
        EXPECT_EQ(TutorialOverlay::anyExist(), gesture.wanted.empty());
    }
}

TEST_F(Overlay, OnlyPassAllLetsKeysThrough) {
    for (const Mode mode : {Mode::Swallow, Mode::PassInTapZone, Mode::PassAll}) {
        show(mode);
        pressBack();
        EXPECT_EQ(reached.size(), mode == Mode::PassAll ? 2u : 0u);
        EXPECT_TRUE(TutorialOverlay::anyExist());
    }
}

TEST_F(Overlay, RelaysInTheNextFrameToTheMiddleOfTheZone) {
    show(Mode::Swallow);
    // Taken before the touch, since the zone disappears with the hint.
    const Vec2 middle = centreOf(find("tapZone"));
    press(inside);
    lift(inside);
    EXPECT_EQ(reached, Texts{});
    // Between the lift and the next frame the overlay lets other fingers pass, so this touch
    // arrives before the relayed one.
    press(outside, 1);  // it has stopped listening
    lift(outside, 1);
    step();
    EXPECT_EQ(reached, (Texts{"began 1", "ended", "began 255", "ended"}));
    // The relayed touch goes to the middle of the zone and not to where the finger was.
    EXPECT_LT(lastPlace.distance(middle), 0.01f);
}

TEST_F(Overlay, RelaysNothingAfterAReset) {
    show(Mode::Swallow);
    press(inside);
    lift(inside);
    // The relay is still waiting for the next frame here and must be dropped together with its
    // overlay.
    manager->removeOverlays();
    step();
    EXPECT_EQ(reached, Texts{});
}

TEST_F(Overlay, ASecondOneIsRefused) {
    show(Mode::Swallow);
    // The refusal is reported, and the first hint stays with its own layout and mode.
    EXPECT_FALSE(TutorialOverlay::show("layout/beginnerTutor9.amf", Mode::PassAll));
    EXPECT_EQ(asserts.take(), Texts{"add tutor overlay when another tutor overlay already exists"});
    EXPECT_EQ(shownHint(), layout);
}

TEST_F(Overlay, ABrokenLayoutShutsNobodyIn) {
    EXPECT_FALSE(TutorialOverlay::show("layout/none.amf", Mode::Swallow));
    EXPECT_EQ(asserts.take(), Texts{"fail load layout"});

    removeFromLayout(layout, {"tapZone"});
    // Showing succeeds even without a tap zone, with one report. Staying would block the player
    // for good, since no touch could ever satisfy it, so keys and touches must pass and no overlay
    // may remain.
    show(Mode::Swallow);
    EXPECT_EQ(asserts.take().size(), 1u);
    pressBack();
    tap(outside);
    EXPECT_EQ(reached, (Texts{"key", "key", "began 0", "ended"}));
    EXPECT_FALSE(TutorialOverlay::anyExist());
}

// On a screen of another scale and shape than the layouts were drawn for.
class Tutorial : public LobbyTest {
protected:
    Tutorial() : LobbyTest({1080, 2160}) {}

    // The step is already the next one while the hint is still visible: it moves on when the hint
    // appears, not when it is tapped. Requests are taken out of the list, so each call sees those
    // made since the last one, and by default expects none.
    void expectHint(int number, int nextStep, const Texts& requests = {}) {
        settle();
        savePicture("hint" + std::to_string(number));
        EXPECT_EQ(shownHint(), "layout/beginnerTutor" + std::to_string(number) + ".amf");
        EXPECT_EQ(tutorialStep(), nextStep);
        EXPECT_EQ(takeRequests(), requests);
    }
};

TEST_F(Tutorial, LeadsFromTheHubToTheSecondBattle) {
    givenTutorialStep(104);
    open<HubWindow>();
    expectHint(2, 105);
    // Neither the button nor the back key gets past the hint, so the same hint and step are
    // expected again.
    tap("btnSettings");
    pressBack();
    expectHint(2, 105);
    ASSERT_TRUE(topWindow<HubWindow>());

    tap("tapZone");
    expectHint(3, 106);
    ASSERT_TRUE(topWindow<PreBattleWindow>());
    tap("tapZone");
    expectHint(4, 107);
    tap("tapZone");
    settle();
    EXPECT_EQ(shownHint(), "");
    EXPECT_TRUE(find("statusLabel")) << "the search has begun";
}

TEST_F(Tutorial, LeadsThroughTheHouseToItsEnd) {
    givenTutorialStep(109);
    open<HubWindow>();
    expectHint(6, 110);
    tap("tapZone");
    expectHint(7, 111);
    ASSERT_TRUE(topWindow<HouseWindow>());
    tap("tapZone");
    // This tap buys the upgrade. Of the steps in this chain 112 and 199 are sent to the server,
    // while 110 and 111 change without a request.
    expectHint(8, 112, {"setTutorialGroupStep group=1 step=112", "upgradeAbility abilityId=1 heroId=1"});
    tap("tapZone");
    expectHint(9, 199, {"setTutorialGroupStep group=1 step=199"});
    ASSERT_TRUE(topWindow<HubWindow>());
    tap("tapZone");
    EXPECT_TRUE(topWindow<PreBattleWindow>());
    EXPECT_EQ(shownHint(), "");
}

TEST_F(Tutorial, BelowAnotherHintTheHubGoesOnAndTheHouseWaits) {
    // Occupies the place for a hint, so the one that the hub wants to show at step 109 is refused
    // with a report.
    TutorialOverlay::show("layout/beginnerTutor9.amf", Mode::PassAll);
    givenTutorialStep(109);
    open<HubWindow>();
    EXPECT_EQ(asserts.take().size(), 1u);
    // The hub has moved on although its hint never appeared. The house stays at 110, where it
    // would otherwise show its hint and go to 111.
    EXPECT_EQ(tutorialStep(), 110);
    open<HouseWindow>();
    EXPECT_EQ(tutorialStep(), 110);
}
