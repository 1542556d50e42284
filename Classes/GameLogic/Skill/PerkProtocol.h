#pragma once

#include "QK/Observer/BaseObserverProtocol.h"

// Hears of the perks that the user buys.
class PerkProtocol : public BaseObserverProtocol {
public:
    virtual void onPerkUpgraded(int perkId) = 0;
};
