#pragma once

#include <map>
#include <string>
#include <vector>

#include "Network/Authorization/AuthParams.h"
#include "QK/AMF/Amf.h"
#include "QK/QKCallManager/QKCallableProtocol.h"
#include "support/ScriptedLine.h"
#include "support/WritableFolder.h"

// The test plays the game server, at the other end of the real ServerConnection; no socket lies between them. Every
// call returns when the game has done all that follows from it. Time stands still unless the test moves it.
// Library test_session; one at a time, on the main thread.
//
//     ScriptedServer server;
//     server.logIn({{"level", 3}});  // members of the first "userInfo" event
//     perks->requestUpgradePerk(7);
//     const Amf request = server.takeRequest();
//     server.answer(request, {{"data", 1}});
//     server.push("userInfoUpdate", {{"level", 4}});
//
// It brings a writable folder, and the desktop's Java answers unless some are installed.
class ScriptedServer : public QKCallableProtocol {
public:
    using Members = std::map<std::string, Amf>;

    explicit ScriptedServer(double time = 1700000000);
    ~ScriptedServer() override;  // ends the session

    // Connects, unless a reconnect has done so, and accepts the authorisation. "uid" is 1 unless it is given.
    void logIn(Members userInfo = {});

    // --- what the game sends

    std::vector<Amf> takeRequests();  // since the last call; those that wait for the send loop, too
    Amf takeRequest();                // the test fails unless there is exactly one
    std::vector<Amf> takeArrived();   // only those that the send loop has sent

    // --- what the server says; all but the last add its time

    void answer(const Amf& request, Members members = {});
    void refuse(const Amf& request, const std::string& err, Members members = {});
    void push(const std::string& code, Members event = {});
    void send(const Amf& message) { line.send(message); }

    static Amf events(const std::string& code, Members event = {});  // an "ev" with one event, for an answer

    // --- time, in seconds

    double now() const { return time; }
    void setTime(double serverTime);        // the game hears it at once, when it is connected
    void pass(double seconds);              // on all clocks; the game's timers tick every quarter of a second
    void passInBackground(double seconds);  // the game leaves the screen and comes back

    // --- the line

    using Line = ScriptedLine::State;
    void setLine(Line state);  // for attempts to connect, one that hangs included
    void connect();            // as the launcher does
    void cut();                // the game notices at once
    int attempts() const { return line.attempts(); }

    AuthParams::ConnectParams params;  // for connect()
    std::vector<bool> connectResults;  // what its functor has been told
    const WritableFolder folder;

private:
    void onConnectResult(bool success) { connectResults.push_back(success); }
    void settle();
    bool attemptIsEnding() const;

    ScriptedLine line;
    double time;
};
