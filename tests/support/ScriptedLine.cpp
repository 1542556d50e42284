/*
 * Replaces the transport beneath the session's connections with one in memory. Requests are
 * encoded on the sending thread and stored in a shared, locked wire, from which the test takes
 * them decoded; messages from the test skip the transport and go straight to the connection on the
 * main thread. The second part parks the background thread in a waiting task, so that a test
 * decides when it may work.
 */
#include "support/ScriptedLine.h"

#include <gtest/gtest.h>

#include <condition_variable>
#include <mutex>

#include "Network/EservAsynkConnection/EservAsynkConnection.h"
#include "support/Threads.h"

namespace {

using State = ScriptedLine::State;

// What the main thread and the transports share. Never destroyed: a worker may outlast the test.
struct Wire {
    std::mutex mutex;
    std::condition_variable stateChanged;
    State state = State::Accepting;
    int attempts = 0;
    std::vector<std::string> arrived;  // encoded requests
    std::weak_ptr<EservAsynkConnection> connection;
};
Wire& wire = *new Wire();

class ScriptedTransport : public EservTransport {
public:
    using EservTransport::EservTransport;

    bool connectToHost(const AuthParams::ConnectParams&) override {
        std::unique_lock<std::mutex> lock(wire.mutex);
        // A hanging attempt sleeps here until set() picks another state, and that state then
        // decides how it ends. wait releases the mutex meanwhile, so the test can still use the
        // wire.
        wire.stateChanged.wait(lock, [] { return wire.state != State::Hanging; });
        wire.connection = getConnection();
        // Counted after the wait, so an attempt that still hangs is not included.
        ++wire.attempts;
        return wire.state == State::Accepting;
    }
    bool sendAmfs(const Batch& batch) override {
        const std::lock_guard<std::mutex> lock(wire.mutex);
        // Stored as bytes, so the test later reads its own copies and shares no request objects
        // with the sending thread.
        for (const auto& request : batch) wire.arrived.push_back(request->serializeAmf());
        return true;
    }
    bool isConnected() override { return true; }
    bool readAmf() override { return true; }  // the server hands its messages over on the main thread
    void disconnect() override {}
    void clearError() override {}
};

std::shared_ptr<EservAsynkConnection> connection() {
    const std::lock_guard<std::mutex> lock(wire.mutex);
    // The wire holds the connection only weakly, so it does not prolong its life; the result is
    // null once it is gone.
    return wire.connection.lock();
}

Amf decoded(const std::string& bytes) {
    Amf value;
    // Decoding must use up exactly all the bytes, so an encoding with something left over fails
    // the test.
    EXPECT_EQ(value.decode(bytes.data(), static_cast<int>(bytes.size()), false), static_cast<int>(bytes.size()));
    return value;
}

}  // namespace

ScriptedLine::ScriptedLine() {
    EservAsynkConnection::transportFactory = [](EservAsynkConnection::TransportKind,
                                                EservAsynkConnection::Handle connection) -> EservTransport* {
        return new ScriptedTransport(std::move(connection));
    };
}

void ScriptedLine::set(State state) {
    {
        const std::lock_guard<std::mutex> lock(wire.mutex);
        wire.state = state;
    }
    // Notifies all, as more than one transport may be hanging. The lock is released first, so that
    // a woken thread need not wait for it.
    wire.stateChanged.notify_all();
}

State ScriptedLine::get() const {
    const std::lock_guard<std::mutex> lock(wire.mutex);
    return wire.state;
}

int ScriptedLine::attempts() const {
    const std::lock_guard<std::mutex> lock(wire.mutex);
    return wire.attempts;
}

bool ScriptedLine::isConnected() const {
    return connection() && connection()->getState() == EservAsynkConnection::State::Connected;
}

std::vector<Amf> ScriptedLine::takeArrived() {
    const std::lock_guard<std::mutex> lock(wire.mutex);
    std::vector<Amf> requests;
    for (const std::string& bytes : wire.arrived) requests.push_back(decoded(bytes));
    wire.arrived.clear();
    return requests;
}

void ScriptedLine::send(const Amf& message) {
    ASSERT_TRUE(isConnected()) << "nobody hears " << message;
    const auto read = std::make_shared<EservTransportReadData>();
    // Encoding and decoding again gives the game a separate copy, limited to what the format can
    // carry.
    read->messages.push_back(std::make_shared<Amf>(decoded(message.serializeAmf())));
    read->connection = connection();
    read->connection->readMessagesInMainThread(read);
}

void ScriptedLine::cut() {
    ASSERT_TRUE(connection());
    connection()->readTransportErrorNeedReconnect();
}

// --- the background thread

struct BackgroundInStep::Stop {
    // The worker sets reached when it arrives at the stop, and waits on over until the main thread
    // lets it go.
    std::promise<void> reached, over;
};

// Releases the worker without waiting for it, so it runs freely from here on.
BackgroundInStep::~BackgroundInStep() { stop->over.set_value(); }

void BackgroundInStep::catchUp() {
    // Shared with the task, because the worker may still be using the stop after this object has
    // let go of it.
    const auto next = std::make_shared<Stop>();
    ThreadManager::instance()->addTask(makeTask([next](Task*) {
        next->reached.set_value();
        next->over.get_future().wait();
    }));
    // The next stop is queued before the old one is released, so the worker finds a task waiting
    // and does not go idle. The first call, from the constructor, has no old stop.
    if (stop) stop->over.set_value();
    stop = next;
    // Returns once the worker is parked at the new stop, where it stays until the next catchUp or
    // the destructor.
    stop->reached.get_future().wait();
}
