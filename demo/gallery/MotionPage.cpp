/*
 * Shows the kinds of movement side by side: skeleton figures, an animation in frames, one from the
 * layout, changing icons, and actions for number, colour, rotation and shear. init() sets them
 * going, and most then loop without further calls. The figures also answer a tap: fight() plays
 * one movement on each and lets them fall back to idling.
 */
#include "UI/CommonHelpers/ColorTo/ColorTo.h"
#include "UI/CommonHelpers/NumberAction/NumberAction.h"
#include "UI/CommonHelpers/RotateQuatTo/RotateQuatTo.h"
#include "UI/CommonWidgets/MultiFrameIcon/MultiFrameIcon.h"
#include "UI/CommonWidgets/QKButton/QKButtonFactory.h"
#include "UIExtensions/NodeAnimation/NodeAnimationsManager.h"
#include "UIExtensions/SkeletAnimation/SkeletAnimation.h"
#include "UIExtensions/SpineFactory/SpineFactory.h"
#include "UIExtensions/UiTransformTo/UiTransformTo.h"
#include "engine/Actions.h"
#include "gallery/Page.h"

using namespace engine;
using skeleton::SkeletonNode;

namespace {

class MotionPage : public Page {
public:
    bool init() override {
        if (!load("motion", "Everything that moves by itself.")) return false;
        hero = addFigure("hero", "heroes/character_boy", "char_1");
        mob = addFigure("mob", "mobs/drowned", "drummer");
        // The button covers the node "figures", so one tap sets off both. The two pointers must be
        // set before it can be pressed.
        QKButtonFactory::createForExistingNode(QKFuncCreate(this, &MotionPage::fight), find<Node>("figures"));

        SkeletAnimation* frames = SkeletAnimation::create("effects/efx_death_", true, nullptr);
        find<Node>("frames")->addChild(frames);
        frames->playAnimation("img", false, {});
        layout.animations->play("bounce");
        put(MultiFrameIcon::create(atlas, 1.5f, {"booster_bomb.png", "booster_power.png", "booster_aim.png"}), "icon");

        find<Node>("number")->setCascadeColorEnabled(true);
        repeat("number", {NumberAction::create("Score ", 0, 500, 3), Delay::create(1)});
        // A second loop on the same label, beside the counting. Both take 4 seconds, 3 + 1 and 2 +
        // 2, so they stay in step.
        repeat("number", {ColorTo::create(2, {255, 120, 40}), ColorTo::create(2, {255, 255, 255})});
        const Vec3 up(0, 1, 0);
        repeat("turned", {RotateQuatTo::create(1.5, Quaternion(up, 3)), RotateQuatTo::create(1.5, Quaternion())});
        // Moves x by 0.4 y - 20 and shrinks y to 0.8: the point (50, 50) goes to (50, 40).
        const AffineTransform sheared{1, 0, 0.4f, 0.8f, -20, 0};
        repeat("sheared", {UiTransformTo::create(1, {}, sheared), UiTransformTo::create(1, sheared, {})});
        return true;
    }

private:
    SkeletonNode* addFigure(const std::string& place, const std::string& file, const std::string& skin) {
        SkeletonNode* figure = put(SpineFactory::crSkeleton(0, file + ".json", file + ".txt.atlas"), place);
        figure->setSkin(skin);
        figure->setAnimation(0, "idle", true);
        return figure;
    }

    // setAnimation replaces what runs on track 0, so a tap in the middle of a fight starts it
    // anew; the idle loop is queued behind it.
    void fight() {
        hero->setAnimation(0, "shoot", false);
        mob->setAnimation(0, "wound", false);
        for (SkeletonNode* figure : {hero, mob}) figure->addAnimation(0, "idle", true);
    }

    // The last action should end where the first begins, or the loop jumps, as the score does when
    // it returns to 0.
    void repeat(const std::string& name, const std::vector<Action*>& actions) {
        find<Node>(name)->runAction(RepeatForever::create(Sequence::create(actions)));
    }

    SkeletonNode *hero = nullptr, *mob = nullptr;  // in our tree
};

}  // namespace

void showMotionPage() { Window::show<MotionPage>(); }
