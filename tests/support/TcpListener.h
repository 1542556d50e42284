#pragma once

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <string>

// A free TCP port of 127.0.0.1 and the server's end of one connection, worked by hand from the test's own thread.
class TcpListener {
public:
    enum Mode { Listening, Refusing };

    explicit TcpListener(Mode mode = Listening) {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        EXPECT_EQ(bind(listener, reinterpret_cast<sockaddr*>(&address), size), 0);
        getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
        port = std::to_string(ntohs(address.sin_port));
        if (mode == Listening) listen(listener, 4);
    }
    ~TcpListener() {
        hangUp();
        close(listener);
    }
    TcpListener(const TcpListener&) = delete;

    void accept() {  // the next client, in place of the last
        hangUp();
        peer = ::accept(listener, nullptr, nullptr);
    }
    void send(const std::string& bytes) const {
        EXPECT_EQ(::send(peer, bytes.data(), bytes.size(), MSG_NOSIGNAL), static_cast<ssize_t>(bytes.size()));
    }
    std::string receive(size_t count) const {  // waits for them; fewer when the client has closed
        std::string bytes(count, '\0');
        bytes.resize(std::max<ssize_t>(recv(peer, bytes.data(), count, MSG_WAITALL), 0));
        return bytes;
    }
    void hangUp() {
        if (peer >= 0) close(peer);
        peer = -1;
    }

    std::string port;

private:
    const int listener = socket(AF_INET, SOCK_STREAM, 0);
    int peer = -1;
};
