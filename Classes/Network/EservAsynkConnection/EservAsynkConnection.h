#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <string>

#include "Network/Authorization/AuthParams.h"
#include "Network/EservAsynkConnection/EservTransport.h"
#include "QK/QKCallManager/QKCallableProtocol.h"
#include "QK/QKProfiler.h"

class Task;

// The client's one connection to the game server. It tries the socket, starts HTTP beside it when the socket has not
// connected in time, and keeps whichever connects first. Whatever blocks runs on a worker; its owner calls it, and is
// called back, on the main thread only.
//
// Always a shared object: its tasks, attempts and transports hold it until they are done.
class EservAsynkConnection : public QKCallableProtocol, public std::enable_shared_from_this<EservAsynkConnection> {
public:
    using Handle = std::shared_ptr<EservAsynkConnection>;

    // The numbers show in the log.
    enum class TransportKind { Socket = 0, Http = 1, None = 2 };
    enum class State { Connected = 0, Connecting = 1, Disconnected = 2 };

    // One attempt to connect. It goes from the main thread to a worker and back.
    struct ConnectParamsRes {
        AuthParams::ConnectParams params;
        TransportKind kind;
        EservTransport* transport;  // once the worker has made it, connected or not; then attached or destroyed
        Handle connection;
        int connectNumber;  // of the connectToHost that it serves
    };

    using ConnectCallback = std::function<void(Handle, bool connected, const ConnectParamsRes* attempt)>;
    using ReadCallback = std::function<void(Handle, std::shared_ptr<Amf> message)>;
    using ErrorCallback = std::function<void(Handle, const std::string& error)>;

    // Makes the transport of an attempt, on that attempt's worker. Tests put in their own before they connect.
    static EservTransport* (*transportFactory)(TransportKind kind, Handle connection);

    EservAsynkConnection(ConnectCallback onConnect, ReadCallback onRead, ErrorCallback onError);

    void connectToHost(const AuthParams::ConnectParams& params);  // while connecting: refused, by the error callback
    void sendMessages(EservTransport::Batch messages);  // dropped unless connected. Nobody may change them afterwards
    void disconnect();                                  // calls nobody back; attempts under way go on
    void resetAllCallbacks();

    State getState() const { return state; }
    TransportKind getTransportKind() const { return transportKind; }  // set before the connect callback runs

    // Posted by the transports and the read task.
    void readMessagesInMainThread(std::shared_ptr<EservTransportReadData> data);
    void readTransportErrorNeedReconnect();

    // How the last connect went, for the session's report. Workers write them, too; a failed read clears them.
    std::atomic<float> socketConnectTime{0};  // seconds that the socket's connect took
    std::atomic<float> fullConnectTime{0};    // seconds from connectToHost to the accepted attempt
    std::atomic<bool> httpStarted{false};
    std::atomic<bool> socketConnectFail{false};
    std::atomic<bool> socketConnected{false};  // the accepted transport is the socket

private:
    using Attempt = std::shared_ptr<ConnectParamsRes>;

    struct SendAsynkParams {
        EservTransport::Batch messages;
        Handle connection;
    };
    struct DestroyAsynkParams {
        EservTransport* transport;
        Handle connection;
    };

    // Main thread
    Attempt makeAttempt(TransportKind kind, int number);
    void socketConnectingTimeout(int number);
    void connectToHostCallbackMainThread(bool connected, const Attempt& attempt);
    void attach(const ConnectParamsRes& attempt);
    void reportOutcome(bool connected, const ConnectParamsRes& attempt);
    void destroyTransport(EservTransport* unwanted);
    void reportTransportError();
    void clearStatistics();
    bool isHttpPossible() const;

    // Workers
    void connectToHostThreadHelper(Task* task, Attempt attempt);
    void connectAsioSocketToHostInThread(Task* task, Attempt attempt);
    void socketConnectingTimeoutThreadHelper(Task* task, Attempt attempt);
    void readMessageInThread(Task* task, Handle self);
    void sendMessageInThread(Task* task, SendAsynkParams params);
    void disconnectInThread(Task* task, DestroyAsynkParams params);

    TransportKind transportKind = TransportKind::None;
    ConnectCallback connectCallback;
    ReadCallback readCallback;
    ErrorCallback errorCallback;
    // The main thread attaches and detaches it; each background task reads it once. Only a destroy task ends it, on
    // that same thread, so it outlasts the task that read it.
    std::atomic<EservTransport*> transport{nullptr};
    AuthParams::ConnectParams connectParams;  // of the latest connectToHost
    State state = State::Disconnected;
    Task* readTask = nullptr;  // the thread manager's; it runs again and again until a transport is detached
    int connectNumber = 0;     // counts the connects that were not refused
    QKProfiler connectTimer;
};
