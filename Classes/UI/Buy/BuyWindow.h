#pragma once

#include "GameLogic/Money/Money.h"
#include "UI/UIEditor/NodesFactory.h"
#include "UIExtensions/Windows/Window/FarmWindow.h"

// Offers, for caps, what the player has just found missing: energy or one booster. It looks at the wallet once, when it
// is made.
class BuyWindow : public FarmWindow {
public:
    // Each shows a window, unless the offer can't be made, which is reported.
    static void offerEnergy();
    static void offerBooster(int boosterId);

    // One of the two, after `new`; then show(), or `delete` when it gave false.
    virtual bool initForMoney();
    virtual bool initForBooster(int boosterId);

protected:
    using FarmWindow::init;
    virtual bool init(Money price, bool forBooster);  // once the layout is loaded

private:
    void alignOffer(bool forBooster);
    void onBuy();
    void onNotEnough();

    NodesFactory::ResultStruct layout;
    QKFunctorT<void> buyAction;  // pays and delivers at once
};
