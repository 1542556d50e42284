/*
 * Runs the room server's sockets on one thread and passes what happens on them to the core, which
 * answers through send() and close(). One round of serve() waits for readiness, reads the peers,
 * accepts at most one new one, ticks the core about once a second, and finally flushes all sockets
 * and drops peers that are broken or out of time. Link numbers tie the core's view to the map of
 * peers; they only rise and are not reused.
 */
#include "relay/TcpServer.h"

#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <system_error>

#include "relay/Link.h"

namespace relay {

namespace {

constexpr size_t MAX_PEERS = 500;
constexpr size_t MAX_UNSENT = 8 << 20;  // bytes for one peer that doesn't read; a full room's events are less
constexpr int64_t LINGER = 2000;        // ms for a peer to take its last frames

int64_t now() { return Network::current().now(); }

}  // namespace

TcpServer::TcpServer(const std::string& host, int port) : core(*this), listening(-1) {
    addrinfo hints{};
    hints.ai_socktype = SOCK_STREAM;
    hints.ai_flags = AI_PASSIVE;
    addrinfo* found = nullptr;
    const int code = getaddrinfo(host.c_str(), std::to_string(port).c_str(), &hints, &found);
    // The codes of getaddrinfo() are not errno values, so a fixed one stands in and the text
    // carries the real reason.
    if (code != 0) throw std::system_error(EADDRNOTAVAIL, std::generic_category(), host + ": " + gai_strerror(code));

    listening = socket(found->ai_family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    const int on = 1;
    setsockopt(listening, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);  // a restart need not wait for old connections
    const bool listens =
        listening >= 0 && bind(listening, found->ai_addr, found->ai_addrlen) == 0 && listen(listening, SOMAXCONN) == 0;
    // Kept at once, because freeaddrinfo() and close() may change errno before it is thrown.
    const int error = errno;
    freeaddrinfo(found);
    if (!listens) {
        // The destructor doesn't run when the constructor throws, so the socket must be closed
        // here.
        if (listening >= 0) ::close(listening);
        throw std::system_error(error, std::generic_category(), host + ":" + std::to_string(port));
    }
}

TcpServer::~TcpServer() { ::close(listening); }

int TcpServer::port() const {
    sockaddr_storage address{};
    socklen_t size = sizeof address;
    getsockname(listening, reinterpret_cast<sockaddr*>(&address), &size);
    return ntohs(address.ss_family == AF_INET6 ? reinterpret_cast<const sockaddr_in6&>(address).sin6_port
                                               : reinterpret_cast<const sockaddr_in&>(address).sin_port);
}

void TcpServer::serve(int timeoutMs) {
    std::vector<pollfd> watched;
    std::vector<int> links;
    for (const auto& [link, peer] : peers) {
        // POLLOUT is asked for only while bytes are waiting; an idle socket is nearly always
        // writable and would end every poll() at once.
        const short events = peer.socket.unsent() > 0 ? POLLIN | POLLOUT : POLLIN;
        watched.push_back({peer.socket.descriptor(), events, 0});
        links.push_back(link);
    }
    // With 500 peers who are all in rooms, nobody can make way. The listening socket is then left
    // out, or a waiting connection would wake poll() again and again without being accepted.
    if (peers.size() < MAX_PEERS || oldestWithoutRoom() != peers.end()) watched.push_back({listening, POLLIN, 0});

    if (poll(watched.data(), watched.size(), std::min(timeoutMs, 1000)) > 0) {
        // Entry i of watched belongs to links[i]. The numbers are copied because read() may erase
        // peers, which would upset a walk over the map itself.
        for (size_t i = 0; i < links.size(); ++i) {
            if (watched[i].revents != 0) read(links[i], now());
        }
        if (watched.size() > links.size() && watched.back().revents != 0) accept(now());
    }

    const int64_t time = now();
    if (time >= nextTick) {
        nextTick = time + 1000;
        core.tick(time);
    }
    // What all this has put into the sockets leaves at once.
    for (auto it = peers.begin(); it != peers.end();) {
        Peer& peer = it->second;
        const bool broken = !peer.socket.flush() || peer.socket.unsent() > MAX_UNSENT;
        // After the last frame only the sending side is shut, so the peer can still read it. The
        // entry stays until the peer hangs up or endsAt passes.
        if (!broken && peer.endsAt != 0 && peer.socket.unsent() == 0) shutdown(peer.socket.descriptor(), SHUT_WR);
        if (broken || (peer.endsAt != 0 && time >= peer.endsAt)) {
            // The core hears of it before the entry goes, here as in accept() and read().
            core.closed(it->first, time);
            it = peers.erase(it);
        } else {
            ++it;
        }
    }
}

void TcpServer::send(int link, const std::shared_ptr<const Bytes>& frame) { peers[link].socket.put(*frame); }

// Doesn't cut the connection: serve() goes on flushing for up to 2000 ms first.
void TcpServer::close(int link) { peers[link].endsAt = now() + LINGER; }

std::map<int, TcpServer::Peer>::iterator TcpServer::oldestWithoutRoom() {
    // The map is ordered by link number and later peers get higher ones, so the first match has
    // been connected longest.
    return std::find_if(peers.begin(), peers.end(), [&](const auto& peer) { return !core.isInRoom(peer.first); });
}

void TcpServer::accept(int64_t now) {
    if (peers.size() >= MAX_PEERS) {
        // Asked again although serve() has checked, because frames read in between may have put
        // the last candidate into a room.
        const auto oldest = oldestWithoutRoom();
        if (oldest == peers.end()) return;
        core.closed(oldest->first, now);
        peers.erase(oldest);
    }
    const int fd = accept4(listening, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
    if (fd < 0) return;
    const int on = 1;
    setsockopt(fd, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    const int link = ++lastLink;
    // The socket must be in place before the core learns of the link, as it may answer by send().
    peers[link].socket.reset(fd);
    core.opened(link, now);
}

void TcpServer::read(int link, int64_t now) {
    const auto found = peers.find(link);
    if (found == peers.end()) return;
    Peer& peer = found->second;
    std::vector<Bytes> frames;
    const bool open = peer.socket.receive(frames);
    // Frames that came in just before the end are still handed over, even when open is false.
    for (const Bytes& frame : frames) core.received(link, frame, now);  // ignored once the core has closed the link
    if (open) return;
    core.closed(link, now);
    peers.erase(link);
}

}  // namespace relay
