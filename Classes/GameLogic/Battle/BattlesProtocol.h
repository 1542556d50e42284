#pragma once

#include "QK/Observer/BaseObserverProtocol.h"

struct BattleData;

// Hears from BattlesController of the battles on this device. Each record is a copy, good during the call.
class BattlesProtocol : public BaseObserverProtocol {
public:
    virtual void battleStarted(const BattleData&) {}   // only one that the server has arranged between two users
    virtual void battleFinished(const BattleData&) {}  // it has its result, whatever ended it
    virtual void battleAwarded(const BattleData&) {}   // the server has answered; map and award are applied
};
