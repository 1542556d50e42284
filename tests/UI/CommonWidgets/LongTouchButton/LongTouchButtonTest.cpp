/*
 * Checks a button that repeats its action while held and clicks once more on release. The window
 * counts the calls, and callsWithin() gives the number for a span of time. The spans fit a first
 * repeat after 0.5 seconds and another every 0.1 after that. Most tests then end the hold in some
 * way and make sure that no repeat follows.
 */
#include "UI/CommonWidgets/LongTouchButton/LongTouchButton.h"

#include "support/WindowTest.h"

using namespace engine;

namespace {

struct CountingWindow : Window {
    void count(Node* button) {
        ++calls;
        if (removesButton) button->removeFromParent();
    }

    int calls = 0;
    bool removesButton = false;
};

class LongTouch : public WindowTest {
protected:
    LongTouch() {
        window = Window::show<CountingWindow>();
        button = LongTouchButton::create(SpriteFactory::crSprite("gui/MainInterface/MainInterface", "skull.png"),
                                         window, static_cast<Selector>(&CountingWindow::count));
        window->getButtonsController()->addButton(button);
        wait(0.5f);
    }

    int callsWithin(float seconds) {
        // Starts from zero each time, so a later look at calls covers everything since the last
        // span began.
        window->calls = 0;
        wait(seconds);
        return window->calls;
    }

    CountingWindow* window = nullptr;
    LongTouchButton* button = nullptr;
};

TEST_F(LongTouch, RepeatsWhileItIsHeldAndClicksAtTheEnd) {
    press(centreOf(button));
    EXPECT_EQ(callsWithin(0.45f), 0);
    // From 0.45 to 0.78 seconds the repeats at 0.5, 0.6 and 0.7 fall due.
    EXPECT_EQ(callsWithin(0.33f), 3);
    lift(centreOf(button));
    EXPECT_EQ(window->calls, 4);
    EXPECT_EQ(callsWithin(1), 0);

    // Without a finger on the button this must not start a series.
    button->processLongTouch();
    EXPECT_EQ(callsWithin(1), 0);
}

TEST_F(LongTouch, ASecondPushStartsTheWaitAnew) {
    button->pushButton();
    wait(0.4f);
    button->pushButton();
    // This ends 0.85 seconds after the first push, so a timer left over from it would have fired
    // at 0.5.
    EXPECT_EQ(callsWithin(0.45f), 0);
    EXPECT_EQ(callsWithin(0.1f), 1);
}

TEST_F(LongTouch, LiftingElsewhereOrHidingEndsTheRepeats) {
    press(centreOf(button));
    ASSERT_EQ(callsWithin(0.55f), 1);
    lift({1, 1});
    EXPECT_EQ(callsWithin(1), 0);

    press(centreOf(button));
    ASSERT_EQ(callsWithin(0.55f), 1);
    // Hidden and shown again with no frame between, which is still enough to end the hold.
    button->setVisible(false);
    button->setVisible(true);
    EXPECT_EQ(callsWithin(1), 0);
}

TEST_F(LongTouch, SlidingOffEndsTheRepeatsButNotTheClick) {
    press({1, 1}, 1);
    step();
    press(centreOf(button));
    ASSERT_EQ(callsWithin(0.55f), 1);
    // Another finger moving elsewhere must not disturb the hold, nor may a small slide of the
    // holding finger within the button.
    moveTo({9, 9}, 1);
    moveTo(centreOf(button) + Vec2(5, 5));
    EXPECT_EQ(callsWithin(0.1f), 1);

    moveTo({1, 1});
    EXPECT_EQ(callsWithin(1), 0);
    moveTo(centreOf(button));
    EXPECT_EQ(callsWithin(1), 0);
    // Coming back does not revive the repeats, but lifting on the button still counts as a click.
    lift(centreOf(button));
    EXPECT_EQ(window->calls, 1);
}

TEST_F(LongTouch, AScreenLockEndsTheRepeatsHoweverShortItIs) {
    // One hold is locked before its first repeat and one just after it. The lock lasts 0.03
    // seconds, less than the gap between repeats, so the series must be ended by the lock and not
    // merely skip a turn.
    for (const float held : {0.2f, 0.52f}) {
        press(centreOf(button));
        wait(held);
        LockScreenController::instance()->lockScreen(window);
        ASSERT_EQ(callsWithin(0.03f), 0);
        lift(centreOf(button));
        LockScreenController::instance()->unlockScreen(window);
        EXPECT_EQ(callsWithin(1), 0);
    }
}

TEST_F(LongTouch, TheRepeatsEndWhenTheLiftCanNoLongerBeHeard) {
    ButtonsController* buttons = window->getButtonsController();
    // Two ways to make the button deaf: switching it off by its index, or hiding the whole
    // controller. The lift then goes unheard, and the repeats must neither go on nor return once
    // it is usable again.
    const std::function<void(bool)> switches[] = {[&](bool on) { buttons->setButtonEnabled(0, on); },
                                                  [&](bool on) { buttons->setVisible(on); }};
    for (const auto& setUsable : switches) {
        press(centreOf(button));
        ASSERT_EQ(callsWithin(0.55f), 1);
        setUsable(false);
        lift(centreOf(button));
        EXPECT_EQ(callsWithin(1), 0);
        setUsable(true);
        EXPECT_EQ(callsWithin(1), 0);
    }
}

TEST_F(LongTouch, ARepeatMayFreeItsButton) {
    window->removesButton = true;
    press(centreOf(button));
    // The first repeat removes the button, so the timer must not touch it afterwards, and the lift
    // below finds it gone.
    EXPECT_EQ(callsWithin(2), 1);
    lift(centre);
}

}  // namespace
