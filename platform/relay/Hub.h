#pragma once

#include <deque>
#include <map>

#include "relay/Link.h"
#include "relay/RoomServerCore.h"

namespace relay {

// A room server, its clients' links and their clock in one process, so that a test plays a thousand battles without
// waiting. While a hub lives, every new client connects through it, whatever address it is given. The hub must outlive
// those clients.
//     Hub hub;
//     hub.setDelay("7", 15, 15);
//     Client client(...); client.connect(...);
//     for (;;) { hub.advance(16); client.service(true); }
class Hub : public Network, RoomServerCore::Links {
public:
    explicit Hub(int64_t now = 1000, int64_t serverAhead = 0);  // in ms; the server's clock may differ from ours
    ~Hub() override;

    // Moves the clock. Everything that falls due on the way reaches the server at its own time.
    void advance(int ms);

    // For the player of this name, from now on; also before he connects. A link keeps its order, so nothing
    // overtakes what was sent under a longer delay.
    void setDelay(const std::string& userName, int toServerMs, int toClientMs);
    void cut(const std::string& userName);  // breaks his links, with all that is under way
    void setReachable(bool);                // false: new links break at once

    std::unique_ptr<Link> open(const std::string& address, const std::string& userName) override;
    int64_t now() const override { return time; }

private:
    class HubLink;
    struct Delay {
        int toServer = 0;
        int toClient = 0;
    };
    struct Packet {
        int64_t due;
        int64_t number;  // in the order of sending
        Bytes frame;
        bool last;  // no frame, but the end of the link
    };
    using Way = std::deque<Packet>;
    struct Line {
        std::string userName;
        Way toServer, toClient;
    };

    void send(int link, const std::shared_ptr<const Bytes>& frame) override;
    void close(int link) override;
    void post(Way& way, int delay, Bytes frame, bool last = false);
    void runServer(int64_t until);

    RoomServerCore server;
    int64_t time;
    const int64_t serverAhead;
    bool reachable = true;
    std::map<std::string, Delay> delays;  // by user name
    std::map<int, Line> lines;            // by link
    int lastLink = 0;
    int64_t lastPacket = 0;
    int64_t nextTick;
    Network* const replaced;
};

}  // namespace relay
