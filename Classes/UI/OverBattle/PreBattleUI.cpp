/*
 * Builds the panel around a loaded layout and keeps it up to date. init adds the plate, the level,
 * the fight button, the boosters and the award, and subscribes to changes last. From then on
 * notifications refresh the booster counts and the look of the fight button. The selection lives
 * in the booster buttons and is collected on request, and a tap on the fight button checks the
 * price before it runs the window's action.
 */
#include "UI/OverBattle/PreBattleUI.h"

#include "GameLogic/Bonus/BonusHolder.h"
#include "GameLogic/Busters/BusterController.h"
#include "GameLogic/Busters/BusterHolder.h"
#include "GameLogic/Map/MapHolder.h"
#include "GameLogic/UserController/UserController.h"
#include "QK/Debug/QKLog.h"
#include "QK/Observer/Observer.h"
#include "UI/Buy/BuyWindow.h"
#include "UI/Buy/Price.h"
#include "UI/OverBattle/AwardPlacement.h"
#include "UI/OverBattle/BusterButton.h"
#include "UI/Screens/Screens.h"
#include "UIExtensions/Scale9Sprite/UiScale9Sprite.h"
#include "engine/Director.h"
#include "engine/Label.h"

using namespace engine;

namespace {

constexpr int layoutZOrder = 10;
constexpr Price::Rows priceRows{
    {"fightLbl", "fightBtnIcoCost", "fightCostLbl"}, {"fightLblTop", "fightBtnIcoCostTop", "fightCostLblTop"}, 42};

}  // namespace

Node* PreBattleUI::init(int pointId, const Money& newCost, int awardBonusId, const QKFunctorT<void>& closeAction,
                        const QKFunctorT<void>& newFightAction) {
    const bool pointFound = MapHolder::instance()->getPoint(pointId).id != 0;
    QK_ASSERT(pointFound, "point not found");
    if (!pointFound) return nullptr;
    const Bonus& award = BonusHolder::instance()->getBonus(awardBonusId);
    // Unlike an unknown point, a missing award is only reported: no return follows, and the panel
    // is still built.
    QK_ASSERT(award.id > 0, "award found");

    fightAction = newFightAction;
    layout = Screens::loadLayout("layout/prebattle.amf", nullptr, nullptr, {__FILE__, __LINE__}, layoutZOrder);
    if (!layout.root) return nullptr;
    rootNode = layout.root;

    // The bare id of the point is shown only while the engine displays its statistics.
    if (Director::getInstance()->isDisplayStats()) {
        Screens::setText(layout.getNode<Label>("pointNum"), std::to_string(pointId));
    }
    addPlate();
    Screens::makeButton(layout, "btnClose", closeAction);
    showLevel(pointId);
    // Must be set before addFightButton, which takes both the look of the button and the price on
    // it from here.
    cost = newCost;
    addFightButton();
    addBusterButtons();

    const OverBattleHelpers::Slots slots{layout.getNode<Node>("award1"), layout.getNode<Node>("award2"),
                                         layout.getNode<Node>("award3")};
    OverBattleHelpers::placeAwardHelper(slots[0], slots[1], slots[2], award.getPossibleAward().getSubBonusResults());

    // Last of all, since the notifications use the cost, the layout and the booster buttons. The
    // early returns above leave us unsubscribed.
    Observer<MoneyProtocol>::add(this);
    Observer<BusterProtocol>::add(this);
    Observer<UserProtocol>::add(this);
    return rootNode;
}

void PreBattleUI::addPlate() {
    Scale9Sprite* plate = Scale9Sprite::create("gui/OneByOne/popup.png");
    if (!plate) return;
    // The panel is centred with its title, which sticks out above the plate.
    constexpr double panelHeight = 882;
    constexpr double titleHeight = 55;
    // Before scaling, the plate is 882 - 55 = 827 high and its centre lies 27.5 below the origin.
    // It then reaches from -441 to 386, and the 55 of the title above it end at 441, so both
    // together are centred.
    plate->setContentSize({plate->getContentSize().width, Screens::deviceScaled(panelHeight - titleHeight)});
    plate->setPositionY(Screens::deviceScaled(-titleHeight / 2));
    rootNode->addChild(plate, -1);
}

void PreBattleUI::showLevel(int pointId) {
    auto* number = layout.getNode<Label>("levelValLbl");
    if (!number) return;
    number->setString(std::to_string(MapHolder::instance()->getPointPassOrder(pointId) + 1));

    auto* caption = layout.getNode<Label>("levelLbl");
    if (!caption) return;
    // The number must have its text before this, since the row is centred by the widths of its two
    // labels.
    Screens::centerRow({caption, number}, Screens::middleOf(*number->getParent()), 0);
}

void PreBattleUI::addFightButton() {
    const QKButton* button = Screens::makeButton(layout, "fightBtn", QKFuncCreate(this, &PreBattleUI::onFight));
    if (!button) return;
    // No notification has come yet, so the first look of the button is chosen by hand.
    updateFightButton();
    Price::show(cost, layout, *button, priceRows);
}

void PreBattleUI::addBusterButtons() {
    const BusterController& owned = *UserController::instance()->busterController;
    const auto& catalogue = BusterHolder::instance()->getBusters();

    auto entry = catalogue.begin();
    // The order of the catalogue decides which booster gets which slot. With fewer than three
    // boosters the last slots stay empty.
    for (const char* slot : {"booster1", "booster2", "booster3"}) {
        if (entry == catalogue.end()) break;
        // Moves on even if the slot turns out to be missing. Without booster2 in the layout, the
        // second booster is left out and the third still goes to booster3, not one place up.
        const int boosterId = (entry++)->second.id;
        auto* anchor = layout.getNode<Node>(slot);
        if (!anchor) continue;
        BusterButton* button = BusterButton::create(boosterId, owned.getBusterCount(boosterId));
        if (!button) continue;
        anchor->addChild(button);
        busterButtons.push_back(button);
    }
}

Node* PreBattleUI::getOwnerBlockAnchorNode() const { return layout.getNode<Node>("ownerBlock"); }

Node* PreBattleUI::getHelperBlockAnchorNode() const { return layout.getNode<Node>("helperBlock"); }

void PreBattleUI::setCenterLabelText(const std::string& text) {
    Screens::setText(layout.getNode<Label>("centerLbl"), text);
}

std::vector<int> PreBattleUI::getSelectedBusters() const {
    std::vector<int> ids;
    for (const BusterButton* button : busterButtons) {
        if (button->isSelected()) ids.push_back(button->getBoosterId());
    }
    return ids;
}

// Boosters without a button here are ignored. A count of 0 also ends the selection, so a booster
// that has run out is no longer among those that getSelectedBusters returns.
void PreBattleUI::updateBuster(int busterId, int count) {
    for (BusterButton* button : busterButtons) {
        if (button->getBoosterId() == busterId) button->setCount(count);
    }
}

// Other currencies can't change whether the cost is covered. The balance serves only for its type,
// as updateFightButton asks Price::isCovered again.
void PreBattleUI::updateMoney(const Money& balance) {
    if (balance.getType() == cost.getType()) updateFightButton();
}

// Takes every count from the user's own data instead of a message, so the result doesn't depend on
// which single updates came before.
void PreBattleUI::userSettled() {
    const BusterController& owned = *UserController::instance()->busterController;
    for (BusterButton* button : busterButtons) button->setCount(owned.getBusterCount(button->getBoosterId()));
    updateFightButton();
}

// Changes only the look. The locked button still takes taps, which onFight needs in order to offer
// energy.
void PreBattleUI::updateFightButton() {
    Screens::setFrame(layout.getNode<Sprite>("fightBtn"),
                      Price::isCovered(cost) ? "btn-big-orange.png" : "btn-big-locked.png");
}

void PreBattleUI::onFight() {
    // Asked anew at the tap instead of relying on the look of the button. Nothing that touches our
    // members may follow the action.
    if (Price::isCovered(cost)) {
        fightAction();  // may destroy our window, and us
    } else {
        onNotEnough();
    }
}

void PreBattleUI::onNotEnough() { BuyWindow::offerEnergy(); }
