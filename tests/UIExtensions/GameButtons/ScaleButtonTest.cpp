/*
 * Puts buttons that wrap a sprite through presses and taps, then reads back sprite geometry,
 * parents, displayed colours and a click count. The fixture shows a window and writes a small
 * picture and font into the test folder. A test builds a button around a sprite, hands it to the
 * window's buttons controller through place(), and drives it with press, lift and tap at the
 * screen centre. Handlers of different kinds add to one shared number, clicks, so a test compares
 * that number whichever way the button calls back.
 */
#include "UIExtensions/GameButtons/ScaleButton.h"

#include "UIExtensions/GameButtons/CheckBox.h"
#include "UIExtensions/GameButtons/Scale9SpriteButtonText.h"
#include "UIExtensions/GameButtons/SwitchButton.h"
#include "support/WindowTest.h"

using namespace engine;

namespace {

// Gives the handlers that need an object and a member function something to call. It counts
// through a pointer into the fixture, so its clicks and those of the lambdas land in the same
// number, and the count can still be read after the object itself is gone.
struct Counter : RefCounted, QKCallableProtocol {
    void count() { ++*clicks; }
    void countClickOn(Node*) { count(); }
    int* clicks = nullptr;
};

class ScaleButtonTest : public WindowTest {
protected:
    // The window is shown by a member initializer, so it already exists when this body writes the
    // files. A test must not count on the pictures being there while the window is built.
    ScaleButtonTest() {
        folder.write("plate.png", picture(30, 30));
        folder.write("fonts/a.png", picture(8, 8));
        folder.write("fonts/a.fnt",
                     "common lineHeight=10 base=8 scaleW=8 scaleH=8 pages=1\npage id=0 file=\"a.png\"\n"
                     "char id=97 x=0 y=0 width=8 height=8 xoffset=0 yoffset=0 xadvance=8 page=0 chnl=0\n");
        counter->clicks = &clicks;
    }

    // The anchor is in the middle, so the node's position is also its centre, and tests can
    // compare the two directly. The node has no parent yet; the caller must hand it on to a button
    // or another node.
    static Node* block(float width, float height) {
        Node* node = Node::create();
        node->setAnchorPoint({0.5f, 0.5f});
        node->setContentSize({width, height});
        return node;
    }
    static Scale9Sprite* plate(const Size& size) {
        Scale9Sprite* made = Scale9Sprite::create("plate.png");
        made->setContentSize(size);
        return made;
    }
    static Vec2 scaleOf(const Node* node) { return {node->getScaleX(), node->getScaleY()}; }
    // Returns the pointer in its own type, so that a test can go on to call what ButtonText,
    // CheckBox or SwitchButton add.
    template <class T>
    T* place(T* button) {  // in the centre of the screen
        window->getButtonsController()->addButton(button);
        return button;
    }
    // The lambda captures the fixture, so a button made here must not be clicked after the test
    // has ended.
    ScaleButton* buttonOver(Node* sprite) {
        return place(ScaleButton::create(sprite, [this] { ++clicks; }));
    }

    Window* const window = Window::show<Window>();
    int clicks = 0;
    RefPtr<Counter> counter = RefPtr<Counter>::adopt(new Counter);
    const Selector countClick = static_cast<Selector>(&Counter::countClickOn);
};

TEST_F(ScaleButtonTest, ThePressShrinksTheSpriteFromTheScaleThatTheButtonWasGiven) {
    Node* sprite = block(100, 40);
    ScaleButton* button = buttonOver(sprite);
    EXPECT_EQ(button->getContentSize(), Size(100, 40));
    EXPECT_EQ(centreOf(sprite), centre);

    button->setScale(2);
    button->setScaleY(4);
    // The size is scaled, 100 * 2 by 40 * 4, but the corner stays where the unscaled size puts it:
    // half of 100 and half of 40 below zero.
    EXPECT_EQ(button->getBoundingBox(), Rect(-50, -20, 200, 160));
    press(centre);
    // A press multiplies the given scale by 0.95 on both axes: 2 becomes 1.9 and 4 becomes 3.8.
    // Lifting must bring back 2 and 4, not 1.
    EXPECT_EQ(scaleOf(sprite), Vec2(1.9f, 3.8f));
    lift(centre);
    EXPECT_EQ(scaleOf(sprite), Vec2(2, 4));
    EXPECT_EQ(clicks, 1);

    // Called through the base class, as code that knows just a Node would do it. The button must
    // still report the scale and pass it to its sprite.
    static_cast<Node*>(button)->setScale(3, 5);
    EXPECT_EQ(scaleOf(button), Vec2(3, 5));
    // The button's own matrix stays unscaled because the sprite carries the scale. If both applied
    // it, the sprite would appear 3 * 3 = 9 times as wide.
    EXPECT_EQ(button->getNodeToParentTransform().m[0], 1);
    // Pushing a disabled button must not shrink the sprite; otherwise its scale would be 2.85 by
    // 4.75 here.
    window->getButtonsController()->setButtonEnabled(0, false);
    button->pushButton();
    EXPECT_EQ(scaleOf(sprite), Vec2(3, 5));
}

TEST_F(ScaleButtonTest, EveryKindOfHandlerIsCalledButNoneThatIsEmptyOrDead) {
    // Taps one button and takes it away again, so the next can stand in the same place. The
    // exchange returns the count and resets it to 0, which keeps the expectations below
    // independent of each other.
    const auto clicksOn = [&](ScaleButton* button) {
        tap(place(button));
        button->removeFromParent();
        return std::exchange(clicks, 0);
    };
    const QKFunctorT<void> functor = QKFuncCreate(counter.get(), &Counter::count);
    EXPECT_EQ(clicksOn(ScaleButton::create(block(9, 9), functor)), 1);
    EXPECT_EQ(clicksOn(ScaleButton::create(block(9, 9), counter, countClick)), 1);
    EXPECT_EQ(clicksOn(ScaleButton::create(block(9, 9), [&](RefCounted*) { ++clicks; })), 1);
    // Calling an empty std::function throws, so the button has to test it before the call.
    EXPECT_EQ(clicksOn(ScaleButton::create(block(9, 9), std::function<void()>())), 0);
    // Drops the fixture's reference while the functor still names the object. The functor must
    // neither keep the counter alive nor call it: had it done so, the count below would be 1.
    counter = nullptr;
    EXPECT_EQ(clicksOn(ScaleButton::create(block(9, 9), functor)), 0);
}

TEST_F(ScaleButtonTest, ChildrenGoToTheSprite) {
    ExpectedAsserts asserts;
    // Without a sprite there is nowhere to put children: the calls below report an assert or do
    // nothing, and the child stays without a parent.
    ScaleButton* button = buttonOver(nullptr);
    Node* child = Node::create();
    child->setName("child");
    button->addChild(child, 2, 7);
    button->addChild(nullptr);
    button->addChild(nullptr, 0, 0);
    EXPECT_FALSE(child->getParent());
    EXPECT_EQ(asserts.take(), (Texts{"ScaleButton Sprite must exist!", "child must be not null!"}));

    Node* sprite = block(100, 40);
    // From here the child hangs under the sprite, yet the button's own lookups by tag and name,
    // and its removal by tag, must still reach it.
    button->setButtonSprite(sprite);
    button->addChild(child, 2, 7);
    EXPECT_EQ(child->getParent(), sprite);
    EXPECT_EQ(button->getChildByTag(7), child);
    EXPECT_EQ(button->getChildByName("child"), child);
    // Opacity has to pass from the window through button and sprite to the child, while the colour
    // starts at the sprite.
    window->setOpacity(100);
    sprite->setColor({1, 2, 3});
    EXPECT_EQ(child->getDisplayedOpacity(), 100);
    EXPECT_EQ(child->getDisplayedColor(), Color3(1, 2, 3));
    button->removeChildByTag(7);
    EXPECT_FALSE(child->getParent());
}

TEST_F(ScaleButtonTest, ASpriteOfAnotherParentFollowsTheButtonAndGoesWithIt) {
    Node* batch = Node::create();
    window->addChild(batch);
    Node* sprite = block(100, 40);
    batch->addChild(sprite);
    ScaleButton* button = buttonOver(sprite);
    button->setPosition(10, 20);
    EXPECT_EQ(sprite->getPosition(), Vec2(10, 20));
    // With the anchor in the corner, the button's middle lies half its size further on: 10 + 50
    // and 20 + 20. The sprite, anchored in its middle, has to follow there although the button is
    // not its parent.
    button->setAnchorPoint({0, 0});
    EXPECT_EQ(sprite->getPosition(), Vec2(60, 40));

    Node* child = Node::create();
    button->addChild(child);
    // The child sits at the sprite's lower left corner, which is 60 - 50 and 40 - 20 from the
    // centre.
    EXPECT_EQ(centreOf(child), centre + Vec2(10, 20));
    button->pushButton();
    // The sprite shrinks around its own middle at (60, 40), so the corner moves inwards: 60 - 47.5
    // = 12.5 and 40 - 19 = 21.
    EXPECT_EQ(centreOf(child), centre + Vec2(12.5f, 21));
    button->setVisible(false);
    EXPECT_FALSE(sprite->isVisible());

    batch->addChild(block(5, 5), 0, 1);
    // The replaced sprite must leave the batch, so that just the new one remains there. When the
    // button goes, that one has to go as well.
    button->setButtonSprite(batch->getChildByTag(1));
    EXPECT_EQ(batch->getChildren().size(), 1u);
    step();
    button->removeFromParent();
    EXPECT_TRUE(batch->getChildren().empty());
}

TEST_F(ScaleButtonTest, TheSpriteSurvivesBeingSetAgainOrTakenAway) {
    Node* sprite = block(100, 40);
    ScaleButton* button = buttonOver(sprite);
    step();
    // The old and the new sprite are the same node. A setter that let go of the old one before
    // holding the new one could destroy it.
    button->setButtonSprite(sprite);
    EXPECT_EQ(sprite->getParent(), button);
    // The sprite is used again below, so something besides its parent has to hold it. The button
    // must also stay clickable while its sprite is out of the tree.
    sprite->removeFromParent();
    tap(centre);
    EXPECT_EQ(clicks, 1);
    window->addChild(sprite);
    button->removeFromParent();
    EXPECT_EQ(window->getChildren().size(), 1u);
}

TEST_F(ScaleButtonTest, TheLabelStaysCentredAndMovesToANewSprite) {
    ButtonText* button = place(ButtonText::create(block(101.5f, 40), counter, countClick, "a", "a.fnt"));
    UiHtmlLabel* label = button->getLabel();
    ASSERT_TRUE(label);
    button->setString("aaa");
    EXPECT_EQ(label->getString(), "aaa");
    // Half of 101.5 would be 50.75; the label sits at 50.5 instead.
    EXPECT_EQ(label->getPosition(), Vec2(50.5f, 20));
    EXPECT_EQ(label->getAnchorPoint(), Vec2(0.5f, 0.5f));
    tap(centre);
    EXPECT_EQ(clicks, 1);

    Node* other = block(200, 80);
    button->setButtonSprite(other);
    EXPECT_EQ(label->getParent(), other);
    EXPECT_EQ(label->getPosition(), Vec2(100, 40));
    // Clearing the button's children must spare the label, which is used again at once. Aligned
    // right with 10, it stands at 200 - 10 = 190.
    button->removeAllButtonChilds();
    button->setAlignment(ButtonText::Alignment::Right, 10);
    EXPECT_EQ(label->getPosition(), Vec2(190, 40));
}

TEST_F(ScaleButtonTest, ANineSliceLiesUnderTheLabelAndGivesTheButtonItsSize) {
    // Held by the test, because it is still examined after the button has replaced it.
    const RefPtr<Scale9Sprite> first = plate({120, 50});
    auto* button = place(Scale9SpriteButtonText::create(first, counter, countClick, "a", "a.fnt"));
    EXPECT_EQ(centreOf(first), centre);
    EXPECT_EQ(first->getParent(), button->getLabel()->getParent());
    EXPECT_LT(first->getLocalZOrder(), button->getLabel()->getLocalZOrder());
    // A new button size moves the plate to the new middle but does not stretch it.
    button->setContentSize({200, 100});
    EXPECT_EQ(first->getPosition(), Vec2(100, 50));
    EXPECT_EQ(first->getContentSize(), Size(120, 50));

    Scale9Sprite* second = plate({300, 90});
    button->setScale9Sprite(second);
    button->setColor({1, 2, 3});
    EXPECT_FALSE(first->getParent());
    EXPECT_EQ(second->getColor(), Color3(1, 2, 3));
    EXPECT_EQ(button->getLabel()->getPosition(), Vec2(150, 45));
    // The second plate is 300 wide, so 149 from the centre is just inside its half of 150. With
    // the earlier width of 200 this tap would miss.
    tap(centre + Vec2(149, 0));
    EXPECT_EQ(clicks, 1);
}

TEST_F(ScaleButtonTest, ACheckBoxTogglesAndItsMarkPops) {
    CheckBox* box = place(CheckBox::create("checkbox_tick.png", 1, "group_box_gray.png", 0.75f));
    const Node* mark = box->getButtonSprite()->getChildren().at(0);
    EXPECT_EQ(centreOf(mark), centre);
    box->setChecked(true);
    // The box is drawn at 0.75 and the mark inside it should appear at 1, so its own scale is 1 /
    // 0.75. Set from code, it has that scale at once, without the pop that follows a tap.
    EXPECT_NEAR(mark->getScale(), 1.3333, 1e-4);
    press(centre);
    // Unlike a plain ScaleButton, a check box does not shrink under the finger.
    EXPECT_EQ(box->getButtonSprite()->getScale(), 0.75f);
    lift(centre);
    EXPECT_FALSE(box->isChecked());
    step();

    // Counts just when the sender is the box and already reads as checked, so the state has to
    // change before the callback runs.
    box->setCallback([&](RefCounted* sender) { clicks += sender == box && box->isChecked(); });
    tap(box);
    EXPECT_EQ(clicks, 1);
    // The pop goes through 0.8 and 1.2 times the resting scale and back to it: 1.3333 * 0.8 =
    // 1.0667, then 1.3333 * 1.2 = 1.6.
    for (const double scale : {1.0667, 1.6, 1.3333}) {
        EXPECT_NEAR(mark->getScale(), scale, 1e-4);
        step(1, 0.03f);
    }
}

TEST_F(ScaleButtonTest, ASwitchChangesItsBackAndMovesItsPip) {
    std::vector<bool> values;
    // The lambda reads the variable that this very statement sets, so create must not call it; the
    // first call may come with the first tap.
    SwitchButton* button = place(SwitchButton::create([&] { values.push_back(button->getValue()); }));
    const Node* onBack = button->getButtonSprite();
    const Node* pip = onBack->getChildren().at(0);
    EXPECT_EQ(centreOf(pip), centre + Vec2(14, 0));
    tap(button);
    // The back is exchanged for another node while the same pip moves over to it and changes
    // sides.
    EXPECT_NE(button->getButtonSprite(), onBack);
    EXPECT_EQ(centreOf(pip), centre - Vec2(14, 0));

    button->setScale(2);
    // Scaling the button doubles the pip's shift from 14 to 28 on the screen, but the content size
    // stays unscaled.
    for (const float shift : {28.f, -28.f}) {
        tap(button);
        EXPECT_EQ(centreOf(pip), centre + Vec2(shift, 0));
        EXPECT_EQ(button->getContentSize(), Size(60, 30));
    }
    EXPECT_EQ(values, (std::vector<bool>{false, true, false}));
}

TEST_F(ScaleButtonTest, ButtonsWorkWithoutAnyPictureOrFont) {
    ExpectedAsserts asserts;
    // Takes the pictures away before the buttons are made, so that creating them has to cope with
    // missing files.
    std::filesystem::remove_all(folder.path + "gui");
    std::filesystem::remove_all(folder.path + "not_found");
    CheckBox* box = CheckBox::create("checkbox_tick.png", 1, "group_box_gray.png", 1);
    box->setCallback([&](RefCounted*) { ++clicks; });
    auto* text = Scale9SpriteButtonText::create(nullptr, counter, countClick, "a", "gone.fnt");
    text->setString("b");
    text->setOpacity(9);
    // The references keep the buttons alive while they have no parent, both before they are placed
    // and after they are removed.
    const std::vector<RefPtr<ScaleButton>> buttons{box, text, SwitchButton::create([&] { ++clicks; })};
    EXPECT_FALSE(asserts.take().empty());
    for (ScaleButton* button : buttons) {
        tap(place(button));
        button->removeFromParent();
    }
    EXPECT_EQ(clicks, 3);
}

}  // namespace
