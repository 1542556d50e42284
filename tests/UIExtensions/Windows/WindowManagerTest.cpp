/*
 * Drives the window manager through showing, covering, locking, refusing and closing windows, and
 * compares the exact order of events and the resulting stack. Most tests show a few named windows,
 * drop the events so far with story.take(), do one thing and then check both story.take() and
 * stack(). Ids count up from 1 in the order of showing, which is why closeWindowById() can be
 * given plain numbers. The last tests cover the inspection link and its text formatting.
 */
#include "TestWindows.h"
#include "UIExtensions/InterfaceServer/InterfaceServer.h"
#include "support/ConsoleLog.h"

using namespace engine;

namespace {

using WindowManagerTest = WindowStoryTest;

Screen* show(const std::string& name, int traits = 0) { return Window::show<Screen>(name, traits); }

// Makes a window that the manager doesn't know yet, so that a test can choose how it is added. It
// isn't closed by the manager unless it gets onto the stack.
Screen* make(const std::string& name) {
    auto* window = new Screen();
    window->init(name);
    return window;
}

struct Delegate : WindowManagerProtocol {
    Delegate() { WindowManager::instance()->addDelegate(this); }
    bool addingNewWindow(Window*) override { return answer(); }
    bool removingWindow(Window*) override { return answer(); }
    // Must be set before a window is added or removed, as calling an empty std::function throws.
    std::function<bool()> answer;
};

TEST_F(WindowManagerTest, TheTopWindowTakesOverAndHandsBack) {
    Screen* a = show("a");
    story.take();
    Screen* b = show("b");
    EXPECT_EQ(story.take(), "b init; b open; b activated; b seen; opened 2; ");
    // The expected order is 10 plus the id: a has id 1 and gets 11, b has id 2 and gets 12.
    EXPECT_EQ(a->getWindowNode()->getLocalZOrder(), 11);
    EXPECT_EQ(b->getWindowNode()->getLocalZOrder(), 12);
    EXPECT_EQ(manager->getWindowManagerState(), "Screen; isEnabled: 0\nScreen; isEnabled: 1\n");
    // Showing a window that is already on the stack must cause no event at all.
    b->show();
    EXPECT_EQ(story.take(), "");

    b->closeFunctor();
    // The window below is reopened and activated before the manager reports the closing, so a
    // listener to windowClosed already finds a in charge.
    EXPECT_EQ(story.take(), "b close; a open; a activated; closed 2; ");
    EXPECT_EQ(stack(), "a*");
    EXPECT_EQ(Story::liveWindows, std::set<Window*>{a});
    EXPECT_EQ(manager->getChildren().size(), 2u) << "the overlays and one holder";
}

TEST_F(WindowManagerTest, NothingIsReopenedWhileAWindowHasTheInput) {
    show("a");
    // With false, b joins the stack without taking the input from a, so both have enabled buttons.
    // Closing b then has nobody to hand the input back to, and the story lacks "a open" and "a
    // activated". The unknown id 9 causes no event.
    manager->addWindow(make("b"), false);
    EXPECT_EQ(stack(), "a* b*");
    story.take();
    manager->closeWindowById(9);
    manager->closeWindowById(2);
    EXPECT_EQ(story.take(), "b close; closed 2; ");
}

TEST_F(WindowManagerTest, NormalWindowsGoBelowTopOnesAndOverlaysAboveAll) {
    Node* overlay = Node::create();
    manager->addOverlay(overlay, 0);
    show("a");
    Screen* top = show("top", OnTop);
    story.take();
    Screen* b = show("b");
    EXPECT_EQ(stack(), "a b top*");
    // There is no "b activated", because b was put beneath top, which keeps the input.
    EXPECT_EQ(story.take(), "b init; b open; b seen; opened 3; ");
    EXPECT_EQ(top->getWindowNode()->getLocalZOrder(), 5012);
    EXPECT_EQ(b->getWindowNode()->getLocalZOrder(), 13);
    EXPECT_EQ(overlay->getParent()->getLocalZOrder(), 1073741823);
    manager->removeOverlays();
    EXPECT_FALSE(overlay->getParent());

    manager->closeWindowById(1);
    manager->closeWindowById(3);
    ConsoleLog log;
    // Only a top window is left by now, and a normal one can't be added above nothing but that.
    // The caller still gets the window, unseen and not on the stack, so the test has to close it
    // itself.
    Screen* refused = show("refused");
    EXPECT_EQ(stack(), "top*");
    EXPECT_FALSE(refused->isVisible());
    EXPECT_EQ(log.takeLines("can't add non TOP window").size(), 1u);
    refused->clcClose(nullptr);
}

TEST_F(WindowManagerTest, AFullScreenWindowHidesAllBelowIt) {
    Screen* a = show("a");
    Screen* b = show("b");
    Screen* battle = show("battle", Covers);
    show("c");
    EXPECT_FALSE(a->isVisible() || b->isVisible());
    EXPECT_TRUE(battle->isVisible());
    story.take();
    battle->clcClose(nullptr);
    // The windows under battle are uncovered from the upper to the lower. The one above it, c, was
    // never covered and so tells nothing.
    EXPECT_EQ(story.take(), "battle close; b seen; a seen; closed 3; ");
    EXPECT_TRUE(a->isVisible() && b->isVisible());
}

TEST_F(WindowManagerTest, LockingKeepsAlsoNewWindowsDisabled) {
    show("a");
    manager->setLockAllWindow(true);
    EXPECT_EQ(stack(), "a");
    show("b");
    pressBack();
    EXPECT_EQ(stack(), "a b");
    story.take();
    manager->setLockAllWindow(false);
    // Unlocking enables the top window alone; a stays disabled although it had the input when the
    // lock was set.
    EXPECT_EQ(stack(), "a b*");
    EXPECT_EQ(story.take(), "b activated; ");
}

TEST_F(WindowManagerTest, AllDelegatesAreAskedAndOneCanRefuse) {
    Screen* a = show("a");
    int asked = 0;
    Delegate first, second;
    // Both delegates share the counter, so the first one asked refuses and the second agrees. A
    // count of 2 shows that the asking goes on after a refusal, and b staying off the stack shows
    // that one refusal is enough.
    first.answer = second.answer = [&] { return ++asked % 2 == 0; };
    Screen* b = make("b");
    story.take();
    b->show();
    EXPECT_EQ(asked, 2);
    EXPECT_FALSE(b->isOpen() || b->isVisible());
    EXPECT_EQ(stack(), "a*");

    a->addButton({0, 0}, [] { ADD_FAILURE() << "its window is gone"; });
    a->clcClose(nullptr);
    EXPECT_EQ(story.take(), "closed 1; ");
    press(centre);  // within the frame that made them, its buttons are still in the pool
    lift(centre);
    b->clcClose(nullptr);
}

TEST_F(WindowManagerTest, ADelegateThatAnotherOneDestroyedIsNotAsked) {
    std::unique_ptr<Delegate> pair[] = {std::make_unique<Delegate>(), std::make_unique<Delegate>()};
    for (const int one : {0, 1}) {
        // Whichever delegate is asked first destroys the other, so the manager must notice in the
        // middle of its round that the next one is gone. The index is captured by value because
        // the loop variable changes.
        pair[one]->answer = [&pair, one] {
            pair[1 - one] = nullptr;
            return true;
        };
    }
    show("a");
    EXPECT_EQ(stack(), "a*");
}

TEST_F(WindowManagerTest, SafeRemovalReopensNothingOnTheWay) {
    Screen* a = show("a");
    show("b");
    Window::show<Popup>("c");
    // The nested call asks for all windows to go while the outer one is at work. It must have no
    // effect, or a would be closed too.
    once("c close", [&] { manager->safeRemoveAllWindowsAfter(nullptr); });
    story.take();
    manager->safeRemoveAllWindowsAfter(a);
    EXPECT_EQ(story.take(), "c close; closed 3; b close; closed 2; a activated; ");
    EXPECT_EQ(stack(), "a*");
    EXPECT_EQ(Story::liveWindows.size(), 1u);

    Screen* dead = show("dead");
    dead->clcClose(nullptr);
    // A window that is no longer on the stack gives the removal nothing to stop at, so a is closed
    // as well.
    manager->safeRemoveAllWindowsAfter(dead);
    EXPECT_TRUE(Story::liveWindows.empty());
}

TEST_F(WindowManagerTest, ClosingAllOnTopStopsAtAWindowThatTakesItsTime) {
    Screen* a = show("a");
    show("b");
    Window::show<Popup>("popup");
    show("c");
    manager->closeAllOnTop(a);
    // Here c closes at once, but popup is still on the stack when the call returns, and b beneath
    // it is left alone. The second call, after the wait, finishes the job.
    EXPECT_EQ(stack(), "a b popup");
    wait(0.2f);
    manager->closeAllOnTop(a);
    EXPECT_EQ(stack(), "a*");
}

TEST_F(WindowManagerTest, AWindowMayBeClosedFromWithinEveryStepOfItsLife) {
    show("a");
    for (const char* event : {"b init", "b open", "b activated", "b seen", "b close", "a activated"}) {
        SCOPED_TRACE(event);
        once(event, [&] {
            // The loop runs over a copy, since a window destroyed on the way erases itself from
            // liveWindows and would spoil the iteration.
            for (Window* window : std::set<Window*>(Story::liveWindows)) {
                if (window->getName() == "b") window->clcClose(nullptr);
            }
        });
        // The first four events come while show() runs and the last two while clcClose() does. The
        // window is therefore closed twice, and show() must still return a usable pointer after
        // the first time.
        show("b")->clcClose(nullptr);
        step();
        EXPECT_EQ(stack(), "a*");
        EXPECT_EQ(Story::liveWindows.size(), 1u);
    }
}

TEST_F(WindowManagerTest, AWindowThatShowsAnotherAsItOpensLeavesItTheInput) {
    once("a open", [] { show("b"); });
    show("a");
    EXPECT_EQ(stack(), "a b*");
}

TEST_F(WindowManagerTest, MistakesAreReportedAndChangeNothing) {
    Screen* a = show("a");
    ConsoleLog log;
    EXPECT_FALSE(show("failing", Fails));
    EXPECT_EQ(log.takeLines("Init method returned false, aborting").size(), 1u);
    EXPECT_EQ(Story::liveWindows.size(), 1u);
    manager->addWindow(nullptr);
    manager->removeWindow(nullptr);
    EXPECT_EQ(log.takeLines("NULL"), (Texts{"Can't add NULL window", "window == NULL. Window can't be NULL!"}));

    EXPECT_FALSE(manager->stack.objectAtIndex(-1) || manager->stack.objectAtIndex(1));
    manager->stack.removeObjectAtIntex(1);
    WindowStack empty;
    EXPECT_FALSE(empty.takeObject());
    // Two bad indices, one bad removal and one take from an empty stack make four.
    EXPECT_EQ(log.takeLines("Access violation!").size(), 4u);
    EXPECT_FALSE(empty.getObject(a));
    EXPECT_EQ(log.takeLines(" (Screen) is not found!").size(), 1u);
    EXPECT_EQ(stack(), "a*");
}

TEST_F(WindowManagerTest, TheOpenCallbackRunsOnceInTheNextFrameAndMayCloseItsWindow) {
    ExpectedAsserts asserts;
    int calls = 0;
    Screen* a = show("a");
    a->addOpenCallbackOnce([] { ADD_FAILURE() << "it was replaced"; });
    a->addOpenCallbackOnce([&] { ++calls; });
    EXPECT_EQ(asserts.take(), Texts{"more than 1 Window::openCallback"});
    EXPECT_EQ(calls, 0);
    step();
    EXPECT_EQ(calls, 1);

    Screen* b = show("b");
    b->addOpenCallbackOnce([b, &calls] {
        b->clcClose(nullptr);
        calls += 10;
    });
    step(3);
    // One call from a's second callback and ten from b's give 11. Three frames have passed, so a
    // callback that ran twice would show up as 21.
    EXPECT_EQ(calls, 11);
    EXPECT_EQ(stack(), "a*");
}

TEST_F(WindowManagerTest, BackClosesOneWindowInTheNextFrame) {
    show("a");
    Screen* b = show("b");
    show("c");
    sendKey(EventDispatcher::keyBack, true);
    sendKey(7, false);
    step();
    sendKey(EventDispatcher::keyBack, false);
    // Two back events within one frame close just c, and not before the frame has gone by.
    sendKey(EventDispatcher::keyBack, false);
    EXPECT_EQ(stack(), "a b c*");
    step(2);
    EXPECT_EQ(stack(), "a b*");

    b->SetCloseByBackBtnAllowed(false);
    pressBack();
    b->SetCloseByBackBtnAllowed(true);
    b->setKeyboardEnabled(false);
    pressBack();
    EXPECT_EQ(stack(), "a b*");
    b->setKeyboardEnabled(true);
    pressBack();
    EXPECT_EQ(stack(), "a*");
}

TEST_F(WindowManagerTest, BackDoesNotCloseAWindowThatHasOpenedAnotherSince) {
    show("a");
    show("b");
    // The event arrives while b is on top, but c opens before it is acted upon. Neither of them
    // may close.
    sendKey(EventDispatcher::keyBack, false);
    show("c");
    step(2);
    EXPECT_EQ(stack(), "a b c*");
}

TEST_F(WindowManagerTest, TheDesignSizeIsFittedIntoTheScreenOnce) {
    director->getGLView()->setDesignResolutionSize(1200, 1920, 0);
    Screen* a = show("a");
    // 1200 / 780 and 1920 / 1248 both give 1.5384616, so the window size times the scale fills the
    // design size.
    EXPECT_FLOAT_EQ(a->getWindowNode()->getScale(), 1.5384616f);
    EXPECT_TRUE(a->getWindowSize().fuzzyEquals({780, 1248}, 0.001f));
    a->setLocalWindowScale(2);
    EXPECT_EQ(a->getParent()->getScale(), 2);

    director->getGLView()->setDesignResolutionSize(351, 624, 0);
    // The new size would give 351 / 780 = 0.45, but the scale found for the first window stays in
    // use.
    EXPECT_FLOAT_EQ(Window::showExt<Window>(&Window::init)->getLocalWindowScale(), 1.5384616f);
}

TEST_F(WindowManagerTest, TheInspectionLinkNamesTheTopWindowAndKnowsItsCommands) {
    Texts sent;
    InterfaceServer* link = InterfaceServer::instance();
    link->sendListener = [&](const std::string& line) { sent.push_back(line); };
    link->sendTopWindowInfo();
    show("a");
    Window::show<Telling<FarmWindow>>("b");
    EXPECT_EQ(std::exchange(sent, {}), (Texts{"OpenedWindowClass|nullptr object", "OpenedWindowClass|Screen",
                                              "OpenedWindowClass|Telling<FarmWindow>"}));

    ConsoleLog log;
    for (const char* line : {"setsize|1", "", "||", "MoveTo", "refreshContent", "refreshContentAndConfirm|x"}) {
        link->runCommand(line);
    }
    EXPECT_EQ(log.takeLines(""),
              (Texts{"UNKNOWN: MoveTo", "UNKNOWN: refreshContent", "UNKNOWN: refreshContentAndConfirm"}));
    EXPECT_EQ(sent, Texts{"ConfirmRefreshState"});
    // The listener refers to the local variable sent, and the link outlives this test.
    link->sendListener = nullptr;
}

TEST(InspectionLink, FormatsTextsOfAnyLengthAndGivesUpOnAnError) {
    std::string text;
    for (const size_t length : {0, 3, 4, 500}) {  // the first try has room for three
        formatString(text, "%s", std::string(length, 'x').c_str());
        EXPECT_EQ(text, std::string(length, 'x'));
    }
    // A lone surrogate can't be converted, so formatting fails. The text must come out empty and
    // not keep the 500 letters of the last round.
    formatString(text, "%ls", L"\xd800");
    EXPECT_EQ(text, "");
}

}  // namespace
