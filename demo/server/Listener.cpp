/*
 * Binds a loopback port in the constructor, then passes each connection to the handler given to
 * listen(). Accepting is a chain of callbacks on the io_context, which must be running for it to
 * move.
 */
#include "server/Listener.h"

#include <stdexcept>
#include <string>

namespace demo {

using asio::ip::tcp;

Listener::Listener(asio::io_context& io, int port) : acceptor(io, tcp::v4()), pause(io) {
    if (port < 0 || port > 65535) throw std::runtime_error("there is no port " + std::to_string(port));
    acceptor.set_option(tcp::acceptor::reuse_address(true));  // a restart need not wait for the old connections
    asio::error_code error;
    acceptor.bind({asio::ip::address_v4::loopback(), static_cast<unsigned short>(port)}, error);
    if (error) throw std::runtime_error("port " + std::to_string(port) + ": " + error.message());
    // For port 0, only the bound socket knows the number that the system chose.
    boundPort = acceptor.local_endpoint().port();
}

void Listener::listen(std::function<void(Socket)> handler) {
    onConnection = std::move(handler);
    acceptor.listen();
    acceptNext();
}

void Listener::acceptNext() {
    acceptor.async_accept([this](asio::error_code error, Socket socket) {
        if (error) {
            // Trying again at once would spin the thread while the failure lasts.
            pause.expires_after(std::chrono::milliseconds(100));
            pause.async_wait([this](asio::error_code) { acceptNext(); });
            return;
        }
        socket.set_option(tcp::no_delay(true), error);
        onConnection(std::move(socket));
        acceptNext();
    });
}

}  // namespace demo
