/*
 * Tests animations that are stepped by hand with forceAnimate, by the time of the wall clock. The
 * fixture replaces the clock with now, which animateAfter moves before it steps, and counts drawn
 * frames in the view. Steps take effect between startForceAnimate and finishForceAnimation, and
 * finishing also forgets the actions.
 */
#include <gtest/gtest.h>

#include "Utils/Screen/ScreenUtils.h"
#include "Utils/TimeUtils.h"
#include "engine/Actions.h"
#include "support/Scene.h"

using namespace engine;
using namespace GameUtils;

namespace {

struct CountingView : GLView {
    void swapBuffers() override { ++frames; }
    int frames = 0;
};

class ForcedAnimationTest : public testing::Test {
protected:
    ForcedAnimationTest() {
        TimeUtils::wallClock = [] { return now; };
        Director::getInstance()->setGLView(view);
    }
    ~ForcedAnimationTest() override {
        finishForceAnimation();
        TimeUtils::wallClock = nullptr;
    }
    static void animateAfter(double seconds) {
        now += seconds;
        forceAnimate();
    }

    // Static, because the clock is a lambda without a capture; it runs on from test to test.
    inline static double now = 1.7e9;
    const RefPtr<CountingView> view = RefPtr<CountingView>::adopt(new CountingView);
    RefPtr<Node> node = Node::create();
};

TEST_F(ForcedAnimationTest, StepsByTheWallClockAndDrawsBetweenStartAndFinish) {
    runNewScene();
    addActionToForceAnimation(node, MoveTo::create(2, {0, 100}));
    // The second action replaces the first on the same node: y stays 0 below.
    addActionToForceAnimation(node, MoveTo::create(2, {100, 0}));
    animateAfter(1);
    EXPECT_EQ(view->frames, 0);

    startForceAnimate();
    animateAfter(0.5);
    EXPECT_EQ(node->getPosition(), Vec2(25, 0));
    // A clock set back moves nothing, but the next step counts from the new time: half a second
    // later 25 becomes 50.
    animateAfter(-60);
    EXPECT_EQ(node->getPosition(), Vec2(25, 0));
    animateAfter(0.5);
    EXPECT_EQ(node->getPosition(), Vec2(50, 0));

    finishForceAnimation();
    animateAfter(0.5);
    EXPECT_EQ(view->frames, 3);
    startForceAnimate();
    animateAfter(0.5);
    EXPECT_EQ(node->getPosition(), Vec2(50, 0));
}

TEST_F(ForcedAnimationTest, LetsGoOfActionsThatEndedOrLostTheirNode) {
    const RefPtr<IntervalAction> ending = MoveTo::create(1, {100, 0}), orphan = MoveTo::create(9, {100, 0});
    startForceAnimate();
    addActionToForceAnimation(node, ending);
    // The pool alone holds this node, so draining it leaves the action without one.
    addActionToForceAnimation(Node::create(), orphan);
    AutoreleasePool::drain();
    animateAfter(5);  // there is no scene to draw
    EXPECT_EQ(node->getPosition(), Vec2(100, 0));
    EXPECT_EQ(orphan->getReferenceCount(), 1u);
    EXPECT_EQ(ending->getReferenceCount(), 2u) << "ours and the engine's";
}

TEST_F(ForcedAnimationTest, AnActionMayFinishItAllAndFreeItsNode) {
    RefPtr<Node> other = Node::create();
    int calls = 0;
    const auto finish = [&] {
        ++calls;
        finishForceAnimation();
        node = other = nullptr;
    };
    startForceAnimate();
    // The first callback ends the animation and lets go of both nodes while the step is still
    // running, so the second must not be called.
    for (Node* each : {node.get(), other.get()}) {
        addActionToForceAnimation(each, Sequence::create({CallFunction::create(finish), Delay::create(9)}));
    }
    AutoreleasePool::drain();
    animateAfter(1);
    EXPECT_EQ(calls, 1);
}

}  // namespace
