/*
 * Drives an EservAsynkConnection with fake transports whose outcomes the test decides, and
 * compares what its owner hears. The factory gives each new transport the next entry of lines,
 * through which the test steers it and watches its end. connect() and letSocketTimeOut() begin an
 * attempt, and end() decides it and waits until the main thread has acted on it. The tests cover
 * the race between socket and HTTP, abandoned attempts, sending, reading and a transport that
 * breaks.
 */
#include "Network/AdminDataLoader/DataHolder.h"
#include "Network/EservAsynkConnection/Owner.h"
#include "support/Sections.h"

namespace {

using Kind = EservAsynkConnection::TransportKind;
using State = EservAsynkConnection::State;

// What the test decides for one transport, and learns of it.
struct Line {
    enum Outcome { Hangs, Connects, Fails, Throws };

    // Atomic, because the test's thread and the background thread share these while both run.
    std::atomic<Outcome> outcome{Hangs};
    std::atomic<bool> broken{false};
    std::atomic<bool> gone{false};
    Texts sent;  // to be read while the background thread rests
};

// Stands in for a real transport and checks how it is treated: it must have been disconnected
// before it is destroyed, and destroyed on the background thread.
class FakeTransport : public EservTransport {
public:
    FakeTransport(EservAsynkConnection::Handle connection, Line& line) : EservTransport(connection), line(line) {}
    ~FakeTransport() override {
        EXPECT_TRUE(disconnected);
        EXPECT_TRUE(ThreadManager::instance()->checkIsBackgroundThread());
        line.gone = true;
    }

    // Keeps its thread until the test has chosen an outcome. An attempt left at Hangs would never
    // return, so a test must end each one that it begins.
    bool connectToHost(const AuthParams::ConnectParams&) override {
        while (line.outcome == Line::Hangs) std::this_thread::yield();
        if (line.outcome == Line::Throws) throw std::bad_alloc();
        return line.outcome == Line::Connects;
    }
    bool readAmf() override { return !line.broken; }
    bool sendAmfs(const Batch& batch) override {
        for (const std::string& name : namesOf(batch)) line.sent.push_back(name);
        return true;
    }
    void disconnect() override { disconnected = true; }
    bool isConnected() override { return true; }
    void clearError() override {}

private:
    Line& line;
    bool disconnected = false;
};

// The transports of a test, in the order in which they are made.
Line lines[4];
// Counts up and is never set back, so expectations such as 2 transports hold only if a test has
// the process to itself. It is also the index into lines, which has room for four.
std::atomic<int> transportsMade{0};

class Connection : public testing::Test, public Owner {
protected:
    Connection() {
        DataHolder::instance();
        EservAsynkConnection::transportFactory = [](Kind, EservAsynkConnection::Handle owner) -> EservTransport* {
            return new FakeTransport(owner, lines[transportsMade++]);
        };
    }

    // Both give the attempt that begins.
    Line& connect() {
        return beginAttempt([&] { connection->connectToHost(params); });
    }
    Line& letSocketTimeOut() {
        return beginAttempt([&] { pass(5); });
    }
    Line& beginAttempt(const std::function<void()>& cause) {
        // Read before the cause, since the new transport may be made while the cause still runs.
        // Its number is the index of its line.
        const int number = transportsMade;
        cause();
        stepUntil([&] { return transportsMade > number; });
        return lines[number];
    }

    // Returns when the main thread has dealt with the outcome: it keeps the transport, or has it destroyed.
    void end(Line& attempt, Line::Outcome outcome) {
        const auto decisions = [&] { return log.count("connected with status") + log.count("add destroy transport"); };
        // Counted before the outcome is set; otherwise a quick decision would already be included,
        // and the wait would not end.
        const int before = decisions();
        attempt.outcome = outcome;
        stepUntil([&] { return decisions() > before; });
    }

    // Hands messages straight to the connection, as if a transport had read them, along with an
    // error if one is given.
    void read(const Texts& names, const std::string& error = "") {
        auto data = std::make_shared<EservTransportReadData>(EservTransportReadData{{}, error, connection});
        for (const std::string& name : names) data->messages.push_back(std::make_shared<Amf>(message(name)));
        connection->readMessagesInMainThread(data);
    }
};

// The steps: the socket's or the HTTP attempt ends well or badly, or the socket's time is up.
struct RaceCase {
    const char* what;
    // "s" is the socket and "h" is HTTP, followed by "+" for connecting or "-" for failing. "T"
    // lets five seconds pass, which starts HTTP, so it must come before any "h" step.
    Texts steps;
    std::string story;  // the steps, each with what the owner hears at it
    Kind winner;
};
void PrintTo(const RaceCase& race, std::ostream* out) { *out << race.what; }

// A socket that fails is not reported while HTTP can still be tried. Once HTTP has failed the
// attempt is over, even if the socket connects later, as in HttpFailsFirst.
const RaceCase races[] = {
    {"SocketInTime", {"s+"}, "s+ true", Kind::Socket},
    {"RefusedThenHttp", {"s-", "T", "h+"}, "s- T h+ true", Kind::Http},
    {"BothFail", {"s-", "T", "h-"}, "s- T h- false", Kind::None},
    {"LateSocketStillFirst", {"T", "s+", "h+"}, "T s+ true h+", Kind::Socket},
    {"LateSocketThenHttpFails", {"T", "s+", "h-"}, "T s+ true h-", Kind::Socket},
    {"HttpFirst", {"T", "h+", "s+"}, "T h+ true s+", Kind::Http},
    {"HttpFirstThenSocketFails", {"T", "h+", "s-"}, "T h+ true s-", Kind::Http},
    {"HttpFailsFirst", {"T", "h-", "s+"}, "T h- false s+", Kind::None},
    {"SocketFailsLate", {"T", "s-", "h+"}, "T s- h+ true", Kind::Http},
};

class Race : public Connection, public testing::WithParamInterface<RaceCase> {};
INSTANTIATE_TEST_SUITE_P(Transports, Race, testing::ValuesIn(races));

TEST_P(Race, HasOneOutcomeAndKeepsOnlyTheWinner) {
    Line& socket = connect();
    Line* http = nullptr;
    std::string story;
    for (const std::string& step : GetParam().steps) {
        if (step == "T") {
            http = &letSocketTimeOut();
        } else {
            end(step[0] == 's' ? socket : *http, step[1] == '+' ? Line::Connects : Line::Fails);
        }
        story += " " + step;
        // Empties heard after each step, so that an outcome stands behind the step that caused it:
        // "T s+ true h+" says that the late HTTP success told the owner nothing.
        for (const std::string& outcome : std::exchange(heard, {})) story += " " + outcome;
    }
    // A minute more would bring out a timer that was left running, as one more transport or
    // outcome.
    pass(60);
    settle();

    const Kind winner = GetParam().winner;
    EXPECT_EQ(story.substr(1), GetParam().story);
    EXPECT_EQ(connection->getTransportKind(), winner);
    EXPECT_EQ(connection->getState(), winner == Kind::None ? State::Disconnected : State::Connected);
    EXPECT_EQ(transportsMade, http ? 2 : 1);
    EXPECT_EQ(socket.gone, winner != Kind::Socket);
    EXPECT_EQ(http && !http->gone, winner == Kind::Http);
    EXPECT_EQ(connection->httpStarted, http != nullptr);
    EXPECT_EQ(connection->socketConnected, winner == Kind::Socket);
    EXPECT_EQ(connection->socketConnectFail, socket.outcome == Line::Fails);
}

// HTTP is ruled out first by the parameters, then by the settings. The second attempt throws,
// which has to count as a failure like any other.
TEST_F(Connection, WithoutHttpTheSocketDecidesAtOnce) {
    params.httpFallback = false;
    end(connect(), Line::Fails);
    params.httpFallback = true;
    deliver("settings", object({{"disableHTTP", 1}}));
    end(connect(), Line::Throws);
    pass(60);
    settle();
    EXPECT_EQ(heard, (Texts{"false", "false"}));
    EXPECT_EQ(transportsMade, 2);
}

TEST_F(Connection, WithoutTheSocketHttpStillWaitsItsTurn) {
    deliver("settings", object({{"disableSocket", 1}}));
    connection->connectToHost(params);
    // A quarter of a second short of the five that HTTP waits, even with no socket to wait for.
    pass(4.75);
    settle();
    EXPECT_EQ(transportsMade, 0);
    end(beginAttempt([] { pass(0.25); }), Line::Connects);
    EXPECT_EQ(connection->getTransportKind(), Kind::Http);
}

TEST_F(Connection, RefusesASecondConnectAndGoesOnWithTheFirst) {
    // The refusal is reported as an error, and an owner that disconnected at it would end the
    // first attempt as well.
    disconnectsOnError = false;
    Line& first = connect();
    params.host = "elsewhere";
    connection->connectToHost(params);
    end(first, Line::Connects);
    EXPECT_EQ(heard, (Texts{"transport_error", "true"}));
    EXPECT_EQ(transportsMade, 1);
}

TEST_F(Connection, AnAbandonedAttemptNeitherWinsNorEndsAConnectElsewhere) {
    params.httpFallback = false;
    Line& succeeding = connect();
    connection->disconnect();
    Line& failing = connect();
    connection->disconnect();
    // The new host is what makes the two older attempts worthless: with the same one, the first
    // success would serve, as in the next test.
    params.host = "elsewhere";
    Line& wanted = connect();

    end(succeeding, Line::Connects);
    end(failing, Line::Fails);
    EXPECT_EQ(heard, Texts{});
    end(wanted, Line::Connects);
    settle();
    EXPECT_EQ(heard, Texts{"true"});
    EXPECT_TRUE(succeeding.gone && failing.gone && !wanted.gone);
}

TEST_F(Connection, AnAbandonedAttemptServesAConnectToTheSameServer) {
    Line& slow = connect();
    connection->disconnect();
    // The second connect is to the same server, so the first attempt's success answers it. The
    // owner hears one "true", and the later failure of the other attempt is not reported.
    Line& slower = connect();
    end(slow, Line::Connects);
    end(slower, Line::Fails);
    EXPECT_EQ(heard, Texts{"true"});
}

TEST_F(Connection, SendsOnlyWhileConnected) {
    Line& line = connect();
    connection->sendMessages({request("early")});
    end(line, Line::Connects);
    connection->sendMessages({request("a"), request("b")});
    {
        // With the background thread held, "overtaken" is still waiting when disconnect() comes,
        // and it must not be sent afterwards. The second disconnect() must change nothing.
        const BackgroundAtRest rest;
        connection->sendMessages({request("overtaken")});
        connection->disconnect();
        connection->disconnect();
        connection->sendMessages({request("late")});
    }
    settle();
    EXPECT_EQ(line.sent, (Texts{"a", "b"}));
    EXPECT_TRUE(line.gone);
}

TEST_F(Connection, DeliversUntilAHandlerDisconnects) {
    Line& line = connect();
    read({"early"});
    end(line, Line::Connects);
    read({"a", "b"}, "some error");
    // The handler disconnects while "c" is being delivered, so the rest of the same batch has to
    // be dropped, not just later batches.
    onMessage = [this] { connection->disconnect(); };
    read({"c", "dropped"});
    read({"late"});
    EXPECT_EQ(heard, (Texts{"true", "a", "b", "c"}));
}

TEST_F(Connection, ReportsABrokenTransportUntilItIsTakenDown) {
    disconnectsOnError = false;
    Line& line = connect();
    end(line, Line::Connects);
    EXPECT_TRUE(connection->socketConnected);
    line.broken = true;
    // The three are the "true" of the connect and two errors. The owner does not disconnect here,
    // so the error comes again and the transport is not destroyed, though the state is already
    // Disconnected.
    waitToHear(3);
    EXPECT_EQ(heard[1], "transport_error");
    EXPECT_EQ(heard[2], "transport_error");
    EXPECT_EQ(connection->getState(), State::Disconnected);
    EXPECT_FALSE(connection->socketConnected);
    EXPECT_EQ(connection->fullConnectTime, 0);
    EXPECT_FALSE(line.gone);
}

}  // namespace
