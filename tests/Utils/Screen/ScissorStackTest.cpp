/*
 * Checks the stack of scissor rectangles against what the view holds: a push cuts the new
 * rectangle to the one below and hands it to the view, a pull restores the outer one, and the last
 * pull turns the scissor off. Misuse is reported but leaves the stack usable. A last test covers
 * the text that describes a node and its ancestors.
 */
#include "Utils/Screen/ScissorStack.h"

#include <gtest/gtest.h>

#include "Utils/Screen/NodeTexts.h"
#include "engine/Director.h"
#include "support/Asserts.h"

using namespace engine;
using namespace GameUtils;

namespace {

class Scissors : public testing::Test {
protected:
    Scissors() { Director::getInstance()->setGLView(view); }

    GLView* const view = GLView::create("test");
};

TEST_F(Scissors, AnInnerRectangleIsCutToTheOuterOne) {
    const Rect outer(10, 10, 100, 100);
    // The second keeps x from 10 to 50 and y from 90 to 110. One that touches the edge is cut to
    // width 0; one fully outside keeps its corner but has no size.
    const std::pair<Rect, Rect> cases[] = {
        {{20, 30, 5, 6}, {20, 30, 5, 6}},
        {{0, 90, 50, 50}, {10, 90, 40, 20}},
        {{110, 0, 50, 50}, {110, 10, 0, 40}},
        {{200, 0, 50, 50}, {200, 0, 0, 0}},
    };
    pushScissor(outer);
    for (const auto& [inner, left] : cases) {
        pushScissor(inner);
        EXPECT_EQ(getTopScissor(), left);
        EXPECT_EQ(view->getScissorBox(), left);
        pullScissor();
        EXPECT_EQ(view->getScissorBox(), outer);
        EXPECT_TRUE(view->isScissorEnabled());
    }
    pullScissor();
    EXPECT_FALSE(view->isScissorEnabled());
}

TEST_F(Scissors, MisuseIsReportedAndTheStackGoesOn) {
    ExpectedAsserts asserts;
    view->setScissorEnabled(true);
    pullScissor();
    EXPECT_EQ(getTopScissor(), Rect());
    EXPECT_TRUE(view->isScissorEnabled());
    pushScissor({1, 2, 3, 4});
    // The pull and the look at an empty stack, and the push while the view's scissor was already
    // on, make three messages together.
    EXPECT_EQ(asserts.take().size(), 3u);

    view->setScissorEnabled(false);
    pushScissor({2, 3, 9, 9});
    EXPECT_FALSE(view->isScissorEnabled());
    EXPECT_EQ(view->getScissorBox(), Rect(2, 3, 2, 3));
    pullScissor();
    pullScissor();
    EXPECT_EQ(asserts.take().size(), 2u);
    EXPECT_TRUE(scissorStack().empty());
}

TEST(NodeTexts, NameANodeAndItsAncestorsWithTheirTransforms) {
    Node *parent = Node::create(), *child = Node::create();
    parent->setName("parent");
    parent->addChild(child);
    child->setScale(2, 3);
    child->setPosition(1.5f, 1e7f);
    const std::string node = std::string("node ") + typeid(Node).name();
    // The node itself comes first, then its parent; an unnamed one leaves nothing behind the
    // point.
    EXPECT_EQ(getNodeHierarchyStr(child),
              node + "., transform [scale:{2,3,1}, rotation:{0,0,0,1}, trans:{1.5,1e+07,0}]\n" + node +
                  ".parent, transform [scale:{1,1,1}, rotation:{0,0,0,1}, trans:{0,0,0}]\n");
}

}  // namespace
