/*
 * Builds small node trees and checks how they draw, refuse bad children, look up names, transform
 * points, cascade opacity, enter and leave, and drive actions and schedules. Recording nodes
 * append to one shared list when they are drawn, enter, exit or are destroyed, and tests compare
 * that list with the expected order. The drawing helper empties the list before and after a visit;
 * tests of entering and leaving clear or exchange it themselves, because late destructors write to
 * it too.
 */
#include "engine/Node.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "EngineTest.h"
#include "engine/Actions.h"

using namespace engine;

namespace {

using Lines = std::vector<std::string>;

Lines lines;  // outlives the nodes, which go after their test

// Tells what happens to it, and does something on the way when told to.
struct Teller : Node {
    // The reference that new gives goes to the pool here, so a test may add a Teller to a parent
    // without releasing it. It lives on while the pool or a parent holds it.
    explicit Teller(std::string letter) : letter(std::move(letter)) { autorelease(); }
    ~Teller() override { lines.push_back(letter + " gone"); }
    void draw(Renderer*, const Mat4&, uint32_t drawFlags) override {
        lines.push_back(letter);
        flags = drawFlags;
    }
    void onEnter() override {
        // The base call enters the children first, so their lines come before this one. The hook
        // runs last, with the line already written, and may change the tree.
        Node::onEnter();
        lines.push_back(letter + " enter");
        if (entering) entering();
    }
    void onExit() override {
        Node::onExit();
        lines.push_back(letter + " exit");
        if (exiting) exiting();
    }
    std::string letter;
    uint32_t flags = 0;
    std::function<void()> entering, exiting;
};

Lines drawn(Node* node) {
    lines.clear();
    node->visit(Director::getInstance()->getRenderer(), Mat4(), 0);
    return std::exchange(lines, {});
}

void expectNear(const Vec2& actual, const Vec2& expected) {
    EXPECT_TRUE(actual.fuzzyEquals(expected, 1e-4f)) << actual.x << ", " << actual.y;
}

}  // namespace

TEST(Node, ChildrenDrawByZAndArrival) {
    lines.clear();
    auto* parent = new Teller("P");
    auto *a = new Teller("A"), *b = new Teller("B"), *c = new Teller("C");
    parent->addChild(a);
    parent->addChild(b);
    parent->addChild(c, -1);
    EXPECT_EQ(drawn(parent), (Lines{"C", "P", "A", "B"}));

    a->retain();
    a->removeFromParent();
    parent->addChild(a);
    a->release();
    EXPECT_EQ(drawn(parent), (Lines{"C", "P", "B", "A"}));

    // At z 3 B comes after A. Back at 0 they tie again, and B goes first because A was added anew
    // after it.
    b->setLocalZOrder(3);
    EXPECT_EQ(drawn(parent), (Lines{"C", "P", "A", "B"}));
    b->setLocalZOrder(0);  // no new arrival
    EXPECT_EQ(drawn(parent), (Lines{"C", "P", "B", "A"}));

    // The distance between these values overflows an int, so a sort that subtracts one z from
    // another would get the order wrong.
    a->setLocalZOrder(2147483643);
    c->setLocalZOrder(std::numeric_limits<int>::min());
    b->setLocalZOrder(-1000);
    EXPECT_EQ(drawn(parent), (Lines{"C", "B", "P", "A"}));

    b->setVisible(false);
    EXPECT_EQ(drawn(parent), (Lines{"C", "P", "A"}));
    parent->setVisible(false);
    EXPECT_EQ(drawn(parent), Lines());
    EXPECT_FALSE(a->isVisibleInTree());
}

TEST(Node, AddingKeepsWhatTheShorterFormsLeaveOut) {
    Node *parent = Node::create(), *child = Node::create();
    child->setLocalZOrder(7);
    child->setTag(3);
    parent->addChild(child);
    EXPECT_EQ(child->getLocalZOrder(), 7);
    EXPECT_EQ(child->getTag(), 3);
    child->retain();
    child->removeFromParent();
    parent->addChild(child, 8);
    EXPECT_EQ(child->getLocalZOrder(), 8);
    EXPECT_EQ(parent->getChildByTag(3), child);
    child->release();
}

TEST(Node, RefusesChildrenThatWouldBreakTheTree) {
    Node *root = Node::create(), *child = Node::create(), *other = Node::create();
    root->addChild(child);
    // Four calls are refused with one assert each: a null child, a child that has a parent, an
    // ancestor that would close a cycle, and the node itself. No refused call may leave a
    // reference behind.
    root->addChild(nullptr);
    other->addChild(child);
    child->addChild(root);
    root->addChild(root);
    EXPECT_EQ(takeAsserts().size(), 4u);
    EXPECT_EQ(child->getParent(), root);
    EXPECT_EQ(root->getParent(), nullptr);
    EXPECT_TRUE(other->getChildren().empty());
    other->removeChild(child);  // a stranger
    other->removeChild(nullptr);
    EXPECT_EQ(child->getParent(), root);
    EXPECT_EQ(child->getReferenceCount(), 2u);  // the pool's and the parent's
}

TEST(Node, FindsByNameAndId) {
    Node *root = Node::create(), *a = Node::create(), *below = Node::create(), *b = Node::create();
    root->setName("x");
    root->setNodeId(1);
    below->setName("x");
    b->setName("x");
    b->setNodeId(1);
    root->addChild(a);
    a->addChild(below);
    root->addChild(b);
    // The search by name goes depth first through the descendants and skips the start node, so
    // below is found before b although root is called x too. getChildByName looks at direct
    // children alone, and the search by id begins with the node itself.
    EXPECT_EQ(root->findByName("x"), below);
    EXPECT_EQ(root->getChildByName("x"), b);
    EXPECT_EQ(root->findByNodeId(1), root);
    EXPECT_EQ(a->findByNodeId(1), nullptr);
}

TEST(Node, AnOverrideMayRouteOneFormIntoAnother) {
    struct Routed : Node {
        using Node::setPosition;
        // Forwarding through the virtual call works as long as the base version does not call back
        // into this form; otherwise the two would recurse without end.
        void setPosition(float x, float y) override { setPosition(Vec2(x, y)); }
        void setPosition(const Vec2& value) override {
            ++writes;
            Node::setPosition(value);
        }
        void setScale(float value) override { setScale(value, value); }
        void setScale(float x, float y) override {
            ++writes;
            Node::setScale(x, y);
        }
        int writes = 0;
    } node;
    node.setPosition(1, 2);
    EXPECT_EQ(node.getPosition(), Vec2(1, 2));
    node.setPosition(Vec2(3, 4));
    EXPECT_EQ(node.getPosition(), Vec2(3, 4));
    node.setScale(5);
    EXPECT_EQ(node.getScaleY(), 5);
    EXPECT_EQ(node.writes, 3);
}

TEST(Node, TheAnchorPointLandsOnThePosition) {
    struct Other : Node {  // as labels do
        // The transform must use the size that was set, not this virtual answer. With 100 by 100
        // and an anchor of one half, the origin would land on (30 - 50, 40 - 50) = (-20, -10).
        const Size& getContentSize() const override { return told; }
        Size told{100, 100};
    } node;
    node.setAnchorPoint({0.5f, 0.5f});
    node.setPosition(30, 40);
    expectNear(node.convertToWorldSpace({}), {30, 40});  // the size is (0,0), whatever it tells
    node.setContentSize({20, 10});
    expectNear(node.convertToWorldSpace({10, 5}), {30, 40});
    expectNear(node.convertToWorldSpaceAR({}), {30, 40});
    expectNear(node.convertToNodeSpaceAR({31, 40}), {1, 0});
    EXPECT_TRUE(node.getBoundingBox().fuzzyEquals({20, 35, 20, 10}, 1e-4f));
    // Moves the anchor in points and leaves the fraction alone, so the origin now sits on the
    // position.
    node.setAnchorPointInPoints({0, 0});
    EXPECT_EQ(node.getAnchorPoint(), Vec2(0.5f, 0.5f));
    expectNear(node.convertToWorldSpace({}), {30, 40});
}

TEST(Node, RotatesAndSkewsClockwise) {
    Node node;
    node.setRotation(90);
    expectNear(node.convertToWorldSpace({1, 0}), {0, -1});
    // Frame animations mirror a picture this way.
    Node mirrored;
    node.setRotation(30);
    // Skew X turns the y axis, skew Y the x axis. For (1, 0) the rotation by 30 gives (0.87, -0.5)
    // and the skew by 150 gives (-0.87, -0.5), the same point mirrored in x.
    mirrored.setRotationSkewX(-30);
    mirrored.setRotationSkewY(150);
    for (const Vec2& p : {Vec2(1, 0), Vec2(0, 1)}) {
        const Vec2 a = node.convertToWorldSpace(p), b = mirrored.convertToWorldSpace(p);
        expectNear(b, {-a.x, a.y});
    }
    node.setRotation(90);
    node.setScale(2, 3);
    expectNear(node.convertToWorldSpace({1, 1}), {3, -2});  // scaled first
}

TEST(Node, AQuaternionReplacesTheRotationUntilTheNext) {
    Node node;
    node.setRotation(90);
    const Quaternion same = node.getRotationQuat();
    node.setRotation(0);
    node.setRotationQuat(same);
    expectNear(node.convertToWorldSpace({1, 0}), {0, -1});
    node.setRotation(180);
    expectNear(node.convertToWorldSpace({1, 0}), {-1, 0});

    // This applies after the node's own transform: (1, 0) goes to (9, 0), then 2 * 9 + 5 = 23.
    // Applied before it, the result would be 10 - 7 = 3.
    const AffineTransform wider{2, 0, 0, 1, 5, 0};
    node.setPosition(10, 0);
    node.setAdditionalTransform(&wider);
    expectNear(node.convertToWorldSpace({1, 0}), {23, 0});
    node.setAdditionalTransform(nullptr);
    expectNear(node.convertToWorldSpace({1, 0}), {9, 0});
}

TEST(Node, ANodeWithoutScaleIsNeverHit) {
    Node *parent = Node::create(), *child = Node::create();
    parent->setScale(0);
    parent->addChild(child);
    child->setContentSize({1e30f, 1e30f});
    // A scale of zero has no inverse, so the result just has to miss even this huge rectangle.
    // Falling back to (0, 0) would count as a hit.
    EXPECT_FALSE(Rect(-1e30f, -1e30f, 2e30f, 2e30f).containsPoint(child->convertToNodeSpace({0, 0})));
}

TEST(Node, VisitPassesTheTransformThatConversionsUse) {
    struct Looker : Node {
        void draw(Renderer*, const Mat4& transform, uint32_t) override {
            EXPECT_TRUE(Director::getInstance()->getMatrix() == transform);
            seen = transform;
        }
        Mat4 seen;
    };
    Node root, *middle = Node::create();
    auto child = RefPtr<Looker>::adopt(new Looker);
    root.addChild(middle);
    middle->addChild(child);
    root.setPosition(100, 50);
    root.setScale(2);
    middle->setRotation(33);
    middle->setContentSize({8, 6});
    middle->setAnchorPoint({1, 0.5f});
    child->setRotationSkewX(20);
    child->setPosition(7, 8);
    for (const bool turned : {false, true}) {
        if (turned) middle->setRotationQuat(Quaternion({1, 1, 0}, 1));
        root.visit(Director::getInstance()->getRenderer(), Mat4(), 0);
        for (const Vec2& p : {Vec2(), Vec2(3, 4)}) expectNear(child->seen.apply(p), child->convertToWorldSpace(p));
    }
}

TEST(Node, DrawHearsWhetherItMovedSinceItWasLastDrawn) {
    lines.clear();
    auto *parent = new Teller("P"), *child = new Teller("A");
    parent->addChild(child);
    const auto movedFlag = [&] {
        drawn(parent);
        return child->flags & Node::flagTransform;
    };
    EXPECT_TRUE(movedFlag());
    EXPECT_FALSE(movedFlag());
    child->setVisible(false);
    // The parent moves while the child is hidden, and the next draw uses up the parent's change.
    // The child must still hear of it once it is shown, although nothing moves in between.
    parent->setPosition(1, 1);
    movedFlag();
    child->setVisible(true);
    EXPECT_TRUE(movedFlag());
    EXPECT_FALSE(movedFlag());
    child->setContentSize({1, 1});
    EXPECT_TRUE(movedFlag());
    EXPECT_FALSE(movedFlag());
}

TEST(Node, OpacityAndColourCascade) {
    Node *parent = Node::create(), *child = Node::create(), *late = Node::create();
    parent->setOpacity(128);
    parent->setColor({255, 100, 0});
    child->setOpacity(128);
    child->setColor({10, 255, 200});
    parent->addChild(child);
    EXPECT_EQ(child->getDisplayedOpacity(), 128);
    parent->setCascadeOpacityEnabled(true);
    parent->setCascadeColorEnabled(true);
    parent->addChild(late);
    // 128 * 128 / 255 is about 64. Colour is multiplied per channel in the same way: 255 * 100 /
    // 255 = 100 for green and 200 * 0 / 255 = 0 for blue.
    EXPECT_EQ(child->getDisplayedOpacity(), 64);
    EXPECT_EQ(child->getOpacity(), 128);
    EXPECT_EQ(child->getDisplayedColor(), Color3(10, 100, 0));
    EXPECT_EQ(late->getDisplayedOpacity(), 128);
    child->setOpacity(255);
    EXPECT_EQ(child->getDisplayedOpacity(), 128);
    parent->setOpacity(10);
    EXPECT_EQ(late->getDisplayedOpacity(), 10);
    parent->setCascadeOpacityEnabled(false);
    EXPECT_EQ(late->getDisplayedOpacity(), 255);

    const RefPtr<Node> moved(late);
    late->removeFromParent();
    Node::create()->addChild(late);
    EXPECT_EQ(late->getDisplayedColor(), Color3(255, 255, 255));
}

TEST(Node, EntersAndLeavesWithItsSubtree) {
    lines.clear();
    Scene* scene = runNewScene();
    auto *a = new Teller("A"), *b = new Teller("B");
    a->addChild(b);
    EXPECT_EQ(lines, Lines());
    scene->addChild(a);
    EXPECT_EQ(std::exchange(lines, {}), (Lines{"B enter", "A enter"}));  // each tells after its own subtree
    EXPECT_TRUE(b->isRunning());
    Director::getInstance()->runWithScene(Scene::create());
    EXPECT_EQ(std::exchange(lines, {}), (Lines{"B exit", "A exit"}));
    // A holds B, so B cannot go first, and A writes its line before its base destructor lets go of
    // the children.
    AutoreleasePool::drain();
    EXPECT_EQ(lines, (Lines{"A gone", "B gone"}));
}

TEST(Node, TheTreeMayChangeWhileItEntersAndLeaves) {
    lines.clear();
    Scene* scene = runNewScene();
    auto *parent = new Teller("P"), *a = new Teller("A"), *b = new Teller("B");
    parent->addChild(a);
    parent->addChild(b);
    // B is removed after its parent began to enter but before its own turn, so it must be passed
    // over and write no line.
    a->entering = [&] { b->removeFromParent(); };
    scene->addChild(parent);
    EXPECT_FALSE(b->isRunning());
    EXPECT_EQ(lines, (Lines{"A enter", "P enter"}));

    a->entering = nullptr;
    parent->addChild(b);
    // The hook empties the parent while removeAllChildren is at work. B must still exit exactly
    // once, and the child added meanwhile stays, which leaves a size of 1.
    a->exiting = [&] {
        b->removeFromParent();
        a->removeFromParent();
        parent->addChild(Node::create());
    };
    lines.clear();
    parent->removeAllChildren();
    EXPECT_EQ(lines, (Lines{"A exit", "B exit"}));
    EXPECT_EQ(parent->getChildren().size(), 1u);

    // The last child takes its parent along.
    Node* holder = new Node;
    auto* last = new Teller("L");
    // Gives back the reference from new, so the scene's is the last one and holder dies during its
    // own removeFromParent. L must still be destroyed just once.
    last->exiting = [&] { holder->release(); };
    scene->addChild(holder);
    holder->addChild(last);
    holder->removeFromParent();
    AutoreleasePool::drain();
    EXPECT_EQ(std::count(lines.begin(), lines.end(), "L gone"), 1);
}

TEST(Node, ADyingNodeTakesItsActionsAndSchedulesAlong) {
    int calls = 0;
    Scene* scene = runNewScene();
    auto* node = new Node;
    scene->addChild(node);
    Action* action = node->runAction(RepeatForever::create(Delay::create(1)));
    const RefPtr<Action> kept(action);
    node->schedule([&](float) { ++calls; }, "key");
    node->scheduleUpdate();
    // One reference is the test's, one the scene's: actions and schedules hold none. They would
    // point at a dead node unless its destructor removed them.
    EXPECT_EQ(node->getReferenceCount(), 2u);  // nobody else holds it
    // Passing false skips the cleanup, so the action keeps its target and the destructor has to do
    // the work.
    scene->removeChild(node, false);
    EXPECT_EQ(action->getTarget(), node);
    delete node;
    EXPECT_EQ(action->getTarget(), nullptr);
    Director::getInstance()->mainLoop(1);
    EXPECT_EQ(calls, 0);
}

TEST(Node, ActsOnlyInTheRunningSceneAndUnlessPaused) {
    struct Updated : Node {
        void update(float) override { ++updates; }
        int updates = 0;
    };
    Director* director = Director::getInstance();
    int calls = 0;
    auto node = RefPtr<Updated>::adopt(new Updated);
    node->scheduleUpdate();
    node->schedule([&](float) { ++calls; }, "timer");
    node->runAction(MoveBy::create(100, {100, 0}));
    // Runs two frames of one second and expects two updates and two timer calls, or no change at
    // all. The move lasts 100 seconds, so it cannot end during the test.
    const auto expectActing = [&](bool acting) {
        const int updates = node->updates, before = calls;
        const float x = node->getPositionX();
        director->mainLoop(1);
        director->mainLoop(1);
        EXPECT_EQ(node->updates, acting ? updates + 2 : updates);
        EXPECT_EQ(calls, acting ? before + 2 : before);
        EXPECT_EQ(node->getPositionX() > x, acting);
    };
    expectActing(false);
    Scene* scene = runNewScene();
    scene->addChild(node);
    node->setVisible(false);
    expectActing(true);
    node->pause();
    expectActing(false);
    node->retain();
    scene->removeChild(node, false);
    // Resuming is not enough outside the running scene; the node acts again once it is added back.
    node->resume();
    expectActing(false);
    scene->addChild(node);
    expectActing(true);
    scene->cleanup();
    expectActing(false);
    node->release();
}

TEST(ColorLayer, QueuesOneRectangleOfItsSize) {
    ColorLayer* layer = ColorLayer::create({10, 20, 30, 40}, 100, 50);
    EXPECT_EQ(layer->getContentSize(), Size(100, 50));
    // The fourth component becomes the node's opacity and stays out of its colour.
    EXPECT_EQ(layer->getOpacity(), 40);
    EXPECT_EQ(layer->getDisplayedColor(), Color3(10, 20, 30));
    EXPECT_EQ(Layer::create()->getContentSize(), Size());
}
