/*
 * Plays the network and the server on a simulated clock. Each link has two queues of packets with
 * due times; runServer() works off those towards the server, and HubLink::receive() takes those
 * towards the client. Time moves from one due packet or tick to the next, so the server answers at
 * the moment a packet arrives, not at the end of the step.
 */
#include "relay/Hub.h"

#include <algorithm>
#include <utility>

namespace relay {

class Hub::HubLink : public Link {
public:
    HubLink(Hub& hub, int number) : hub(hub), number(number) {}
    // The line outlives this object until the server has come to this last packet; runServer()
    // then erases it.
    ~HubLink() override { hub.post(line().toServer, delay().toServer, {}, true); }

    void send(const Bytes& frame) override { hub.post(line().toServer, delay().toServer, frame); }

    bool receive(std::vector<Bytes>& frames) override {
        // With no delay, a frame sent at this very moment is answered within this call.
        hub.runServer(hub.time);
        Way& way = line().toClient;
        while (!way.empty() && way.front().due <= hub.time) {
            // The end stays in the queue, so later calls return false too.
            if (way.front().last) return false;
            frames.push_back(std::move(way.front().frame));
            way.pop_front();
        }
        return true;
    }

private:
    Line& line() { return hub.lines.at(number); }
    const Delay& delay() { return hub.delays[line().userName]; }

    Hub& hub;
    const int number;
};

// The first tick is due at once. Hubs may nest if they are destroyed in reverse order, as each
// puts back the network it found.
Hub::Hub(int64_t now, int64_t serverAhead)
    : server(*this),
      time(now),
      serverAhead(serverAhead),
      nextTick(now),
      replaced(std::exchange(Network::replacement, this)) {}

Hub::~Hub() { Network::replacement = replaced; }

void Hub::advance(int ms) {
    const int64_t until = time + ms;
    runServer(until);
    time = until;
}

void Hub::setDelay(const std::string& userName, int toServerMs, int toClientMs) {
    delays[userName] = {toServerMs, toClientMs};
}

// The server hears of it at once, without delay. The line itself must stay, since its HubLink
// still looks it up by number.
void Hub::cut(const std::string& userName) {
    for (auto& [link, line] : lines) {
        if (line.userName != userName) continue;
        line.toServer.clear();
        line.toClient.clear();
        post(line.toClient, 0, {}, true);
        server.closed(link, time + serverAhead);
    }
}

void Hub::setReachable(bool value) { reachable = value; }

std::unique_ptr<Link> Hub::open(const std::string&, const std::string& userName) {
    const int link = ++lastLink;
    lines[link].userName = userName;
    if (reachable) {
        server.opened(link, time + serverAhead);
    } else {
        // The server never learns of this link, and ignores whatever is sent on it.
        post(lines[link].toClient, 0, {}, true);
    }
    return std::make_unique<HubLink>(*this, link);
}

void Hub::send(int link, const std::shared_ptr<const Bytes>& frame) {
    Line& line = lines.at(link);
    post(line.toClient, delays[line.userName].toClient, *frame);
}

void Hub::close(int link) {
    Line& line = lines.at(link);
    post(line.toClient, delays[line.userName].toClient, {}, true);
}

void Hub::post(Way& way, int delay, Bytes frame, bool last) {
    // Never due before the packet ahead of it: one sent at 100 with a delay of 50 is due at 150,
    // and one sent at 110 with a delay of 10 also waits until 150, not 120.
    const int64_t due = std::max(time + delay, way.empty() ? time : way.back().due);
    way.push_back({due, ++lastPacket, std::move(frame), last});
}

void Hub::runServer(int64_t until) {
    for (;;) {
        auto next = lines.end();
        for (auto it = lines.begin(); it != lines.end(); ++it) {
            const Way& way = it->second.toServer;
            if (way.empty()) continue;
            // Of packets due at the same time, the one sent first goes first, so that a run can be
            // repeated exactly.
            const auto when = [](const Way& way) { return std::make_pair(way.front().due, way.front().number); };
            if (next == lines.end() || when(way) < when(next->second.toServer)) next = it;
        }
        const int64_t due = next == lines.end() ? nextTick : std::min(nextTick, next->second.toServer.front().due);
        if (due > until) return;

        time = due;
        // A tick goes before packets due at the same time.
        if (due == nextTick) {
            nextTick += 1000;
            server.tick(time + serverAhead);
            continue;
        }
        const int link = next->first;
        const Packet packet = std::move(next->second.toServer.front());
        next->second.toServer.pop_front();
        if (packet.last) {
            server.closed(link, time + serverAhead);
            lines.erase(link);
        } else {
            server.received(link, packet.frame, time + serverAhead);
        }
    }
}

}  // namespace relay
