/*
 * Runs the session as a state machine driven by three callbacks of the connection and by tagged
 * timers. Outgoing requests pass through request into the sending buffer, and runLoop drains that
 * buffer in batches. Incoming messages enter at parseEservCommand, which confirms the request,
 * completes an authorisation, sets the clock and then hands on the answer and its events. A loss
 * of the connection leads from errorCallback to reconnect, whose timer repeats reconnectImpl until
 * an attempt succeeds or the deadline passes. The request id and the authorisation times outlive
 * disconnect, so that the next authorisation can resume from them; fullDisconnect clears them.
 */
#include "Network/ServerConnection/ConnectionLogic.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "Common/Numbers.h"
#include "Network/AdminDataLoader/DataHolder.h"
#include "Network/ClientApiRequest/ClientApiController.h"
#include "Network/EservAsynkConnection/EservAsynkConnection.h"
#include "QK/Observer/Observer.h"
#include "QK/QKBuild.h"
#include "QK/QKString.h"
#include "QK/ThreadManager/ThreadAsserts.h"

namespace {

using State = ConnectionState;

// A tag for each timer lets breakByTargetAndTag stop one of them and leave this object's others
// running.
constexpr int sendLoopTag = 74347;
constexpr int authorisationTimeoutTag = 2345223;
constexpr int reconnectLoopTag = 8346345;

// Seconds
constexpr float sendInterval = 0.5f;
constexpr float reconnectInterval = 2.5f;
constexpr int defaultReconnectTimeout = 30;
// A floor for both ping delays, which are 0 until they are set: without it a delay of 0 would send
// pings with no pause between them.
constexpr int shortestPingDelay = 4;
constexpr float connectionCheckTimeout = 15;

QKCallManager* calls() { return QKSingleton<QKCallManager>::instance(); }

std::string numberOf(State state) { return std::to_string(static_cast<int>(state)); }

std::string wrongState(State state) { return "wrong connection state " + numberOf(state); }

// Leaves the sentence open at its end so that a caller can stream its __func__ behind it. Awaited
// states with the numbers 3 and 4 appear as "3 or 4".
std::string wrongState(State state, std::initializer_list<State> awaited) {
    std::string numbers;
    for (State one : awaited) numbers += (numbers.empty() ? "" : " or ") + numberOf(one);
    return wrongState(state) + "(awaiting " + numbers + ") in function ";
}

}  // namespace

// The header declares sendingBuffer ahead of connection, so the buffer is built first and must not
// ask isOverHttp in its constructor. The clock check is scheduled for the whole life of the object
// and does nothing outside AUTORISED.
ConnectionLogic::ConnectionLogic()
    : connection(std::make_shared<EservAsynkConnection>(
          [this](const auto&, bool success, const auto*) { connectToHostCallback(success); },
          [this](const auto&, const std::shared_ptr<Amf>& message) { parseEservCommand(message); },
          [this](const auto&, const std::string& error) { errorCallback(error); })) {
    calls()->schedule(QKFuncCreate(this, &ConnectionLogic::checkNegativeTimeSync), 1, 0);
}

// The one place that assigns the state, so that serverTimeController hears of each change. A
// direct assignment would leave it working with the old state.
void ConnectionLogic::setState(State newState) {
    state = newState;
    serverTimeController.connectionStateChanged(newState);
}

bool ConnectionLogic::isConnecting() const { return state == State::CONNECTING || state == State::LOOP_CONNECTING; }

bool ConnectionLogic::isConnected() const { return state == State::CONNECTED || state == State::AUTORISED; }

bool ConnectionLogic::isOverHttp() const {
    return connection->getTransportKind() == EservAsynkConnection::TransportKind::Http;
}

// --- connecting

void ConnectionLogic::connectToHost(const AuthParams::ConnectParams& params, QKFunctorT<void, bool> callback) {
    QK_ASSERT_MAIN_THREAD();
    if (state != State::FULL_DISCONNECTED) {
        QK_ASSERT(false, wrongState(state, {State::FULL_DISCONNECTED}) << __func__);
        return;
    }
    QK_LOG("NET_CLOGC", "connect to new host");
    connectParams = params;
    // Stored before the attempt starts, because a failure can be reported while connectToHostImpl
    // is still running and the callback is called then.
    connectCallback = std::move(callback);
    connectToHostImpl();
}

void ConnectionLogic::connectToHostImpl() {
    QK_ASSERT_MAIN_THREAD();
    // A time-out left from an earlier connection would otherwise run on and could end the new one
    // before its own time is up.
    calls()->breakByTargetAndTag(this, authorisationTimeoutTag);
    if (isConnecting() || isConnected()) {
        QK_ASSERT(false, wrongState(state));
        return;
    }
    // The state comes first: the connection may report an error before it returns.
    setState(state == State::LOOP_TIMEOUT ? State::LOOP_CONNECTING : State::CONNECTING);
    connection->connectToHost(connectParams);
}

void ConnectionLogic::connectToHostCallback(bool success) {
    QK_ASSERT_MAIN_THREAD();
    sendConnectionStatistic();
    if (!isConnecting()) {
        QK_ASSERT(false, wrongState(state, {State::LOOP_CONNECTING, State::CONNECTING}));
        return;
    }
    QK_LOG("NET_CLOGC", "connect result " << success);

    if (!success) {
        QK_LOG("NET", "Eserv connecting failed");
        // The state tells whose attempt has failed. Within the reconnect loop it goes back to
        // LOOP_TIMEOUT, from where the next tick of reconnectImpl tries again; a first attempt
        // ends the session instead.
        if (state == State::LOOP_CONNECTING) {
            setState(State::LOOP_TIMEOUT);
        } else {
            // Goes before the callback, so that the callback finds FULL_DISCONNECTED, the state
            // that a new connectToHost requires.
            fullDisconnect();
            connectCallback(false);
        }
        return;
    }

    QK_LOG("NET_CLOGC", "\tstop reconnect loop");
    sendingBuffer.onConnected();  // sets the time-out that is read below
    QK_LOG("NET_CLOGC", "\tstart send message loop");
    calls()->schedule(QKFuncCreate(sendLoopTag, this, &ConnectionLogic::runLoop), sendInterval, 0);
    QK_LOG("NET_CLOGC", "\tperform check auhorisation timeout");
    calls()->perform(QKFuncCreate(authorisationTimeoutTag, this, &ConnectionLogic::checkAuthorisationTimeout),
                     static_cast<float>(sendingBuffer.getUnconfirmedMessageReconnectTime()));
    if (state == State::LOOP_CONNECTING) {
        QK_LOG("NET_CLOGC", "\tstop reconnect loop");
        calls()->breakByTargetAndTag(this, reconnectLoopTag);
    }
    QK_LOG("NET", "Eserv connecting success");
    // Set before sendAuth, because onAutorised and checkAuthorisationTimeout act in CONNECTED
    // alone.
    setState(State::CONNECTED);
    sendAuth();
}

void ConnectionLogic::sendConnectionStatistic() {
    if (!connectParams.enableClientProfile) return;
    const float socketConnectTime = connection->socketConnectTime;
    const float fullConnectTime = connection->fullConnectTime;
    // Both times at zero mean that there is nothing to report about this attempt.
    if (socketConnectTime == 0 && fullConnectTime == 0) return;

    Amf profile;
    profile["tm"]["socketConnectTime"] = static_cast<double>(socketConnectTime);
    profile["tm"]["fullConnectTime"] = static_cast<double>(fullConnectTime);
    profile["cnt"]["httpStarted"] = connection->httpStarted ? 1 : 0;
    profile["cnt"]["socketConnectFail"] = connection->socketConnectFail ? 1 : 0;
    profile["cnt"]["socketConnected"] = connection->socketConnected ? 1 : 0;
    profile["prefix"] = buildNumber + (".mode" + std::to_string(connectParams.mode));
    ClientApiController::instance()->request("Service:profile", profile, "", true);
}

// --- authorisation

void ConnectionLogic::performAuthRequest(const std::shared_ptr<Amf>& request) {
    // With neither a confirmed request nor an earlier authorisation there is no session to resume,
    // and the request goes out without "reconnectUniqid".
    if (lastRequestId.empty() && authServerTime < 1) return;

    std::vector<std::string> parts;
    explode(lastRequestId, ";", &parts);
    int time = authServerTime;
    std::string counter = "0";
    if (parts.size() == 2) {
        // Text that is not a number becomes 0 and so ends at the check below, instead of being
        // sent back to the server.
        if (!readInt(parts[0], &time)) time = 0;  // the text is the server's
        counter = parts[1];
    }
    if (time < 1) {
        QKLog::logError(__FILE__, __func__, __LINE__, "Wrong uniq id: " + lastRequestId);
        return;
    }

    // Never a time before the last events that have been seen.
    if (time < lastEventsServerTime) {
        QK_LOG("UNKNOWN", "Cur uniq id: " << lastRequestId);
        // Moves the time forward and keeps the counter: "1000;7" with last events at 1005 becomes
        // "1005;7". When no request was confirmed but the session was authorised at 1000, the id
        // starts as "1000;0".
        lastRequestId = std::to_string(lastEventsServerTime) + ";" + counter;
        QK_LOG("UNKNOWN", "Recreated uniq id: " << lastRequestId);
    } else {
        lastRequestId = std::to_string(time) + ";" + counter;
    }
    (*request)["reconnectUniqid"] = lastRequestId;
}

void ConnectionLogic::checkAuthorisationTimeout() {
    QK_ASSERT_MAIN_THREAD();
    if (state != State::CONNECTED) return;
    QK_LOG("NET", "ESRV authorisation timeout failed");
    requestReconnectToEserv(ReconnectReason::SessionGaveUp, "error_authorisation_timeout_failed");
}

// Reached from parseEservCommand once checkForConfirmedMessage has shifted the authorisation
// times, so previousAuthServerTime already holds the time of the authorisation before this one.
void ConnectionLogic::onAutorised() {
    QK_ASSERT_MAIN_THREAD();
    if (state != State::CONNECTED) {
        QK_ASSERT(false, wrongState(state, {State::CONNECTED}) << __func__);
        return;
    }
    QK_LOG("NET_CLOGC", "onAutorised");
    calls()->breakByTargetAndTag(this, authorisationTimeoutTag);
    QKLog::setServerTimeFunc([this] { return getServerTime(); });
    setState(State::AUTORISED);
    maxNegativeTimeSyncToFastPing =
        DataHolder::instance()->getSettings()->getDouble("maxNegativeTimeSyncToFastPing", 0);

    // All or nothing: when the buffer reports expired requests, those still in time are dropped
    // with them, and the observers are told. Otherwise the suspended requests become pending again
    // and go out with the next batch.
    if (sendingBuffer.hasExpiredSuspendedMessages()) {
        QK_LOG("NET", "skip " << sendingBuffer.suspendedCount() << " expired messages");
        sendingBuffer.clearSuspendBuffer();
        Observer<ServerProtocol>::notify(this, &ServerProtocol::requestsDropped);
    } else {
        sendingBuffer.sendSuspended();
    }
    if (previousAuthServerTime >= 1) syncUserInfo();  // behind the requests that are sent again
}

// --- losing the connection

void ConnectionLogic::errorCallback(const std::string& error) {
    QK_ASSERT_MAIN_THREAD();
    sendConnectionStatistic();
    QK_LOG("NET_CLOGC", "error received '" << error << "'");
    // While connecting, an error counts as the failure of that attempt and takes the same path as
    // a refused one. On an open connection it starts the reconnect loop with the default time
    // limit.
    if (isConnecting()) {
        connectToHostCallback(false);
    } else if (isConnected()) {
        reconnect(0);
    } else {
        QKLog::logError(__FILE__, __func__, __LINE__, "wrong ConnectionLogic state " + numberOf(state));
    }
}

void ConnectionLogic::reconnect(int timeout) {
    QK_ASSERT_MAIN_THREAD();
    // Observers hear of the beginning once, however often the connection is lost before the user's
    // data is current again.
    if (!silentReconnect) {
        silentReconnect = true;
        QK_LOG("NET", "Silent reconnect begins");
        Observer<ServerProtocol>::notify(this, &ServerProtocol::silentReconnectBegins);
    }
    if (!isConnected() && state != State::LOOP_CONNECTING && state != State::LOOP_TIMEOUT) {
        QK_ASSERT(false, wrongState(state));
        return;
    }
    QK_LOG("NET", "Call reconnect with timeout " << timeout);
    disconnect();
    calls()->schedule(QKFuncCreate(reconnectLoopTag, this, &ConnectionLogic::reconnectImpl), reconnectInterval, 0);
    setState(State::LOOP_TIMEOUT);
    // At server time 1000 a timeout of 0 gives 1030. A tick at 1030 still tries, since
    // reconnectImpl gives up only above the deadline; one at 1032.5 asks for the full reset.
    reconnectDeadline = toInt(getServerTime() + (timeout == 0 ? defaultReconnectTimeout : timeout));
    reconnectImpl(0);  // last: it may end the session
}

// Never ends its own loop: a successful attempt does, or the full disconnect.
void ConnectionLogic::reconnectImpl(float) {
    QK_ASSERT_MAIN_THREAD();
    QK_LOG("NET_CLOGC", "Try to reconnect ");
    if (getServerTime() > reconnectDeadline) {
        QK_LOG("NET", "Full reconnect, too much silence reconnect tries");
        // An attempt may take longer than the interval between two ticks. Such a tick is skipped,
        // since connectToHostImpl refuses to start a second attempt over a running one.
        requestReconnectToEserv(ReconnectReason::SessionGaveUp, "too_much_reconnect_tries");
    } else if (state == State::LOOP_CONNECTING) {
        QK_LOG("NET", "fail to reconectIml, still connecting");
    } else if (state == State::LOOP_TIMEOUT) {
        QK_LOG("NET", "try to connect to host");
        connectToHostImpl();
    } else {
        QKLog::logError(__FILE__, __func__, __LINE__, "wrong ConnectionLogic state " + numberOf(state));
    }
}

// Ends the connection but not the session: the requests are suspended rather than dropped, and the
// connect parameters, the last request id and the reconnect loop are left alone for a reconnect.
void ConnectionLogic::disconnect() {
    QK_LOG("NET_CLOGC", "disconnect");
    // With the count at 0, the first "userInfo" after a reconnect can end the silent reconnect,
    // unless the game has made a new request by then.
    userRequestCount = 0;
    connection->disconnect();
    calls()->breakByTargetAndTag(this, sendLoopTag);
    calls()->breakByTargetAndTag(this, authorisationTimeoutTag);
    sendingBuffer.onDisconnected();
    setState(State::DISCONNECTED);
    sendingBuffer.resetUnconfirmedMessageReconnectTime();
}

// Builds on disconnect and must clear the buffers after it, because disconnect moves open requests
// to the suspended ones. The final state also has to follow, as disconnect leaves DISCONNECTED
// behind.
void ConnectionLogic::fullDisconnect() {
    QK_ASSERT_MAIN_THREAD();
    QK_LOG("NET_CLOGC", "full disconnect");
    disconnect();
    serverTimeController.maxServerTime = 0;
    silentReconnect = false;
    sendingBuffer.clearBuffers();
    cleanLastRequestId();
    calls()->breakByTargetAndTag(this, reconnectLoopTag);
    connectParams = {};
    setState(State::FULL_DISCONNECTED);
    QKLog::setServerTimeFunc(nullptr);
}

// With these values empty, performAuthRequest adds no id to resume from, and the next
// authorisation counts as the session's first, without a sync of the user's data.
void ConnectionLogic::cleanLastRequestId() {
    lastRequestId.clear();
    authServerTime = 0;
    previousAuthServerTime = 0;
}

void ConnectionLogic::handleError(const Amf&) { fullDisconnect(); }

// --- sending

std::string ConnectionLogic::request(Amf request) {
    const std::string command = request.getString("rc", "");
    // The two kinds of ping are left out of the count, or each would make the next "userInfo" look
    // outdated and cause a needless sync.
    if (command != "fp" && command != "ping") ++userRequestCount;
    // Its answer will do what a ping is for.
    reschedulePing();
    // checkNegativeTimeSync rests while this is 0. Its own ping comes through here too, so the
    // jump that caused the ping is forgotten with it.
    serverTimeController.maxServerTime = 0;

    auto shared = std::make_shared<Amf>(std::move(request));
    fillRequest(*shared);
    return addToSendingBuffer(std::move(shared), false);
}

// Also the end of the recursion in the header's template, so a request from requestTemplate passes
// here twice. The isSet check keeps an "sq" that the caller chose.
void ConnectionLogic::fillRequest(Amf& request) {
    const std::string command = request.getString("rc", "");
    if (!request.isSet("sq")) request["sq"] = command;
    QK_LOG("NET", "fillRequest '" << command << "'");
}

std::string ConnectionLogic::addToSendingBuffer(std::shared_ptr<Amf> request, bool force) {
    return sendingBuffer.addToSendingBuffer(std::move(request), force);
}

// The count is cleared after the call because request has just counted this command. Left at 1, it
// would make the "userInfo" that follows ask for another sync, and so on without end.
void ConnectionLogic::syncUserInfo() {
    requestTemplate("rc", "getFullUserInfo", "sq", "getFullUserInfo");
    userInfoSyncNeeded = false;
    userRequestCount = 0;  // this request, too
}

// The limit of 15 seconds holds until the next message or disconnect resets it. The clock is told
// the ping's id so that it passes over received times until that answer arrives.
void ConnectionLogic::checkConnection() {
    if (state != State::AUTORISED) return;
    const std::string uniqId = requestTemplate("rc", "ping", "sq", "ping");
    sendingBuffer.setUnconfirmedMessageReconnectTime(connectionCheckTimeout);
    QK_ASSERT(!uniqId.empty(), "uniqId is not set");
    serverTimeController.setIgnoreReceivedTimeUntilAnswerWithUniqId(uniqId);
}

void ConnectionLogic::runLoop(float) { sendUnsendeed(); }

// May be called at any time, so a missing connection is an ordinary case here, whereas sendMessage
// asserts on it.
void ConnectionLogic::sendUnsendeed() {
    if (isConnected() && !sendingBuffer.empty()) sendMessage();
}

void ConnectionLogic::sendMessage() {
    QK_ASSERT_MAIN_THREAD();
    if (!isConnected()) {
        QK_ASSERT(false, wrongState(state, {State::CONNECTED, State::AUTORISED}) << __func__);
        return;
    }
    QK_LOG("NET_CLOGC", "send sendingBuffer messages ");
    EservTransport::Batch batch;
    while (!sendingBuffer.empty()) {
        // Taking a request moves it from pending to unconfirmed, which is what ends this loop.
        // From then on it may only be read, as the log line below does.
        batch.push_back(sendingBuffer.takeForSend());
        QK_LOG("NET_CLOGC",
               "send message '" << batch.back()->getString("rc", "") << "' (" << toInt(getServerTime()) << ") ");
    }
    connection->sendMessages(std::move(batch));
}

// --- receiving

void ConnectionLogic::parseEservCommand(const std::shared_ptr<Amf>& message) {
    QK_ASSERT_MAIN_THREAD();
    if (!isConnected()) {
        QK_ASSERT(false, wrongState(state, {State::CONNECTED, State::AUTORISED}));
        return;
    }
    // Done even for a null message, as anything received shows that the connection is alive.
    sendingBuffer.resetUnconfirmedMessageReconnectTime();
    QK_LOG("NET_CLOGC", "parse eserv command");
    if (!message) return;

    const std::string sq = message->getString("sq", "");
    // Gives a ping's answer the same field as other answers, before checkForConfirmedMessage and
    // takeServerTime look for it. Without it the ping would stay unconfirmed.
    if (const auto uniqId = SendingBuffer::uniqIdOfPing(sq)) (*message)["uniqid"] = *uniqId;
    // A message turned down here goes no further: it confirms no request and does not touch the
    // clock.
    if (!checkForError(*message)) return;

    // Observers rely on the order: when they hear an answer, the session is authorised and its clock is set.
    checkForConfirmedMessage(*message);
    if (sq == "authRequest") onAutorised();
    takeServerTime(*message);
    if (!sq.empty()) parseSq(sq.c_str(), *message);
    if (message->isSet("ev")) parseEservMessages(message->at("ev"));
}

void ConnectionLogic::checkForConfirmedMessage(const Amf& message) {
    if (message.isSet("uniqid")) {
        lastRequestId = message.getString("uniqid", "");
        QK_LOG("NET", "message '" << lastRequestId << "' confirmed ");
        sendingBuffer.confirmSendedMessage(lastRequestId);
    }
    if (message.getString("sq", "") != "authRequest") return;

    // Saved before it is overwritten. Authorisations at 1000 and 1100 leave 0 here after the first
    // and 1000 after the second, which is how onAutorised recognises a resumed session.
    previousAuthServerTime = authServerTime;
    if (message.isSet("tms")) {
        authServerTime = toInt(message.getDouble("tms", 0));
    } else {
        QK_ASSERT(false, "ConnectionLogic::checkForConfirmedMessage error, no tms given! Using tm..");
        authServerTime = message.getInt("tm", 0);
    }
}

void ConnectionLogic::takeServerTime(const Amf& message) {
    double time = 0;
    if (message.isSet("tms")) {
        time = message.getDouble("tms", 0);
    } else if (message.isSet("tm")) {
        QK_ASSERT(false,
                  "ConnectionLogic::parseEservCommand error, no tms given! Using tm.. " << message.getString("sq", ""));
        time = message.getInt("tm", 0);
    } else {
        return;
    }
    // Only messages with events move this time, which performAuthRequest uses as the lower limit
    // for the id. NaN and infinity are kept out, having no whole number of seconds.
    if (message.isSet("ev") && std::isfinite(time)) lastEventsServerTime = toInt(time);
    // The id goes along so that the controller can recognise the answer that checkConnection waits
    // for.
    serverTimeController.serverTimeReceived(time, message.getString("uniqid", ""));
}

void ConnectionLogic::parseEservMessages(const Amf& events) {
    if (!events.isArray()) return;
    // Events come either as a plain list or under keys; no keyed entries means the list.
    if (events.assocSize() == 0) {
        for (const Amf& event : events.vecValue()) parseEservMessage(event);
    } else {
        for (const auto& entry : events) parseEservMessage(entry.second);
    }
}

void ConnectionLogic::parseEservMessage(const Amf& event) {
    if (event.getString("ec", "") != "userInfo") return;
    // After a request of the game this data may be outdated, so it does not end the silent
    // reconnect. The flag makes eservMessageParsed ask again, and the "userInfo" that follows
    // finds the count at 0 if no new request came between.
    if (userRequestCount >= 1) {
        userInfoSyncNeeded = true;
    } else if (silentReconnect) {
        QK_LOG("NET", "Silent reconnect ends");
        silentReconnect = false;
        Observer<ServerProtocol>::notify(this, &ServerProtocol::silentReconnectEnds);
    }
}

// Runs after the observers have had the event. syncUserInfo lowers the flag, so several events in
// one message do not ask several times.
void ConnectionLogic::eservMessageParsed(const Amf&) {
    if (userInfoSyncNeeded) syncUserInfo();
}

// --- pings

void ConnectionLogic::setPingFrequency(PingFrequency frequency) {
    pingFrequency = frequency;
    reschedulePing();
}

void ConnectionLogic::reschedulePing() {
    if (pingFrequency == PingFrequency::None) return;
    // Replaces the queued ping, so that a ping goes out only after a full delay without requests.
    // A delay of 10 stays 10 seconds, while one of 2 is raised to 4.
    if (pingFunctor) calls()->breakByFunction(pingFunctor);
    pingFunctor = QKFuncCreate(this, &ConnectionLogic::sendPing);
    const int delay = pingFrequency == PingFrequency::High ? pingHighDelay : pingLowDelay;
    calls()->perform(pingFunctor, static_cast<float>(std::max(delay, shortestPingDelay)));
}

void ConnectionLogic::sendPing() {
    if (state == State::AUTORISED) requestTemplate("rc", "fp");
    // Outside AUTORISED nothing is sent, and this call alone keeps the chain of pings going until
    // the session is back.
    reschedulePing();
}

// A clock that has gone back was set by a late answer, or by the player: a fresh answer puts it right.
void ConnectionLogic::checkNegativeTimeSync(float) {
    const double maxServerTime = serverTimeController.maxServerTime;
    // Written as a negated comparison so that a NaN setting turns the check off as well.
    if (state != State::AUTORISED || !(maxNegativeTimeSyncToFastPing > 0) || maxServerTime <= 0) return;
    // With a highest time of 1010 and a clock at 1003 the jump is 7 seconds: a limit of 5 sends a
    // ping, a limit of 7 does not.
    const double jump = maxServerTime - getServerTime();
    if (jump <= maxNegativeTimeSyncToFastPing) return;
    QK_LOG("NET_CLOGC", "force send fastping because of " << -jump << " time change");
    sendPing();
}
