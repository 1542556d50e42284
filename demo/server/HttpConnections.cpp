#include "server/HttpConnections.h"

#include <httplib.h>
#include <sys/socket.h>

#include <cstdio>

#include "server/Site.h"

namespace demo {
namespace {

constexpr size_t maxConnections = 256;
constexpr size_t maxHead = 32 << 10;  // bytes of a request before its body
constexpr size_t maxBody = Wire::maxMessage;
constexpr timeval patience{300, 0};  // with a client that neither sends nor reads

// A blocking socket that gives only as many bytes as it was allowed.
class BoundedStream : public httplib::Stream {
public:
    explicit BoundedStream(int descriptor) : descriptor(descriptor) {
        setsockopt(descriptor, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
        setsockopt(descriptor, SOL_SOCKET, SO_SNDTIMEO, &patience, sizeof patience);
    }

    void allow(size_t bytes) { allowance = bytes; }
    bool isBroken() const { return broken; }

    ssize_t read(char* to, size_t size) override {
        if (unread.empty() && !broken) {
            const ssize_t got = TEMP_FAILURE_RETRY(recv(descriptor, buffer, sizeof buffer, 0));
            if (got > 0) unread = {buffer, size_t(got)};
        }
        if (unread.empty() || allowance == 0) broken = true;
        if (broken) return -1;
        size = unread.copy(to, std::min(size, allowance));
        unread.remove_prefix(size);
        allowance -= size;
        return size;
    }
    ssize_t write(const char* from, size_t size) override {
        if (broken) return -1;  // the client would take "400 Bad Request" for an answer
        return TEMP_FAILURE_RETRY(send(descriptor, from, size, MSG_NOSIGNAL));
    }

    bool is_readable() const override { return true; }
    bool is_writable() const override { return true; }
    void get_remote_ip_and_port(std::string&, int&) const override {}
    void get_local_ip_and_port(std::string&, int&) const override {}
    socket_t socket() const override { return descriptor; }

private:
    const int descriptor;
    char buffer[16 << 10];
    std::string_view unread;  // of the buffer
    size_t allowance = 0;
    bool broken = false;
};

void fill(httplib::Response& response, Site::Page page) {
    response.status = page.status;
    response.body = std::move(page.body);
    response.set_header("Content-Type", "application/octet-stream");
}

}  // namespace

class HttpConnections::Protocol : httplib::Server {
public:
    explicit Protocol(Site& site) {
        Get(".*", [&site](const httplib::Request& request, httplib::Response& response) {
            fill(response, site.get(request.path));
        });
        // In this form a handler gets the body whatever its content type claims to be.
        Post(".*", [&site](const httplib::Request& request, httplib::Response& response,
                           const httplib::ContentReader& reader) {
            std::string body;
            const bool whole = reader([&](const char* bytes, size_t size) {
                body.append(bytes, size);
                return body.size() <= maxBody;
            });
            const std::string channel = request.get_param_value("channel");
            fill(response, whole ? site.post(request.path, channel, body) : Site::Page{500, ""});
        });
    }

    void serve(int descriptor) {
        BoundedStream stream(descriptor);
        const auto headRead = [&](httplib::Request& request) { stream.allow(request.method == "POST" ? maxBody : 0); };
        try {
            for (bool last = false; !last && !stream.isBroken();) {
                stream.allow(maxHead);
                if (!process_request(stream, false, last, headRead)) break;
            }
        } catch (const std::exception& error) {
            std::fprintf(stderr, "server: an HTTP request failed: %s\n", error.what());
        }
        shutdown(descriptor, SHUT_RDWR);
    }
};

HttpConnections::HttpConnections(Site& site) : protocol(std::make_unique<Protocol>(site)) {}

HttpConnections::~HttpConnections() {
    for (Connection& connection : connections) shutdown(connection.socket.native_handle(), SHUT_RDWR);
    for (Connection& connection : connections) connection.thread.join();
}

void HttpConnections::add(asio::ip::tcp::socket socket) {
    connections.remove_if([](Connection& connection) {
        if (!connection.ended) return false;
        connection.thread.join();
        return true;
    });
    if (connections.size() == maxConnections) return;

    Connection& connection = connections.emplace_back(std::move(socket));
    connection.thread = std::thread([this, &connection, descriptor = connection.socket.native_handle()] {
        protocol->serve(descriptor);
        connection.ended = true;
    });
}

}  // namespace demo
