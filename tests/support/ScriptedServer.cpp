#include "support/ScriptedServer.h"

#include <algorithm>
#include <condition_variable>
#include <mutex>

#include "Network/EservAsynkConnection/EservAsynkConnection.h"
#include "Network/ServerConnection/ServerConnection.h"
#include "QK/Observer/Observer.h"
#include "java/Answers.h"
#include "java/JniHelper.h"
#include "support/Threads.h"

namespace {

using Line = ScriptedServer::Line;

double wallTime = 1500000000;  // the device's clock, which is not the server's

// What the main thread and the transports share. Never destroyed: a worker may outlast the test.
struct Wire {
    std::mutex mutex;
    std::condition_variable lineChanged;
    Line line = Line::Accepting;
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
        wire.lineChanged.wait(lock, [] { return wire.line != Line::Hanging; });
        wire.connection = getConnection();
        ++wire.attempts;
        return wire.line == Line::Accepting;
    }
    bool sendAmfs(const Batch& batch) override {
        const std::lock_guard<std::mutex> lock(wire.mutex);
        for (const auto& request : batch) wire.arrived.push_back(request->serializeAmf());
        return true;
    }
    bool isConnected() override { return true; }
    bool readAmf() override { return true; }  // the server hands its messages over on the main thread
    void disconnect() override {}
    void clearError() override {}
};

// While it exists the background thread works only inside catchUp, and takes no nap in between.
class BackgroundInStep {
public:
    BackgroundInStep() { catchUp(); }
    ~BackgroundInStep() { stop->over.set_value(); }

    void catchUp() {
        const auto next = std::make_shared<Stop>();
        ThreadManager::instance()->addTask(makeTask([next](Task*) {
            next->reached.set_value();
            next->over.get_future().wait();
        }));
        if (stop) stop->over.set_value();
        stop = next;
        stop->reached.get_future().wait();
    }

private:
    struct Stop {
        std::promise<void> reached, over;
    };
    std::shared_ptr<Stop> stop;
};

ServerConnection& session() { return *ServerConnection::instance(); }

// With HTTP allowed an attempt may wait for a timer, and then it is the test that must see it through.
bool attemptIsEnding(const AuthParams::ConnectParams& params) {
    const ConnectionState state = session().getState();
    const std::lock_guard<std::mutex> lock(wire.mutex);
    return (state == ConnectionState::CONNECTING || state == ConnectionState::LOOP_CONNECTING) &&
           wire.line != Line::Hanging && !params.httpFallback;
}

std::shared_ptr<EservAsynkConnection> connection() {
    const std::lock_guard<std::mutex> lock(wire.mutex);
    return wire.connection.lock();
}

bool isConnected() { return connection() && connection()->getState() == EservAsynkConnection::State::Connected; }

Amf decoded(const std::string& bytes) {
    Amf value;
    EXPECT_EQ(value.decode(bytes.data(), static_cast<int>(bytes.size()), false), static_cast<int>(bytes.size()));
    return value;
}

}  // namespace

ScriptedServer::ScriptedServer(double time) : time(time) {
    if (!java::JniHelper::getJavaVM()) java::installAnswers();
    ServerTimeController::wallClock = [] { return wallTime; };
    EservAsynkConnection::transportFactory = [](EservAsynkConnection::TransportKind,
                                                EservAsynkConnection::Handle connection) -> EservTransport* {
        return new ScriptedTransport(std::move(connection));
    };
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
    return requests.empty() ? Amf() : requests.front();
}

std::vector<Amf> ScriptedServer::takeArrived() {
    const BackgroundInStep background;
    const std::lock_guard<std::mutex> lock(wire.mutex);
    std::vector<Amf> requests;
    for (const std::string& bytes : wire.arrived) requests.push_back(decoded(bytes));
    wire.arrived.clear();
    return requests;
}

void ScriptedServer::answer(const Amf& request, Members members) {
    for (const char* key : {"sq", "uniqid"}) {
        if (request.isSet(key)) members.emplace(key, request.at(key));
    }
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

void ScriptedServer::send(const Amf& message) {
    ASSERT_TRUE(isConnected()) << "nobody hears " << message;
    const auto read = std::make_shared<EservTransportReadData>();
    read->messages.push_back(std::make_shared<Amf>(decoded(message.serializeAmf())));
    read->connection = connection();
    read->connection->readMessagesInMainThread(read);
}

void ScriptedServer::setTime(double serverTime) {
    time = serverTime;
    if (isConnected()) send(Members{{"tms", time}});
}

void ScriptedServer::pass(double seconds) {
    BackgroundInStep background;
    for (double left = seconds;; left -= 0.25) {
        do {
            background.catchUp();
            ThreadManager::instance()->mainThreadRunloop(0);
        } while (attemptIsEnding(params));
        if (left <= 0) return;

        const double step = std::min(left, 0.25);
        time += step;
        wallTime += step;
        QKSingleton<QKCallManager>::instance()->tick(static_cast<float>(step));
    }
}

void ScriptedServer::passInBackground(double seconds) {
    Observer<AppStateProtocol>::notify(this, &AppStateProtocol::applicationDidEnterBackground);
    time += seconds;
    wallTime += seconds;
    Observer<AppStateProtocol>::notify(this, &AppStateProtocol::applicationWillEnterForegroundHighPriority);
    Observer<AppStateProtocol>::notify(this, &AppStateProtocol::applicationWillEnterForeground);
    settle();
}

void ScriptedServer::setLine(Line line) {
    {
        const std::lock_guard<std::mutex> lock(wire.mutex);
        wire.line = line;
    }
    wire.lineChanged.notify_all();
    settle();
}

void ScriptedServer::connect() {
    session().connectToHost(params,
                            QKFuncCreate<void, bool>(this, &ScriptedServer::onConnectResult, std::placeholders::_1));
    settle();
}

void ScriptedServer::cut() {
    ASSERT_TRUE(connection());
    connection()->readTransportErrorNeedReconnect();
    settle();
}

int ScriptedServer::attempts() const {
    const std::lock_guard<std::mutex> lock(wire.mutex);
    return wire.attempts;
}

void ScriptedServer::settle() {
    if (attemptIsEnding(params)) pass(0);
}
