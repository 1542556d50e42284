/*
 * Checks two ways to cut a sprite's texture rectangle: a progress helper that shows a fraction of
 * it and an action that changes its width over time. Both are tried on the same 101 by 40 bar,
 * whose odd width makes the rounding visible.
 */
#include <cmath>

#include "UI/CommonHelpers/TextureRectProgressBarHelper/TextureRectProgressBarHelper.h"
#include "UI/CommonHelpers/TextureRectWidthTo/TextureRectWidthTo.h"
#include "support/WidgetTest.h"

using namespace engine;

namespace {

using Orientation = TextureRectProgressBarHelper::Orientation;

class TextureRectTest : public WidgetTest {
protected:
    Sprite* bar(bool rotated = false) {
        Sprite* sprite = Sprite::create();
        sprite->setTextureRect({5, 10, 101, 40}, rotated, {101, 40});
        scene->addChild(sprite);
        return sprite;
    }
};

TEST_F(TextureRectTest, ProgressCutsTheFullPicture) {
    // Half of 101 is 50.5 and becomes 51. Vertically 0.3125 of 40 is 12.5: the height becomes 13,
    // while the top moves to 50 - 12.5 = 37.5; with a rotated picture it stays at 10. Fractions
    // outside 0 to 1 are clamped, NaN counts as 0, and an unknown orientation leaves the full
    // picture.
    const struct {
        Orientation orientation;
        bool rotated;
        float fraction;
        Rect shown;
    } cases[] = {
        {Orientation::Horizontal, false, 0.5f, {5, 10, 51, 40}},
        {Orientation::Horizontal, true, 1.7f, {5, 10, 101, 40}},
        {Orientation::Horizontal, false, NAN, {5, 10, 0, 40}},
        {Orientation::Vertical, false, 0.3125f, {5, 37.5f, 101, 13}},
        {Orientation::Vertical, false, -0.3f, {5, 50, 101, 0}},
        {Orientation::Vertical, true, 0.25f, {5, 10, 101, 10}},
        {Orientation{0}, false, 0.5f, {5, 10, 101, 40}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        Sprite* sprite = bar(c.rotated);
        TextureRectProgressBarHelper helper(sprite, c.orientation);
        // This earlier cut must not become the base of the next one.
        helper.setProgress(0.1f);
        helper.setProgress(c.fraction);
        EXPECT_EQ(sprite->getTextureRect(), c.shown);
        EXPECT_EQ(sprite->getContentSize(), c.shown.size);
        EXPECT_EQ(sprite->isTextureRectRotated(), c.rotated);
    }
    // A screen whose layout lacks the bar.
    TextureRectProgressBarHelper().setProgress(1);
    TextureRectProgressBarHelper(nullptr, Orientation::Vertical).setProgress(1);
}

TEST_F(TextureRectTest, TheActionCarriesOtherChangesAlong) {
    Sprite* sprite = bar(true);
    sprite->runAction(TextureRectWidthTo::create(1, 1)->clone());
    step(2, 0.5f);  // the first frame takes no time
    EXPECT_EQ(sprite->getTextureRect(), Rect(5, 10, 51, 40));
    EXPECT_TRUE(sprite->isTextureRectRotated());
    // Adds 10 to the width halfway. The action applies differences, so its remaining -50 turns 61
    // into 11, not into its target of 1.
    sprite->setTextureRect({5, 10, 61, 40});
    step(3, 0.25f);
    EXPECT_EQ(sprite->getContentSize(), Size(11, 40));
}

TEST_F(TextureRectTest, OnAnotherNodeTheActionOnlyTakesItsTime) {
    ExpectedAsserts asserts;
    const RefPtr<Action> action = scene->runAction(TextureRectWidthTo::create(1, 0));
    step(2, 0.5f);
    EXPECT_FALSE(action->isDone());
    step(1, 0.5f);
    EXPECT_TRUE(action->isDone());
    // One report for the whole run, not one for each frame.
    EXPECT_EQ(asserts.take(), Texts{"wrong action target"});
}

}  // namespace
