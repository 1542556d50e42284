#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

// A small HTTP server on a free port of 127.0.0.1. It answers every GET and POST by one function, which runs on the
// threads of its connections, several at once, and may block; it must return before the listener can end.
//     HttpListener server([](const HttpListener::Request& request) { return HttpListener::Answer{200, "hello"}; });
class HttpListener {
public:
    using Headers = std::map<std::string, std::string>;
    struct Request {
        std::string method;
        std::string target;  // the path, with its query
        std::string body;
        Headers headers;
        int clientPort;  // the same for all requests of one kept connection
    };
    struct Answer {
        int status = 200;
        std::string body = {};
        Headers headers = {};
    };
    using Handler = std::function<Answer(const Request&)>;

    explicit HttpListener(Handler handler);  // listens when it returns
    ~HttpListener();

    std::string host() const;  // "127.0.0.1:port"
    std::string url(const std::string& path = "") const { return "http://" + host() + path; }
    std::vector<Request> requests() const;  // all that have come, answered or not

private:
    struct Server;
    std::unique_ptr<Server> server;
};
