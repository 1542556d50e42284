#pragma once

#include <memory>
#include <system_error>

#include "QK/Socket/QKSocket.h"

// The socket over asio's blocking calls. Of a host's addresses it tries only the first.
class AsioSocket final : public QKSocket {
public:
    AsioSocket();
    ~AsioSocket() override;

    bool connectToHost(const std::string& host, const std::string& port, bool silent) override;
    int getAvailableBytes() override;
    bool isConnected() override;
    bool isConnectionInProgress() override { return true; }
    int readMessage(unsigned size, void* buffer, unsigned bufferSize) override;
    bool isDataForReadingAvailable() override { return getAvailableBytes() > 0; }
    bool sendMessage(const void* buffer, unsigned bufferSize) override;
    void disconnect() override;
    void clearError() override { error = false; }

private:
    struct Link;

    void fail(const std::error_code& code);

    std::unique_ptr<Link> link;  // null until the first connect; stays, closed, after a disconnect
};
