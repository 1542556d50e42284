#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "server/PollLink.h"
#include "server/ServerOptions.h"

namespace demo {

class Sessions;

// What the server answers over HTTP: login, client API, downloads and the long-poll channel. Any thread may call it.
class Site {
public:
    // The client takes a status of 4xx for an answer, and one of 5xx for a failure.
    struct Page {
        int status = 200;
        std::string body;
    };

    Site(const ServerOptions& options, Sessions& sessions);  // the options name the public ports

    Page get(const std::string& path) const;
    Page post(const std::string& path, const std::string& channelName, const std::string& body);
    void close();  // ends the long polls, and takes no more

private:
    Amf logIn(const Amf& request);
    Page clientApi(const std::string& body) const;
    Page channel(const std::string& name, const std::string& body);
    std::shared_ptr<PollLink> linkOf(int userId, bool anew);

    const ServerOptions& options;
    Sessions& sessions;
    const Wire wire;

    std::mutex mutex;                                // for all below
    std::map<int, std::shared_ptr<PollLink>> links;  // by user
    bool closed = false;
};

}  // namespace demo
