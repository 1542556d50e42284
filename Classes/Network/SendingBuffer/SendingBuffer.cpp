/*
 * Keeps requests until the server confirms them. One waits in pendingRequests, moves to
 * unconfirmedRequests when takeForSend() hands it out, and leaves with confirmSendedMessage().
 * onDisconnected() gathers all that is worth repeating in suspendedRequests, where new requests
 * wait as well. After onConnected() has opened the way, sendSuspended() puts them back in line
 * under their old ids. Meanwhile two timers watch the network and the age of unconfirmed requests,
 * and ask the session to reconnect.
 */
#include "Network/SendingBuffer/SendingBuffer.h"

#include <algorithm>
#include <cstdint>
#include <ostream>
#include <vector>

#include "Common/Numbers.h"
#include "Network/AdminDataLoader/DataHolder.h"
#include "Network/ForLog.h"
#include "Network/SendingBuffer/ReachabilityProtocol.h"
#include "QK/Observer/Observer.h"
#include "QK/QKBuild.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "QK/UniqData/Reachability.h"

namespace {

using Request = SendingBuffer::Request;

constexpr int onlineCheckerTag = 1349;
constexpr int timeoutCheckerTag = 7321;
constexpr int changedNetworkTimeout = 3;  // seconds
constexpr std::string_view pingPrefix = "fp_";

QKCallManager* calls() { return QKSingleton<QKCallManager>::instance(); }

std::string sqOf(const Request& request) { return request.amf->getString("sq", ""); }

// The session makes these anew when it needs them.
bool isOfOneConnection(const Request& request) {
    const std::string sq = sqOf(request);
    return sq == "authRequest" || sq == "ping" || sq == "fp" || sq == "getFullUserInfo";
}

template <class Condition>
void eraseIf(std::deque<Request>& requests, Condition condition) {
    requests.erase(std::remove_if(requests.begin(), requests.end(), condition), requests.end());
}

}  // namespace

SendingBuffer::SendingBuffer(Session& session) : session(session) { Observer<AppStateProtocol>::add(this); }

int SendingBuffer::serverSeconds() const { return toInt(session.getServerTime()); }

std::optional<std::string> SendingBuffer::uniqIdOfPing(const std::string& sq) {
    // The name "fp_1700;5" gives "1700;5", while a bare "fp", not yet stamped, gives nothing.
    if (sq.compare(0, pingPrefix.size(), pingPrefix) != 0) return std::nullopt;
    return sq.substr(pingPrefix.size());
}

// --- a request's road

std::string SendingBuffer::addToSendingBuffer(std::shared_ptr<Amf> amf, bool force) {
    if (!amf) {
        QKLog::logError(__FILE__, __func__, __LINE__, "Try to send empty amf!");
        return "";
    }
    const int now = serverSeconds();
    QK_ASSERT(now > 0 || force, "send message before eserv autorisations");
    // While the server's time is unknown a request gets no id and no build number, and only a
    // forced one is expected here.
    if (now != 0) {
        Amf& request = *amf;
        if (!request.isSet("uniqid")) {
            // At server time 1700 with the counter at 4 the id is "1700;5"; the counter tells
            // requests of the same second apart. A request that brings its own id keeps it.
            const std::string uniqId = std::to_string(now) + ";" + std::to_string(++messageCounter);
            request["uniqid"] = uniqId;
            // A ping carries its id in its name as well, where uniqIdOfPing() finds it.
            if (request.getString("sq", "") == "fp") request["sq"] = std::string(pingPrefix) + uniqId;
        }
        if (!request.isSet("buildNum")) request["buildNum"] = buildNumber;
    }
    addToSendingBuffer(Request{amf}, force);
    return amf->getString("uniqid", "");
}

void SendingBuffer::addToSendingBuffer(Request request, bool force) {
    if (const int now = serverSeconds()) {
        // The first time is set once and survives every repetition, so
        // hasExpiredSuspendedMessages() sees the true age. The last time starts anew, and
        // timeoutChecker() counts from it.
        if (request.originalSendServerTime == 0) request.originalSendServerTime = now;
        request.lastSendServerTime = now;
    }
    QK_LOG("NET", "add to sending buffer " << request);
    const bool mustWait = waitingForServerInit || !suspendedRequests.empty();  // older ones go first
    (mustWait && !force ? suspendedRequests : pendingRequests).push_back(std::move(request));
}

std::shared_ptr<Amf> SendingBuffer::takeForSend() {
    if (pendingRequests.empty()) return nullptr;
    const Request request = std::move(pendingRequests.front());
    pendingRequests.pop_front();
    if (sqOf(request) == "authRequest") return request.amf;  // the session watches for its answer

    const bool confirmable = request.amf->isSet("uniqid") && !request.amf->at("uniqid").isUndef();
    QK_ASSERT(confirmable, "request has no uniqid" << request);
    // A request without an id could never be confirmed and would set off one reconnect after
    // another, so it is sent but not kept.
    if (confirmable) unconfirmedRequests.push_back(request);
    return request.amf;
}

void SendingBuffer::confirmSendedMessage(const std::string& uniqId) {
    const auto isMeant = [&](const Request& request) { return request.amf->getString("uniqid", "") == uniqId; };
    // A lost connection moves requests from the first list to the second, so the id is looked for
    // in both.
    eraseIf(unconfirmedRequests, isMeant);
    eraseIf(suspendedRequests, isMeant);
}

void SendingBuffer::clearBuffers() {
    pendingRequests.clear();
    unconfirmedRequests.clear();
    suspendedRequests.clear();
}

// --- from connection to connection

void SendingBuffer::onConnected() {
    // Times of 0 or less count as not set: with them every login would time out.
    const DataHolder::Section settings = DataHolder::instance()->getSettings();
    if (const int seconds = settings->getInt("unconfirmedMessageReconnectTime", 0); seconds > 0) {
        // Over HTTP an answer may take twice as long: a setting of 30 seconds becomes 60.
        defaultUnconfirmedMessageReconnectTime = session.isOverHttp() ? toInt(2.0 * seconds) : seconds;
        resetUnconfirmedMessageReconnectTime();
    }
    if (const int seconds = settings->getInt("onlineCheckFrequency", 0); seconds > 0) onlineCheckFrequency = seconds;

    scheduleOnlineChecker();
    scheduleTimeoutChecker();
    // New requests still queue behind the suspended ones until sendSuspended() has emptied that
    // list.
    waitingForServerInit = false;
}

void SendingBuffer::onDisconnected() {
    // This stops both timers; onConnected() starts them again.
    calls()->breakByTarget(this);
    // Keeps the order of sending: unconfirmed A, suspended B and pending C become A, B, C.
    suspendedRequests.insert(suspendedRequests.begin(), unconfirmedRequests.begin(), unconfirmedRequests.end());
    suspendedRequests.insert(suspendedRequests.end(), pendingRequests.begin(), pendingRequests.end());
    eraseIf(suspendedRequests, isOfOneConnection);
    unconfirmedRequests.clear();
    pendingRequests.clear();

    QK_LOG("NET_CLOGC", "add to suspend buffer ");
    for (const Request& request : suspendedRequests) QK_LOG("NET_CLOGC", request);
    waitingForServerInit = true;
}

bool SendingBuffer::hasExpiredSuspendedMessages() const {
    // A limit below 1 switches the check off.
    if (maxRequestTrustTime < 1) return false;
    const int64_t now = serverSeconds();
    return std::any_of(suspendedRequests.begin(), suspendedRequests.end(), [&](const Request& request) {
        // A ping is overdue whenever it has found the connection dead, and nobody misses it.
        if (request.originalSendServerTime < 1 || uniqIdOfPing(sqOf(request))) return false;
        const int64_t age = now - request.originalSendServerTime;
        // With a limit of 600, ages from 0 to 600 pass. A negative age, from a time ahead of the
        // server's clock, counts as expired.
        return age < 0 || age > maxRequestTrustTime;
    });
}

void SendingBuffer::sendSuspended() {
    QK_ASSERT(!waitingForServerInit, "SendingBuffer at waitingForServerInit state yet");
    if (waitingForServerInit) return;
    // Forced, because the list isn't empty yet: without that each request would be appended to the
    // very list that is being walked.
    for (const Request& request : suspendedRequests) addToSendingBuffer(request, true);
    suspendedRequests.clear();
}

// A ping from before the pause would look long overdue, and nobody needs its answer.
void SendingBuffer::applicationWillEnterForeground() {
    // The ids are collected first, since confirmSendedMessage() erases from the lists walked here.
    std::vector<std::string> pings;
    for (const Requests* store : {&unconfirmedRequests, &suspendedRequests}) {
        for (const Request& request : *store) {
            if (const auto uniqId = uniqIdOfPing(sqOf(request))) pings.push_back(*uniqId);
        }
    }
    for (const std::string& uniqId : pings) confirmSendedMessage(uniqId);
}

// --- watching the connection

void SendingBuffer::setUnconfirmedMessageReconnectTime(float seconds) {
    unconfirmedMessageReconnectTime = toInt(seconds);
}

void SendingBuffer::resetUnconfirmedMessageReconnectTime() {
    unconfirmedMessageReconnectTime = defaultUnconfirmedMessageReconnectTime;
}

void SendingBuffer::scheduleOnlineChecker() {
    Reachability::init();
    // A checker that runs already keeps its old pace, so a new onlineCheckFrequency takes effect
    // after the next disconnect. The timeout checker, by contrast, is started afresh each time.
    if (calls()->getFirstFunctonByTargetAndTag(this, onlineCheckerTag)) return;
    calls()->schedule(QKFuncCreate(onlineCheckerTag, this, &SendingBuffer::onlineChecker),
                      static_cast<float>(onlineCheckFrequency), 0);
}

void SendingBuffer::scheduleTimeoutChecker() {
    calls()->breakByTargetAndTag(this, timeoutCheckerTag);
    calls()->schedule(QKFuncCreate(timeoutCheckerTag, this, &SendingBuffer::timeoutChecker), 1, 0);
}

void SendingBuffer::onlineChecker(float) {
    const int reachability = Reachability::isOnline();
    const bool offline = reachability == Reachability::offline;
    // Observers hear of a change and not of every check; while they are told, isOffline still has
    // its old value.
    if (offline != isOffline) {
        QK_LOG("NET_CLOGC", (offline ? "Enter to offline!" : "Leave offline!"));
        Observer<ReachabilityProtocol>::notify(this, &ReachabilityProtocol::onlineStateChanged, !offline);
        isOffline = offline;
    }
    if (reachability == Reachability::changed) {
        QK_LOG("NET_CLOGC", "Connection type changed. Reconnecting!");
        session.reconnect(changedNetworkTimeout);
    }
}

void SendingBuffer::timeoutChecker(float) {
    if (waitingForServerInit) return;
    const int64_t now = serverSeconds();
    // With a limit of 30, a request last sent at 1700 is overdue from 1731 on. The first one found
    // is enough, as the reconnect concerns them all.
    const auto overdue = std::find_if(
        unconfirmedRequests.begin(), unconfirmedRequests.end(),
        [&](const Request& request) { return now - request.lastSendServerTime > unconfirmedMessageReconnectTime; });
    if (overdue == unconfirmedRequests.end()) return;

    QK_LOG("NET", "Schedulling silence reconnect. Not confirmed commands count: " << unconfirmedRequests.size());
    QK_LOG("NET", "Inited reconnect message: " << *overdue);
    session.reconnect(toInt(unconfirmedMessageReconnectTime - 1.0));  // last: it moves every request
}

std::ostream& operator<<(std::ostream& out, const Request& request) {
    // Printed through forLog(), so logging a request anywhere in this code keeps its key and the
    // device's ids out.
    return out << forLog(*request.amf) << "\n\"lastSendServerTime\":" << request.lastSendServerTime
               << "\n\"originalSendServerTime\":" << request.originalSendServerTime << "\n";
}
