/*
 * Drives the engine's event dispatcher through the real director and checks who hears an event and
 * in which order. Touches and keys enter at the view, as a platform would hand them in, or as
 * events built by hand. From there the dispatcher calls the listeners, which append short marks to
 * one string that a test then takes and compares. The director and its dispatcher are shared by
 * the tests, so the fixture unregisters its listeners when it ends. A mark is a name, a sign and
 * the touch's id: "+" began, ">" moved, "-" ended, "x" cancelled.
 */
#include "engine/Event.h"

#include "EngineTest.h"
#include "engine/Actions.h"

using namespace engine;

namespace {

constexpr EventTouch::Code began = EventTouch::began, moved = EventTouch::moved, ended = EventTouch::ended;

class EventTest : public testing::Test {
protected:
    // The view is set anew for each test, after the members below have been initialised.
    EventTest() { Director::getInstance()->setGLView(GLView::create("")); }
    // Hooks and listeners hold functions that refer to this fixture and to locals of the test,
    // while the dispatcher lives on. They have to go here, before the members are destroyed. Some
    // listeners were never registered or are gone already, so removing such a one has to be
    // harmless.
    ~EventTest() override {
        hooks().beforeTouch = hooks().afterTouch = [](EventDispatcher*) {};
        for (EventListener* listener : listeners) dispatcher->removeListener(listener);
    }

    // A listener that writes down what it hears, and claims every touch.
    TouchListener* listen(const std::string& name) {
        // The listener is not registered yet: the caller does that, or uses the overload with a
        // priority. Tests replace single functions afterwards to change what it does.
        TouchListener* listener = TouchListener::create();
        // Makes one handler per sign. The handlers copy the name, since the parameter is gone by
        // the time they run, but reach the shared string through the fixture.
        const auto hear = [=](const char* what) {
            return [=](Touch* touch, Event*) { heard += " " + name + what + std::to_string(touch->getID()); };
        };
        listener->onTouchBegan = [=](Touch* touch, Event* event) {
            hear("+")(touch, event);
            return true;
        };
        listener->onTouchMoved = hear(">");
        listener->onTouchEnded = hear("-");
        listener->onTouchCancelled = hear("x");
        // Keeps the listener alive for the whole test, also after the dispatcher has dropped it.
        listeners.pushBack(listener);
        return listener;
    }
    TouchListener* listen(const std::string& name, int priority) {
        TouchListener* listener = listen(name);
        dispatcher->addFixedListener(listener, priority);
        return listener;
    }

    // Sends the ids in one call, with all fingers at the same place. The y given here counts from
    // the top of the view.
    void touch(EventTouch::Code code, const std::vector<int>& ids = {0}, float x = 10, float y = 10) {
        const std::vector<float> xs(ids.size(), x), ys(ids.size(), y);
        Director::getInstance()->getGLView()->handleTouches(code, static_cast<int>(ids.size()), ids.data(), xs.data(),
                                                            ys.data());
    }
    // Emptying the string as it is read lets each check cover just what happened since the one
    // before.
    std::string take() { return std::exchange(heard, ""); }

    EventDispatcher* const dispatcher = Director::getInstance()->getEventDispatcher();
    RefVector<EventListener> listeners;
    std::string heard;
};

}  // namespace

TEST_F(EventTest, TouchesKnowTheirWay) {
    std::vector<Vec2> places;
    TouchListener* listener = listen("a", 1);
    listener->onTouchMoved = [&](Touch* t, Event*) {
        // The view is 640 high and scene coordinates count from below: 45 from the top becomes 640
        // - 45 = 595, and the move before it, at 40, becomes 600. The delta is therefore {17 - 15,
        // 595 - 600} = {2, -5}, while the start stays at {10, 610}.
        places = {t->getLocationInView(), t->getLocation(), t->getPreviousLocation(), t->getStartLocation(),
                  t->getDelta()};
    };
    touch(began, {0}, 10, 30);
    touch(moved, {0}, 15, 40);
    touch(moved, {0}, 17, 45);
    EXPECT_EQ(places, (std::vector<Vec2>{{17, 45}, {17, 595}, {15, 600}, {10, 610}, {2, -5}}));
}

// The order is negative priorities ascending, then the listeners of the scene from front to back,
// then priorities from 0 up. Equal priorities keep the order of registration, so "0" comes before
// "again0". Of siblings with equal z the later one is in front, so "late" hears before "button",
// and "shadow" with its negative z lies behind its own parent.
TEST_F(EventTest, FixedListenersStandAroundThoseOfTheScene) {
    Scene* scene = runNewScene();
    const auto add = [&](Node* parent, const std::string& name, int z) {
        Node* node = Node::create();
        parent->addChild(node, z);
        dispatcher->addSceneListener(listen(name), node);
        return node;
    };
    // Registered out of order on purpose, so that the order heard cannot be that of registration.
    listen("1000", 1000);
    Node* window = add(scene, "window", 0);
    // From -5 to this z is 2147483648, one more than an int can hold. A comparison by subtraction
    // would overflow and could put "below" in front.
    add(scene, "above", 2147483643);
    add(scene, "below", -5);
    listen("-1", -1);
    add(window, "shadow", -1);
    Node* button = add(window, "button", 0);
    Node* late = add(window, "late", 0);
    listen("-100500", -100500);
    listen("0", 0);
    listen("again0", 0);
    touch(began);
    EXPECT_EQ(take(), " -100500+0 -1+0 above+0 late+0 button+0 window+0 shadow+0 below+0 0+0 again0+0 1000+0");

    button->setLocalZOrder(1);
    late->setVisible(false);  // hears all the same
    // Without cleanup the listeners of the window and its children stay registered. While detached
    // they miss the end of a touch they had claimed, and after the window returns they hear again,
    // with no new registration. Its new z of -6 puts the whole subtree behind "below".
    window->removeFromParentAndCleanup(false);
    touch(ended);
    EXPECT_EQ(take(), " -100500-0 -1-0 above-0 below-0 0-0 again0-0 1000-0");
    scene->addChild(window, -6);
    touch(began);
    EXPECT_EQ(take(), " -100500+0 -1+0 above+0 below+0 button+0 late+0 window+0 shadow+0 0+0 again0+0 1000+0");
}

// A listener claims a touch by returning true from its began function, and the claim lasts until
// the touch ends. Returning false or having no such function means no claim, and the move after
// the end finds nobody.
TEST_F(EventTest, OnlyClaimersHearMoreOfATouch) {
    listen("deaf", 1)->onTouchBegan = [](Touch*, Event*) { return false; };
    listen("empty", 2)->onTouchBegan = nullptr;
    TouchListener* first = listen("first", 3);
    listen("last", 4);
    touch(began);
    touch(moved);
    touch(ended);
    touch(moved);
    EXPECT_EQ(take(), " first+0 last+0 first>0 last>0 first-0 last-0");

    // A swallowing listener that claims keeps the touch from those after it, so "last" hears
    // neither the beginning nor the cancelling.
    first->setSwallowTouches(true);
    touch(began, {1});
    touch(EventTouch::cancelled, {1});
    EXPECT_EQ(take(), " first+1 firstx1");

    // Swallowing is turned off again so that stopPropagation alone has to hold the touch back. It
    // does so even though the listener makes no claim.
    first->setSwallowTouches(false);
    first->onTouchBegan = [](Touch*, Event* event) {
        event->stopPropagation();
        return false;
    };
    touch(began, {2});
    touch(ended, {2});
    EXPECT_EQ(take(), "");
}

TEST_F(EventTest, ChangesWaitForTheNextEventButRemovalActsAtOnce) {
    TouchListener* removed = listen("removed");
    TouchListener* disabled = listen("disabled");
    TouchListener* added = listen("added");
    TouchListener* swapped = listen("swapped");
    // For touches 0 and 1 of one call, "removed" and "disabled" fall silent at once, but "added"
    // is not heard yet and "swapped" keeps its place behind "acting". By touch 2 the new order
    // holds: "swapped" with priority 0, "acting" with 1, "added" with 10.
    listen("acting", 1)->onTouchBegan = [&](Touch*, Event*) {
        heard += " acting";
        dispatcher->removeListener(removed);
        disabled->setEnabled(false);
        // True just for the first touch, as the string has grown by the second. Adding a
        // registered listener again would raise an assertion. The removal above, in contrast, is
        // repeated for every touch and has to be tolerated.
        if (heard == " acting") dispatcher->addFixedListener(added, 10);
        dispatcher->setPriority(swapped, 0);
        return false;
    };
    dispatcher->addFixedListener(removed, 2);
    dispatcher->addFixedListener(disabled, 3);
    dispatcher->addFixedListener(swapped, 4);
    touch(began, {0, 1});
    EXPECT_EQ(take(), " acting swapped+0 acting swapped+1");
    touch(ended, {0});
    EXPECT_EQ(take(), " swapped-0");
    touch(began, {2});
    EXPECT_EQ(take(), " swapped+2 acting added+2");
}

// Fingers reported together become one event each, with the two hooks around every one, also when
// a listener swallows the touch. A listener can thus rely on finding one touch in the event.
TEST_F(EventTest, TouchesGoOutOneAtATime) {
    hooks().beforeTouch = [&](EventDispatcher*) { heard += " ("; };
    hooks().afterTouch = [&](EventDispatcher*) { heard += " )"; };
    TouchListener* first = listen("a", 1);
    listen("b", 2);
    size_t touches = 0;
    first->onTouchMoved = [&](Touch*, Event* event) { touches = static_cast<EventTouch*>(event)->getTouches().size(); };
    touch(began, {1, 2});
    EXPECT_EQ(take(), " ( a+1 b+1 ) ( a+2 b+2 )");
    first->setSwallowTouches(true);
    touch(began, {3, 4});
    EXPECT_EQ(take(), " ( a+3 ) ( a+4 )");
    touch(moved, {3, 4});
    EXPECT_EQ(touches, 1u);
}

// A disabled dispatcher drops the end of a touch, which would leave its claimer waiting. Enabling
// alone tells it nothing; the cancel comes just ahead of the next touch that is sent out.
TEST_F(EventTest, WhoMissedTheEndOfATouchHearsThatItWasCancelled) {
    Vec2 end;
    listen("a", 1)->onTouchCancelled = [&](Touch* lost, Event*) {
        heard += " ax" + std::to_string(lost->getID());
        end = lost->getLocation();
    };
    int drawn = 0;
    // Counts both frames run while the dispatcher is disabled, so custom events still get through
    // then.
    listeners.pushBack(dispatcher->addCustomListener(Director::EVENT_AFTER_DRAW, [&](Event*) { ++drawn; }));
    Director* director = Director::getInstance();
    touch(began);
    touch(moved);
    dispatcher->setEnabled(false);
    director->mainLoop(0);
    touch(moved);
    touch(ended);
    touch(began);  // one that nobody hears of
    touch(ended);
    director->mainLoop(0);
    dispatcher->setEnabled(true);
    EXPECT_EQ(take(), " a+0 a>0");
    touch(began);
    touch(ended);
    EXPECT_EQ(take(), " ax0 a+0 a-0");
    EXPECT_LT(end.x, -1000);  // nothing is there that it could click
    EXPECT_EQ(drawn, 2);
}

// Dispatching from within a handler must not disturb the dispatch around it. "inner" gets both
// events of touch 255 first and then the end of touch 0, whose claim has survived.
TEST_F(EventTest, AHandMadeTapRunsInsideAnother) {
    TouchListener* outer = listen("outer", 1);
    listen("inner", 2);
    outer->onTouchEnded = [&](Touch* touch, Event* event) {
        heard += " outer-" + std::to_string(touch->getID());
        // Ends the recursion, because the hand-made end comes back to this same function.
        if (touch->getID() == 255) return;
        Touch finger;
        EventTouch made;
        finger.setTouchInfo(255, 1, 2);
        made.setTouches({&finger});
        for (const EventTouch::Code code : {began, ended}) {
            made.setEventCode(code);
            dispatcher->dispatchEvent(&made);
        }
        EXPECT_EQ(made.getCurrentTarget(), event->getCurrentTarget());
    };
    touch(began);
    touch(ended);
    EXPECT_EQ(take(), " outer+0 inner+0 outer-0 outer+255 inner+255 outer-255 inner-255 inner-0");
}

// The touch and its event live on the stack and are gone when the cancel is sent, so the
// dispatcher must not reach for them then. The id 255 still has to be reported.
TEST_F(EventTest, AHandMadeTouchMayGoWhileItsEndIsMissed) {
    listen("a", 1);
    {
        Touch finger;
        EventTouch made;
        finger.setTouchInfo(255, 1, 2);
        made.setTouches({&finger});
        dispatcher->dispatchEvent(&made);
        dispatcher->setEnabled(false);
        made.setEventCode(ended);
        dispatcher->dispatchEvent(&made);
    }
    dispatcher->setEnabled(true);
    touch(began);
    EXPECT_EQ(take(), " a+255 ax255 a+0");
}

// Beginning an id again without an end drops the earlier claims on it. "claimer" does not claim
// the second time, so the move goes to "other" alone, and no cancel is sent.
TEST_F(EventTest, AFreshTouchForgetsStaleClaims) {
    TouchListener* claimer = listen("claimer", 1);
    listen("other", 2);
    touch(began);
    claimer->onTouchBegan = nullptr;  // and the end never comes
    touch(began);
    touch(moved);
    EXPECT_EQ(take(), " claimer+0 other+0 other+0 other>0");
}

TEST_F(EventTest, KeysFollowTheSameOrder) {
    Scene* scene = runNewScene();
    Node* node = Node::create();
    scene->addChild(node);
    const auto hear = [&](const std::string& name) {
        KeyListener* listener = KeyListener::create();
        listener->onKeyReleased = [=](int key, Event* event) {
            heard += " " + name + std::to_string(key);
            // A listener of a node has a current target and stops the key; a fixed one has none
            // and lets it pass. So "node", in front of its scene, is the one that hears the first
            // release.
            if (event->getCurrentTarget()) event->stopPropagation();
        };
        listeners.pushBack(listener);
        return listener;
    };
    dispatcher->addFixedListener(hear("fixed"), 1);
    dispatcher->addSceneListener(hear("scene"), scene);
    dispatcher->addSceneListener(hear("node"), node);
    GLView* view = Director::getInstance()->getGLView();
    view->handleKey(EventDispatcher::keyBack, true);
    view->handleKey(EventDispatcher::keyBack, false);
    EXPECT_EQ(take(), " node6");
    node->removeFromParent();
    // Releases the node for good, so the next key must cope with a listener whose node is gone.
    AutoreleasePool::drain();
    dispatcher->removeListenersOf(scene);
    view->handleKey(EventDispatcher::keyBack, false);
    EXPECT_EQ(take(), " fixed6");
    dispatcher->setEnabled(false);
    view->handleKey(EventDispatcher::keyBack, false);
    dispatcher->setEnabled(true);
    EXPECT_EQ(take(), "");
}

TEST_F(EventTest, AListenerMayFreeItselfItsNodeAndItsFunction) {
    Scene* scene = runNewScene();
    auto* node = Node::create();
    scene->addChild(node);
    // Adopted and not put into the fixture's list, so that clearing this pointer in the handler
    // gives up the test's hold on the listener.
    auto listener = RefPtr<TouchListener>::adopt(new TouchListener);
    const std::string text = "a text that is too long to live inside its function";
    listener->onTouchBegan = [&, text](Touch*, Event* event) {
        // From here on the handler has let go of its function, its listener and its node. The
        // captured text and the event's target are still used below, so the dispatcher has to keep
        // all three alive until the call returns.
        listener->onTouchBegan = nullptr;
        dispatcher->removeListener(listener);
        listener = nullptr;
        node->removeFromParent();
        heard = text + std::to_string(event->getCurrentTarget() == node);
        return true;
    };
    dispatcher->addSceneListener(listener, node);
    // Leaves the scene as the holder of the node; otherwise the pool would keep it alive and the
    // test would prove little.
    AutoreleasePool::drain();
    touch(began);
    EXPECT_EQ(take(), text + "1");
    EXPECT_TRUE(scene->getChildren().empty());
    // The handler returned true, yet this end must not be sent to the listener that is gone.
    touch(ended);
}

// A listener registered already, a null listener and a null node raise one assertion each and
// change nothing. Taking the assertions keeps them from failing the test.
TEST_F(EventTest, RefusesWhatItCannotRegister) {
    TouchListener* listener = listen("a", 1);
    dispatcher->addFixedListener(listener, 2);
    dispatcher->addFixedListener(nullptr, 2);
    dispatcher->addSceneListener(listen("b"), nullptr);
    EXPECT_EQ(takeAsserts().size(), 3u);
    touch(began);
    EXPECT_EQ(take(), " a+0");
}

// Fixes the order of one frame: actions, updates, visiting nodes, running their commands, the
// event after drawing, the swap, and last the release of pooled objects.
TEST_F(EventTest, AFrameGoesFromTheFingerToThePool) {
    struct Drawn : Node {
        explicit Drawn(std::string& heard) : heard(heard) {
            command.func = [&heard] { heard += " command"; };
        }
        ~Drawn() override { heard += " pool"; }
        void update(float) override { heard += " update"; }
        void draw(Renderer* renderer, const Mat4&, uint32_t) override {
            heard += " visit";
            command.init(0);
            renderer->addCommand(&command);
        }
        std::string& heard;
        CallbackCommand command;
    };
    struct View : GLView {
        void swapBuffers() override { swapped(); }
        std::function<void()> swapped;
    };
    const auto view = RefPtr<View>::adopt(new View);
    Director::getInstance()->setGLView(view);
    Scene* scene = runNewScene();
    Node* node = new Drawn(heard);
    view->swapped = [&] {
        heard += " swap";
        // The pool now has the last reference, so the destructor's mark shows when the pool is
        // emptied.
        node->removeFromParent();
    };
    listeners.pushBack(
        dispatcher->addCustomListener(Director::EVENT_AFTER_DRAW, [&](Event*) { heard += " afterDraw"; }));
    listen("touch", 1)->onTouchBegan = [&](Touch*, Event*) {
        heard += " touch";
        // Update and action are set up before the node is in a scene, and still run in the very
        // next frame.
        node->scheduleUpdate();
        node->runAction(CallFunction::create([&] { heard += " action"; }));
        scene->addChild(node);
        node->autorelease();
        return false;
    };
    touch(began);
    Director::getInstance()->mainLoop(0.1f);
    EXPECT_EQ(take(), " touch action update visit command afterDraw swap pool");
}
