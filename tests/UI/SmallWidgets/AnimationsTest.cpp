/*
 * Runs the custom actions and the icon of several frames through chosen moments and compares what
 * the node shows with exact values. The actions work on one node in the scene, where each step
 * moves the time on, or are driven by hand with a portion of their duration. The icon is read by
 * its width, as each of its pictures is as wide as its name says. Copies of actions, odd input and
 * missing parts are checked along with the plain course.
 */
#include <climits>
#include <cmath>

#include "UI/CommonHelpers/ColorTo/ColorTo.h"
#include "UI/CommonHelpers/NumberAction/NumberAction.h"
#include "UI/CommonHelpers/RotateQuatTo/RotateQuatTo.h"
#include "UI/CommonWidgets/MultiFrameIcon/MultiFrameIcon.h"
#include "UIExtensions/UiTransformTo/UiTransformTo.h"
#include "engine/Label.h"
#include "support/WidgetTest.h"

using namespace engine;

namespace {

class CustomActions : public WidgetTest {
protected:
    // The node is made by its own initialiser before this body runs, so it can be added here
    // although it is declared below.
    CustomActions() { scene->addChild(node); }

    void start(Action* action) {
        node->runAction(action);
        // Without this frame the first timed step would be lost, and the moments in the tests
        // would all be late.
        step();  // its first frame takes no time
    }

    Node* const node = Node::create();
};

TEST_F(CustomActions, AColourIsReachedExactlyPlusWhatOthersAdded) {
    node->setColor({0, 0, 0});
    start(ColorTo::create(1, {100, 128, 255})->clone());
    step(7, 0.07f);
    const Color3 onTheWay = node->getColor();
    // After 7 * 0.07 = 0.49 of the way the parts are cut, not rounded: 0.49 * 128 = 62.72 gives
    // 62.
    EXPECT_EQ(onTheWay, Color3(49, 62, 124));
    // Something else adds 20 to the red on the way. The action adds its own changes instead of
    // setting the colour, so red ends at 100 + 20 = 120, and the cut fractions don't add up to an
    // error.
    node->setColor({69, 62, 124});
    step(9, 0.07f);
    EXPECT_EQ(node->getColor(), Color3(120, 128, 255));

    // Negative numbers and NAN give 0 and fractions are cut, but from 256 on the value wraps
    // round: 300 - 256 = 44.
    EXPECT_EQ(ColorTo::vToC({-3, 255.9f, 256}), Color3(0, 255, 0));
    EXPECT_EQ(ColorTo::vToC({NAN, -1e30f, 300}), Color3(0, 0, 44));
}

TEST_F(CustomActions, ARotationAimsAtTheNewestTargetFromWhereItBegan) {
    const auto turn = [](float radians) { return Quaternion({0, 0, 1}, radians); };
    // A turn about z by an angle a is stored as z = sin(a/2) and w = cos(a/2), hence twice the arc
    // tangent.
    const auto angle = [&] { return 2 * std::atan2(node->getRotationQuat().z, node->getRotationQuat().w); };
    float aim = 1;
    const RefPtr<RotateQuatTo> action = RotateQuatTo::create(1, [&] { return turn(aim); });
    const RefPtr<RotateQuatTo> earlyCopy = action->clone();
    node->setRotationQuat(turn(0.2f));
    start(action);
    step(1, 0.25f);
    // The start stays at 0.2 and the target is asked for anew: 0.2 + 0.25 * (1 - 0.2) = 0.4. Once
    // the aim is -1, half the way gives 0.2 - 0.5 * 1.2 = -0.4.
    EXPECT_NEAR(angle(), 0.4, 1e-3);
    aim = -1;
    step(1, 0.25f);
    EXPECT_NEAR(angle(), -0.4, 1e-3);

    aim = 2;
    // A copy doesn't ask for the target again. The one made on the way keeps the last target, -1,
    // although the aim is now 2; the one made before the start has none yet and ends without a
    // turn.
    for (const auto& [copy, end] : {std::pair{RefPtr(action->clone()), -1.0}, {earlyCopy, 0.0}}) {
        node->stopAllActions();
        start(copy);
        step(1, 1);
        EXPECT_NEAR(angle(), end, 1e-3);
    }
}

TEST_F(CustomActions, ANumberIsCutTowardsItsStartAndEndsExactly) {
    // A node that is a label too, which is what the action looks for in its target.
    struct Counter : Node, LabelProtocol {
        void setString(const std::string& value) override { text = value; }
        const std::string& getString() const override { return text; }
        std::string text;
    };
    const auto counter = RefPtr<Counter>::adopt(new Counter);
    // Fractions are cut towards the starting number: 5.5 counting up gives 5, and 4.5 counting
    // down from 10 gives 5 as well. 16777217 can't be held by a float, so the end must be taken
    // from the whole number. The last range is wider than an int can hold.
    const std::tuple<NumberAction*, float, const char*> cases[] = {
        {NumberAction::create("x", 0, 10, 1), 0.55f, "x5"},
        {NumberAction::create(10, 0, 1), 0.55f, "5"},
        {NumberAction::create(0, -10, 1), 0.55f, "-5"},
        {NumberAction::create(0, 16777217, 1), 1.f, "16777217"},
        {NumberAction::create(INT_MIN, INT_MAX, 1), 0.75f, "1073741824"}};
    for (const auto& [action, t, text] : cases) {
        action->startWithTarget(counter);
        action->update(t);
        EXPECT_EQ(counter->text, text);
    }
    start(NumberAction::create(0, 10, 1));  // no label
}

TEST_F(CustomActions, ATransformIsBlendedByComponents) {
    UiTransformTo* action = UiTransformTo::create(1, {}, {2, 1, -1, 3, 10, 20});
    ExpectedAsserts asserts;
    EXPECT_FALSE(action->reverse());
    EXPECT_EQ(asserts.take(), Texts{"Not implemented"});
    start(action->clone());
    step(1, 0.5f);
    // An empty transform is the identity, so halfway the scales are (1 + 2) / 2 = 1.5 and (1 + 3)
    // / 2 = 2, and the other parts are half of their targets.
    EXPECT_EQ(node->getNodeToParentTransform(), Mat4({1.5f, 0.5f, -0.5f, 2, 5, 10}));
}

class MultiFrameIconTest : public WidgetTest {
protected:
    MultiFrameIconTest() { writeAtlas(folder, "icons", {{"1", 1, 1}, {"2", 2, 2}, {"3", 3, 3}}); }

    // The widths that it shows in steps of a quarter of a second, off the scene. Then it is freed.
    std::string film(float period, const Texts& names) {
        const RefPtr<MultiFrameIcon> icon = MultiFrameIcon::create("icons", period, names);
        std::string widths;
        // The width is read before the time moves on, so the first digit is the picture at the
        // very start and the seventh the one after 1.5 seconds.
        for (int i = 0; i < 7; ++i, step(1, 0.25f)) widths += std::to_string(std::lround(icon->getContentSize().width));
        return widths;
    }
};

TEST_F(MultiFrameIconTest, GoesThroughItsFramesOnceAPeriod) {
    // Three frames share 0.75 seconds, so each reading meets the next one. Two frames in one
    // second are each read twice. A period of zero must not break a single frame or an empty list.
    EXPECT_EQ(film(0.75f, {"3", "1", "2"}), "3123123");
    EXPECT_EQ(film(1, {"1", "2"}), "1122112");
    EXPECT_EQ(film(0, {"2"}), "2222222");
    EXPECT_EQ(film(0, {}), "0000000");
}

TEST_F(MultiFrameIconTest, AMissingFrameIsSkippedButStillCountsForThePace) {
    const std::string missing = "Fail to create SpriteFrame icons : x";
    ExpectedAsserts asserts;
    // The pace is still 0.75 / 3 = 0.25 for a frame, although only two are left to show.
    EXPECT_EQ(film(0.75f, {"1", "x", "2"}), "1212121");
    EXPECT_EQ(asserts.take(), Texts{missing});
    EXPECT_EQ(film(0.5f, {"x", "x"}), "0000000");
    EXPECT_EQ(asserts.take(), (Texts{missing, missing, "no sprite frame with idx 0"}));

    MultiFrameIcon* icon = MultiFrameIcon::create("icons", 1, {"2", "3"});
    // With two frames the valid numbers are 0 and 1. A wrong one is reported, and the first
    // picture, 2 wide, stays.
    icon->setFrame(2);
    icon->setFrame(-1);
    EXPECT_EQ(asserts.take(), (Texts{"no sprite frame with idx 2", "no sprite frame with idx -1"}));
    EXPECT_EQ(icon->getContentSize().width, 2);
}

}  // namespace
