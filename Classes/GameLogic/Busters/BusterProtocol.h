#pragma once

#include "QK/Observer/BaseObserverProtocol.h"

// Hears when a booster is bought, won or spent.
class BusterProtocol : public BaseObserverProtocol {
public:
    virtual void updateBuster(int busterId, int count) = 0;  // how many the user has now
};
