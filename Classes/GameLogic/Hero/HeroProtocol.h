#pragma once

#include "QK/Observer/BaseObserverProtocol.h"

// Hears of the ability levels that the user buys.
class HeroProtocol : public BaseObserverProtocol {
public:
    virtual void onHeroAbilUpgrade(int /*heroId*/, int /*abilId*/) {}
};
