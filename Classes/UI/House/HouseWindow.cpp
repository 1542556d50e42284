/*
 * Shows the primary ability of the hero chosen for battle and then a row for each perk, stacked in
 * a scroll view. updateScroll throws away the old rows and builds new ones, so the rows needn't
 * follow changes themselves. It needs the scroll node, which init therefore checks first.
 */
#include "UI/House/HouseWindow.h"

#include <algorithm>

#include "GameLogic/Battle/BattleSettings.h"
#include "QK/Debug/QKLog.h"
#include "QK/Observer/Observer.h"
#include "UI/House/HouseScrollItem.h"
#include "UI/Tutorial/TutorialHints.h"
#include "UI/Tutorial/TutorialOverlay.h"
#include "UIExtensions/UiScrollView2/UiScrollView2.h"

bool HouseWindow::init() {
    Window::init();
    withBackground = false;
    const Screens::Layout layout = Screens::loadLayout("layout/house.amf", this, this, {__FILE__, 29});
    if (!layout.root) return false;

    Screens::makeButton(layout, "btnClose", closeFunctor);
    scroll = layout.getNode<UiScrollView2>("scroll");
    if (!scroll) {
        qkAssertFailed(__FILE__, __func__, 40, "no scroll");
        return false;
    }
    updateScroll();
    // Registered last, so an init that fails earlier leaves no observer behind.
    Observer<HeroProtocol>::add(this);
    Observer<PerkProtocol>::add(this);
    Observer<UserProtocol>::add(this);
    return true;
}

void HouseWindow::enableButtons() {
    FarmWindow::enableButtons();
    checkTutor();
}

void HouseWindow::updateScroll() {
    // Read before the rows go and set again once the new content size is known, so a refill keeps
    // the user's place. The first fill has no place to keep.
    const engine::Vec2 offset = scroll->getContentOffset();
    scroll->removeAllChildren();

    float height = Screens::deviceScaled(5);  // a gap above the first row
    const auto append = [&](HouseScrollItem* row) {
        // A row that couldn't be made is skipped and leaves no gap.
        if (!row) return;
        scroll->addChild(row);
        // A row's anchor is its top: after the gap of 5, a first row 261 high puts the second at
        // -266.
        row->setPositionY(-height);
        height += row->getContentSize().height;
    };
    append(HouseScrollItem::create(BattleSettings::instance()->getHero(), AbilSlot::Primary));
    for (const auto& perk : PerksHolder::instance()->getPerks()) append(HouseScrollItem::create(perk.first));

    const engine::Size view = scroll->getViewSize();
    // At least as high as the view, even when the rows are fewer than would fill it.
    scroll->setContentSize({view.width, std::max(height, view.height)});
    if (filledOnce) scroll->setContentOffset(offset);
    filledOnce = true;
    checkTutor();
}

// Runs after each fill and whenever the window's buttons are enabled; an overlay that is already
// up holds the tutorial where it is.
void HouseWindow::checkTutor() {
    if (!TutorialOverlay::anyExist()) BeginnerTutorial::advance(BeginnerTutorial::Place::House);
}
