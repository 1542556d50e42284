/*
 * Relays TCP bytes between a kept port and a target port on loopback, and injects faults on the
 * way. A step first accepts waiting clients, pairing each with a fresh socket to the target, then
 * moves bytes both ways and drops the pairs that have ended. The dice, the countdown to the next
 * fault and the stall are shared by all connections, so the order of traffic decides which one a
 * fault hits.
 */
#include "support/FaultyLink.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <system_error>
#include <utility>

namespace {

sockaddr_in localAddress(int port) { return {AF_INET, htons(port), {htonl(INADDR_LOOPBACK)}, {}}; }

void check(int result) {
    if (result != 0) throw std::system_error(errno, std::generic_category(), "faulty link");
}

void sendAtOnce(int socket) {
    const int on = 1;
    setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
}

int boundSocket(int port) {
    const int bound = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    const int on = 1;
    // ownPort still holds this port with a bound socket; SO_REUSEADDR on both lets the second bind
    // succeed.
    setsockopt(bound, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    const sockaddr_in address = localAddress(port);
    check(bind(bound, reinterpret_cast<const sockaddr*>(&address), sizeof address));
    return bound;
}

}  // namespace

FaultyLink::FaultyLink(unsigned seed) : dice(seed) {}

FaultyLink::~FaultyLink() { forwardTo(nowhere); }

void FaultyLink::forwardTo(int port) {
    targetPort = port;
    if (port == nowhere && listener >= 0) {
        close(std::exchange(listener, -1));
    } else if (port != nowhere && listener < 0) {
        listener = boundSocket(ownPort.number());
        check(listen(listener, 64));
    }
}

FaultyLink::Connection::~Connection() {
    close(up.from);
    close(up.to);
}

void FaultyLink::step(double time) {
    now = time;
    if (listener >= 0) acceptAll();
    connections.remove_if([this](Connection& one) { return !pass(one.up) || (!holdsAnswers && !pass(one.down)); });
}

void FaultyLink::cut() { connections.clear(); }

void FaultyLink::acceptAll() {
    for (int client; (client = accept4(listener, nullptr, nullptr, SOCK_CLOEXEC)) >= 0;) {
        const int server = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
        // Stored before connecting, so that the pair's destructor closes both sockets if the
        // target refuses.
        connections.emplace_back(client, server);
        sendAtOnce(client);
        sendAtOnce(server);
        const sockaddr_in address = localAddress(targetPort);
        if (connect(server, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0) connections.pop_back();
    }
}

bool FaultyLink::pass(Way& way) {
    if (isStalling()) return true;
    if (way.held.empty()) {
        char bytes[16384];
        const ssize_t count = recv(way.from, bytes, sizeof bytes, MSG_DONTWAIT);
        // Zero is the peer's orderly close and ends the pair; EAGAIN only means that nothing has
        // come yet.
        if (count <= 0) return count < 0 && errno == EAGAIN;
        way.held.assign(bytes, count);
    }

    const bool isBad = faults.meanBytes > 0;
    // With meanBytes 2000 this draws 1 to 4000, so about 2000 on average, and not 0, which means
    // not drawn yet.
    if (isBad && bytesToFault == 0) bytesToFault = 1 + dice() % (2 * faults.meanBytes);
    // Sending stops exactly at the fault: with 5000 held and 1200 to go, 1200 leave now and 3800
    // stay held, to be lost if the fault is a cut.
    const size_t allowed = isBad ? std::min(way.held.size(), bytesToFault) : way.held.size();
    const ssize_t sent = send(way.to, way.held.data(), allowed, MSG_DONTWAIT | MSG_NOSIGNAL);
    if (sent < 0) return errno == EAGAIN;
    way.held.erase(0, sent);
    bytesPassed += sent;
    if (!isBad) return true;
    bytesToFault -= sent;
    return bytesToFault > 0 || strike();
}

bool FaultyLink::strike() {
    switch (dice() % 3) {
        case 0:
            ++cuts;
            return false;
        case 1:
            ++stalls;
            // A draw of 500 with longestStall 25 gives 12.5 seconds.
            stall(faults.longestStall * (dice() % 1001) / 1000);
            return true;
        default:
            ++splits;
            return true;
    }
}
