#pragma once

#include <string>

#include "QK/Observer/BaseObserverProtocol.h"

class Amf;

// Hears how each request of the client API ended. The sender is the ClientApiController.
class ClientApiProtocol : public BaseObserverProtocol {
public:
    virtual void clientApiSuccess(int requestId, const std::string& action, const Amf& data) = 0;
    virtual void clientApiFail(int requestId, const std::string& action) = 0;
};
