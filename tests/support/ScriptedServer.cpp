/*
 * Stands between a test and the real session: requests leave through the session and are collected
 * from a scripted line, and answers and pushes go back over that line. Operations that can start
 * or finish a connection attempt go through settle(), which calls pass(0) while the attempt can
 * still end without the clock moving. Each server keeps its own time, but the device's clock
 * belongs to the process and runs on from one server to the next.
 */
#include "support/ScriptedServer.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "Network/ServerConnection/ServerConnection.h"
#include "QK/Observer/Observer.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "QK/ThreadManager/ThreadManager.h"
#include "java/Answers.h"
#include "java/JniHelper.h"

namespace {

double wallTime = 1500000000;  // the device's clock, which is not the server's

ServerConnection& session() { return *ServerConnection::instance(); }

}  // namespace

ScriptedServer::ScriptedServer(double time) : time(time) {
    if (!java::JniHelper::getJavaVM()) java::installAnswers();
    ServerTimeController::wallClock = [] { return wallTime; };
    params.httpFallback = false;
    ThreadManager::instance();
    ServerConnection::instance();  // in time for the settings
    setLine(Line::Accepting);
}

ScriptedServer::~ScriptedServer() {
    session().fullDisconnect();
    setLine(Line::Refusing);
    takeArrived();
}

void ScriptedServer::logIn(Members userInfo) {
    if (session().getState() == ConnectionState::FULL_DISCONNECTED) connect();
    const Amf auth = takeRequest();
    EXPECT_EQ(auth.getString("rc", ""), "auth");
    userInfo.emplace("uid", 1);
    answer(auth, {{"ev", events("userInfo", userInfo)}});
}

std::vector<Amf> ScriptedServer::takeRequests() {
    settle();
    session().sendUnsendeed();
    return takeArrived();
}

Amf ScriptedServer::takeRequest() {
    const std::vector<Amf> requests = takeRequests();
    EXPECT_EQ(requests.size(), 1u) << Amf(requests);
    // With no request, an empty Amf lets the test go on after the failed check, where front() of
    // an empty vector would be undefined.
    return requests.empty() ? Amf() : requests.front();
}

std::vector<Amf> ScriptedServer::takeArrived() {
    const BackgroundInStep background;
    return line.takeArrived();
}

void ScriptedServer::answer(const Amf& request, Members members) {
    for (const char* key : {"sq", "uniqid"}) {
        if (request.isSet(key)) members.emplace(key, request.at(key));
    }
    // emplace leaves a member that is already there, so the "rs" of 0 that refuse() has set stays
    // 0, and a caller may give its own "tms".
    members.emplace("rs", 1);
    members.emplace("tms", time);
    send(members);
}

void ScriptedServer::refuse(const Amf& request, const std::string& err, Members members) {
    members["rs"] = 0;
    members["err"] = err;
    answer(request, std::move(members));
}

void ScriptedServer::push(const std::string& code, Members event) {
    send(Members{{"ev", events(code, std::move(event))}, {"tms", time}});
}

Amf ScriptedServer::events(const std::string& code, Members event) {
    event["ec"] = code;
    Amf list;
    list.add(event);
    return list;
}

void ScriptedServer::setTime(double serverTime) {
    // Only the server's clock jumps here; pass() moves the device's along with it. Without a
    // connection, the next stamped message carries the new time.
    time = serverTime;
    if (line.isConnected()) send(Members{{"tms", time}});
}

// Work that is due runs before the first step and again after the last. pass(0.6) steps by 0.25,
// 0.25 and 0.1, with four rounds of work around them; pass(0) does one round and ticks no timer.
void ScriptedServer::pass(double seconds) {
    BackgroundInStep background;
    for (double left = seconds;; left -= 0.25) {
        // One round may only bring an attempt to its next stage, so rounds repeat at the same
        // instant until it is over. A hanging line ends the loop at once, as attemptIsEnding() is
        // false for it.
        do {
            background.catchUp();
            ThreadManager::instance()->mainThreadRunloop(0);
        } while (attemptIsEnding());
        if (left <= 0) return;

        const double step = std::min(left, 0.25);
        time += step;
        wallTime += step;
        QKSingleton<QKCallManager>::instance()->tick(static_cast<float>(step));
    }
}

void ScriptedServer::passInBackground(double seconds) {
    Observer<AppStateProtocol>::notify(this, &AppStateProtocol::applicationDidEnterBackground);
    // Both clocks jump in one go between the notifications, without a tick, so timers don't see
    // this time pass in steps.
    time += seconds;
    wallTime += seconds;
    Observer<AppStateProtocol>::notify(this, &AppStateProtocol::applicationWillEnterForegroundHighPriority);
    Observer<AppStateProtocol>::notify(this, &AppStateProtocol::applicationWillEnterForeground);
    settle();
}

void ScriptedServer::setLine(Line state) {
    line.set(state);
    settle();
}

void ScriptedServer::connect() {
    session().connectToHost(params,
                            QKFuncCreate<void, bool>(this, &ScriptedServer::onConnectResult, std::placeholders::_1));
    settle();
}

void ScriptedServer::cut() {
    line.cut();
    settle();
}

void ScriptedServer::settle() {
    if (attemptIsEnding()) pass(0);
}

// With HTTP allowed an attempt may wait for a timer, and then it is the test that must see it through.
bool ScriptedServer::attemptIsEnding() const {
    const ConnectionState state = session().getState();
    return (state == ConnectionState::CONNECTING || state == ConnectionState::LOOP_CONNECTING) &&
           line.get() != Line::Hanging && !params.httpFallback;
}
