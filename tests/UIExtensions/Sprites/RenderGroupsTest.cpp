/*
 * Checks in what order grouped views are drawn. A view made with a controller is drawn at its own
 * turn, but its children are gathered by their z, which serves as the layer, and are drawn when
 * the controller's node has its turn. The test views write their names into a shared string that
 * is cleared before a frame, so the string shows the drawing order.
 */
#include "UIExtensions/RenderGrouppable/RenderGrouppableControllerNode.h"
#include "UIExtensions/RenderGrouppable/RenderGrouppableNode.h"
#include "support/Screen.h"
#include "support/WidgetTest.h"

using namespace engine;

namespace {

std::string drawn;

// Writes its name when it is its turn to be drawn.
class View : public RenderGrouppableNode {
public:
    static View* add(Node* parent, int z, const std::string& name, RenderGrouppableController* controller = nullptr,
                     const std::vector<int>& layers = {}) {
        View* view = createAutoreleased<View>([&](View* made) { return made->init(controller); });
        view->command.func = [name] { drawn += name + " "; };
        parent->addChild(view, z);
        for (const int layer : layers) add(view, layer, name + std::to_string(layer));
        return view;
    }
    void draw(Renderer* renderer, const Mat4&, uint32_t) override { renderer->addCommand(&command); }

private:
    // The renderer is given its address, so it is a member and not a local of draw.
    CallbackCommand command;
};

class RenderGroupsTest : public WidgetTest {
protected:
    RenderGroupsTest() { scene->addChild(groups, 10); }
    std::string nextFrame() {
        drawn.clear();
        step();
        return drawn;
    }

    RenderGrouppableControllerNode* const groups = RenderGrouppableControllerNode::create();
    RenderGrouppableController* const controller = groups->getController();
};

TEST_F(RenderGroupsTest, ChildrenAreDrawnLayerByLayerWhereTheControllerStands) {
    View* a = View::add(scene, 0, "A", controller, {-1, 2});
    View* b = View::add(scene, 0, "B", controller, {2, 5, -1});
    View::add(scene, 11, "C", nullptr, {1, -1});
    // A and B stand at z 0. The controller at 10 then draws layer -1 of both, layer 2 of both and
    // B5. C, at 11 and without a controller, has its children around it by z.
    EXPECT_EQ(nextFrame(), "A B A-1 B-1 A2 B2 B5 C-1 C C1 ");

    groups->setVisible(false);
    EXPECT_EQ(nextFrame(), "A B C-1 C C1 ");
    a->removeFromParent();
    groups->setVisible(true);
    EXPECT_EQ(nextFrame(), "B B-1 B2 B5 C-1 C C1 ");
    b->setVisible(false);
    EXPECT_EQ(nextFrame(), "C-1 C C1 ");
}

TEST_F(RenderGroupsTest, ALayerFirstMetAfterTheControllerShowsAFrameLate) {
    View::add(scene, 12, "A", controller, {1});
    // The controller at 10 has had its turn when A at 12 first brings layer 1. In the next frame
    // it knows the layer and draws A1 before A.
    EXPECT_EQ(nextFrame(), "A ");
    EXPECT_EQ(nextFrame(), "A1 A ");
}

TEST_F(RenderGroupsTest, SpritesKeepTheirPlacesAndALayerIsOneDrawCall) {
    openScreen();
    writeAtlas(folder, "bodies", {{"f", 30, 30, {255, 0, 0}}});
    writeAtlas(folder, "bars", {{"f", 30, 10, {0, 255, 0}}});
    for (const float x : {20.f, 40.f, 60.f}) {
        auto* view = createAutoreleased<RenderGrouppableNode>([&](auto* made) { return made->init(controller); });
        // The bar is added before the body, yet its layer 2 puts it above layer 1.
        view->addChild(SpriteFactory::crSprite("bars", "f"), 2);
        view->addChild(SpriteFactory::crSprite("bodies", "f"), 1);
        view->setPosition(x, x / 2);
        scene->addChild(view);
    }
    drawFrame();
    EXPECT_EQ(rgbAt(30, 10), Color3(0, 255, 0));  // the first one's bar, over the second one's body
    EXPECT_EQ(rgbAt(70, 40), Color3(255, 0, 0));
    EXPECT_EQ(director->getRenderer()->getDrawnBatches(), 2u);
}

}  // namespace
