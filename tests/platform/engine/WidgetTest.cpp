/*
 * Drives widgets with touches sent through the view, as a device would send them, and counts the
 * clicks that come out. A touch passes from the view to the widgets under it, and a click needs
 * both its beginning and its end on the same widget. The fixture's counter is shared by all its
 * buttons, and each simulated tap sets it back to zero first.
 */
#include "engine/Widget.h"

#include "EngineTest.h"

using namespace engine;

namespace {

class WidgetTest : public testing::Test {
protected:
    // Member initialisers run before this body, so the scene already exists when the view is set.
    WidgetTest() { Director::getInstance()->setGLView(GLView::create("")); }

    // 100 x 50 points, its middle at (200,100).
    Widget* addButton(Node* parent) {
        Widget* button = Widget::create();
        button->setContentSize({100, 50});
        button->setPosition(200, 100);
        button->setTouchEnabled(true);
        // Adds one only if the sender is this very button, so a click reported for another object
        // would not count.
        button->setClickListener([=](RefCounted* sender) { clicks += sender == button; });
        parent->addChild(button);
        return button;
    }
    void touch(EventTouch::Code code, const Vec2& point) {  // y up
        const int id = 0;
        // The view counts y from the top, so a point at height 76 is sent as 640 - 76 = 564.
        const float y = 640 - point.y;
        Director::getInstance()->getGLView()->handleTouches(code, 1, &id, &point.x, &y);
    }
    // The finger moves to the corner in between, away from the button. Only where it begins and
    // ends may decide about the click.
    int clicksOfTap(const Vec2& from, const Vec2& to) {
        clicks = 0;
        touch(EventTouch::began, from);
        touch(EventTouch::moved, {0, 0});
        touch(EventTouch::ended, to);
        return clicks;
    }

    int clicks = 0;
    Scene* scene = runNewScene();
};

// The button reaches from 150 to 250 and from 75 to 125, so these points lie one unit inside its
// left edge and one unit outside it.
const Vec2 inside(151, 76), outside(149, 76);

}  // namespace

TEST_F(WidgetTest, ATapThatBeginsAndEndsOnItIsOneClick) {
    Widget* button = addButton(scene);
    // The end point is exactly the upper right corner, which still belongs to the button.
    EXPECT_EQ(clicksOfTap(inside, {250, 125}), 1);
    EXPECT_EQ(clicksOfTap(inside, outside), 0);
    EXPECT_EQ(clicksOfTap(outside, inside), 0);
    touch(EventTouch::began, inside);
    touch(EventTouch::cancelled, inside);
    EXPECT_EQ(clicks, 0);

    // A scale of zero can't be inverted to bring the touch into the button's own coordinates, and
    // no click may come of it.
    scene->setScale(0);
    EXPECT_EQ(clicksOfTap({0, 0}, {0, 0}), 0);
    scene->setScale(1);
    button->setTouchEnabled(false);
    EXPECT_EQ(clicksOfTap(inside, inside), 0);
}

TEST_F(WidgetTest, ReactsOnlyWhenSeenAndEnabledAllTheWayUp) {
    Widget* window = Widget::create();
    Node* layer = Node::create();
    scene->addChild(window);
    window->addChild(layer);
    Widget* button = addButton(layer);
    EXPECT_EQ(clicksOfTap(inside, inside), 1);
    const std::pair<std::function<void(bool)>, const char*> switches[] = {
        {[=](bool on) { window->setEnabled(on); }, "window enabled"},
        {[=](bool on) { window->setVisible(on); }, "window visible"},
        {[=](bool on) { layer->setVisible(on); }, "layer visible"},
        {[=](bool on) { button->setEnabled(on); }, "button enabled"},
    };
    for (const auto& [set, name] : switches) {
        set(false);
        EXPECT_EQ(clicksOfTap(inside, inside), 0) << name;
        set(true);
        // The touch begins while all is on. Switching off before the end must still prevent the
        // click.
        touch(EventTouch::began, inside);
        set(false);
        touch(EventTouch::ended, inside);
        EXPECT_EQ(clicks, 0) << name;
        set(true);
    }
}

TEST_F(WidgetTest, SwallowsTouchesUnlessTold) {
    Widget* back = addButton(scene);
    Widget* front = addButton(scene);
    EXPECT_EQ(clicksOfTap(inside, inside), 1);
    front->setSwallowTouches(false);
    // Both buttons lie at the same place. The front one now lets the touch through, so one tap
    // clicks both.
    EXPECT_EQ(clicksOfTap(inside, inside), 2);
    back->removeFromParent();
    EXPECT_EQ(clicksOfTap(inside, inside), 1);
}

TEST_F(WidgetTest, AWindowWithoutASizeTakesEveryTouch) {
    struct Window : Widget {
        // The first touch returns 1, which is true, so the window claims it.
        bool onTouchBegan(Touch*, Event*) override { return ++touches; }
        int touches = 0;
    };
    const auto window = RefPtr<Window>::adopt(new Window);
    addButton(scene);
    scene->addChild(window);
    // Touches are not enabled yet, so the button behind still gets the tap.
    EXPECT_EQ(clicksOfTap(inside, inside), 1);
    window->setTouchEnabled(true);
    EXPECT_EQ(clicksOfTap(inside, inside), 0);
    EXPECT_EQ(window->touches, 1);
}

TEST_F(WidgetTest, AClickMayFreeTheWidgetAndItsWindow) {
    auto window = RefPtr<Widget>::adopt(new Widget);
    scene->addChild(window);
    Widget* button = addButton(window);
    const std::string text = "a text that is too long to live inside its function";
    // The text is captured by value and is long enough to need memory of its own. Comparing it
    // after the listener was replaced and the window released shows that the running function is
    // kept until it returns.
    button->setClickListener([&, text](RefCounted* sender) {
        static_cast<Widget*>(sender)->setClickListener(nullptr);
        window->removeFromParent();
        window = nullptr;
        clicks += text == "a text that is too long to live inside its function";
    });
    // Lets go of the pool's references first, so that removing the window really frees the button
    // during its click.
    AutoreleasePool::drain();
    EXPECT_EQ(clicksOfTap(inside, inside), 1);
    EXPECT_TRUE(scene->getChildren().empty());
}
