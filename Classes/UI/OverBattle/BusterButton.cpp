/*
 * A booster's icon that works as a switch: a click selects or deselects it while the user has
 * some, and opens the offer to buy when he has none. The count rules the selection, so a booster
 * whose count drops to 0 is deselected too.
 */
#include "UI/OverBattle/BusterButton.h"

#include "GameLogic/Busters/BusterHolder.h"
#include "QK/Debug/QKLog.h"
#include "UI/Buy/BuyWindow.h"
#include "UI/CommonWidgets/QKButton/QKButtonFactory.h"
#include "UI/OverBattle/IconParts.h"

using namespace engine;

BusterButton* BusterButton::create(int boosterId, int count) {
    return createAutoreleased<BusterButton>([&](BusterButton* button) { return button->init(boosterId, count); });
}

bool BusterButton::init(int newBoosterId, int newCount) {
    Node::init();
    setAnchorPoint({0.5f, 0.5f});
    layout = Screens::loadLayout("layout/busterButton.amf", this, nullptr, {__FILE__, __LINE__});
    if (!layout.root) return false;

    boosterId = newBoosterId;
    if (auto* background = layout.getNode<Sprite>("bg")) {
        QKButtonFactory::createForExistingSprite(QKFuncCreate(this, &BusterButton::onClick), background);
        IconParts::fitToBackground(*this, layout, *background);
    }
    // For a count of 0 this already calls setChecked, but the marks aren't known yet; the call at
    // the end of init brings them in line.
    setCount(newCount);

    const BusterArticle& booster = BusterHolder::instance()->getBuster(boosterId);
    // An id of 0 in the article means that the holder doesn't know this booster.
    QK_ASSERT(booster.id != 0, "booster not found");
    if (auto* icon = layout.getNode<Sprite>("icon")) {
        const bool shown = Screens::setFrame(icon, booster.image);
        QK_ASSERT(shown, "booster icon frame not found");
    }

    selectMark = layout.getNode<Sprite>("busterSelect");
    unselectMark = layout.getNode<Sprite>("busterUnselect");
    setChecked(false);
    return true;
}

void BusterButton::setCount(int newCount) {
    count = newCount;
    IconParts::showCount(layout, count);
    // Nothing that has run out may stay selected.
    if (count == 0) setChecked(false);
}

void BusterButton::setChecked(bool checked) {
    selected = checked;
    Screens::setVisible(selectMark, selected);
    Screens::setVisible(unselectMark, !selected);
}

void BusterButton::onClick() {
    // The selection isn't touched in this case.
    if (count < 1) {
        onNotEnough();
    } else {
        setChecked(!selected);
    }
}

void BusterButton::onNotEnough() { BuyWindow::offerBooster(boosterId); }
