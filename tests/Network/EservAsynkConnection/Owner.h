#pragma once

#include <gtest/gtest.h>

#include "Network/EservAsynkConnection/EservAsynkConnection.h"
#include "Network/EservAsynkConnection/Messages.h"
#include "support/Asserts.h"
#include "support/ConsoleLog.h"
#include "support/Threads.h"

// Owns a connection as the session does, and notes what it is told: "true" and "false" for the outcome of a connect,
// the "sq" of a message, the text of an error.
class Owner {
public:
    using Kind = EservAsynkConnection::TransportKind;

    Owner() {
        ThreadManager::instance();
        params.host = "127.0.0.1";
        params.socketTimeout = 4.8;
    }
    // The last share must go, and on this thread: the connection's base asserts otherwise.
    ~Owner() {
        connection->resetAllCallbacks();
        const bool readTaskEnds = connection->getTransportKind() != Kind::None;
        connection->disconnect();
        const std::weak_ptr<EservAsynkConnection> watched = connection;
        connection.reset();
        if (readTaskEnds) stepUntil([&] { return watched.expired(); });
        settle();
    }

    void waitToHear(size_t count) {
        stepUntil([&] { return heard.size() >= count; });
    }
    static void pass(float seconds) { QKSingleton<QKCallManager>::instance()->tick(seconds); }
    // The background thread does what is queued, and the main thread what comes of it.
    static void settle() {
        const BackgroundAtRest rest;
        ThreadManager::instance()->mainThreadRunloop(0);
    }

    ConsoleLog log;
    AuthParams::ConnectParams params;
    Texts heard;
    std::function<void()> onMessage = [] {};
    EservAsynkConnection::Handle connection = std::make_shared<EservAsynkConnection>(
        [this](auto, bool connected, auto) { heard.push_back(connected ? "true" : "false"); },
        [this](auto, std::shared_ptr<Amf> read) {
            heard.push_back(read->getString("sq", "?"));
            onMessage();
        },
        [this](auto, const std::string& error) {
            heard.push_back(error);
            if (disconnectsOnError) connection->disconnect();
        });
    bool disconnectsOnError = true;
};

// Runs the work on the background thread and waits for it.
inline void inBackground(const std::function<void()>& work) {
    ThreadManager::instance()->addTask(makeTask([&](Task*) { work(); }));
    const BackgroundAtRest rest;
}
