#pragma once

#include <string>

#include "QK/Noncopyable.h"

// A client's TCP socket. Connecting and sending block for as long as the system takes, reading never does. One worker
// thread at a time. A peer that closes its end looks like a quiet one, until a send fails.
class QKSocket : public Noncopyable {
public:
    virtual ~QKSocket() = default;

    // Drops an older connection. The port may be a service's name. Silent: a refused connect is not reported.
    virtual bool connectToHost(const std::string& host, const std::string& port, bool silent) = 0;
    virtual int getAvailableBytes() = 0;
    virtual bool isConnected() = 0;  // open, and without an error
    virtual bool isConnectionInProgress() = 0;
    // Reads what has come, up to size bytes, and gives their number: 0 when there are none, -1 on an error.
    virtual int readMessage(unsigned size, void* buffer, unsigned bufferSize) = 0;
    virtual bool isDataForReadingAvailable() = 0;
    virtual bool sendMessage(const void* buffer, unsigned bufferSize) = 0;  // all of it
    virtual void disconnect() = 0;
    virtual bool getError() const { return error; }
    virtual void clearError() = 0;

protected:
    bool error = false;  // a connect, read or send has failed since the last good connect or disconnect
};
