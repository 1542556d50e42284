/*
 * Checks free helper functions that build or change nodes, and a few that turn text into settings
 * or numbers. The node tests build small trees, partly from pictures of known size, and read back
 * boxes, scales, shader programs or call counts. Where a position is expected, it follows from the
 * picture sizes in the fixture.
 */
#include "Utils/Screen/NodeUtils.h"

#include "Owner.h"
#include "UIExtensions/GameButtons/ScaleButton.h"
#include "UIExtensions/Scale9Sprite/UiScale9Sprite.h"
#include "UIExtensions/WidgetUtils.h"
#include "Utils/GameUtils/GameUtils.h"
#include "engine/Actions.h"
#include "support/WindowTest.h"

using namespace engine;
using namespace GameUtils;

namespace {

class NodeUtils : public WindowTest {
protected:
    NodeUtils() {
        writeInterfaceAtlas({{"divider_transp_1.png", 20, 30},
                             {"divider_transp_2.png", 10, 6},
                             {"divider_transp_3.png", 1, 6},
                             {"decor_row.png", 6, 6},
                             {"decor_center.png", 12, 12},
                             {"rating_switch_locked_left.png", 50, 30}});
    }
};

TEST_F(NodeUtils, ALineRunsFromPointToPoint) {
    folder.write("GroupSprites/white.pvr", picture(1, 1));
    const Vec2 from(5, 7);
    // The picture is one unit high, so its point (0, 1) is the far end of the line and has to land
    // on (15, 7), (5, -3) and (-25, 47).
    for (const Vec2& way : {Vec2(10, 0), Vec2(0, -10), Vec2(-30, 40)}) {
        EXPECT_TRUE(lineFromTo(from, from + way)->convertToWorldSpace({0, 1}).fuzzyEquals(from + way, 1e-3f));
    }
    // For a line without length lineFromTo() leaves the scale at 1 and batchedLineFromTo() sets it
    // to 0; the latter also accepts a null sprite.
    Sprite* line = lineFromTo(from, from);
    EXPECT_EQ(line->getScaleY(), 1);
    batchedLineFromTo(line, from, from);
    EXPECT_EQ(line->getScaleY(), 0);
    batchedLineFromTo(nullptr, from, from);
}

TEST_F(NodeUtils, TheTransparentDividersPiecesFollowEachOther) {
    // End pieces of 10 and a middle of 20 leave 160 of 200, so each stretched piece gets 80. At 30
    // nothing is left: the stretched pieces keep a width of 1 and the row runs on to 42, past the
    // content size, which stays as asked.
    const std::pair<float, std::vector<long>> cases[] = {{200, {0, 10, 90, 110, 190, 200}},
                                                         {30, {0, 10, 11, 31, 32, 42}}};
    for (const auto& [width, edges] : cases) {
        const Node* line = createSplitLine(width, SplitType::Transparent);
        EXPECT_EQ(line->getContentSize(), Size(width, 30));
        ASSERT_EQ(line->getChildren().size(), 5u);
        for (size_t i = 0; i < 5; ++i) {
            const Rect box = line->getChildren().at(i)->getBoundingBox();
            EXPECT_EQ(std::lround(box.getMinX()), edges[i]);
            EXPECT_EQ(std::lround(box.getMaxX()), edges[i + 1]);
            EXPECT_NEAR(box.getMidY(), 15, 1e-3);
        }
    }
}

TEST_F(NodeUtils, EveryOtherDividerIsARowWithAnOrnament) {
    for (const int type : {0, 2, -1}) {
        const Node* row = createSplitLine(200, SplitType{type});
        const auto& children = row->getChildren();
        // The ornament is the last child and centred on the row: half of 200 less 6 is 94, and
        // half of the row's height of 6 less 6 is -3.
        EXPECT_EQ(children.at(children.size() - 1)->getBoundingBox(), Rect(94, -3, 12, 12));
    }
}

TEST_F(NodeUtils, ASwitchHasItsKnobToOneSideUnlessLocked) {
    ScaleButton* button = ScaleButton::create(Sprite::create(), QKFunctorT<void>());
    for (const bool on : {true, false}) {
        makeSwitchButtonSprite(button, on, false);
        const auto& back = dynamic_cast<Sprite&>(*button->getButtonSprite());
        EXPECT_TRUE(back.isFrameDisplayed(SpriteFactory::instance()->getSpriteFrame(
            "gui/MainInterface/MainInterface", on ? "switch_back_on.png" : "switch_back_off.png")));
        ASSERT_EQ(back.getChildren().size(), 1u);
        EXPECT_EQ(back.getChildren().at(0)->getPosition(), Vec2(on ? 44 : 16, 15));
        makeSwitchButtonSprite(button, on, true);
        EXPECT_EQ(button->getWidth(), 50);
        EXPECT_TRUE(button->getButtonSprite()->getChildren().empty());
    }
}

TEST_F(NodeUtils, AProgramReachesTheTaggedNodesOrTheRootAlone) {
    const RefPtr<GLProgram> program = GLProgram::create(GLProgram::standardVertex, "");
    // Builds root, child (tag 4) and grandchild (tag 5) afresh, applies the function and gives one
    // mark for each in that order, x where the program has arrived.
    const auto reached = [&](const std::function<void(Scale9Sprite*)>& apply) {
        Scale9Sprite* root = Scale9Sprite::create();
        Node *child = Node::create(), *grandchild = Node::create();
        root->addChild(child, 0, 4);
        child->addChild(grandchild, 0, 5);
        apply(root);
        std::string marks;
        for (const Node* node : {static_cast<Node*>(root), child, grandchild}) {
            marks += node->getGLProgram() == program ? 'x' : '-';
        }
        return marks;
    };
    GLProgramState* state = GLProgramState::create(program);
    // Tag 0 changes the root alone, another tag just the node that carries it. The scale 9
    // functions take the root and its direct child and stop there.
    EXPECT_EQ(reached([&](Node* root) { setGLProgramRecursive(root, program, 0); }), "x--");
    EXPECT_EQ(reached([&](Node* root) { setGLProgramRecursive(root, program, 5); }), "--x");
    EXPECT_EQ(reached([&](Node* root) { setGLProgramStateRecursive(root, state, 4); }), "-x-");
    EXPECT_EQ(reached([&](Scale9Sprite* root) { scale9SpriteSetGLProgram(root, program); }), "xx-");
    EXPECT_EQ(reached([&](Scale9Sprite* root) { scale9SpriteSetGLProgramState(root, state); }), "xx-");
}

TEST_F(NodeUtils, StoppingEndsActionsSchedulesAndQueuedCalls) {
    Owner owner;
    int calls = 0;
    scene->runAction(CallFunction::create([&] { ++calls; }));
    scene->schedule([&](float) { ++calls; }, "key");
    QKSingleton<QKCallManager>::instance()->performInNextFrame(owner.calls([&] { ++calls; }));
    // Null arguments are accepted. The next call needs both targets: the scene holds the action
    // and the schedule, while the owner is the target of the queued call.
    stopAllForTraget(nullptr, nullptr);
    stopAllForTraget(scene, &owner);
    step(3);
    EXPECT_EQ(calls, 0);
}

TEST(RenderSettings, AreKnownByTheirExactNames) {
    EXPECT_EQ(getBlendFuncByString("ADDITIVE"), (BlendFunc{0x302, 1}));
    EXPECT_EQ(getBlendFuncByString("additive"), (BlendFunc{1, 0}));
    EXPECT_EQ(getShaderFromString("RIM_ALPHA_INVERTED"), 7);
    EXPECT_EQ(getShaderFromString(""), 2);
    EXPECT_EQ(getRenderGroupFromString("ARENA_PART"), 0);
    EXPECT_EQ(getRenderGroupFromString("LAST "), 99);
}

TEST(SafeNumbers, AreTheTextsBeginningOrZero) {
    // 10000000000 does not fit an int and 1e99 does not fit a float, which gives 0. The whole
    // number of 1e99 is 1 because reading stops at the e, and 0x10 is hexadecimal for the float
    // but ends at the x for the int.
    const std::tuple<const char*, float, int> cases[] = {{" -3.9kg", -3.9f, -3},    {"", 0, 0},     {"kg3", 0, 0},
                                                         {"10000000000", 1e10f, 0}, {"1e99", 0, 1}, {"0x10", 16, 0}};
    for (const auto& [text, real, whole] : cases) {
        EXPECT_EQ(stofSafe(text), real) << text;
        EXPECT_EQ(stoiSafe(text), whole) << text;
    }
}

}  // namespace
