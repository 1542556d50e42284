#pragma once

#include "QK/Observer/BaseObserverProtocol.h"

// Hears what the games-service SDK tells the whole game. Only the answer to the tickets has a sender.
class KORVProtocol : public BaseObserverProtocol {
public:
    virtual void serviceEvent() {}  // reserved: nobody sends it
    virtual void supportTicketResponse(bool /*answered*/) {}
    virtual void advertisingLoaded() {}
    virtual void advertisingFinished(bool /*success*/) {}
};
