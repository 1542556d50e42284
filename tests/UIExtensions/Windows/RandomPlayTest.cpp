/*
 * Plays random moves against the window system and then checks that the screen can still be used.
 * Each seed gives 30 moves, and the handlers of windows and buttons make further moves from inside
 * the calls that reach them. Afterwards the handlers are silenced, the fingers lifted and the
 * animations left to finish, and windows, locks and the top window's close button are examined.
 * All choices come from one generator seeded per round, so the seed named in a failure is the one
 * to replay.
 */
#include <random>

#include "TestWindows.h"
#include "UIExtensions/Windows/PopupMessage.h"

using namespace engine;

namespace {

// A player who taps, drags and presses Back at any moment, against handlers that show and close windows, free their
// buttons and lock the screen from within every call that the window system makes.
class RandomPlayTest : public WindowStoryTest {
protected:
    // Gives 0 to limit - 1. The limit must not be 0, which is why someWindow checks for an empty
    // map first.
    int below(size_t limit) { return static_cast<int>(random() % limit); }
    Vec2 somePlace() { return centre + Vec2(100.f * static_cast<float>(below(4)), 0); }  // three have buttons

    Window* someWindow() {  // also one that is being made, or is closed already
        std::map<int, Window*> byAge;
        // Sorting by window number makes the choice independent of the order in which liveWindows
        // holds its pointers.
        for (Window* window : Story::liveWindows) byAge[window->windowId] = window;
        return byAge.empty() ? nullptr : std::next(byAge.begin(), below(byAge.size()))->second;
    }

    template <class T>
    T* showWithButtons(int traits) {
        T* window = Window::show<T>("w", traits);
        if (!window) return nullptr;
        window->addButton({0, 0}, window->closeFunctor);
        window->addButton({100, 0}, [this] { act(); });
        // Made without a callback at first, because the callback needs the pointer to the button
        // it belongs to. When clicked it detaches the button before doing anything else, so the
        // rest runs with the button already out of the window.
        AButton* vanishing = window->addButton({200, 0}, nullptr);
        vanishing->setCallback([this, vanishing](RefCounted*) {
            vanishing->removeFromParent();
            ++clicks;
            act();
        });
        window->addOpenCallbackOnce([this] { act(); });
        return window;
    }

    void showSomething() {
        // Fails is masked out unless below(8) gives 0, so at most one window in eight is refused.
        // OnTop is always masked out.
        const int traits = below(32) & ~OnTop & (below(8) ? ~Fails : ~0);
        if (below(3) == 0) {
            showWithButtons<Screen>(traits);
        } else if (Popup* popup = showWithButtons<Popup>(traits)) {
            popup->setCloseByClickOutsideAnyButton(below(2));
        }
    }

    void act() {
        if (actsLeft == 0) return;
        // Counted down before anything is done, since the calls below can run handlers that enter
        // act again.
        --actsLeft;
        Window* window = someWindow();
        const int choice = below(19);
        // Without a window there is nothing for the other choices to work on, so something is
        // shown instead.
        if (choice < 8 || !window) return showSomething();
        if (choice < 13) return window->clcClose(nullptr);
        if (choice == 13) return window->safeRemove();
        if (choice == 14) return manager->closeAllOnTop(window);
        if (choice == 15) return manager->safeRemoveAllWindowsAfter(window);
        if (choice == 16) return GameUtils::addPopupMessage(Node::create(), 0);
        // The owner goes without withdrawing what it asked for.
        if (choice == 17) locks->showLoadingCircle(window, 0.05f);
        if (choice == 18) locks->lockScreen(window);
        // Choices 17 and 18 arrive here too, so the window closes with its request or lock still
        // standing.
        window->clcClose(nullptr);
    }

    void pressOrLift(int finger, const Vec2& place) {
        // erase returns 1 when the finger was down, so presses and lifts of a finger take turns.
        if (fingersDown.erase(finger)) return lift(place, finger);
        fingersDown.insert(finger);
        press(place, finger);
    }

    void play() {
        actsLeft = 4;
        const int choice = below(10);
        const Vec2 place = somePlace();
        if (choice < 2) return act();
        if (choice < 5) return tap(place);
        if (choice < 7) return pressOrLift(1 + below(2), place);
        if (choice == 7) return sendKey(EventDispatcher::keyBack, false);
        step(1, 0.04f * static_cast<float>(below(6)));
    }

    void expectAUsableScreen() {
        // This must come first: lifting the fingers and the frames after it still run handlers,
        // which could otherwise open new windows.
        actsLeft = 0;
        while (!fingersDown.empty()) pressOrLift(*fingersDown.begin(), somePlace());
        // 0.8 seconds outlast the opening and closing of a popup and the 0.05 seconds of a circle
        // request.
        step(8, 0.1f);
        ASSERT_TRUE(director->getEventDispatcher()->isEnabled());
        ASSERT_FALSE(locks->isCircleShown());
        // A live window that is off the stack has leaked. The next check allows the manager one
        // fixed child besides the windows, so no message plate may be left either.
        ASSERT_EQ(Story::liveWindows.size(), static_cast<size_t>(manager->stack.count())) << stack();
        ASSERT_EQ(manager->getChildren().size(), Story::liveWindows.size() + 1);
        Window* top = manager->lastStackWindow();
        if (!top) return;
        // The first star must be the last character, so there is exactly one and it belongs to the
        // top window.
        ASSERT_EQ(stack().find('*'), stack().size() - 1) << "the top window alone has the input: " << stack();
        ASSERT_TRUE(top->isVisibleInTree() && top->getScale() == 1);
        const int count = manager->stack.count();
        tap(centre);
        step(3, 0.1f);
        ASSERT_EQ(manager->stack.count(), count - 1) << "its close button works";
    }

    std::mt19937 random;
    int actsLeft = 0;  // keeps handlers from calling each other for ever
    std::set<int> fingersDown;
    int clicks = 0;
    LockScreenController* const locks = LockScreenController::instance();
};

TEST_F(RandomPlayTest, NothingDanglesAndTheInputIsNeverLeftLocked) {
    story.react = [this](const std::string&) {
        if (below(5) == 0) act();
    };
    for (unsigned seed = 1; seed <= 200; ++seed) {
        SCOPED_TRACE(testing::Message() << "seed " << seed);
        random.seed(seed);
        for (int move = 0; move < 30; ++move) play();
        // A failed ASSERT merely returns from the helper, so the loop would go on without this
        // wrapper.
        ASSERT_NO_FATAL_FAILURE(expectAUsableScreen());
        manager->safeRemoveAllWindowsAfter(nullptr);
        story.take();
    }
    EXPECT_GT(clicks, 50) << "the player hardly hit a button";
}

}  // namespace
