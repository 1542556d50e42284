/*
 * Draws real frames and measures which pixels clipping leaves. Tests put an oversized red layer
 * into scissor boxes and scroll views, then compare the rectangle around the red pixels with the
 * expected one. The screen is 96 by 64, so that is the result when nothing clips.
 */
#include "ScrollingTest.h"
#include "UI/CommonWidgets/ScissorBox/ScissorBox.h"
#include "support/Screen.h"

using namespace engine;

namespace {

class Clipping : public ScrollingTest {
protected:
    Clipping() { openScreen(); }

    static Node* red() {  // all over the screen
        Node* layer = ColorLayer::create({255, 0, 0, 255}, 1000, 1000);
        layer->setPosition(-500, -500);
        return layer;
    }
    static ScissorBox* addBox(Node* parent, Vec2 place, Size size) {
        ScissorBox* box = ScissorBox::create();
        box->setPosition(place);
        box->setContentSize(size);
        parent->addChild(box);
        return box;
    }
    static Rect redArea() {
        drawFrame();
        // Starting from the far corner and from zero lets the first red pixel set both ends. The 1
        // added below makes the far edge exclusive, so a single pixel measures 1 by 1. Without any
        // red, most stays zero and the result is empty.
        Vec2 least(96, 64), most;
        for (int i = 0; i < 96 * 64; ++i) {
            if (rgbAt(i % 96, i / 96) != Color3(255, 0, 0)) continue;
            least = {std::min<float>(least.x, i % 96), std::min<float>(least.y, i / 96)};
            most = {std::max<float>(most.x, i % 96 + 1), std::max<float>(most.y, i / 96 + 1)};
        }
        return most == Vec2() ? Rect() : Rect(least, {most.x - least.x, most.y - least.y});
    }
};

TEST_F(Clipping, ABoxClipsAroundItsOriginInItsWorldScale) {
    Node* parent = Node::create();
    parent->setScale(2);
    scene->addChild(parent);
    ScissorBox* box = addBox(parent, {20, 15}, {10, 5});
    box->addChild(red());
    // The parent doubles everything: the centre is at (40, 30) and the size is 20 by 10, so the
    // corner is at (30, 25).
    EXPECT_EQ(redArea(), Rect(30, 25, 20, 10));
    // An empty box hides all its content; it does not count as having no clip.
    box->setContentSize({});
    EXPECT_EQ(redArea(), Rect());
    box->clippingEnabled = false;
    EXPECT_EQ(redArea(), Rect(0, 0, 96, 64));
}

TEST_F(Clipping, AScrollViewInABoxShowsWhatBothLeaveAndCutsNothingAfterIt) {
    ScissorBox* box = addBox(scene, {30, 30}, {40, 40});
    UiScrollView2* view = UiScrollView2::create({40, 10}, ScrollingDirection::VERTICAL);
    view->setPosition(Vec2(10, 0));
    view->addChild(red());
    box->addChild(view);
    // The box leaves x from 10 to 50 and the view from 20 to 60, so 20 to 50 remains.
    EXPECT_EQ(redArea(), Rect(20, 25, 30, 10));
    // Drawn after the view, this layer shows that the box's own clip is back in force, not the
    // view's narrower one.
    box->addChild(red(), 1);
    EXPECT_EQ(redArea(), Rect(10, 10, 40, 40));
    scene->addChild(red());
    EXPECT_EQ(redArea(), Rect(0, 0, 96, 64));
}

}  // namespace
