#pragma once

#include <asio/ip/tcp.hpp>
#include <memory>
#include <string>

#include "server/Link.h"
#include "server/Wire.h"

namespace demo {

class Sessions;

// A client on the game socket. Its own reads and writes keep it alive; its members belong to the one thread that runs
// the socket's context.
class SocketLink : public Link, public std::enable_shared_from_this<SocketLink> {
public:
    SocketLink(asio::ip::tcp::socket socket, Wire wire, Sessions& sessions);

    void start() { readHeader(); }
    void send(const Amf& message) override;
    void close() override;  // after what was sent before

private:
    void readHeader();
    void readPayload(size_t size);
    void finish();
    void write();

    const asio::any_io_executor executor;
    asio::ip::tcp::socket socket;
    const Wire wire;
    Sessions& sessions;

    std::string incoming;
    std::string outgoing;  // being written
    std::string backlog;   // whole frames, written next
    bool closing = false;
};

}  // namespace demo
