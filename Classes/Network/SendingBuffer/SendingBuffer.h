#pragma once

#include <cstddef>
#include <deque>
#include <iosfwd>
#include <memory>
#include <optional>
#include <string>

#include "QK/Observer/AppStateProtocol.h"
#include "QK/QKCallManager/QKCallableProtocol.h"

class Amf;

// Keeps every request for the game server until an answer confirms it, also across a lost connection, and has the
// session reconnect when one stays unconfirmed too long or the device changes its network. A member of
// ConnectionLogic; main thread only.
//
//     pending --takeForSend--> unconfirmed --confirmSendedMessage--> gone
//     both --onDisconnected--> suspended --sendSuspended--> pending
class SendingBuffer : public QKCallableProtocol, public AppStateProtocol {
public:
    // What the buffer needs of its owner.
    class Session {
    public:
        virtual double getServerTime() const = 0;  // 0 while unknown
        virtual bool isOverHttp() const = 0;
        virtual void reconnect(int timeout) = 0;  // calls onDisconnected before it returns

    protected:
        ~Session() = default;
    };

    // Times are whole seconds of server time; 0: not known then.
    struct Request {
        // Once taken for sending, the background thread may be encoding it: only isSet, get... and forLog are safe.
        std::shared_ptr<Amf> amf;
        int lastSendServerTime = 0;
        int originalSendServerTime = 0;
    };

    explicit SendingBuffer(Session& session);

    // Stamps the request with "uniqid" and "buildNum", if the server's time is known, and gives the first of them.
    // Without a connection, and while others are still to be sent again, only a forced request becomes pending.
    std::string addToSendingBuffer(std::shared_ptr<Amf> amf, bool force);
    bool empty() const { return pendingRequests.empty(); }
    bool hasUnconfirmed() const { return !unconfirmedRequests.empty(); }
    std::shared_ptr<Amf> takeForSend();  // the oldest pending one, or null
    void confirmSendedMessage(const std::string& uniqId);

    void onConnected();  // takes its times from the admin data's "settings"
    void onDisconnected();
    void applicationWillEnterForeground() override;

    bool hasExpiredSuspendedMessages() const;
    size_t suspendedCount() const { return suspendedRequests.size(); }
    void sendSuspended();
    void clearSuspendBuffer() { suspendedRequests.clear(); }
    void clearBuffers();

    // Seconds that an answer may take, the one to the authorisation included.
    int getUnconfirmedMessageReconnectTime() const { return unconfirmedMessageReconnectTime; }
    void setUnconfirmedMessageReconnectTime(float seconds);
    void resetUnconfirmedMessageReconnectTime();

    // A ping carries its "uniqid" in its "sq", which is all that the server returns of it. Nothing for another tag.
    static std::optional<std::string> uniqIdOfPing(const std::string& sq);

    int maxRequestTrustTime = 0;  // seconds after which a suspended request, but for a ping, has expired; 0: never

private:
    using Requests = std::deque<Request>;  // oldest first

    void addToSendingBuffer(Request request, bool force);
    void scheduleOnlineChecker();
    void scheduleTimeoutChecker();
    void onlineChecker(float);
    void timeoutChecker(float);
    int serverSeconds() const;

    Session& session;
    Requests pendingRequests;
    Requests unconfirmedRequests;  // each has a "uniqid"
    Requests suspendedRequests;
    int messageCounter = 0;  // of the last "uniqid"; goes on from session to session

    int defaultUnconfirmedMessageReconnectTime = 30;
    int unconfirmedMessageReconnectTime = 4;  // until the first message or disconnect
    int onlineCheckFrequency = 1;             // seconds

    bool waitingForServerInit = true;  // there is no connection
    bool isOffline = false;            // as the online checker saw it last
};

std::ostream& operator<<(std::ostream& out, const SendingBuffer::Request& request);  // without its secrets
