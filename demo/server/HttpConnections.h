#pragma once

#include <asio/ip/tcp.hpp>
#include <atomic>

struct MHD_Daemon;

namespace demo {

class Site;

// Speaks HTTP for the site, with a thread for each connection, as a long poll holds one.
class HttpConnections {
public:
    explicit HttpConnections(Site& site);
    ~HttpConnections();  // cuts all connections and waits for their threads: close the site first

    void add(asio::ip::tcp::socket socket);  // from one thread; closes it when there are too many

private:
    std::atomic<unsigned> connections = 0;  // that have not ended
    MHD_Daemon* const daemon;
};

}  // namespace demo
