#pragma once

#include <string>

#include "QK/QKLocalObserver/QKObserverProtocol.h"

// Hears what happens to the mobs of a battle; see BattleModelProtocol.
class BattleMobProtocol : public QKObserverProtocol {
public:
    virtual void mobMoved(int /*mobId*/) {}
    virtual void mobHided(int /*mobId*/, bool /*hidden*/) {}
    virtual void mobWound(int /*mobId*/) {}  // struck, and alive
    virtual void mobAffected(int /*mobId*/, const std::string& /*effect*/) {}
    virtual void mobHpChanged(int /*mobId*/) {}
    virtual void mobDead(int /*mobId*/) {}
    virtual void mobRemoved(int /*mobId*/) {}  // nobody tells this
    virtual void mobDestroy(int /*mobId*/) {}  // it still exists, but don't use it any more
    virtual void mobAbilCast(int /*mobId*/) {}
};
