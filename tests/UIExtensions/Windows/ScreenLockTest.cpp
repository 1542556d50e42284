/*
 * Checks the locking of the input, the loading circle that appears over it and the spinner drawn
 * in that circle. Owners ask the one shared controller for a lock or for a circle after a delay,
 * and the tests sum up its condition in a single word: free, locked or circle. The spinner tests
 * work on a widget of their own and find its position from the brightest of its eight pictures.
 * Frame steps or wallTime move it on, depending on the test.
 */
#include "TestWindows.h"
#include "UIExtensions/ScreenLock/LoadingCircleWidget.h"
#include "Utils/Screen/ScreenUtils.h"
#include "java/Answers.h"
#include "java/Machine.h"
#include "support/ConsoleLog.h"

using namespace engine;
using Opacities = std::vector<int>;

namespace {

class ScreenLockTest : public WindowStoryTest {
protected:
    ScreenLockTest() { java::installAnswers(); }

    std::string state() const {
        // The first child of the manager holds the circle while it is shown. This is asked first,
        // so "circle" says nothing about whether the input is off as well.
        const bool circle = !manager->getChildren().at(0)->getChildren().empty();
        return circle ? "circle" : director->getEventDispatcher()->isEnabled() ? "free" : "locked";
    }
    LoadingCircleWidget* addSpinner(LoadingCircleWidget::Type kind) {
        LoadingCircleWidget* spinner = LoadingCircleWidget::create(kind);
        scene->addChild(spinner);
        step(1, 0);
        return spinner;
    }
    static Opacities opacitiesOf(const Node* spinner) {
        Opacities all;
        for (const Node* skull : spinner->getChildren()) all.push_back(skull->getOpacity());
        return all;
    }
    int brightestAfter(const Node* spinner, int steps) {
        for (int i = 0; i < steps; ++i) {
            // One round of 0.25 seconds moves the light by one picture; the first round after
            // creation lights number 0. With 0 rounds the method just reads the present position.
            step(1, 0.25f);
            step(1, 0);
        }
        const Opacities all = opacitiesOf(spinner);
        return static_cast<int>(std::max_element(all.begin(), all.end()) - all.begin());
    }

    LockScreenController* const locks = LockScreenController::instance();
    ScreenLocker a, b;
};

TEST_F(ScreenLockTest, TheInputGoesOffAtOnceAndTheCircleComesWhenARequestIsDue) {
    wallTime = 3e9;  // beyond what 32 bits hold
    locks->showLoadingCircle(&a, 0.75f);
    wait(0.5f);
    EXPECT_EQ(state(), "locked");
    locks->hideLoadingCircle(&a);
    wait(0.5f);
    EXPECT_EQ(state(), "free");

    // The owner a is due after 0.5 seconds and b after 2. Once a withdraws, b keeps the input
    // locked without a circle at 1.95 seconds and brings the circle back at 2.05.
    locks->showLoadingCircle(&b, 2);
    locks->showLoadingCircle(&a, 0.5f);
    wait(0.55f);
    EXPECT_EQ(state(), "circle") << "the later request was due first";
    locks->hideLoadingCircle(&a);
    wait(1.4f);
    EXPECT_EQ(state(), "locked");
    wait(0.1f);
    EXPECT_EQ(state(), "circle");
    // A new request from the same owner replaces the old one, so the circle goes and the delay
    // starts again.
    locks->showLoadingCircle(&b, 1);
    EXPECT_EQ(state(), "locked");
    wait(1.05f);
    EXPECT_EQ(state(), "circle");

    locks->lockScreen(&a);
    locks->reset();
    EXPECT_EQ(state(), "free");
}

TEST_F(ScreenLockTest, ATouchThatEndsUnderTheLockClicksNothing) {
    int clicks = 0;
    Window::show<Screen>("hub")->addButton({0, 0}, [&] { ++clicks; });
    press(centre);
    locks->lockScreen(&a);
    // Locks are not counted: two from the same owner are undone by one unlock, and an unlock from
    // b, who holds none, changes nothing.
    locks->lockScreen(&a);
    lift(centre);
    pressBack();
    locks->unlockScreen(&b);
    tap(centre);
    locks->unlockScreen(&a);
    EXPECT_EQ(clicks, 0);
    EXPECT_EQ(stack(), "hub*");
    tap(centre);
    EXPECT_EQ(clicks, 1);
}

TEST_F(ScreenLockTest, AWindowTakesItsLockAndItsRequestWithIt) {
    ConsoleLog log;
    Screen* window = Window::show<Screen>("w");
    locks->lockScreen(window);
    locks->showLoadingCircle(window, 0);
    EXPECT_EQ(state(), "circle");
    step();
    window->clcClose(nullptr);
    EXPECT_EQ(state(), "free");

    Texts lines = log.takeLines("LOCK_SCREEN");
    // Character 14 is the plus or minus sign, and the name starts at the last space, so a line
    // shrinks to something like "+ Screen".
    for (std::string& line : lines) line = line[14] + line.substr(line.rfind(' '));  // without the addresses
    EXPECT_EQ(lines, (Texts{"+ Screen", "- LoadingCircle", "- Screen"}));
    const Texts& calls = java::Machine::get().calls;
    EXPECT_EQ(std::count(calls.begin(), calls.end(), "com/kq/utils/Utils.hideLoadingWidget()"), 1);
}

TEST_F(ScreenLockTest, TheTailRunsClockwiseFromTheTop) {
    LoadingCircleWidget* spinner = addSpinner(LoadingCircleWidget::Type::Default);
    // The centre is at 73.05 both ways and the radius is 63.05: number 0 is at the top, 2 at the
    // right and 4 at the bottom.
    const std::pair<size_t, Vec2> places[] = {{0, {73.05f, 136.1f}}, {2, {136.1f, 73.05f}}, {4, {73.05f, 10}}};
    for (const auto& [skull, place] : places) {
        EXPECT_TRUE(spinner->getChildren().at(skull)->getPosition().fuzzyEquals(place, 0.01f)) << skull;
    }
    brightestAfter(spinner, 1);
    // Behind the brightest picture each one loses 68: 255, 187, 119, 51. The tail wraps from
    // number 0 back to 7, 6 and 5.
    EXPECT_EQ(opacitiesOf(spinner), (Opacities{255, 50, 50, 50, 50, 51, 119, 187}));
    brightestAfter(spinner, 1);
    EXPECT_EQ(opacitiesOf(spinner), (Opacities{187, 255, 50, 50, 50, 51, 51, 119}));

    spinner->setVisible(false);
    const int last = brightestAfter(spinner, 3);
    spinner->setVisible(true);
    // Once hidden, this type does not turn again when shown: three more rounds leave the light
    // where it was.
    EXPECT_EQ(brightestAfter(spinner, 3), last);
}

TEST_F(ScreenLockTest, AnEmbeddedSpinnerTurnsAgainAtItsOwnPace) {
    LoadingCircleWidget* spinner = addSpinner(LoadingCircleWidget::Type::Embedded);
    // With 0 rounds hidden, the spinner is shown again before a frame has passed. It must still
    // move one picture a round, so a second turning must not run beside the first.
    for (const int stepsHidden : {3, 0}) {
        spinner->setVisible(false);
        brightestAfter(spinner, stepsHidden);
        spinner->setVisible(true);
        const int before = brightestAfter(spinner, 2);
        EXPECT_EQ(brightestAfter(spinner, 3), (before + 3) % 8);
    }
}

TEST_F(ScreenLockTest, TheSpinnerTurnsWhileTheMainLoopIsBlocked) {
    LoadingCircleWidget* spinner = addSpinner(LoadingCircleWidget::Type::Default);
    for (int i = 0; i < 100; ++i) {
        // 100 times 1/128 is 0.78 seconds, which holds three full quarters, so the light reaches
        // number 2. No frame is stepped here.
        wallTime += 1. / 128;
        GameUtils::forceAnimate();
    }
    EXPECT_EQ(brightestAfter(spinner, 0), 2);
}

TEST_F(ScreenLockTest, WithoutAnyPictureCircleAndPopupStillComeAndGo) {
    ExpectedAsserts asserts;
    std::filesystem::remove_all(folder.path + "gui");
    std::filesystem::remove_all(folder.path + "not_found");
    Popup* popup = Window::show<Popup>("p");
    // The popup itself owns the request, so closing it must also take the circle away, even with
    // no picture to show.
    locks->showLoadingCircle(popup, 0);
    wait(0.4f);
    EXPECT_FALSE(asserts.take().empty());
    EXPECT_EQ(stack(), "p*");
    popup->clcClose(nullptr);
    wait(0.2f);
    EXPECT_EQ(state(), "free");
}

}  // namespace
