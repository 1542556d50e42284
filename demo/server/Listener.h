#pragma once

#include <asio/io_context.hpp>
#include <asio/ip/tcp.hpp>
#include <asio/steady_timer.hpp>
#include <functional>

namespace demo {

// A port on this machine alone. It is held from the start, and refuses connections until listen().
class Listener {
public:
    using Socket = asio::ip::tcp::socket;

    Listener(asio::io_context& io, int port);  // 0: any free one. Throws when it is taken

    int port() const { return boundPort; }
    void listen(std::function<void(Socket)> onConnection);  // called on the thread that runs the context

private:
    void acceptNext();

    asio::ip::tcp::acceptor acceptor;
    asio::steady_timer pause;  // after a failure, which is a lack of descriptors
    int boundPort;
    std::function<void(Socket)> onConnection;
};

}  // namespace demo
