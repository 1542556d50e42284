#pragma once

#include "QK/Observer/BaseObserverProtocol.h"

// Hears from the SendingBuffer, while the game server is connected, that the device has lost or found its network.
class ReachabilityProtocol : public BaseObserverProtocol {
public:
    virtual void onlineStateChanged(bool /*online*/) {}
};
