#pragma once

#include <asio/ip/tcp.hpp>
#include <atomic>
#include <list>
#include <memory>
#include <thread>

namespace demo {

class Site;

// Speaks HTTP for the site, with a thread for each connection, as a long poll holds one. The library only reads
// requests and writes answers: its own loop takes headers of any length, lets no more than five connections wait, and
// can't end one that is kept alive.
class HttpConnections {
public:
    explicit HttpConnections(Site& site);
    ~HttpConnections();  // cuts all connections and waits for their threads: close the site first

    void add(asio::ip::tcp::socket socket);  // from one thread

private:
    class Protocol;

    struct Connection {
        explicit Connection(asio::ip::tcp::socket socket) : socket(std::move(socket)) {}

        asio::ip::tcp::socket socket;  // closed only after its thread has ended
        std::thread thread;
        std::atomic<bool> ended = false;
    };

    const std::unique_ptr<Protocol> protocol;
    std::list<Connection> connections;
};

}  // namespace demo
