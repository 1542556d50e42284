#pragma once

#include "QK/Observer/BaseObserverProtocol.h"

struct BattleCoopInvite;
struct BattleCoopState;

// Hears from BattlesController of the user's co-op match and invitation. Each record is a copy, good during the call.
class CoopProtocol : public BaseObserverProtocol {
public:
    // Both also come at every deadline and on the return to the foreground, whether anything has changed or not.
    virtual void coopStateChanged(const BattleCoopState&) {}
    virtual void coopInviteChanged(const BattleCoopInvite&) {}  // it may have expired

    virtual void coopWaitingChanged(bool /*waiting*/) {}  // for the answer to any co-op request
    virtual void coopInviteCanceled() {}                  // by the server; coopInviteChanged follows
};
