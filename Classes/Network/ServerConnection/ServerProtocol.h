#pragma once

#include <string>

#include "QK/Observer/BaseObserverProtocol.h"

class Amf;
struct AuthParams;

// Why the session is lost for good and the game starts over.
enum class ReconnectReason {
    BadConnection = 0,  // the first connect to the game server failed
    StartFailed = 1,    // the login, or the loading of the admin data
    AnswerIsUndef = 2,  // the login's answer could not be read
    SessionGaveUp = 3,  // no new connection, or no authorisation, in time; or requests have expired
    ServerError = 5,    // an error answer that nobody took over
    LoginConflict = 15,
    TechWorks = 16,
};

// From the error answer that caused a reset: its "errcode", "_cid" and "tm". All 0 for any other cause.
struct ServerErrorDesc {
    int errcode = 0;
    int cid = 0;
    int tm = 0;
};

// Hears what the game server says, and what becomes of the session. Join with Observer<ServerProtocol>::add.
// Main thread only; the arguments are good during the call.
class ServerProtocol : public BaseObserverProtocol {
public:
    // Of one message the answer comes first, whole, and then each of its events.
    virtual void serverEvent(const std::string& /*code*/, const Amf& /*event*/) {}
    virtual void serverAnswer(const std::string& /*sq*/, const Amf& /*answer*/) {}

    // An error answer resets the game unless somebody sets *hooked; then it goes on as an ordinary answer.
    virtual void hookError(const std::string& /*sq*/, const std::string& /*err*/, bool* /*hooked*/) {}
    // Whoever notifies this also ends the session, for ServerConnection listens too.
    virtual void fullDisconnectWithFullReset(ReconnectReason, const std::string& /*text*/, const ServerErrorDesc&) {}

    virtual void checkConnectionSuccess() {}
    virtual void authorisationSuccess() {}
    virtual void requestsDropped() {}  // at a reconnect, as too old: those without an answer by now get none
    virtual void authPhpSuccess(const AuthParams&) {}  // nobody notifies it
    virtual void silentReconnectBegins() {}
    virtual void silentReconnectEnds() {}  // the user's data is current again. Not heard when a reset ends it
};
