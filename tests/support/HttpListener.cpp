/*
 * Runs a libmicrohttpd daemon with a thread for each connection and answers through the test's
 * handler. The daemon calls in stages: a Request is made when the target is known, filled with
 * head and body over several calls, recorded, handed to the handler, and deleted on completion.
 * The record is shared between the connection threads and the test, so a mutex guards it.
 */
#include "support/HttpListener.h"

#include <microhttpd.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include <cstdlib>
#include <mutex>
#include <utility>

struct HttpListener::Server {
    explicit Server(Handler handler) : handler(std::move(handler)) {
        const int listener = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
        sockaddr_in address{AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
        socklen_t size = sizeof address;
        // Port 0 lets the system choose a free port; getsockname then reads back which one it was.
        bind(listener, reinterpret_cast<sockaddr*>(&address), size);
        getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
        port = ntohs(address.sin_port);
        listen(listener, SOMAXCONN);
        // Started last, since requests may reach serve on other threads from here on. What begin
        // returns becomes the context that serve and end receive for that request.
        daemon = MHD_start_daemon(MHD_USE_AUTO_INTERNAL_THREAD | MHD_USE_THREAD_PER_CONNECTION, 0, nullptr, nullptr,
                                  serve, this, MHD_OPTION_LISTEN_SOCKET, listener, MHD_OPTION_URI_LOG_CALLBACK, begin,
                                  nullptr, MHD_OPTION_NOTIFY_COMPLETED, end, nullptr, MHD_OPTION_END);
    }
    // Waits for the connection threads, so a handler that is still blocked holds up the
    // destructor.
    ~Server() { MHD_stop_daemon(daemon); }

    static void* begin(void*, const char* target, MHD_Connection*) { return new Request{"", target, "", {}, 0}; }
    static void end(void*, MHD_Connection*, void** request, MHD_RequestTerminationCode) {
        delete static_cast<Request*>(*request);
    }

    // Called with the head of a request, then with each piece of its body, then once more for the answer.
    static MHD_Result serve(void* self, MHD_Connection* connection, const char*, const char* method, const char*,
                            const char* bytes, size_t* size, void** context) {
        Server& server = *static_cast<Server*>(self);
        Request& request = *static_cast<Request*>(*context);
        // An empty method marks the first call for this request, when only the head is there;
        // nothing may be answered yet.
        if (request.method.empty()) {
            request.method = method;
            const auto* client = MHD_get_connection_info(connection, MHD_CONNECTION_INFO_CLIENT_ADDRESS)->client_addr;
            request.clientPort = ntohs(reinterpret_cast<const sockaddr_in*>(client)->sin_port);
            // emplace keeps the first value when a header name comes twice.
            const auto note = [](void* headers, MHD_ValueKind, const char* name, const char* value) {
                static_cast<Headers*>(headers)->emplace(name, value);
                return MHD_YES;
            };
            MHD_get_connection_values(connection, MHD_HEADER_KIND, note, &request.headers);
            return MHD_YES;
        }
        if (*size > 0) {
            // Setting the size to 0 tells the daemon that the whole piece was consumed; otherwise
            // it would offer the rest again.
            request.body.append(bytes, std::exchange(*size, 0));
            return MHD_YES;
        }

        {
            // The lock ends before the handler runs, so a blocking handler stops neither other
            // connections nor a test that reads the requests.
            const std::lock_guard<std::mutex> lock(server.mutex);
            server.requests.push_back(request);
        }
        Answer answer = server.handler(request);
        // The body is copied because answer dies when this function returns, which may be before
        // the bytes are sent.
        MHD_Response* response =
            MHD_create_response_from_buffer(answer.body.size(), answer.body.data(), MHD_RESPMEM_MUST_COPY);
        for (const auto& [name, value] : answer.headers) {
            MHD_add_response_header(response, name.c_str(), value.c_str());
        }
        const MHD_Result result = MHD_queue_response(connection, answer.status, response);
        // Gives up only our own reference; the queued response keeps one until it has been sent.
        MHD_destroy_response(response);
        return result;
    }

    const Handler handler;
    int port;
    MHD_Daemon* daemon;
    std::mutex mutex;
    std::vector<Request> requests;
};

HttpListener::HttpListener(Handler handler) : server(std::make_unique<Server>(std::move(handler))) {
    static std::once_flag once;
    std::call_once(once, [] { setenv("no_proxy", "127.0.0.1", 1); });  // or a proxy would get our requests
}

HttpListener::~HttpListener() = default;

std::string HttpListener::host() const { return "127.0.0.1:" + std::to_string(server->port); }

std::vector<HttpListener::Request> HttpListener::requests() const {
    const std::lock_guard<std::mutex> lock(server->mutex);
    return server->requests;
}
