#pragma once

#include "QK/Observer/BaseObserverProtocol.h"

// Hears from GameApplication that the game has left the screen or is coming back. The engine is paused already in the
// first case, and runs again in the second.
class AppStateProtocol : public BaseObserverProtocol {
public:
    virtual void applicationDidEnterBackground() {}
    virtual void applicationWillEnterForeground() {}
    virtual void applicationWillEnterForegroundHighPriority() {}  // everybody hears this one first
};
