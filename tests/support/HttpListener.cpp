#include "support/HttpListener.h"

#include <httplib.h>
#include <sys/socket.h>

#include <cstdlib>
#include <mutex>
#include <thread>

namespace {

// The library is not built for the thread sanitizer, which takes two threads' first use of its statics for a race. So
// they are all used once, by a server that has ended before any other begins.
void warmUpLibrary() {
    httplib::Server server;
    server.set_socket_options([](socket_t) {});
    server.Post("/", [](const httplib::Request&, httplib::Response& out) { out.body = "answer"; });
    const int port = server.bind_to_any_port("127.0.0.1");
    std::thread thread([&server] { server.listen_after_bind(); });
    httplib::Client("127.0.0.1", port).Post("/?a=b", "body", "text/plain");
    server.stop();
    thread.join();
}

}  // namespace

struct HttpListener::Server {
    httplib::Server http;
    int port = 0;
    std::thread thread;
    std::mutex mutex;
    std::vector<Request> requests;

    // httplib waits for its kept connections to time out. Ending them from our side spares every test that wait.
    void hangUp() const {
        for (int descriptor = 0; descriptor < 1024; ++descriptor) {
            sockaddr_in own{};
            socklen_t size = sizeof own;
            if (getsockname(descriptor, reinterpret_cast<sockaddr*>(&own), &size) != 0) continue;
            if (own.sin_family == AF_INET && ntohs(own.sin_port) == port) shutdown(descriptor, SHUT_RD);
        }
    }
};

HttpListener::HttpListener(Handler handler) : server(std::make_unique<Server>()) {
    static std::once_flag once;
    std::call_once(once, [] {
        setenv("no_proxy", "127.0.0.1", 1);  // a proxy in the environment would get our requests
        warmUpLibrary();
    });

    const auto serve = [this, handler](const httplib::Request& in, const std::string& body, httplib::Response& out) {
        const Request request{in.method, in.target, body, {in.headers.begin(), in.headers.end()}, in.remote_port};
        {
            const std::lock_guard<std::mutex> lock(server->mutex);
            server->requests.push_back(request);
        }
        Answer answer = handler(request);
        out.status = answer.status;
        out.body = std::move(answer.body);
        for (const auto& [name, value] : answer.headers) out.set_header(name, value);
    };
    httplib::Server& http = server->http;
    http.Get(".*", [serve](const httplib::Request& in, httplib::Response& out) { serve(in, "", out); });
    // With a reader: the plain form refuses more than 8 kB of libcurl's default content type.
    http.Post(".*", [serve](const httplib::Request& in, httplib::Response& out, const httplib::ContentReader& read) {
        std::string body;
        read([&body](const char* bytes, size_t size) {
            body.append(bytes, size);
            return true;
        });
        serve(in, body, out);
    });
    http.new_task_queue = [] { return new httplib::ThreadPool(16); };  // each kept connection holds a thread
    http.set_tcp_nodelay(true);
    http.set_keep_alive_max_count(100000);
    http.set_keep_alive_timeout(600);
    http.set_socket_options([](socket_t) {});  // by default it would share its port with the listener of another test

    server->port = http.bind_to_any_port("127.0.0.1");
    server->thread = std::thread([&http] { http.listen_after_bind(); });
    while (!http.is_running()) std::this_thread::yield();
}

HttpListener::~HttpListener() {
    server->http.stop();
    server->hangUp();
    server->thread.join();
}

std::string HttpListener::host() const { return "127.0.0.1:" + std::to_string(server->port); }

std::vector<HttpListener::Request> HttpListener::requests() const {
    const std::lock_guard<std::mutex> lock(server->mutex);
    return server->requests;
}
