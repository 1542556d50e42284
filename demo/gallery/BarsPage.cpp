/*
 * A gallery page where two buttons change one health value and several kinds of progress bars
 * follow it. init() loads the layout, ties the helpers to its sprites and makes a first change;
 * every later one goes through change() as well, so the bars agree. Most of them jump to the new
 * value, while the trail and the number run there as actions.
 */
#include <algorithm>

#include "UI/CommonHelpers/NumberAction/NumberAction.h"
#include "UI/CommonHelpers/TextureRectProgressBarHelper/TextureRectProgressBarHelper.h"
#include "UI/CommonHelpers/TextureRectWidthTo/TextureRectWidthTo.h"
#include "UI/CommonWidgets/ProgressScale9x/ProgressScale9x.h"
#include "UIExtensions/GameButtons/InterfaceSprite.h"
#include "UIExtensions/Windows/GroupSprite/GroupSprite3x.h"
#include "engine/Shapes.h"
#include "gallery/Page.h"

using namespace engine;

namespace {

class BarsPage : public Page {
public:
    bool init() override {
        if (!load("bars", "One number, shown in five ways.")) return false;
        using Orientation = TextureRectProgressBarHelper::Orientation;
        cut = {find<Sprite>("cut"), Orientation::Horizontal};
        upright = {find<Sprite>("upright"), Orientation::Vertical};
        ring = put(ProgressTimer::create(interfaceSprite("timer-ring.png")), "ring");
        onClick("hit", [this] { change(-15); });
        onClick("heal", [this] { change(15); });
        // Needs cut, upright and ring, so it comes after them. Health goes from 100 to 80.
        change(-20);
        return true;
    }

private:
    void change(int by) {
        // Healing by 15 at 95 stops at 100, and the number then counts from 95.
        const int before = std::exchange(health, std::clamp(health + by, 0, 100));
        const auto percent = static_cast<float>(health);
        find<ProgressScale9x>("nineSlices")->setProgress(percent);
        // These two take a share from 0 to 1, the others a percentage.
        cut.setProgress(percent / 100);
        upright.setProgress(percent / 100);
        ring->setPercentage(percent);
        auto* pieces = find<GroupSprite3x>("pieces");
        pieces->setLenght(pieces->getContentSize().width * percent / 100);
        // Reads the width of cut after its progress was set above, so the trail ends where that
        // bar already is.
        runAlone("trail", TextureRectWidthTo::create(0.7, find<Node>("cut")->getContentSize().width));
        runAlone("number", NumberAction::create(before, health, 0.3f));
    }

    void runAlone(const std::string& name, Action* action) {
        // After quick clicks, an earlier action would otherwise still be pulling at the same node.
        find<Node>(name)->stopAllActions();
        find<Node>(name)->runAction(action);
    }

    int health = 100;  // percent
    TextureRectProgressBarHelper cut, upright;
    ProgressTimer* ring = nullptr;  // in our tree
};

}  // namespace

void showBarsPage() { Window::show<BarsPage>(); }
