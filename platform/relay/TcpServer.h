#pragma once

#include <map>
#include <string>

#include "relay/FrameSocket.h"
#include "relay/RoomServerCore.h"

namespace relay {

// The room server on TCP. One thread; the owner calls serve() again and again.
class TcpServer final : RoomServerCore::Links {
public:
    TcpServer(const std::string& host, int port);  // port 0: any free one. Throws std::system_error
    ~TcpServer();
    TcpServer(const TcpServer&) = delete;
    TcpServer& operator=(const TcpServer&) = delete;

    int port() const;
    void serve(int timeoutMs);  // waits at most so long, or a second, for something to do, and does it

private:
    struct Peer {
        FrameSocket socket;
        int64_t endsAt = 0;  // not 0: only what was sent before is still on its way, until then
    };

    void send(int link, const std::shared_ptr<const Bytes>& frame) override;
    void close(int link) override;
    std::map<int, Peer>::iterator oldestWithoutRoom();  // he makes way when the server is full
    void accept(int64_t now);
    void read(int link, int64_t now);

    RoomServerCore core;
    int listening;              // socket
    std::map<int, Peer> peers;  // by link
    int lastLink = 0;
    int64_t nextTick = 0;
};

}  // namespace relay
