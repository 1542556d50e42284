#include "server/HttpConnections.h"

#include <microhttpd.h>

#include <cstdio>
#include <stdexcept>
#include <string>
#include <utility>

#include "server/Site.h"

namespace demo {
namespace {

constexpr unsigned maxConnections = 256;
constexpr size_t maxHead = 32 << 10;  // bytes of a request before its body
constexpr size_t maxBody = Wire::maxMessage;
constexpr unsigned patience = 300;  // seconds, with a client that neither sends nor reads

// Called with the head of a request, then with each piece of its body, then once more for the answer. Failures cut the
// connection (MHD_NO), as the client would take a status of 4xx for an answer.
MHD_Result serve(void* site, MHD_Connection* connection, const char* path, const char* method, const char*,
                 const char* bytes, size_t* size, void** request) try {
    if (!*request) {
        *request = new std::string;
        return MHD_YES;
    }
    std::string& body = *static_cast<std::string*>(*request);
    if (*size > 0) {
        body.append(bytes, std::exchange(*size, 0));
        return body.size() <= maxBody ? MHD_YES : MHD_NO;
    }

    Site& pages = *static_cast<Site*>(site);
    const char* channel = MHD_lookup_connection_value(connection, MHD_GET_ARGUMENT_KIND, "channel");
    Site::Page page = method == std::string("POST") ? pages.post(path, channel ? channel : "", body) : pages.get(path);
    MHD_Response* response = MHD_create_response_from_buffer(page.body.size(), page.body.data(), MHD_RESPMEM_MUST_COPY);
    MHD_add_response_header(response, MHD_HTTP_HEADER_CONTENT_TYPE, "application/octet-stream");
    const MHD_Result result = MHD_queue_response(connection, page.status, response);
    MHD_destroy_response(response);
    return result;
} catch (const std::exception& error) {
    std::fprintf(stderr, "server: an HTTP request failed: %s\n", error.what());
    return MHD_NO;
}

void forget(void*, MHD_Connection*, void** request, MHD_RequestTerminationCode) {
    delete static_cast<std::string*>(*request);
}

void count(void* connections, MHD_Connection*, void**, MHD_ConnectionNotificationCode event) {
    if (event == MHD_CONNECTION_NOTIFY_CLOSED) --*static_cast<std::atomic<unsigned>*>(connections);
}

}  // namespace

HttpConnections::HttpConnections(Site& site)
    : daemon(MHD_start_daemon(MHD_USE_AUTO_INTERNAL_THREAD | MHD_USE_THREAD_PER_CONNECTION | MHD_USE_NO_LISTEN_SOCKET,
                              0, nullptr, nullptr, serve, &site, MHD_OPTION_NOTIFY_COMPLETED, forget, nullptr,
                              MHD_OPTION_NOTIFY_CONNECTION, count, &connections, MHD_OPTION_CONNECTION_LIMIT, ~0u,
                              MHD_OPTION_CONNECTION_MEMORY_LIMIT, maxHead, MHD_OPTION_CONNECTION_TIMEOUT, patience,
                              MHD_OPTION_END)) {
    if (!daemon) throw std::runtime_error("can't serve HTTP");
}

HttpConnections::~HttpConnections() { MHD_stop_daemon(daemon); }

void HttpConnections::add(asio::ip::tcp::socket socket) {
    // The library can keep the limit itself, but some versions hang once it is passed.
    if (connections == maxConnections) return;
    ++connections;
    asio::error_code error;
    const auto client = socket.remote_endpoint(error);
    MHD_add_connection(daemon, socket.release(), client.data(), client.size());
}

}  // namespace demo
