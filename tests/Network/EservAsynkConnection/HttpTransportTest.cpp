/*
 * Tests a connection that falls back to HTTP after its socket is refused. The fixture is itself
 * the Owner, so whatever the connection reports lands in heard. Channel plays the server: it
 * answers posts with a body at once, and holds the empty ones, the long polls, in serve() until
 * answerPoll() or end(). A held poll keeps its transport alive, so polls must be ended before a
 * test waits for the transports to go.
 */
#include <condition_variable>
#include <deque>

#include "Network/EservAsynkConnection/EservTransportHttp.h"
#include "Network/EservAsynkConnection/Owner.h"
#include "support/HttpListener.h"
#include "support/TcpListener.h"

namespace {

using Answer = HttpListener::Answer;

// The server's end of the channel: it holds each long poll until the test has an answer for it.
class Channel {
public:
    ~Channel() { end(); }

    void answerPoll(const Answer& answer) {
        const std::lock_guard<std::mutex> lock(mutex);
        answers.push_back(answer);
        changed.notify_all();
    }
    void end() {
        const std::lock_guard<std::mutex> lock(mutex);
        ended = true;
        changed.notify_all();
    }
    Texts posts() const {  // all but the long polls
        Texts bodies;
        for (const auto& one : listener.requests()) {
            if (!one.body.empty()) bodies.push_back(one.body);
        }
        return bodies;
    }
    std::string url() const { return listener.url("/es?SECRET"); }

    std::atomic<int> postStatus{200};
    std::atomic<int> polls{0};

private:
    Answer serve(const HttpListener::Request& request) {
        EXPECT_EQ(request.method + request.target, "POST/es?SECRET");
        if (!request.body.empty()) return {postStatus, "never read"};
        ++polls;
        std::unique_lock<std::mutex> lock(mutex);
        changed.wait(lock, [this] { return ended || !answers.empty(); });
        // Queued answers still go out after end(); once they are used up a poll gets the default
        // answer, and as ended stays set, later polls do not wait.
        if (answers.empty()) return {};
        const Answer answer = answers.front();
        answers.pop_front();
        return answer;
    }

    std::mutex mutex;
    std::condition_variable changed;
    std::deque<Answer> answers;
    bool ended = false;
    // Declared last, so it is built after the mutex and the queue that serve() uses, and destroyed
    // before them.
    HttpListener listener{[this](const auto& request) { return serve(request); }};
};

// A connection whose socket is refused.
class HttpTransport : public testing::Test, public Owner {
protected:
    void connect(bool zip) {
        params.port = refusing.port;
        params.httpUrl = channel.url();
        params.zipEnabled = zip;
        heard.clear();
        // Counted beforehand because a test may connect twice, and the log still holds the line of
        // the first socket.
        const int sockets = log.count("destroy EservTransportSocket");
        connection->connectToHost(params);
        stepUntil([&] { return log.count("destroy EservTransportSocket") > sockets; });
        // Five seconds exceed the socketTimeout of 4.8 that Owner sets.
        pass(5);
        waitToHear(1);
    }
    void waitForPoll(int number) {
        stepUntil([&] { return channel.polls >= number; });
    }
    bool allTransportsAreGone() const {
        return log.count("destroy EservTransportHttp") == log.count("create EservTransportHttp");
    }
    void TearDown() override {
        connection->disconnect();
        // The held poll must be let go before the wait, or its transport would stay and the wait
        // could not succeed.
        channel.end();
        stepUntil([&] { return allTransportsAreGone(); });
        EXPECT_EQ(log.count("SECRET"), 0);
    }

    TcpListener refusing{TcpListener::Refusing};
    Channel channel;
};

TEST_F(HttpTransport, PostsTheLoginAloneAndTheRestInABundleWhileAPollIsOpen) {
    connect(true);
    waitForPoll(1);
    const auto login = std::make_shared<const Amf>(object({{"sq", "authRequest"}, {"key", "SECRET"}}));
    const auto first = request("a");
    connection->sendMessages({});
    // The login goes out first though "a" stands before it; "a" and "b" follow together. The empty
    // batch above posts nothing, and the first post expected below is the one that connect()
    // causes.
    connection->sendMessages({first, login, request("b")});
    EXPECT_EQ(first->dump(), message("a").dump());  // as the session reads it, while it is being sent
    settle();
    using EservWire::postBody;
    EXPECT_EQ(channel.posts(), (Texts{postBody(Amf::Null, true), postBody(*login, true),
                                      postBody(EservWire::makeBundle({first, request("b")}), true)}));
    EXPECT_EQ(channel.polls, 1);
}

TEST_F(HttpTransport, SendsNoBundleAfterAFailedLoginOrAnEmptyHandle) {
    connect(false);
    // Here the empty handle keeps "a" and "b" from being sent, though the login succeeds; in the
    // second batch the 500 for the login does the same to "a".
    connection->sendMessages({request("a"), request("authRequest"), nullptr, request("b")});
    settle();
    channel.postStatus = 500;
    connection->sendMessages({request("a"), request("authRequest")});
    settle();
    const std::string login = message("authRequest").serializeAmf();
    EXPECT_EQ(channel.posts(), (Texts{"\x01", login, login}));
}

TEST_F(HttpTransport, PollsAgainAndAgain) {
    static std::atomic<int> pauses{0};
    EservTransport::pauseReading = [] { ++pauses; };
    ExpectedAsserts asserts;
    connect(true);
    channel.answerPoll({200, packedLongPoll({message("a"), message("b")})});
    channel.answerPoll({200, ""});
    // This body lacks the "pack" marker that zipped data needs, which costs one assert and one
    // pause; the empty answer before it costs neither. Polling goes on after both.
    channel.answerPoll({404, "<html>"});
    channel.answerPoll({200, packedLongPoll({message("c")})});
    waitToHear(4);
    EXPECT_EQ(heard, (Texts{"true", "a", "b", "c"}));
    EXPECT_EQ(asserts.take(),
              Texts{"In GZIPPED data not founded Header for gzipped data! zipEnabled: 1. Transport: http."});
    EXPECT_EQ(pauses, 1);
}

TEST_F(HttpTransport, AFailedPollIsATransportError) {
    ExpectedAsserts asserts;
    connect(false);
    channel.answerPoll({500});
    waitToHear(2);
    EXPECT_EQ(heard, (Texts{"true", "transport_error"}));
    EXPECT_EQ(asserts.take(), Texts{"Nothing is readed!"});
}

TEST_F(HttpTransport, DeliversNothingOfACutBody) {
    connect(false);
    // The second part is four length bytes and two of the nine message bytes of "b". Message "a"
    // is whole, yet it is dropped too.
    channel.answerPoll({200, frame("a") + frame("b").substr(0, 6)});
    waitToHear(2);
    EXPECT_EQ(heard, (Texts{"true", "transport_error"}));
}

TEST_F(HttpTransport, RunningOutOfMemoryIsATransportError) {
    EservTransport::pauseReading = [] { throw std::bad_alloc(); };
    ExpectedAsserts asserts;
    connect(true);
    // Without the marker the transport calls pauseReading, which is what throws here.
    channel.answerPoll({200, "no marker"});
    waitToHear(2);
    EXPECT_EQ(heard, (Texts{"true", "transport_error"}));
    EXPECT_EQ(asserts.take().size(), 1u);
}

TEST_F(HttpTransport, OutlivesItsOpenPollAndDropsWhatThatBrings) {
    connect(false);
    waitForPoll(1);
    connection->disconnect();
    settle();
    EXPECT_FALSE(allTransportsAreGone());

    channel.answerPoll({200, frame("late")});
    stepUntil([&] { return allTransportsAreGone(); });
    settle();
    EXPECT_EQ(log.count("perform read messages in main thread"), 0);
    EXPECT_EQ(connection.use_count(), 1);
}

TEST_F(HttpTransport, AProbeFailsOnAServerErrorButNotOnAMissingPage) {
    channel.postStatus = 500;
    connect(false);
    EXPECT_EQ(heard, Texts{"false"});
    // After the failed probe no long poll is opened.
    EXPECT_EQ(channel.polls, 0);

    channel.postStatus = 404;
    connect(false);
    EXPECT_EQ(heard, Texts{"true"});
}

}  // namespace
