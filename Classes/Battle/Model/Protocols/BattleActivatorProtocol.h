#pragma once

#include "QK/QKLocalObserver/QKObserverProtocol.h"

// Hears what happens to the activators of a battle; see BattleModelProtocol.
class BattleActivatorProtocol : public QKObserverProtocol {
public:
    virtual void activatorMoved(int /*activatorId*/) {}
    virtual void activatorHided(int /*activatorId*/, bool /*hidden*/) {}
    virtual void activatorActivated(int /*activatorId*/) {}  // its effect is done
    virtual void activatorDestroy(int /*activatorId*/) {}    // it still exists, but don't use it any more
};
