/*
 * Sells energy or a booster through one shared layout. A static offer makes the window and runs
 * the matching initFor method, which loads the layout, fills in the goods and binds buyAction; the
 * common init() then checks the currency, arranges the texts and gives the buy button its handler.
 * If any of these steps gives false, the window is deleted instead of shown. A click either runs
 * buyAction and closes the window, or only tells that caps are short.
 */
#include "UI/Buy/BuyWindow.h"

#include "GameLogic/Busters/BusterController.h"
#include "GameLogic/Busters/BusterHolder.h"
#include "GameLogic/Money/MoneyController.h"
#include "GameLogic/UserController/UserController.h"
#include "Network/AdminDataLoader/DataHolder.h"
#include "QK/Debug/QKLog.h"
#include "QK/QKFormat/QKFmt.h"
#include "UI/Buy/Price.h"
#include "UI/CommonWidgets/QKButton/QKButtonFactory.h"
#include "UI/Screens/Screens.h"
#include "engine/Label.h"

using namespace engine;

namespace {

constexpr const char* layoutFile = "layout/noEnergy.amf";
constexpr Price::Rows priceRows{
    {"buyLbl", "buyBtnIcoCost", "buyCostLbl"}, {"buyLblTop", "buyBtnIcoCostTop", "buyCostLblTop"}, 42};

void showOrDiscard(BuyWindow* window, bool initialised) {
    if (initialised) {
        window->show();
    } else {
        delete window;  // release() would leave it to its holder node
    }
}

}  // namespace

void BuyWindow::offerEnergy() {
    auto* window = new BuyWindow();
    showOrDiscard(window, window->initForMoney());
}

void BuyWindow::offerBooster(int boosterId) {
    auto* window = new BuyWindow();
    showOrDiscard(window, window->initForBooster(boosterId));
}

bool BuyWindow::initForMoney() {
    Window::init();
    const DataHolder::Section settings = DataHolder::instance()->getGameSettings();
    const Money price(settings->at("exchangeMoneyFrom"));
    const Money goods(settings->at("exchangeMoneyTo"));
    QK_ASSERT(goods.getType() == Money::kEnergy, "wrong money type");
    // The assert reports, and this check still turns the offer down where the assert lets the code
    // run on.
    if (goods.getType() != Money::kEnergy) return false;

    layout = Screens::loadLayout(layoutFile, this, this, {__FILE__, __LINE__, __func__});
    if (!layout.root) return false;

    // The count stands behind the icon and ends the question: 50 gives "50?". A booster has no
    // count, so there the icon is followed by the question mark alone.
    Screens::setText(layout.getNode<Label>("buyStr2"), QKFmt("{}?", goods.getCount()));
    buyAction = QKFuncCreate(UserController::instance()->moneyController.get(), &MoneyController::requestExchange);
    return init(price, false);
}

bool BuyWindow::initForBooster(int boosterId) {
    const BusterArticle& booster = BusterHolder::instance()->getBuster(boosterId);
    QK_ASSERT(booster.id != 0, "buster not found");
    // An article with id 0 stands for "not found"; its image and price must not be used.
    if (booster.id == 0) return false;

    layout = Screens::loadLayout(layoutFile, this, this, {__FILE__, __LINE__, __func__});
    if (!layout.root) return false;

    Screens::setText(layout.getNode<Label>("buyStr2"), "?");
    Screens::setFrame(layout.getNode<Sprite>("buserIcon"), booster.image);
    buyAction =
        QKFuncCreate(UserController::instance()->busterController.get(), &BusterController::requestBuy, boosterId);
    return init(booster.price, true);
}

// Needs the loaded layout, and buyAction already bound, because the button made here leads to it.
// The price has to be in caps, as the refusal in onNotEnough() speaks of caps only.
bool BuyWindow::init(Money price, bool forBooster) {
    Window::init();
    Screens::makeButton(layout, "btnClose", closeFunctor);
    alignOffer(forBooster);

    QK_ASSERT(price.getType() == Money::kCaps, "wrong money type");
    if (price.getType() != Money::kCaps) return false;

    auto* buySprite = layout.getNode<Sprite>("buyBtn");
    // A layout without the buy button still makes a valid window, which can then only be closed.
    if (!buySprite) return true;
    // Handler and picture follow from this one answer, so they can't disagree. The locked button
    // still takes clicks, but they lead to the popup and leave the window open.
    const bool covered = Price::isCovered(price);
    QKButtonFactory::createForExistingSprite(QKFuncCreate(this, covered ? &BuyWindow::onBuy : &BuyWindow::onNotEnough),
                                             buySprite);
    if (!covered) Screens::setFrame(buySprite, "btn-big-locked.png");
    Price::show(price, layout, *buySprite, priceRows);
    return true;
}

// Lines up opening text, icon and closing text as one row around the place where the layout has
// the icon. The icon of the other kind of offer is hidden, even when the wanted icon is missing
// and the texts stay where they are.
void BuyWindow::alignOffer(bool forBooster) {
    auto* opening = layout.getNode<Label>("buyStr1");
    if (opening) {
        const Size size = opening->getContentSize();
        // The extra width is empty room behind the text, which widens the gap before the icon.
        opening->setContentSize({size.width + Screens::deviceScaled(3), size.height});
    }
    auto* icon = layout.getNode<Sprite>(forBooster ? "buserIcon" : "moneyIcon");
    Screens::setVisible(layout.getNode<Sprite>(forBooster ? "moneyIcon" : "buserIcon"), false);
    if (!icon) return;

    // Read before centerRow(), which moves the icon.
    const Vec2 center = icon->getPosition();
    Screens::centerRow({opening, icon, layout.getNode<Label>("buyStr2")}, center, Screens::deviceScaled(1));
}

void BuyWindow::onBuy() {
    buyAction();
    // Closing comes last, since it may delete the window and buyAction with it.
    closeFunctor();
}

void BuyWindow::onNotEnough() { Price::tellNotEnoughCaps(); }
