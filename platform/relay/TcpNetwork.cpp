/*
 * Carries frames to a server over a TCP connection that is opened without making the caller wait.
 * A numeric host is resolved on the spot, a name on a detached thread, whose result counts once
 * the atomic flag is set. From then on repeated calls of receive() drive the link: they try one
 * address after another until a socket connects, then flush what is queued and collect what has
 * come in. Frames sent before that wait in the socket's queue, and when no address is left
 * receive() returns false.
 */
#include "relay/TcpNetwork.h"

#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>

#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <thread>

#include "relay/FrameSocket.h"
#include "relay/Values.h"

namespace relay {

namespace {

struct Address {
    sockaddr_storage bytes;
    socklen_t size;
};

// The addresses of a host. A name may take seconds to look up, so a thread does it, which may outlive the link.
struct Lookup {
    std::string host, port;
    std::vector<Address> addresses;
    std::string error;
    std::atomic<bool> done{false};  // the other thread is through with all this

    // Runs once with AI_NUMERICHOST, which never asks a name server, and a second time with 0 if
    // that failed. A failed first run leaves done false, so the link keeps waiting for the second;
    // that one sets done whatever its outcome.
    bool run(int flags) {
        addrinfo hints{};
        hints.ai_socktype = SOCK_STREAM;
        hints.ai_flags = flags;
        addrinfo* found = nullptr;
        const int code = getaddrinfo(host.c_str(), port.c_str(), &hints, &found);
        for (const addrinfo* one = found; one; one = one->ai_next) {
            Address address{{}, one->ai_addrlen};
            std::memcpy(&address.bytes, one->ai_addr, one->ai_addrlen);
            addresses.push_back(address);
        }
        if (found) freeaddrinfo(found);
        error = code == 0 ? "" : gai_strerror(code);
        // Has to stay the last write: connect() reads addresses and error without a lock as soon
        // as it sees done.
        done = code == 0 || flags == 0;
        return done;
    }
};

class TcpLink : public Link {
public:
    explicit TcpLink(const std::string& address) : address(address), lookup(std::make_shared<Lookup>()) {
        // The last colon separates the port, since an IPv6 address has colons of its own:
        // "[::1]:5055" gives host "[::1]" and port "5055", and the brackets are then cut off to
        // leave "::1".
        const size_t colon = address.rfind(':');
        lookup->host = address.substr(0, colon);
        if (colon != std::string::npos) lookup->port = address.substr(colon + 1);
        if (lookup->host.size() > 2 && lookup->host.front() == '[') {
            lookup->host = lookup->host.substr(1, lookup->host.size() - 2);
        }
        if (lookup->run(AI_NUMERICHOST)) {
            connect();
        } else {
            std::thread([lookup = lookup] { lookup->run(0); }).detach();
        }
    }

    void send(const Bytes& frame) override {
        socket.put(frame);
        if (connected) socket.flush();  // a failure shows in receive()
    }

    bool receive(std::vector<Bytes>& frames) override {
        if (!connected && !connect()) {
            using ExitGames::Common::Base;
            // Last: who hears it may delete this link.
            Base::report(ExitGames::Common::DEBUG_WARNINGS, "can't reach " + address + ": " + error);
            return false;
        }
        if (!connected) return true;
        // Both calls run even if the flush fails, so frames that arrived before the connection
        // broke still reach the caller along with the false.
        const bool sent = socket.flush();
        return socket.receive(frames) && sent;
    }

private:
    // One step towards a connection, or none when nothing has happened yet. False: there will be none.
    bool connect() {
        if (!lookup->done) return true;
        // A failed lookup has no addresses, so the loop below returns false at once and this text
        // is what gets reported.
        if (tried == 0) error = lookup->error;
        for (;;) {
            if (socket.descriptor() >= 0) {
                pollfd ready{socket.descriptor(), POLLOUT, 0};
                // With a timeout of 0 this only asks. Nothing ready means the attempt is still
                // under way, and the next receive() asks again.
                if (poll(&ready, 1, 0) == 0) return true;
                int code = 0;
                socklen_t size = sizeof code;
                getsockopt(socket.descriptor(), SOL_SOCKET, SO_ERROR, &code, &size);
                connected = code == 0;
                if (connected) return true;
                error = std::strerror(code);
                socket.close();
            }
            // By now error holds the reason the last address failed, which is the one receive()
            // reports.
            if (tried == lookup->addresses.size()) return false;
            const Address& next = lookup->addresses[tried++];
            const int fd = ::socket(next.bytes.ss_family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
            if (fd < 0) {
                error = std::strerror(errno);
                continue;
            }
            socket.reset(fd);
            const int on = 1;
            setsockopt(fd, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);  // a shot must not wait for the next one
            // EINPROGRESS is the normal answer of a non-blocking socket. The loop then comes round
            // to poll() with this descriptor, or, after a real failure, goes on to the next
            // address.
            if (::connect(fd, reinterpret_cast<const sockaddr*>(&next.bytes), next.size) < 0 && errno != EINPROGRESS) {
                error = std::strerror(errno);
                socket.close();
            }
        }
    }

    const std::string address;
    const std::shared_ptr<Lookup> lookup;
    size_t tried = 0;  // of its addresses
    std::string error;
    FrameSocket socket;
    bool connected = false;
};

}  // namespace

std::unique_ptr<Link> TcpNetwork::open(const std::string& address, const std::string&) {
    return std::make_unique<TcpLink>(address);
}

int64_t TcpNetwork::now() const {
    using namespace std::chrono;
    return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

}  // namespace relay
