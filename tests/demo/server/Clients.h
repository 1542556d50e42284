/*
 * Lets a test play a client over blocking loopback sockets, with framing and HTTP written out by
 * hand. A test usually logs in over HTTP first, then takes the cid and key from that answer into
 * an authRequest, which goes over the game socket or to the channel path that the same answer
 * names. Reads have no time-out: they block until the bytes are there or the link ends, so an
 * answer that doesn't come hangs the test.
 */
#pragma once

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <string>

#include "QK/AMF/Amf.h"

// Clients that share nothing with the game's own but the encoding of a value.

inline std::string fromHex(const std::string& hex) {
    std::string bytes;
    for (size_t at = 0; at < hex.size(); at += 2) bytes += char(std::stoi(hex.substr(at, 2), nullptr, 16));
    return bytes;
}

inline Amf record(const std::map<std::string, Amf>& entries) { return entries; }

inline Amf decode(const std::string& bytes, bool compressed = false) {
    Amf value;
    value.decode(bytes.data(), int(bytes.size()), compressed);
    return value;
}

// Highest byte first: 65 becomes 00 00 00 41.
inline std::string lengthBytes(size_t n) { return {char(n >> 24), char(n >> 16), char(n >> 8), char(n)}; }
inline std::string frame(const std::string& payload) { return lengthBytes(payload.size()) + payload; }

class Client {
public:
    explicit Client(int port) {
        sockaddr_in address{AF_INET, htons(port), {htonl(INADDR_LOOPBACK)}, {}};
        connected = connect(descriptor, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0;
    }
    ~Client() { close(descriptor); }
    // A copy would close the same descriptor twice. This rules out moving as well, so holders
    // build a Client in place.
    Client(const Client&) = delete;

    // Without MSG_NOSIGNAL, writing to a link that the server has closed could kill the test
    // process by SIGPIPE.
    void write(const std::string& bytes) { ::send(descriptor, bytes.data(), bytes.size(), MSG_NOSIGNAL); }
    std::string read(size_t size) {  // fewer bytes: the server has closed
        std::string bytes(size, '\0');
        bytes.resize(size == 0 ? 0 : std::max<ssize_t>(0, recv(descriptor, bytes.data(), size, MSG_WAITALL)));
        return bytes;
    }
    // Blocks until a byte or the end comes, and takes that byte, so it suits a link from which
    // nothing more is due.
    bool isClosed() { return read(1).empty(); }

    // The game socket, plain
    void send(const Amf& message) { write(frame(message.serializeAmf())); }
    std::string readPayload() {
        int size = 0;
        const std::string header = read(4);
        Amf::decodeInt(size, header.data(), int(header.size()));
        return read(size);
    }
    Amf receive() { return decode(readPayload()); }
    Amf ask(const Amf& request) {
        send(request);
        return receive();
    }

    // HTTP
    struct Page {
        int status = 0;  // 0: no answer
        std::string body;
    };
    void request(const std::string& method, const std::string& path, const std::string& body = "") {
        write(method + " " + path +
              " HTTP/1.1\r\nHost: 127.0.0.1\r\nContent-Type: application/x-www-form-urlencoded\r\n" +
              "Content-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body);
    }
    Page readPage() {
        // Byte by byte, so that nothing of the body is taken along with the head.
        std::string head;
        while (head.find("\r\n\r\n") == head.npos) {
            const std::string byte = read(1);
            if (byte.empty()) return {};
            head += byte;
        }
        // The status starts behind the 9 characters of "HTTP/1.1 ", the length behind the 15 of
        // "Content-Length:"; stoi stops at the first character that is no digit.
        return {std::stoi(head.substr(9)), read(std::stoi(head.substr(head.find("Content-Length:") + 15)))};
    }
    Page post(const std::string& path, const std::string& body) {
        request("POST", path, body);
        return readPage();
    }
    Page get(const std::string& path) {
        request("GET", path);
        return readPage();
    }

    const int descriptor = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    bool connected;
};

inline Amf logIn(int port, const std::string& identity, const char* action = "register", const char* language = "en") {
    Amf request = record({{"action", action}, {"lang", language}});
    request["auth"]["mob"]["unique_user_key"] = identity;
    return decode(Client(port).post("/proj/auth.php", request.serializeAmf()).body);
}

inline Amf authRequest(const Amf& login) {
    return record({{"rc", "auth"}, {"sq", "authRequest"}, {"cid", login.at("cid")}, {"key", login.at("key")}});
}

inline std::string channelPath(const Amf& login) {
    const std::string url = login.getString("http", "");
    return url.substr(url.find("/es"));
}
