/*
 * Init loads the layout, looks up the offer for the next resurrection and builds the two buttons
 * and the timer from the layout's nodes. From then on update reads the active battle and redraws
 * the time left, while the button handlers pass the answer to that same battle. Nothing about the
 * fight is stored here, so each handler first checks that a battle is there.
 */
#include "UI/OverBattle/ResurrectionWindow.h"

#include <cmath>

#include "Battle/ClientBattle.h"
#include "Battle/Model/BattleModel.h"
#include "Battle/Model/Players/BattlePlayer.h"
#include "GameLogic/Battle/BattleSettings.h"
#include "GameLogic/Battle/BattlesController.h"
#include "QK/Debug/QKLog.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "QK/QKFormat/QKFmt.h"
#include "UI/Buy/Price.h"
#include "UI/CommonWidgets/QKButton/QKButtonFactory.h"
#include "UI/OverBattle/AwardPlacement.h"
#include "UI/OverBattle/RiseBonusNode.h"
#include "UI/Screens/Screens.h"
#include "UIExtensions/ScreenLock/LoadingCircleWidget.h"

using namespace engine;

namespace {

// The layout holds two sets of price nodes, one for each look of the accept button.
// addAcceptButton shows the price in the set that belongs to the sprite it leaves visible.
constexpr Price::Rows openRows{{"Label_10", "Sprite_11", "costBottom"}, {"Label_11", "Sprite_11", "costTop"}, 44};
constexpr Price::Rows lockedRows{{"Label_locked_10", "Sprite_Locked_11", "costLockedBottom"},
                                 {"Label_locked_11", "Sprite_Locked_11", "costLockedTop"},
                                 44};

}  // namespace

bool ResurrectionWindow::init() {
    Window::init();
    SetCloseByBackBtnAllowed(false);
    const Screens::Layout layout = Screens::loadLayout("layout/resuscitation.amf", this, this, {__FILE__, __LINE__});
    if (!layout.root) return false;

    const BattleSettings& settings = *BattleSettings::instance();
    // Offers are numbered from 1. A player who has not risen yet gets offer 1, and with three
    // offers in the settings "riseNum" reads "1/3".
    const int number = Screens::battles().getResurrectionsNum() + 1;
    const ResurrectionArticle& offer = settings.getResurrection(number);
    // A number of 0 marks an offer that the settings don't have. Init then fails before any button
    // is made.
    QK_ASSERT(offer.number != 0, "no resurrection number " << number);
    if (offer.number == 0) return false;

    addAcceptButton(layout, offer.price);
    declineButton = Screens::makeButton(layout, "declineBtn", QKFuncCreate(this, &ResurrectionWindow::onDecline));
    addTimer(layout);
    Screens::setText(layout.getNode<Label>("riseNum"), QKFmt("{}/{}", number, settings.getResurrectionsCount()));
    OverBattleHelpers::fillSlots<RiseBonusNode>(
        {layout.getNode<Node>("slot1"), layout.getNode<Node>("slot2"), layout.getNode<Node>("slot3")}, offer.adds);

    // Fills the label and the timer at once, so that they don't show the layout's own values until
    // the first scheduled call.
    update(0);
    QKSingleton<QKCallManager>::instance()->schedule(QKFuncCreate(this, &ResurrectionWindow::update), 0.5f, 0);
    return true;
}

void ResurrectionWindow::addAcceptButton(const Screens::Layout& layout, const Money& price) {
    const bool covered = Price::isCovered(price);
    auto* openSprite = layout.getNode<Sprite>("acceptBtn");
    auto* lockedSprite = layout.getNode<Sprite>("acceptLockedBtn");
    // Exactly one look stays visible, and the button is built on that one.
    Screens::setVisible(covered ? lockedSprite : openSprite, false);
    acceptSprite = covered ? openSprite : lockedSprite;
    if (!acceptSprite) return;

    // The locked look is a button too, but its handler is empty, so a tap on it changes nothing.
    acceptButton = QKButtonFactory::createForExistingSprite(
        QKFuncCreate(this, covered ? &ResurrectionWindow::onAccept : &ResurrectionWindow::onNoMoney), acceptSprite);
    Price::show(price, layout, *acceptButton, covered ? openRows : lockedRows);
}

void ResurrectionWindow::addTimer(const Screens::Layout& layout) {
    timerProgressLabel = layout.getNode<Label>("timerProgressLabel");
    // makeProgressTimer adds the timer as a new child, which would otherwise be drawn over a label
    // of the same parent and order.
    if (timerProgressLabel) timerProgressLabel->setLocalZOrder(10);  // above the timer, which comes later

    timerProgress = Screens::makeProgressTimer(layout.getNode<Sprite>("timerProgress"));
}

void ResurrectionWindow::update(float) {
    const ClientBattleBase* battle = ClientBattle::activeBattle;
    // Once a rise is under way the countdown stands still at its last value.
    if (!battle || battle->isRessurectInProgress()) return;
    const BattlePlayer* player = battle->getSelfPlayer();
    if (!player || !player->dead) return;  // he has risen, and we are closing

    // The rise cooldown is a moment on the model's clock, in milliseconds, not a length. With
    // 12000 and a model time of 7500, 4500 ms are left: the label rounds up to 5, and out of a
    // full cooldown of 10000 the timer stands at 45 percent.
    const int remainingMs = player->getRiseCooldown() - battle->getModel().time;
    const int cooldownMs = BattleSettings::instance()->getResurrectionCooldown();
    Screens::setText(timerProgressLabel, std::to_string(static_cast<int>(std::ceil(remainingMs / 1000.0))));
    if (timerProgress) {
        timerProgress->setPercentage(static_cast<float>(remainingMs) / static_cast<float>(cooldownMs) * 100);
    }
}

void ResurrectionWindow::onAccept() {
    QK_ASSERT(ClientBattle::activeBattle, "no active battle");
    if (!ClientBattle::activeBattle) return;

    const RefPtr<Window> self(this);  // the battle screen may close us inside the call
    ClientBattle::activeBattle->resurrect();
    // Both buttons go dead after the first answer, so a second tap can't order another rise or
    // leave the battle meanwhile.
    if (acceptButton) acceptButton->setEnabled(false);
    if (declineButton) declineButton->setEnabled(false);
    showSpinner();
    update(0);
}

void ResurrectionWindow::showSpinner() {
    if (!acceptSprite) return;
    acceptSprite->removeAllChildren();  // the price
    LoadingCircleWidget* spinner = LoadingCircleWidget::create(LoadingCircleWidget::Type::Default);
    // The spinner is a child of the sprite, so its place is given in the sprite's own space.
    spinner->setPosition(Screens::middleOf(*acceptSprite) + Vec2(0, Screens::deviceScaled(5)));
    spinner->setScale(0.65f);
    acceptSprite->addChild(spinner);
}

void ResurrectionWindow::onDecline() {
    if (ClientBattle::activeBattle) ClientBattle::activeBattle->leaveBattle();
}
