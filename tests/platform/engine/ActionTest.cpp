/*
 * Drives actions on nodes and checks the values and callbacks they produce. Some tests give an
 * action to a node with runAction and advance the director frame by frame, where the first frame
 * counts as zero time; others call startWithTarget and step themselves, where the first step
 * counts in full. The fixture's scene holds the nodes, and results are read from the node, from a
 * log of calls or from the values a tween delivers.
 */
#include "engine/Actions.h"

#include "EngineTest.h"

using namespace engine;

namespace {

constexpr float frame = 1 / 60.f;

struct Tweened : Node, TweenDelegate {
    void updateTweenAction(float value, const std::string& key) override {
        keys = key;
        values.push_back(value);
        if (hook) hook();
    }
    std::vector<float> values;
    std::string keys;
    std::function<void()> hook;
};

class Actions : public testing::Test {
protected:
    // An action's first frame passes no time, so n frames advance a new one by (n - 1) * dt.
    void run(int frames, float dt = frame) {
        for (int i = 0; i < frames; ++i) Director::getInstance()->mainLoop(dt);
    }
    Tweened* addTweened() {
        auto* node = new Tweened;
        scene->addChild(node);
        // The scene now holds its own reference, so the one from new is given up; the pointer
        // stays good while the scene keeps the node.
        node->release();
        return node;
    }

    Scene* scene = runNewScene();
    Node* node = [this] {
        Node* child = Node::create();
        scene->addChild(child);
        return child;
    }();
};

}  // namespace

TEST_F(Actions, TheFirstStepHasNoTime) {
    node->runAction(Sequence::create({ScaleTo::create(0, 2), Delay::create(1)}));
    EXPECT_EQ(node->getScale(), 1);
    run(1);
    EXPECT_EQ(node->getScale(), 2);

    Tweened* tweened = addTweened();
    tweened->runAction(Tween::create(0, "k", 0, 1));
    run(3);
    // Without a duration the tween reports its end once, and the two later frames add nothing.
    EXPECT_EQ(tweened->values, std::vector<float>{1});

    tweened->values.clear();
    tweened->runAction(Tween::create(0.5f, "volume", 0, 1));
    run(40);
    // Half a second is 30 frames, plus the first at time zero. Entry 29 is at 29 / 30 = 0.9667.
    ASSERT_EQ(tweened->values.size(), 31u);
    EXPECT_EQ(tweened->values[0], 0);
    EXPECT_NEAR(tweened->values[29], 0.9667, 1e-4);
    EXPECT_EQ(tweened->values[30], 1);
    EXPECT_EQ(tweened->keys, "volume");
}

TEST_F(Actions, ASequenceRunsAllThatALongFrameMakesDue) {
    std::string calls;
    const auto call = [&](char letter) { return CallFunction::create([&calls, letter] { calls += letter; }); };
    auto* sequence = Sequence::create({Delay::create(0.1f), call('a'), Delay::create(0.1f), call('b')});
    sequence->startWithTarget(node);
    sequence->step(0.5f);
    EXPECT_EQ(calls, "ab");
    EXPECT_TRUE(sequence->isDone());

    calls.clear();
    sequence->startWithTarget(node);
    sequence->step(0.1f);
    EXPECT_EQ(calls, "a");
    sequence->step(0.05f);
    EXPECT_EQ(calls, "a");

    // What is left of a frame goes on into what comes next, at any depth.
    calls.clear();
    auto* inner = Sequence::create({MoveTo::create(0.25f, {1, 0}), call('i')});
    auto* outer = Sequence::create({inner, call('o'), MoveTo::create(1, {2, 0})});
    outer->startWithTarget(node);
    // 0.25 of the step finishes the inner move at x = 1, and 0.5 is left for the outer one: 1 +
    // 0.5 * (2 - 1) = 1.5.
    outer->step(0.75f);
    EXPECT_EQ(calls, "io");
    EXPECT_EQ(node->getPosition(), Vec2(1.5f, 0));
}

TEST_F(Actions, StockActionsReachTheirEndsExactly) {
    node->setPosition(10, 20);
    node->setScale(3, 4);
    node->setOpacity(100);
    node->runAction(MoveTo::create(0.3f, {0.1f, 0.7f}));
    node->runAction(ScaleTo::create(0.3f, 0.1f, 0.7f));
    node->runAction(FadeTo::create(0.3f, 33));
    // Ten frames pass 9 / 60 = 0.15 seconds, half of each action. Opacity is then 100 - 33.5 =
    // 66.5, cut to 66.
    run(10);
    EXPECT_NEAR(node->getPosition().x, 5.05f, 0.01);
    EXPECT_EQ(node->getOpacity(), 66);
    // By now 19 / 60 seconds have passed, more than 0.3, so the ends must be hit exactly, without
    // rounding left from interpolation.
    run(10);
    EXPECT_EQ(node->getPosition(), Vec2(0.1f, 0.7f));
    EXPECT_EQ(node->getScaleX(), 0.1f);
    EXPECT_EQ(node->getScaleY(), 0.7f);
    EXPECT_EQ(node->getOpacity(), 33);
    node->runAction(FadeIn::create(0.1f));
    run(8);
    EXPECT_EQ(node->getOpacity(), 255);
    node->runAction(FadeOut::create(0.1f));
    run(8);
    EXPECT_EQ(node->getOpacity(), 0);

    node->setPosition(0, 0);
    node->runAction(MoveBy::create(0.3f, {10, 0}));
    node->runAction(MoveBy::create(0.3f, {0, 10}));
    run(20);
    EXPECT_TRUE(node->getPosition().fuzzyEquals({10, 10}, 1e-4f));
}

TEST_F(Actions, EasingShapesAWholeSequence) {
    auto* eased = EaseIn::create(Sequence::create({MoveTo::create(1, {4, 0}), MoveTo::create(1, {8, 0})}), 2);
    eased->startWithTarget(node);
    // Half the time, squared by the rate 2, is a quarter: 0.5 of the 2 seconds, which is half of
    // the first move.
    eased->step(1);
    EXPECT_EQ(node->getPositionX(), 2);  // a quarter of the way
    eased->step(1);
    EXPECT_EQ(node->getPositionX(), 8);
    EXPECT_TRUE(eased->isDone());
}

TEST_F(Actions, RepeatsWithoutLosingTime) {
    int rounds = 0;
    auto* round = Sequence::create({Delay::create(0.25f), CallFunction::create([&] { ++rounds; })});
    Action* forever = node->runAction(RepeatForever::create(round));
    run(1);
    // Four rounds of 0.25 fit into 1.125; the 0.125 left over must be kept, so that the next 0.125
    // completes the fifth.
    run(1, 1.125f);
    EXPECT_EQ(rounds, 4);
    run(1, 0.125f);
    EXPECT_EQ(rounds, 5);
    node->stopAction(forever);
    run(1, 1);
    EXPECT_EQ(rounds, 5);

    node->runAction(RepeatForever::create(Sequence::create({CallFunction::create([&] { ++rounds; })})));
    run(2);  // a round without duration must not hang
    EXPECT_EQ(rounds, 7);
}

TEST_F(Actions, VisibilityAndRemoval) {
    node->runAction(Sequence::create({Hide::create(), Delay::create(0), Show::create(), ToggleVisibility::create()}));
    run(1);
    EXPECT_FALSE(node->isVisible());
    node->setVisible(true);
    // Each of the two blinks takes 0.5 seconds, hidden in its first half and shown in its second.
    // Stopping restores the visibility.
    Action* blink = node->runAction(Blink::create(1, 2));
    run(1);
    EXPECT_FALSE(node->isVisible());
    run(1, 0.25f);
    EXPECT_TRUE(node->isVisible());
    run(1, 0.25f);
    EXPECT_FALSE(node->isVisible());
    node->stopAction(blink);
    EXPECT_TRUE(node->isVisible());

    bool after = false;
    // Keeps the node alive for the checks once the scene has let go of it.
    const RefPtr<Node> kept(node);
    node->runAction(Sequence::create({RemoveSelf::create(), CallFunction::create([&] { after = true; })}));
    run(2);
    EXPECT_EQ(node->getParent(), nullptr);
    EXPECT_FALSE(after);  // the clean-up stopped the sequence
}

TEST_F(Actions, AStoppedActionHasNoTarget) {
    const RefPtr<Action> ended(node->runAction(Delay::create(0.1f))), stopped(node->runAction(Delay::create(9)));
    stopped->setTag(5);
    EXPECT_EQ(stopped->getTarget(), node);
    EXPECT_EQ(node->getActionByTag(5), stopped);
    // An action that already runs is refused with an assert and keeps its target.
    node->runAction(stopped);
    EXPECT_EQ(takeAsserts().size(), 1u);
    EXPECT_EQ(node->runAction(nullptr), nullptr);
    EXPECT_EQ(takeAsserts().size(), 1u);
    run(1);
    run(1, 0.2f);
    EXPECT_EQ(ended->getTarget(), nullptr);
    Node::create()->stopAction(stopped);  // another's
    EXPECT_EQ(stopped->getTarget(), node);
    node->stopActionByTag(5);
    EXPECT_EQ(stopped->getTarget(), nullptr);
    EXPECT_EQ(stopped->getReferenceCount(), 1u);
}

TEST_F(Actions, OthersMaySayThemselvesWhenTheyAreDone) {
    struct Count : Action {
        void step(float) override { ++steps; }
        bool isDone() const override { return steps == 3; }
        int steps = 0;
    };
    const auto count = RefPtr<Count>::adopt(new Count);
    node->runAction(count);
    run(5);
    EXPECT_EQ(count->steps, 3);
    EXPECT_EQ(count->getTarget(), nullptr);
}

TEST_F(Actions, ATweenMayReplaceItself) {
    Tweened* tweened = addTweened();
    RefPtr<Action> current(tweened->runAction(Tween::create(1, "a", 0, 1)));
    tweened->hook = [&] {
        tweened->hook = nullptr;
        tweened->stopAction(current);
        current = tweened->runAction(Tween::create(1, "b", 5, 6));
    };
    run(1);
    EXPECT_EQ(tweened->values, std::vector<float>{0});
    // The tween started by the hook waits for this frame, and the stopped one must not add another
    // value.
    run(1);
    EXPECT_EQ(tweened->values, (std::vector<float>{0, 5}));
    EXPECT_EQ(tweened->keys, "b");

    tweened->hook = [&] { tweened->removeFromParent(); };  // and even end its node
    run(2);
    EXPECT_EQ(current->getTarget(), nullptr);
}

TEST_F(Actions, AnythingMayChangeDuringAStep) {
    std::vector<Node*> others;
    for (int i = 0; i < 10; ++i) {
        others.push_back(Node::create());
        scene->addChild(others.back());
    }
    int late = 0;
    for (int i = 0; i < 10; ++i) {
        // Nodes 0, 2, 4, 6 and 8 get their turn, each removing its odd neighbour first, which
        // makes five late calls. Of those, 0 and 6 also remove themselves, so 2, 4, 8 and the
        // fixture's node remain.
        others[i]->runAction(CallFunctionWithNode::create([&, i](Node* self) {
            EXPECT_EQ(self, others[i]);
            if (i % 2 == 0) others[i + 1]->removeFromParent();  // its action has not had its turn
            if (i % 3 == 0) self->removeFromParent();
            node->runAction(CallFunction::create([&] { ++late; }));
        }));
    }
    run(1);
    EXPECT_EQ(late, 0);  // what a step starts waits for the next frame
    run(1);
    EXPECT_EQ(late, 5);
    EXPECT_EQ(scene->getChildren().size(), 4u);
}

TEST_F(Actions, CopiesAndReversals) {
    const auto endOf = [&](Action* action) {
        node->setPosition(0, 0);
        action->startWithTarget(node);
        action->step(10);
        return node->getPosition();
    };
    auto* path = Sequence::create({MoveBy::create(1, {1, 0}), Delay::create(1), MoveBy::create(1, {0, 2})});
    EXPECT_EQ(endOf(path->clone()), Vec2(1, 2));
    EXPECT_EQ(endOf(path->reverse()), Vec2(-1, -2));
    // A move to a fixed place knows no way back, so the sequence holding it has no reverse either.
    EXPECT_EQ(Sequence::create({MoveTo::create(1, {1, 0})})->reverse(), nullptr);
    EXPECT_EQ(Action().clone(), nullptr);
}
