#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <vector>

#include "Network/Authorization/AuthParams.h"
#include "QK/Noncopyable.h"

class Amf;
class EservAsynkConnection;

// What one read brought, on its way to the main thread. One thread at a time touches it.
struct EservTransportReadData {
    std::vector<std::shared_ptr<Amf>> messages;  // in the order of their arrival
    std::string error;                           // empty unless the read failed
    std::shared_ptr<EservAsynkConnection> connection;
};

// One way to exchange messages with the game server. The connection makes it for one attempt and connects it on a
// worker thread; everything after that happens on the background thread, and ends with disconnect() and destroy().
class EservTransport : public Noncopyable {
public:
    using Batch = std::vector<std::shared_ptr<const Amf>>;  // shared with the main thread: only to be read

    // How a reader lets half a second pass before it tries again. Tests put in their own.
    static void (*pauseReading)();

    explicit EservTransport(std::shared_ptr<EservAsynkConnection> connection);

    // Deletes the transport. While a read is in flight it only lets go of the connection, and the end of that read
    // calls it again.
    virtual void destroy();

    virtual bool connectToHost(const AuthParams::ConnectParams& params) = 0;  // blocks
    virtual bool isConnected() = 0;
    virtual bool readAmf() = 0;  // hands what has come to the main thread; false: the transport is broken
    virtual bool sendAmfs(const Batch& batch) = 0;
    virtual void disconnect() = 0;
    virtual void clearError() = 0;

    virtual ~EservTransport() = default;

protected:
    std::shared_ptr<EservAsynkConnection> getConnection() const;  // any thread; null once destroyed while reading
    std::shared_ptr<EservTransportReadData> makeReadData() const;
    static void deliver(const std::shared_ptr<EservTransportReadData>& data);  // to its connection, on the main thread

    std::atomic<bool> reading{false};  // a read is in flight on a thread of its own
    bool zipEnabled = false;           // set once, by connectToHost

private:
    std::shared_ptr<EservAsynkConnection> connection;  // loaded and stored atomically
};
