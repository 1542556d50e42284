/*
 * Carries messages between the game's ScriptedLine and the Sessions in this process, each held in
 * a queue until the game's clock reaches its due time. A step first lets the game's own threads
 * catch up, then queues what the game has sent, and then delivers what is due, to the server
 * before the game. The server's messages come in through post() and wait in the connection's other
 * queue. Each "auth" request starts a new Connection, and what was still queued on the old one is
 * lost with it.
 */
#include "BrokenLine/GameLine.h"

#include <algorithm>

#include "Network/ServerConnection/ServerConnection.h"
#include "QK/ThreadManager/ThreadManager.h"
#include "Utils/TimeUtils.h"

namespace {

const ServerConnection& session() { return *ServerConnection::instance(); }

bool isConnecting() {
    const ConnectionState state = session().getState();
    return state == ConnectionState::CONNECTING || state == ConnectionState::LOOP_CONNECTING;
}

bool isPing(const Amf& message) { return SendingBuffer::uniqIdOfPing(message.getString("sq", "")).has_value(); }

// A request carries both rc and sq, so rc has to be looked at first. Otherwise a request would be
// named like its answer.
std::string nameOf(const Amf& message) {
    if (message.isSet("rc")) return message.at("rc").stringValue();
    if (message.isSet("sq")) return "the answer to " + message.at("sq").stringValue();
    return "the event " + message.at("ev")[0].at("ec").stringValue();
}

}  // namespace

void GameLine::step() {
    if (!background) background = std::make_unique<BackgroundInStep>();
    line.set(TimeUtils::getTime() < downUntil ? ScriptedLine::State::Refusing : ScriptedLine::State::Accepting);
    // Runs at least once, and goes on until the attempt to connect is decided, all at the same
    // moment of the game's clock.
    do {
        background->catchUp();
        ThreadManager::instance()->mainThreadRunloop(0);
    } while (isConnecting());
    takeRequests();

    // Each message may end the connection: by what is done before it, or by what it does.
    const std::shared_ptr<Connection> mine = connection;
    // Holding mine keeps the queues alive while a callback cuts the line or replaces the
    // connection. The comparison then notices that.
    const auto isOpen = [&] { return mine && connection == mine && !mine->isDead && line.isConnected(); };
    for (Amf message; isOpen() && takeDue(mine->toServer, message);) {
        if (!isPing(message)) beforeMessage(nameOf(message));
        if (isOpen() && !sessions.receive(mine, message)) mine->isClosing = true;
    }
    for (Amf message; isOpen() && takeDue(mine->toGame, message);) {
        if (!isPing(message)) beforeMessage(nameOf(message));
        if (isOpen()) line.send(message);
    }
    if (isOpen() && mine->isClosing) cut();
}

bool GameLine::isGood() const {
    return connection && !connection->isDead && session().getState() == ConnectionState::AUTORISED &&
           !session().isInSilentReconnect();
}

void GameLine::cut(double downTime) {
    // With a downTime of 0 this is the present moment, which step() no longer counts as down, so
    // the next step accepts again.
    downUntil = TimeUtils::getTime() + downTime;
    line.takeArrived();
    hangUp();
    if (line.isConnected()) line.cut();
}

// The connection stays in place, but isOpen() in step() is now false, so neither queue moves. When
// it is replaced, hangUp() doesn't tell the server either.
void GameLine::die() {
    if (connection) connection->isDead = true;
}

void GameLine::hangUp() {
    if (const auto old = std::exchange(connection, nullptr); old && !old->isDead) sessions.linkClosed(*old);
}

void GameLine::takeRequests() {
    if (!line.isConnected()) hangUp();
    for (const Amf& request : line.takeArrived()) {
        if (request.getString("rc", "") == "auth") {  // each connection begins with it
            hangUp();
            connection = std::make_shared<Connection>(*this);
        }
        // What comes before the first "auth" has no connection to travel on and is dropped.
        if (connection) connection->toServer.push_back({TimeUtils::getTime() + tripTime, request});
    }
}

void GameLine::post(Connection& to, const Amf& message) {
    if (message.getInt("rs", 1) == 0) {
        refusals.push_back(nameOf(message) + ": " + message.at("err").stringValue());
    }
    const bool isAuthorisation = message.getString("sq", "") == "authRequest";
    const double due = TimeUtils::getTime() + tripTime + (isAuthorisation ? authorisationTime : 0);
    // No message overtakes an earlier one. With a trip of 0.1 and an authorisation of 3, an answer
    // posted at 10 is due at 13.1, and an event posted at 10.5 waits until then too.
    to.toGame.push_back({to.toGame.empty() ? due : std::max(due, to.toGame.back().due), message});
}

bool GameLine::takeDue(Way& way, Amf& message) {
    if (way.empty() || way.front().due > TimeUtils::getTime()) return false;
    message = std::move(way.front().content);
    way.pop_front();
    return true;
}
