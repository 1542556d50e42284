#pragma once

#include <functional>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "QK/AMF/Amf.h"
#include "QK/Noncopyable.h"

// Tags requests to the game server and remembers each until its answer or its error comes, however long that takes.
// Sending and sending again are the session's business. A member of BattlesController; main thread only.
class NetworkRequestManager : public Noncopyable {
public:
    struct Request {
        int id = 0;                           // the number in its tag
        int battleId = 0;                     // the sender's to set: which battle the answer is about
        std::set<std::string> handledErrors;  // the sender's to set: errors that must not reset the game
        std::string rc;                       // the command
        std::string sq;                       // the tag
        Amf data;                             // as it was sent
    };
    using Callback = std::function<void(const Request&)>;

    // What they give is good until the request's answer or error.
    Request& sendRequest(Amf request);
    // sendRequest("rc", "coopQueueIn", "pointId", 12, "boosters", ids). An empty list is left out.
    template <class Value, class... Rest>
    Request& sendRequest(const std::string& key, const Value& value, const Rest&... rest) {
        Amf request(Amf::Array);
        fillRequest(request, key, value, rest...);
        return sendRequest(std::move(request));
    }

    // Both pass over a tag that isn't pending here. The request has left when the callback runs.
    void processAnswer(const std::string& sq, const Amf& answer, const Callback& onAnswer);
    void processError(const std::string& sq, const std::string& error, bool* handled, const Callback& onHandledError);

    bool isWaiting() const { return !pending.empty(); }
    bool isWaitingFor(const std::string& command) const;

    std::function<void(bool waiting)> waitingCallback;  // the first request has left; the last one is settled

private:
    static void fillRequest(Amf&) {}
    template <class Value, class... Rest>
    static void fillRequest(Amf& request, const std::string& key, const Value& value, const Rest&... rest) {
        put(request, key, value);
        fillRequest(request, rest...);
    }
    template <class Value>
    static void put(Amf& request, const std::string& key, const Value& value) {
        request[key] = value;
    }
    static void put(Amf& request, const std::string& key, const std::vector<int>& list);

    void settle(const std::string& sq, const Callback& callback);

    static int reqCounter;                   // of all managers that there ever were, so that no tag comes twice
    std::map<std::string, Request> pending;  // by tag
};
