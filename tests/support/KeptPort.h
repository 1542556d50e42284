#pragma once

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <system_error>

// A free TCP port of 127.0.0.1 on which servers may come and go. In between it refuses connections, and the system
// gives it to no other test. Its servers must set SO_REUSEADDR.
class KeptPort {
public:
    KeptPort() {
        const int on = 1;
        setsockopt(keeper, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
        socklen_t size = sizeof address;
        auto* name = reinterpret_cast<sockaddr*>(&address);
        if (bind(keeper, name, size) != 0 || getsockname(keeper, name, &size) != 0) {
            throw std::system_error(errno, std::generic_category(), "no free port");
        }
    }
    ~KeptPort() { close(keeper); }
    KeptPort(const KeptPort&) = delete;

    int number() const { return ntohs(address.sin_port); }

private:
    const int keeper = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);  // bound, and never listening
    sockaddr_in address{AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
};
