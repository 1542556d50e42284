// Everything that the engine calls changes everything else: nodes, actions, schedules and listeners come and go from
// inside each other's callbacks. The sanitizers watch; what is left must be found whole, and go.

#include <random>

#include "EngineTest.h"
#include "engine/Actions.h"
#include "engine/Scheduler.h"
#include "engine/Widget.h"

using namespace engine;

namespace {

// The parameter seeds the random generator, so a failing seed draws the same numbers again when it
// is run alone.
class Turmoil : public testing::TestWithParam<unsigned> {
protected:
    // Enters itself in alive when built and leaves it when destroyed, so the list's plain pointers
    // refer to living nodes. Every callback it overrides leads back into act(), which is how
    // changes come to happen inside other changes.
    struct Member : Node, TweenDelegate {
        explicit Member(Turmoil& turmoil) : turmoil(turmoil) { turmoil.alive.push_back(this); }
        ~Member() override {
            // It must leave the list before act() runs. Otherwise anyone() could draw this
            // half-destroyed node and a RefPtr would be taken to it.
            turmoil.alive.erase(std::find(turmoil.alive.begin(), turmoil.alive.end(), this));
            turmoil.act();
        }
        void onEnter() override {
            Node::onEnter();
            turmoil.act();
        }
        void onExit() override {
            Node::onExit();
            turmoil.act();
        }
        void update(float) override { turmoil.act(); }
        void updateTweenAction(float, const std::string&) override { turmoil.act(); }
        Turmoil& turmoil;
    };

    int draw(int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); }
    // Falls back to the scene while no member lives. The pointer carries no ownership, so act()
    // wraps it at once.
    Node* anyone() {
        return alive.empty() ? scene.get() : alive[static_cast<size_t>(draw(static_cast<int>(alive.size())))];
    }

    void act() {
        // Depths 0 to 3 pass, so at most four calls nest and the fifth returns. The flag stops the
        // turmoil during the final clearing, when destructors and onExit() still call here.
        if (depth > 3 || over) return;
        ++depth;
        ++acts;
        const auto call = [this] { act(); };
        // Holds the node through the whole step, because the calls below may drop its last other
        // reference.
        const RefPtr<Node> node(anyone());
        EventDispatcher* dispatcher = node->getEventDispatcher();
        // Three of the nineteen numbers add a member, so the tree tends to grow again after
        // removals.
        switch (draw(19)) {
            case 0:
            case 1:
            case 2:
                // Counts living members, including those without a parent, so detached ones use up
                // the limit too.
                if (alive.size() < 60) {
                    const auto child = RefPtr<Member>::adopt(new Member(*this));
                    (draw(2) ? node.get() : scene.get())->addChild(child, draw(5) - 2);
                }
                break;
            case 3:
                node->removeFromParentAndCleanup(draw(2));
                break;
            case 4:
                if (draw(4) == 0) node->removeAllChildren();
                break;
            case 5: {
                // May be the same node or one below it. If the child is then refused, it stays
                // without a parent and lives only as long as something holds it.
                const RefPtr<Node> other(anyone());
                node->removeFromParentAndCleanup(false);
                other->addChild(node);  // refused where it would break the tree
                break;
            }
            case 6:
                node->runAction(Tween::create(0.1f, "", 0, 1));
                break;
            case 7:
                // Lasts 0.05 + 0.1 = 0.15 seconds, about nine frames. The second call runs just
                // before the node removes itself, so it may already have stopped or removed it.
                node->runAction(
                    Sequence::create({Delay::create(0.05f), CallFunction::create(call), Blink::create(0.1f, 2),
                                      CallFunction::create(call), RemoveSelf::create(draw(2))}));
                break;
            case 8:
                node->stopAllActions();
                break;
            case 9:
                node->scheduleUpdate();
                break;
            case 10:
                // Only the keys "0", "1" and "2" exist, so a new schedule often meets one with the
                // same key, and unschedule() below often finds something to remove.
                node->schedule([this](float) { act(); }, std::to_string(draw(3)), 0.02f);
                break;
            case 11:
                draw(2) ? node->unscheduleAll() : node->unschedule(std::to_string(draw(3)));
                break;
            case 12:
                draw(2) ? node->pause() : node->resume();
                break;
            case 13: {
                TouchListener* listener = TouchListener::create();
                listener->onTouchBegan = [this](Touch*, Event*) {
                    act();
                    return draw(2) == 0;
                };
                listener->onTouchMoved = listener->onTouchEnded = [this](Touch*, Event*) { act(); };
                listener->setSwallowTouches(draw(4) == 0);
                if (draw(2)) {
                    dispatcher->addSceneListener(listener, node);
                } else {
                    dispatcher->addFixedListener(listener, draw(5) - 2, node);
                }
                listeners.pushBack(listener);
                break;
            }
            case 14:
                if (!listeners.empty()) {
                    // Keeps the listener alive after the vector lets go of it, until the
                    // dispatcher has removed it. It may be gone from the dispatcher already,
                    // through removeListenersOf().
                    const RefPtr<EventListener> listener(listeners.at(0));
                    listeners.erase(0);
                    dispatcher->removeListener(listener);
                }
                break;
            case 15:
                dispatcher->removeListenersOf(node);
                break;
            case 16:
                // Sends finger 0 or 1 together with finger 2, with any code from 0 to 3 and
                // whether or not these fingers are down, often from inside another touch.
                touch(draw(4), {draw(2), 2});
                break;
            case 17:
                // Zero, one draw in three, switches the dispatcher off. A later draw may switch it
                // on again.
                dispatcher->setEnabled(draw(3));
                break;
            case 18: {
                Widget* widget = Widget::create();
                widget->setTouchEnabled(true);
                widget->setContentSize({100, 1000});
                widget->setClickListener([this](RefCounted* sender) {
                    if (draw(2)) static_cast<Widget*>(sender)->removeFromParent();
                    act();
                });
                // Widgets are not in alive, so their number is limited by the scene's children
                // instead.
                if (scene->getChildren().size() < 60) scene->addChild(widget);
                break;
            }
        }
        --depth;
    }

    void touch(int code, const std::vector<int>& ids) {
        // Two entries are enough, as no caller passes more than two ids.
        const float places[] = {5, 5};
        Director::getInstance()->getGLView()->handleTouches(static_cast<EventTouch::Code>(code),
                                                            static_cast<int>(ids.size()), ids.data(), places, places);
    }

    std::mt19937 random{GetParam()};
    std::vector<Node*> alive;
    RefVector<EventListener> listeners;
    int depth = 0, acts = 0;
    bool over = false;
    // Declared last and so destroyed first, while the list and the counters that a member's
    // destructor uses still exist.
    RefPtr<Scene> scene{runNewScene()};
};

}  // namespace

TEST_P(Turmoil, LeavesNothingBehind) {
    Director* director = Director::getInstance();
    const auto view = RefPtr<GLView>(GLView::create(""));
    director->setGLView(view);
    for (int frame = 0; frame < 600; ++frame) {
        touch(frame % 3, {0});
        act();
        director->mainLoop(1 / 60.f);
        for (Node* node : alive) {
            // No callback runs in this loop, so the list holds still. A node must run exactly when
            // it has a running parent, and that parent must list it as a child.
            ASSERT_EQ(node->isRunning(), node->getParent() && node->getParent()->isRunning());
            ASSERT_TRUE(!node->getParent() || node->getParent()->getChildren().getIndex(node) >= 0);
        }
    }
    // Random calls may raise assertions. They are dropped here, or the listener in main.cpp would
    // report them as failures.
    takeAsserts();
    director->getEventDispatcher()->setEnabled(true);
    // The loop itself makes 600 calls, so a larger count shows that the callbacks did their part.
    EXPECT_GT(acts, 2000);
    // Must be set before anything is released, or the destructors would add new nodes during the
    // clearing.
    over = true;
    listeners.clear();
    scene->removeAllChildren();
    director->runWithScene(nullptr);
    AutoreleasePool::drain();
    EXPECT_TRUE(alive.empty());
    // Only the fixture's own reference may be left.
    EXPECT_EQ(scene->getReferenceCount(), 1u);
}

// The end of the range is excluded, so the seeds are 1 to 5.
INSTANTIATE_TEST_SUITE_P(Seeds, Turmoil, testing::Range(1u, 6u));
