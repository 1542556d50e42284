/*
 * Plays taps, drags and frames against a tree of owners, controllers and buttons and compares what
 * was heard with the exact text expected. A controller passes a touch to one of its buttons, which
 * records its own feedback, while owners and handlers write into the shared string heard.
 * takeHeard returns that string and empties it, so it has to be called between actions that are
 * judged separately. A test starts with one owner, its controller and the button a, and adds what
 * else it needs.
 */
#include "UIExtensions/GameButtons/ButtonsController.h"

#include <array>

#include "UIExtensions/GameButtons/TouchCountManager.h"
#include "UIExtensions/TableView/TableViewDataSource.h"
#include "support/WindowTest.h"

using namespace engine;
using Flag = ButtonsControllerEnableFlag;
using Expected = ButtonsController::ExpectedButtonType;

namespace {

std::string heard;  // by owners and handlers
std::string takeHeard() { return std::exchange(heard, ""); }

// Records the visible side of a touch, + for a push and - for a release, so a test can see a
// button react even where its owner hears nothing.
struct Button : AButton {
    void pushButton() override { feedback += "+"; }
    void releaseButton() override { feedback += "-"; }
    bool looksPushed() const { return !feedback.empty() && feedback.back() == '+'; }

    std::string feedback;
};

// Receives the notices, accepts touches up to rightEdge and remembers the controllers it manages.
// The default edge of 1000 lets through the points used in these tests.
struct Owner : Node, ButtonsProtocol, ButtonsControllerStateManagerProtocol {
    void ButtonPushed(AButton* button) override { heard += "pushed " + button->getName() + ";"; }
    void ButtonReleased(AButton* button) override { heard += "released " + button->getName() + ";"; }
    void ButtonClicked(AButton* button) override { heard += "clicked " + button->getName() + ";"; }
    bool isTouchAtRegion(const Vec2& point) override { return point.x <= rightEdge; }
    void detouchButtonsController(ButtonsController* controller) override { managed.erase(controller); }
    // The loop ends only if stopManage comes back through detouchButtonsController, which erases
    // the controller from the set. begin is taken anew because the erased iterator is no longer
    // valid.
    ~Owner() override {
        while (!managed.empty()) (*managed.begin())->stopManage();
    }

    void onClick(Node*) { heard += "selector;"; }
    void onTouch(Node*) { heard += "touch selector;"; }
    // Leaving the parent comes last, as it may free this owner; no member is used after it.
    void vanish(Node* button) {
        button->removeFromParent();
        removeAllChildren();
        removeFromParent();
    }

    float rightEdge = 1000;
    std::set<ButtonsController*> managed;
};

struct CellOwner : TableViewDataSource, ButtonsProtocol {
    Size cellSizeForIndex(TableView*, int) override { return {}; }
    TableViewCell* cellAtIndex(TableView*, int) override { return nullptr; }
    int numberOfCells(TableView*) override { return 0; }
    void ButtonClicked(AButton*) override { heard += "clicked in a cell;"; }
};

// The first two are 200 points apart, more than the 75 of a small button's touch area, so a touch
// at one misses a button at the other.
const Vec2 here(100, 100), there(300, 100), nowhere(500, 500);

class ButtonsControllerTest : public WindowTest {
protected:
    static Owner* addOwner(Node* parent) {
        auto* made = createAutoreleased<Owner>([](Owner*) { return true; });
        parent->addChild(made);
        return made;
    }
    // Managed by the other controller, or else by its owner.
    static ButtonsController* addController(Owner* itsOwner, ButtonsController* leader = nullptr) {
        auto* made = ButtonsController::create(itsOwner, true, -1);
        itsOwner->addChild(made);
        if (leader) {
            leader->addButtonStateObserver(made);
        } else {
            made->setManaged(itsOwner);
            itsOwner->managed.insert(made);
        }
        return made;
    }
    static Button* addButton(ButtonsController* parent, const char* name, const Vec2& place, Size size = {20, 20}) {
        auto* button = createAutoreleased<Button>([](Button*) { return true; });
        button->setName(name);
        button->setPosition(place);
        button->setWidth(size.width);
        button->setHeight(size.height);
        parent->addButton(button);
        return button;
    }
    Touch* touchAt(const Vec2& point) {
        Touch* touch = Touch::create();
        // A touch holds y in UI coordinates, while x is the same in both systems.
        touch->setTouchInfo(0, point.x, director->convertToUI(point).y);
        return touch;
    }
    std::string heardOfTap(const Vec2& point) {
        tap(point);
        return takeHeard();
    }

    Owner* owner = addOwner(scene);
    ButtonsController* controller = addController(owner);
    Button* a = addButton(controller, "a", here);
    const std::string clickOnA = "pushed a;released a;clicked a;", clickOnB = "pushed b;released b;clicked b;";
};

// The button a measures 20 by 20, but its touch area is 75 by 75 around (100, 100), from 62.5 to
// 137.5. A width of 100.9 is cut to 100. The edges belong to the area; a tenth of a point beyond
// them does not.
TEST_F(ButtonsControllerTest, TheTouchRectangleIsInWholePointsAndNoSmallerThanAFinger) {
    Button* wide = addButton(controller, "wide", here, {100.9f, 40});
    Button* corner = addButton(controller, "corner", here, {100, 100});
    corner->setAnchorPoint({0, 1});
    const std::pair<Button*, Rect> cases[] = {
        {a, {62.5f, 62.5f, 75, 75}}, {wide, {50, 62.5f, 100, 75}}, {corner, {100, 0, 100, 100}}};
    for (const auto& [button, rect] : cases) {
        SCOPED_TRACE(button->getName());
        const Vec2 low = rect.origin, high(rect.getMaxX(), rect.getMaxY());
        EXPECT_TRUE(button->isTouchAtButton(low) && button->isTouchAtButton(high));
        for (const Vec2& bit : {Vec2(0.1f, 0), Vec2(0, 0.1f)}) {
            EXPECT_FALSE(button->isTouchAtButton(low - bit) || button->isTouchAtButton(high + bit));
        }
    }
    EXPECT_EQ(wide->getContentSize(), Size(100, 40));

    // At double scale the centre of a lies at 200 and its area runs from 125 to 275.
    owner->setScale(2);
    EXPECT_TRUE(a->isTouchAtButton({275, 275}));
    EXPECT_FALSE(a->isTouchAtButton(here));

    // The width of 10 is raised to 30 about its centre, so x runs from -10 to 20; the height of
    // 100 is large enough already. The second argument then shifts the rectangle by 10 in y.
    Rect rect(0, 0, 10, 100);
    OverlapRule({30, 30}, {0, 10})(rect);
    EXPECT_EQ(rect, Rect(-10, 10, 30, 100));
}

// The owner's ButtonClicked is the fallback. A callback takes its place and that of the release
// notice, and a selector that has a target goes before the callback.
TEST_F(ButtonsControllerTest, AClickGoesToExactlyOneHandler) {
    EXPECT_EQ(heardOfTap(here), clickOnA);
    // One tap plays the feedback twice, though the owner hears of a single push.
    EXPECT_EQ(a->feedback, "+-+-");

    a->setSelector(static_cast<Selector>(&Owner::onClick));
    a->setCallback([&](RefCounted* sender) { heard += sender == a ? "callback;" : "stranger;"; });
    EXPECT_EQ(heardOfTap(here), "pushed a;callback;") << "a selector needs a target";
    a->setTarget(owner);
    a->setTouchSelector(static_cast<Selector>(&Owner::onTouch));
    EXPECT_EQ(heardOfTap(here), "pushed a;selector;");
    a->setIsReactToTouch(true);
    a->setClickSound([](AButton*) { heard += "sound;"; });
    EXPECT_EQ(heardOfTap(here), "touch selector;pushed a;sound;selector;");
}

// a stays pushed while the finger is away and is let go when it lifts. b shows feedback as well,
// but the owner is told nothing about it.
TEST_F(ButtonsControllerTest, AFingerThatSlidesToAnotherButtonClicksNothing) {
    Button* b = addButton(controller, "b", there);
    press(here);
    moveTo(there);
    EXPECT_TRUE(a->looksPushed());
    lift(there);
    EXPECT_EQ(takeHeard(), "pushed a;");
    EXPECT_EQ(a->feedback, "+-");
    EXPECT_EQ(b->feedback, "+-+-");

    // A fresh frame is needed: a second touch within the same one would be ignored anyway, and the
    // silence would prove nothing.
    step();
    drag(nowhere, here);
    EXPECT_EQ(takeHeard(), "");
}

// b is added after a and lies on top. It shares its tag with a plain node, which getButtonByTag
// must pass over.
TEST_F(ButtonsControllerTest, OfOverlappingButtonsOnlyTheTopOneThatCanReactIsClicked) {
    Button* b = addButton(controller, "b", here);
    b->setTag(5);
    controller->addChild(Node::create(), 0, 5);  // a picture among the buttons
    addButton(addController(owner, controller), "of another controller", here);
    EXPECT_EQ(heardOfTap(here), clickOnB);
    // This query answers with the button added first, not with the one on top that a tap clicks.
    EXPECT_EQ(controller->getButtonAtTouch(touchAt(here)), a);
    EXPECT_EQ(controller->getButtonByTag(5), b);

    controller->setButtonEnabled(5, false);
    EXPECT_EQ(heardOfTap(here), clickOnA);
    controller->setButtonEnabled(0, true);
    b->setVisible(false);
    EXPECT_EQ(heardOfTap(here), clickOnA);
    controller->setVisible(false);
    EXPECT_EQ(heardOfTap(here).find("pushed of another controller;"), 0u);
}

// A finger that hits no button still uses up the frame, so the second one is ignored. The next
// frame starts the count again, although the earlier fingers are still down.
TEST_F(ButtonsControllerTest, OnlyTheFirstFingerOfAFramePushes) {
    Button* b = addButton(controller, "b", there);
    press(nowhere, 0);
    press(there, 1);
    EXPECT_FALSE(b->looksPushed());
    step();
    press(there, 2);
    EXPECT_TRUE(b->looksPushed());

    // If registering again made the manager count touches twice, the single touch of this frame
    // would look like a second one.
    TouchCountManager::instance()->registerInDispatcher();
    step();
    press(here, 3);
    EXPECT_FALSE(TouchCountManager::instance()->isNotFirstTouch()) << "counted twice";
}

TEST_F(ButtonsControllerTest, ADraggedScrollViewTakesTheEndOfOneTouch) {
    press(here);
    // The flag is static and is set between press and lift: the button is let go without a release
    // or click notice, and the next tap works as usual.
    ButtonsController::setIsAlreadyReactedToTouchEndExternal(true);
    lift(here);
    step();
    EXPECT_EQ(takeHeard(), "pushed a;");
    EXPECT_FALSE(a->looksPushed());
    EXPECT_EQ(heardOfTap(here), clickOnA);
}

// Both 299 and 301 lie within b's area of 262.5 to 337.5, so the edge at 300 alone decides. inner
// owns b's controller, outer is the parent of inner, and leader owns the managing controller. When
// the finger moves past the edge, a button already pushed is released for leader but not for the
// other two.
TEST_F(ButtonsControllerTest, OwnersTheirAncestorsAndTheOwnersOfManagersClipTheButtons) {
    Owner* leader = addOwner(scene);
    Owner* outer = addOwner(scene);
    Owner* inner = addOwner(outer);
    Button* b = addButton(addController(inner, addController(leader)), "b", there);
    const std::pair<Owner*, AButton::StateChange> cases[] = {
        {inner, AButton::Unchanged}, {outer, AButton::Unchanged}, {leader, AButton::Released}};
    for (const auto& [clipper, ofAPushedButton] : cases) {
        clipper->rightEdge = 300;
        EXPECT_EQ(heardOfTap({301, 100}), "");
        EXPECT_EQ(heardOfTap({299, 100}), clickOnB);
        b->setIsPushed(true);
        EXPECT_EQ(b->processTouchMove({301, 100}), ofAPushedButton);
        b->setIsPushed(false);
        clipper->rightEdge = 1000;
    }
}

TEST_F(ButtonsControllerTest, ButtonsInACellAreClippedByTheTable) {
    const auto source = RefPtr<CellOwner>::adopt(new CellOwner);
    Owner* outer = addOwner(scene);
    ButtonsController* ofTable = addController(addOwner(outer));
    ButtonsController* ofCell = ButtonsController::create(source, true, -1);
    scene->addChild(ofCell);
    EXPECT_FALSE(addButton(ofCell, "b", there)->isTouchAtParentVisiblePart(there)) << "there is no table yet";

    // From here on the cell's button is clipped through the table's controller, whose owner sits
    // inside outer.
    ofTable->addButtonStateObserver(ofCell);
    outer->rightEdge = 300;
    EXPECT_EQ(heardOfTap({299, 100}), "clicked in a cell;");
    EXPECT_EQ(heardOfTap({301, 100}), "");
}

// The lock travels from controller to child and on to grandchild, and lets b go without a release
// notice.
TEST_F(ButtonsControllerTest, LockingReleasesTheButtonAndReachesAllObservers) {
    ButtonsController* child = addController(owner, controller);
    ButtonsController* grandchild = addController(owner, child);
    Button* b = addButton(grandchild, "b", there);
    press(there);
    controller->setIsEnabled(false, Flag::Window);
    EXPECT_FALSE(b->looksPushed());
    lift(there);
    step();
    EXPECT_EQ(takeHeard(), "pushed b;");
    EXPECT_EQ(heardOfTap(here), "");
    EXPECT_FALSE(addController(owner, controller)->getIsEnabled()) << "a newcomer takes over the window's bit";
    // With true as the second argument the query overlooks the window's lock, though not that of a
    // scroll view, as the later check shows.
    EXPECT_TRUE(controller->isTouchAtAnyButton(touchAt(there), true));
    EXPECT_FALSE(controller->isTouchAtAnyButton(touchAt(there), false));

    // Locks are separate bits. Lifting Window leaves the ScrollView bit, 1, on child and
    // grandchild, while the controller above them works again.
    child->setIsEnabled(false, Flag::ScrollView);
    controller->setIsEnabled(true, Flag::Window);
    EXPECT_EQ(grandchild->getDisableMask(), 1);
    EXPECT_FALSE(controller->isTouchAtAnyButton(touchAt(there), true));
    EXPECT_EQ(heardOfTap(there), "");
    EXPECT_EQ(heardOfTap(here), clickOnA);
}

// The links include a cycle, a controller that observes itself and a second would-be manager for
// follower, and together they raise one report. Starting from sorted order, next_permutation goes
// through all six orders of dying.
TEST_F(ButtonsControllerTest, ControllersThatObserveEachOtherMayDieInAnyOrder) {
    ExpectedAsserts asserts;
    std::array<int, 3> order{0, 1, 2};
    do {
        ButtonsController* first = addController(owner);
        ButtonsController* second = addController(owner);
        ButtonsController* follower = addController(owner, first);
        first->addButtonStateObserver(follower);
        first->addButtonStateObserver(first);
        second->addButtonStateObserver(follower);
        EXPECT_EQ(asserts.take(), Texts{"ButtonsController already managed"});
        step();

        std::array<ButtonsController*, 3> alive{first, second, follower};
        for (const int dying : order) {
            std::exchange(alive[dying], nullptr)->removeFromParent();
            // Setting the state passes along the links of the survivors, so a pointer left to the
            // dead controller would be followed here.
            for (ButtonsController* other : alive) {
                if (other) other->setIsEnabled(false, Flag::Window);
            }
            // alive[0] becomes null once first is gone, and follower's manager has to become null
            // with it.
            if (alive[2]) {
                EXPECT_EQ(follower->getManagingController(), alive[0]);
            }
        }
    } while (std::next_permutation(order.begin(), order.end()));
}

TEST_F(ButtonsControllerTest, HandlersMayFreeTheirButtonItsControllerAndTheOwner) {
    a->setTarget(owner);
    a->setTouchSelector(static_cast<Selector>(&Owner::vanish));
    a->setIsReactToTouch(true);
    step();
    EXPECT_EQ(heardOfTap(here), "pushed a;");

    owner = addOwner(scene);
    Button* b = addButton(addController(owner), "b", here);
    // Clearing the callback while it runs destroys the stored function and its captures, unless
    // the caller holds on to a copy. A text of 100 characters is too long for the usual
    // small-string buffer and lives on the heap, so reading it afterwards puts that to the test.
    b->setCallback([this, b, text = std::string(100, 'x')](RefCounted*) {
        b->setCallback(nullptr);
        owner->vanish(b);
        heard = text;
    });
    step();
    EXPECT_EQ(heardOfTap(here), std::string(100, 'x'));
}

// With no type set, a tap on another button gets through with a warning and ends the expectation.
// TriedAlone keeps other buttons silent until a is clicked. TakesEveryTouch pushes a wherever the
// finger lands, but lifting outside a is no click, so the expectation remains.
TEST_F(ButtonsControllerTest, AnExpectedButtonFiltersTouchesUntilTheNextClick) {
    ExpectedAsserts asserts;
    Button* b = addButton(controller, "b", there);
    EXPECT_FALSE(controller->setExpectedBtn(nullptr));
    EXPECT_TRUE(controller->setExpectedBtn(a));
    EXPECT_FALSE(controller->setExpectedBtn(b));
    EXPECT_EQ(asserts.take(), (Texts{"ButtonsController::setExpectedBtn error, btn is null",
                                     "ButtonsController::setExpectedBtn error, btn is set already"}));
    EXPECT_EQ(heardOfTap(there), clickOnB);
    EXPECT_EQ(asserts.take(), Texts{"just a warning: why it's possible to tap not expected button? "});

    EXPECT_TRUE(controller->setExpectedBtn(a));
    EXPECT_TRUE(controller->setExpectedBtnType(Expected::TriedAlone));
    EXPECT_FALSE(controller->setExpectedBtnType(Expected::TriedAlone));
    EXPECT_EQ(heardOfTap(there), "");
    EXPECT_EQ(heardOfTap(here), clickOnA);
    EXPECT_EQ(heardOfTap(there), clickOnB);

    controller->setExpectedBtn(a);
    controller->setExpectedBtnType(Expected::TakesEveryTouch);
    EXPECT_EQ(heardOfTap(there), "pushed a;");
    // The expected button has left the controller, so the next touch reports it and then goes to b
    // as usual.
    a->removeFromParent();
    EXPECT_EQ(heardOfTap(there), clickOnB);
    EXPECT_EQ(asserts.take(), Texts{"ButtonsController::castTouchedButton expectedBtn error, incorrect parent"});
}

// Creation complains at once about the zero priority and the null owner; the missing manager is
// reported when a touch arrives.
TEST_F(ButtonsControllerTest, WithoutOwnerAndManagerItComplainsAndClicksNothing) {
    ExpectedAsserts asserts;
    ButtonsController* stray = ButtonsController::create(nullptr, true, 0);
    EXPECT_EQ(asserts.take(), (Texts{"priority must be not 0!",
                                     "target should be UiObject inheritant but target type is (in release)"}));
    scene->addChild(stray);
    stray->setExpectedBtn(addButton(stray, "b", there));
    stray->setExpectedBtnType(Expected::TakesEveryTouch);
    EXPECT_EQ(heardOfTap(there), "");
    EXPECT_EQ(asserts.take(),
              Texts{"Current buttons controller is unmanaged!\nParent is 'nullptr object'.\nNobody will control it's "
                    "locking! This is most possible error.\nUse Window::addButtonStateObserver or "
                    "ButtonsController::setIsManaged(true) for manage it by yourself. Happy debugging!"});
}

}  // namespace
