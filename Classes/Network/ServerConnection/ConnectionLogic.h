#pragma once

#include <memory>
#include <string>
#include <utility>

#include "Network/Authorization/AuthParams.h"
#include "Network/SendingBuffer/SendingBuffer.h"
#include "Network/ServerConnection/ConnectionState.h"
#include "Network/ServerConnection/ServerProtocol.h"
#include "Network/ServerConnection/ServerTimeController.h"
#include "QK/AMF/Amf.h"
#include "QK/QKCallManager/QKFunctor.h"

class EservAsynkConnection;

// The session with the game server: connects, authorises, sends the requests twice a second, reads what comes back,
// pings when idle, and restores a lost connection without the game noticing. ServerConnection completes it with what
// it means to the game. Main thread only.
//
//     FULL_DISCONNECTED -> CONNECTING -> CONNECTED -> AUTORISED      connectToHost
//                                         ^     |        |
//                        LOOP_CONNECTING -'     v        v
//                               ^-> LOOP_TIMEOUT <- DISCONNECTED     reconnect
//
// fullDisconnect leads back to the start from everywhere.
class ConnectionLogic : public QKCallableProtocol, private SendingBuffer::Session {
public:
    // --- the session's life

    // Only in FULL_DISCONNECTED. The functor gets false when the first attempt fails, and true with every "userInfo"
    // event that names the user; it stays until the next call.
    void connectToHost(const AuthParams::ConnectParams& params, QKFunctorT<void, bool> callback);
    // Connects anew and keeps the requests. Asks for a full reset when the seconds have passed; 0 means 30.
    void reconnect(int timeout) override;
    void reconnect_DEBUG_ONLY() { reconnect(150); }
    void fullDisconnect();  // in any state; drops all requests and forgets the server's time
    void cleanLastRequestId();

    ConnectionState getState() const { return state; }
    bool isInSilentReconnect() const { return silentReconnect; }
    bool isAwaitingAnswer() const { return !sendingBuffer.empty() || sendingBuffer.hasUnconfirmed(); }
    double getServerTime() const final { return serverTimeController.getServerTime(); }  // 0 while unknown

    // --- requests

    // "rc" names the command, and "sq", by default the same, comes back in its answer. The request is sent again after
    // a reconnect until it is answered. Gives its "uniqid": "", with an assertion, while no server time is known.
    std::string request(Amf request);

    // requestTemplate("rc", "upgradePerk", "id", 3)
    template <class... KeysAndValues>
    std::string requestTemplate(const KeysAndValues&... keysAndValues) {
        Amf map(Amf::Array);
        fillRequest(map, keysAndValues...);
        return request(std::move(map));
    }

    void sendUnsendeed();    // what waits, without waiting for the send loop
    void syncUserInfo();     // asks for all of the user's data again
    void checkConnection();  // checkConnectionSuccess follows, or a silent reconnect

protected:
    enum class PingFrequency { High = 0, Low = 1, None = 2 };

    ConnectionLogic();

    // --- what ServerConnection adds

    virtual void parseEservMessage(const Amf& event);
    virtual bool checkForError(const Amf& message) = 0;  // false: the message is dropped
    virtual void parseSq(const char* sq, const Amf& answer) = 0;
    virtual bool hookError(const Amf& message) = 0;  // true: the error is taken care of
    virtual void handleError(const Amf& message);
    virtual void onServerTimeConfidenceLimitExceed(double) {}
    virtual void requestReconnectToEserv(ReconnectReason reason, const std::string& text) = 0;
    virtual void sendAuth() = 0;

    // --- and what it uses

    void connectToHostImpl();
    void disconnect();
    void performAuthRequest(const std::shared_ptr<Amf>& request);  // tells the server where the last connection ended
    std::string addToSendingBuffer(std::shared_ptr<Amf> request, bool force);
    void eservMessageParsed(const Amf& event);  // after the observers have had it
    void setPingFrequency(PingFrequency frequency);

    SendingBuffer sendingBuffer{*this};
    QKFunctorT<void, bool> connectCallback;
    int pingHighDelay = 0;  // seconds
    int pingLowDelay = 0;

private:
    void connectToHostCallback(bool success);
    void errorCallback(const std::string& error);
    void sendConnectionStatistic();
    void checkAuthorisationTimeout();
    void onAutorised();
    void reconnectImpl(float);
    void setState(ConnectionState newState);
    bool isConnecting() const;
    bool isConnected() const;
    bool isOverHttp() const override;

    static void fillRequest(Amf& request);
    template <class Value, class... Rest>
    static void fillRequest(Amf& request, const std::string& key, const Value& value, const Rest&... rest) {
        request[key] = value;
        fillRequest(request, rest...);
    }
    void runLoop(float);
    void sendMessage();

    void parseEservCommand(const std::shared_ptr<Amf>& message);
    void checkForConfirmedMessage(const Amf& message);
    void takeServerTime(const Amf& message);
    void parseEservMessages(const Amf& events);

    void reschedulePing();
    void sendPing();
    void checkNegativeTimeSync(float);

    std::shared_ptr<EservAsynkConnection> connection;            // shared with its tasks
    AuthParams::ConnectParams connectParams;                     // for every attempt of this session
    ConnectionState state = ConnectionState::FULL_DISCONNECTED;  // only setState changes it
    ServerTimeController serverTimeController;

    // Where the next connection takes up the thread. Times are whole seconds of server time.
    std::string lastRequestId;  // "time;counter" of the request confirmed last
    int authServerTime = 0;
    int previousAuthServerTime = 0;  // above 0: this is not the session's first authorisation
    int lastEventsServerTime = 0;

    bool silentReconnect = false;  // from the loss of the connection until the user's data is current again
    int reconnectDeadline = 0;     // in server time

    // The game applies its requests at once, so a "userInfo" that may be older than one of them would undo it.
    int userRequestCount = 0;  // since the user's data was last asked for, pings apart
    bool userInfoSyncNeeded = false;

    PingFrequency pingFrequency = PingFrequency::None;
    QKFunctorT<void> pingFunctor;              // the queued ping
    double maxNegativeTimeSyncToFastPing = 0;  // seconds that the clock may go back without a ping; 0 or less: any
};
