#pragma once

#include <memory>
#include <string>

#include "Network/EservAsynkConnection/EservTransport.h"
#include "QK/Socket/QKSocket.h"

// Carries messages as frames over one TCP connection, one frame each. It is made and connected on a one-time thread and
// then belongs to the background thread. A read never ends inside a frame: it waits for a slow one, up to 15 seconds.
class EservTransportSocket final : public EservTransport {
public:
    explicit EservTransportSocket(std::shared_ptr<EservAsynkConnection> connection);
    EservTransportSocket(std::shared_ptr<EservAsynkConnection> connection, std::unique_ptr<QKSocket> socket);
    ~EservTransportSocket() override;

    bool connectToHost(const AuthParams::ConnectParams& params) override;
    bool isConnected() override { return socket->isConnected(); }
    bool readAmf() override;
    bool sendAmfs(const Batch& batch) override;  // skips empty handles, stops at the first failure
    void disconnect() override;
    void clearError() override {}

private:
    enum class Read {
        Done,
        Closed,     // inside a frame, which is lost; the next read finds the socket broken
        OutOfStep,  // these are not our frames: nothing of this read is trusted
        Broken,     // disconnected, with the reason in the record
    };

    bool sendAmf(const Amf& value);
    Read readFrames(EservTransportReadData& data);
    Read readHeader(int* length, EservTransportReadData& data);
    Read readBody(char* body, size_t length, EservTransportReadData& data);
    Read breakOff(const std::string& reason, EservTransportReadData& data);

    const std::unique_ptr<QKSocket> socket;
};
