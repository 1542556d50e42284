#pragma once

#include "QK/Observer/BaseObserverProtocol.h"

// Hears when the engine begins to hand one touch to its listeners, and when they have all had it.
class TouchesHandler : public BaseObserverProtocol {
public:
    virtual void beginTouchesHandling() {}
    virtual void allTouchesHandled() {}
};
