#pragma once

#include "QK/Observer/BaseObserverProtocol.h"

class Money;

// Hears the wallet's changes, but not its replacement by the server's user data: for that, see UserProtocol.
class MoneyProtocol : public BaseObserverProtocol {
public:
    virtual void updateMoney(const Money& /*balance*/) {}  // of one currency; it may be the same as before
};
