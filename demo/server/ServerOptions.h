#pragma once

#include <chrono>
#include <functional>
#include <string>

#include "QK/AMF/Amf.h"

namespace demo {

struct ServerOptions {
    int httpPort = 0;  // 0: any free one
    int gamePort = 0;
    std::string database = ":memory:";  // the file of users and sessions
    std::string www;                    // the folder of the downloads; empty: there are none

    bool compressed = false;    // the game's messages, both ways
    bool refuseSocket = false;  // clients must fall back on the long-poll channel
    bool admins = false;        // every user is one
    bool enableAsserts = false;
    bool enableLog = false;
    std::string wrongVersionUrl;  // when set, every login is sent there for a newer client

    // The ports that a login names when something stands between client and server; 0: our own.
    int publicHttpPort = 0;
    int publicGamePort = 0;

    std::chrono::milliseconds pollTime{25'000};  // that a long poll waits for a message
    std::chrono::milliseconds tickTime{250};     // between ticks of the rules; 0: only when Server::tick() is called

    // Called on any of the server's threads.
    std::function<double()> clock;                   // seconds since 1970; unset: the system's
    std::function<void(const Amf&)> onClientReport;  // hears what is posted to the client API
};

}  // namespace demo
