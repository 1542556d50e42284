#include "Network/EservAsynkConnection/EservAsynkConnection.h"

#include "Network/AdminDataLoader/DataHolder.h"
#include "Network/EservAsynkConnection/EservTransportHttp.h"
#include "Network/EservAsynkConnection/EservTransportSocket.h"
#include "QK/Curl/QKCurl.h"
#include "QK/Socket/SocketErrorDescription.h"
#include "QK/ThreadManager/ThreadAsserts.h"

namespace {

using Kind = EservAsynkConnection::TransportKind;

constexpr int httpFallbackTag = 2471;

EservTransport* makeTransport(Kind kind, EservAsynkConnection::Handle connection) {
    if (kind == Kind::Socket) return new EservTransportSocket(std::move(connection));
    return new EservTransportHttp(std::move(connection));
}

bool isSwitchedOn(const char* setting) { return DataHolder::instance()->getSettings()->getInt(setting, 0) != 0; }

bool leadToSameServer(const AuthParams::ConnectParams& a, const AuthParams::ConnectParams& b) {
    return a.host == b.host && a.port == b.port && a.httpUrl == b.httpUrl && a.zipEnabled == b.zipEnabled;
}

// Blocks. An attempt must come back whatever happens to it: the session waits.
bool connectTransport(EservAsynkConnection::ConnectParamsRes& attempt) {
    try {
        attempt.transport = EservAsynkConnection::transportFactory(attempt.kind, attempt.connection);
        return attempt.transport->connectToHost(attempt.params);
    } catch (const std::exception& exception) {
        QKLog::logError(__FILE__, __func__, __LINE__, exception.what());
        return false;
    }
}

std::string describe(const EservTransportReadData& data) {
    return std::to_string(data.messages.size()) + " amfs" + (data.error.empty() ? "" : " with error " + data.error);
}

}  // namespace

EservTransport* (*EservAsynkConnection::transportFactory)(TransportKind, Handle) = makeTransport;

EservAsynkConnection::EservAsynkConnection(ConnectCallback onConnect, ReadCallback onRead, ErrorCallback onError)
    : connectCallback(std::move(onConnect)), readCallback(std::move(onRead)), errorCallback(std::move(onError)) {
    SocketErrorDescription::instance();  // before two workers race to make it
}

void EservAsynkConnection::resetAllCallbacks() {
    connectCallback = nullptr;
    readCallback = nullptr;
    errorCallback = nullptr;
}

// Connecting

void EservAsynkConnection::connectToHost(const AuthParams::ConnectParams& params) {
    QK_ASSERT_MAIN_THREAD();
    if (!readTask) {
        readTask = TaskCreate::create(this, &EservAsynkConnection::readMessageInThread, nullptr, shared_from_this());
        readTask->setInfinitTask(true);
        ThreadManager::instance()->addTask(readTask);
    }
    QK_LOG("NET_ECONN",
           "connectToHost: \n\t" << urlForLog(params.httpUrl) << "\n\t" << params.host << ":" << params.port);
    connectParams = params;
    if (state == State::Connecting) {
        QK_LOG("NET_ECONN", "\tconnection to host already executed. This connecting request will be ignored.");
        reportTransportError();
        return;
    }

    ++connectNumber;
    connectTimer.startTimer();
    clearStatistics();
    const bool socketPossible = !isSwitchedOn("disableSocket");
    if (socketPossible) {
        QK_LOG("NET_ECONN", "\tadd create socket connection task");
        ThreadManager::instance()->addTask(TaskCreate::create(this, &EservAsynkConnection::connectToHostThreadHelper,
                                                              nullptr, makeAttempt(Kind::Socket, connectNumber)));
    }
    if (isHttpPossible()) {
        QK_LOG("NET_ECONN", "\tperform add create http connection task");
        QKCallManager* calls = QKSingleton<QKCallManager>::instance();
        calls->breakByTargetAndTag(this, httpFallbackTag);
        calls->perform(
            QKFuncCreate(httpFallbackTag, this, &EservAsynkConnection::socketConnectingTimeout, connectNumber),
            static_cast<float>(params.socketTimeout));
    } else if (!socketPossible) {
        QKLog::logError(__FILE__, __func__, __LINE__, "both transports are disabled, the connect will never end");
    }
    state = State::Connecting;
}

EservAsynkConnection::Attempt EservAsynkConnection::makeAttempt(TransportKind kind, int number) {
    return std::make_shared<ConnectParamsRes>(
        ConnectParamsRes{connectParams, kind, nullptr, shared_from_this(), number});
}

bool EservAsynkConnection::isHttpPossible() const { return !isSwitchedOn("disableHTTP") && connectParams.httpFallback; }

// By way of the background thread, so that a new socket is not opened before the last one is closed.
void EservAsynkConnection::connectToHostThreadHelper(Task*, Attempt attempt) {
    QK_ASSERT_BACKGROUND_THREAD();
    ThreadManager::instance()->addOneTimeTask(
        TaskCreate::create(this, &EservAsynkConnection::connectAsioSocketToHostInThread, nullptr, attempt));
}

void EservAsynkConnection::connectAsioSocketToHostInThread(Task* task, Attempt attempt) {
    QK_LOG("NET", "Connecting socket with params: " << attempt->params.host << ":" << attempt->params.port);
    QK_LOG("NET", "Connecting http with params: " << urlForLog(attempt->params.httpUrl));
    QKProfiler timer;
    timer.startTimer();
    const bool connected = connectTransport(*attempt);
    socketConnectFail = !connected;
    socketConnectTime = timer.stopTimer();
    QK_LOG("NET", "Connecting result: " << connected);
    task->addCompleteCallback([this, connected, attempt] { connectToHostCallbackMainThread(connected, attempt); });
}

void EservAsynkConnection::socketConnectingTimeout(int number) {
    QK_ASSERT_MAIN_THREAD();
    QK_LOG("NET_ECONN", "add create http connection task");
    ThreadManager::instance()->addTask(TaskCreate::create(
        this, &EservAsynkConnection::socketConnectingTimeoutThreadHelper, nullptr, makeAttempt(Kind::Http, number)));
}

void EservAsynkConnection::socketConnectingTimeoutThreadHelper(Task* task, Attempt attempt) {
    QK_ASSERT_BACKGROUND_THREAD();
    QK_LOG("NET_ECONN", "connect http");
    httpStarted = true;
    const bool connected = connectTransport(*attempt);
    QK_LOG("NET_ECONN", "\t " << (connected ? "success" : "failed"));
    task->addCompleteCallback([this, connected, attempt] { connectToHostCallbackMainThread(connected, attempt); });
}

void EservAsynkConnection::connectToHostCallbackMainThread(bool connected, const Attempt& attempt) {
    QK_ASSERT_MAIN_THREAD();
    // What is left of an abandoned connect may serve the present one, if it leads to the same place, but never ends it.
    const bool abandoned = state == State::Connecting && attempt->connectNumber != connectNumber;
    const bool wanted = state == State::Connecting && !transport && transportKind == Kind::None &&
                        (!abandoned || leadToSameServer(attempt->params, connectParams));
    if (connected && wanted) {
        attach(*attempt);
        reportOutcome(true, *attempt);
        return;
    }

    if (attempt->transport) destroyTransport(attempt->transport);
    const bool httpDecides = attempt->kind == Kind::Socket && isHttpPossible();
    if (abandoned || transportKind != Kind::None || httpDecides) return;
    state = State::Disconnected;
    reportOutcome(false, *attempt);
}

void EservAsynkConnection::attach(const ConnectParamsRes& attempt) {
    transport = attempt.transport;
    state = State::Connected;
    transportKind = attempt.kind;
    fullConnectTime = connectTimer.stopTimer();
    if (attempt.kind == Kind::Http) {
        QK_LOG("NET", "HTTP connected with status 1");
        return;
    }
    socketConnected = true;
    QK_LOG("NET", "Socket connected with status 1");
    QKSingleton<QKCallManager>::instance()->breakByTargetAndTag(this, httpFallbackTag);
}

// Here and below a copy of the callback runs: it may reset them all.
void EservAsynkConnection::reportOutcome(bool connected, const ConnectParamsRes& attempt) {
    if (const auto callback = connectCallback) callback(attempt.connection, connected, &attempt);
}

void EservAsynkConnection::reportTransportError() {
    if (const auto callback = errorCallback) callback(shared_from_this(), "transport_error");
}

void EservAsynkConnection::clearStatistics() {
    socketConnectTime = 0;
    fullConnectTime = 0;
    httpStarted = false;
    socketConnectFail = false;
    socketConnected = false;
}

// Sending

void EservAsynkConnection::sendMessages(EservTransport::Batch messages) {
    QK_ASSERT_MAIN_THREAD();
    if (state != State::Connected) {
        QK_LOG("NET_ECONN", "try to send " << messages.size() << " requests whis state " << static_cast<int>(state));
        return;
    }
    QK_LOG("NET_ECONN", "add task to send " << messages.size() << " messages");
    ThreadManager::instance()->addTask(TaskCreate::create(this, &EservAsynkConnection::sendMessageInThread, nullptr,
                                                          SendAsynkParams{std::move(messages), shared_from_this()}));
}

// A batch that does not get through is not reported: the session sends again what stays unanswered.
void EservAsynkConnection::sendMessageInThread(Task*, SendAsynkParams params) {
    QK_ASSERT_BACKGROUND_THREAD();
    EservTransport* current = transport;
    if (!current) {
        QK_LOG("NET_ECONN", "try to send " << params.messages.size() << " requests whisout ready transport");
        return;
    }
    QK_LOG("NET_ECONN", "send messages " << params.messages.size() << " in thread ");
    current->sendAmfs(params.messages);
}

// Reading

void EservAsynkConnection::readMessageInThread(Task*, Handle self) {
    EservTransport* current = transport;
    if (!current) return;
    QK_ASSERT_BACKGROUND_THREAD();
    if (current->readAmf()) return;
    QK_LOG("NET", "-----===== ESERV TRANSPORT ERROR, START RECONNECT =====-----");
    ThreadManager::instance()->performInMainThread([self] { self->readTransportErrorNeedReconnect(); });
}

void EservAsynkConnection::readMessagesInMainThread(std::shared_ptr<EservTransportReadData> data) {
    QK_ASSERT_MAIN_THREAD();
    if (state != State::Connected) {
        QK_LOG("NET_ECONN", "transport is not connected now and ignoring read now " << describe(*data));
        return;
    }
    if (!readCallback) return;
    QK_LOG("NET_ECONN", "transport read " << describe(*data));
    for (const auto& message : data->messages) {
        if (const auto callback = readCallback) callback(data->connection, message);
        if (state != State::Connected) break;
    }
    if (!data->error.empty()) QKLog::logError(__FILE__, __func__, __LINE__, "FAILED TO READ!");
}

// The transport stays attached: taking it down is the session's answer.
void EservAsynkConnection::readTransportErrorNeedReconnect() {
    QK_ASSERT_MAIN_THREAD();
    state = State::Disconnected;
    clearStatistics();
    QK_LOG("NET_ECONN", "call read error callback");
    reportTransportError();
}

// Disconnecting

void EservAsynkConnection::disconnect() {
    QK_ASSERT_MAIN_THREAD();
    QK_LOG("NET_ECONN", "call disconnect");
    state = State::Disconnected;
    transportKind = Kind::None;
    if (!transport) {
        QK_LOG("NET_ECONN", "\ttransport already null");
        return;
    }
    if (readTask) readTask->setInfinitTask(false);
    readTask = nullptr;
    destroyTransport(transport);
    transport = nullptr;
}

void EservAsynkConnection::destroyTransport(EservTransport* unwanted) {
    QK_LOG("NET_ECONN", "\tadd destroy transport task");
    ThreadManager::instance()->addTask(TaskCreate::create(this, &EservAsynkConnection::disconnectInThread, nullptr,
                                                          DestroyAsynkParams{unwanted, shared_from_this()}));
}

void EservAsynkConnection::disconnectInThread(Task*, DestroyAsynkParams params) {
    QK_ASSERT_BACKGROUND_THREAD();
    QK_LOG("NET_ECONN", "destroy transport impl");
    params.transport->disconnect();
    params.transport->destroy();
}
