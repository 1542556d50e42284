#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <string>

#include "server/Link.h"
#include "server/Wire.h"

namespace demo {

// A client on the HTTP channel: messages wait here until a long poll fetches them.
class PollLink : public Link {
public:
    explicit PollLink(Wire wire) : wire(wire) {}

    void send(const Amf& message) override;
    void close() override;
    bool isClosed() const;

    // The body that answers a long poll: all messages that wait, as soon as there is one. Empty when the time is
    // over, the link closes, or a newer poll has come: a client leaves a poll open that it no longer listens to.
    std::string poll(std::chrono::milliseconds time);

private:
    const Wire wire;

    mutable std::mutex mutex;  // for all below
    std::condition_variable changed;
    std::string backlog;
    unsigned newestPoll = 0;
    bool closed = false;
};

}  // namespace demo
