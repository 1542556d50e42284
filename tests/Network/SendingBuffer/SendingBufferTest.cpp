/*
 * Drives one SendingBuffer through connections, disconnects, confirmations and simulated seconds,
 * and checks which requests come out, in which order and with which tags. The buffer asks the
 * fixture for the time, the kind of transport and reconnects, and tells it when the network goes
 * or returns. Requests enter through add, leave through send and then wait for a confirmation by
 * their uniqid. What is still unconfirmed becomes visible through sendOnNewConnection, which has
 * it sent again. The clock moves only where a test sets it or calls pass.
 */
#include "Network/SendingBuffer/SendingBuffer.h"

#include <gtest/gtest.h>

#include <climits>

#include "Network/AdminDataLoader/DataHolder.h"
#include "Network/SendingBuffer/ReachabilityProtocol.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "java/Answers.h"
#include "java/Machine.h"
#include "support/Asserts.h"
#include "support/Sections.h"

namespace {

using Members = std::map<std::string, Amf>;
using Texts = std::vector<std::string>;
using Numbers = std::vector<int>;

// Plays the session, and listens for the network.
class SendingBufferTest : public testing::Test, public SendingBuffer::Session, public ReachabilityProtocol {
protected:
    SendingBufferTest() {
        java::installAnswers();
        java::Machine::get().on("xy/lynx/korvservice/KorvServiceCpp", "getReachability", "()I",
                                [this](auto, auto) { return network; });
        DataHolder::instance();
        Observer<ReachabilityProtocol>::add(this, &buffer);
    }

    double getServerTime() const override { return time; }
    bool isOverHttp() const override { return overHttp; }
    // The buffer asks for this in the middle of a tick, so onDisconnected re-enters it there. It
    // also stops further requests for a reconnect until a test connects again.
    void reconnect(int timeout) override {
        reconnects.push_back(timeout);
        buffer.onDisconnected();
    }
    void onlineStateChanged(bool online) override { news.push_back(online ? "online" : "offline"); }

    std::string add(const std::string& sq, bool force = false) {
        return buffer.addToSendingBuffer(std::make_shared<Amf>(Members{{"sq", sq}}), force);
    }
    // Taking a request is what makes it sent: a tagged one then waits for its confirmation, and
    // the queue of pending ones is empty afterwards.
    Texts send() {
        Texts tags;
        while (const auto request = buffer.takeForSend()) tags.push_back(request->getString("sq", ""));
        return tags;
    }
    // The order matters: the disconnect gathers sent and pending requests among the suspended
    // ones, and sendSuspended releases them only once onConnected has been called; before that it
    // merely reports an assert.
    Texts sendOnNewConnection() {
        buffer.onDisconnected();
        buffer.onConnected();
        buffer.sendSuspended();
        return send();
    }
    // Goes second by second, with the clock moved before each tick, so that periodic checks see
    // every whole step instead of one jump.
    void pass(int seconds) {
        while (seconds-- > 0) {
            time += 1;
            QKSingleton<QKCallManager>::instance()->tick(1);
        }
    }

    double time = 100.9;
    bool overHttp = false;
    int32_t network = 1;
    Numbers reconnects;
    Texts news;
    // Declared last because it receives the fixture while that is still being built: the fields
    // behind the session's methods are set by then, and they outlive the buffer.
    SendingBuffer buffer{*this};
};

TEST_F(SendingBufferTest, StampsWhatARequestLacks) {
    buffer.onConnected();
    // A tag is the whole second and a running number, so 100.9 gives "100;1". The request that
    // brings "7;7" uses up no number, hence "100;2" for the third. A ping's "sq" gets the tag
    // appended only when the buffer made the tag itself.
    const std::pair<Members, Members> cases[] = {
        {{{"sq", "buy"}}, {{"sq", "buy"}, {"uniqid", "100;1"}, {"buildNum", "151"}}},
        {{{"sq", "fp"}, {"uniqid", "7;7"}}, {{"sq", "fp"}, {"uniqid", "7;7"}, {"buildNum", "151"}}},
        {{{"sq", "fp"}, {"buildNum", "9"}}, {{"sq", "fp_100;2"}, {"uniqid", "100;2"}, {"buildNum", "9"}}},
    };
    for (const auto& [given, stamped] : cases) {
        EXPECT_EQ(buffer.addToSendingBuffer(std::make_shared<Amf>(given), false), stamped.at("uniqid").toStr());
        EXPECT_EQ(buffer.takeForSend()->dump(), Amf(stamped).dump());
    }
    EXPECT_EQ(buffer.addToSendingBuffer(nullptr, false), "");
    EXPECT_TRUE(buffer.empty());
}

TEST_F(SendingBufferTest, WithoutServerTimeARequestGoesOutOnceAndUnstamped) {
    time = 0;
    buffer.onConnected();
    EXPECT_EQ(add("authRequest", true), "");
    // Only "sq" is in it: no uniqid and no buildNum were added.
    EXPECT_EQ(buffer.takeForSend()->assocSize(), 1);

    ExpectedAsserts asserts;
    EXPECT_EQ(buffer.addToSendingBuffer(std::make_shared<Amf>(Members{{"sq", "early"}, {"key", "SECRET"}}), false), "");
    EXPECT_EQ(asserts.take(), Texts{"send message before eserv autorisations"});
    EXPECT_EQ(send(), Texts{"early"});
    // The expected dump lacks the "key" that the request was given: the secret must not get into
    // the report.
    EXPECT_EQ(asserts.take(), Texts{"request has no uniqid" + Amf(Members{{"sq", "early"}}).dump() +
                                    "\n\"lastSendServerTime\":0\n\"originalSendServerTime\":0\n"});
    // Without a uniqid nothing could confirm the request, so it is not kept for another
    // connection.
    EXPECT_EQ(sendOnNewConnection(), Texts{});
}

TEST_F(SendingBufferTest, WithoutAConnectionOnlyAForcedRequestIsPending) {
    add("held");
    // empty() looks at the pending requests alone; "held" is suspended and does not count.
    EXPECT_TRUE(buffer.empty());
    add("forced", true);

    ExpectedAsserts asserts;
    buffer.sendSuspended();
    EXPECT_EQ(asserts.take(), Texts{"SendingBuffer at waitingForServerInit state yet"});
    EXPECT_EQ(send(), Texts{"forced"});
    // What was already sent goes ahead of what was still held, although "held" was added first.
    EXPECT_EQ(sendOnNewConnection(), (Texts{"forced", "held"}));
}

TEST_F(SendingBufferTest, ANewRequestDoesNotOvertakeThoseThatAreSentAgain) {
    add("older");
    buffer.onConnected();
    // The connection stands, but "older" is still suspended, so "newer" has to queue behind it;
    // only a forced request passes them.
    add("newer");
    add("authRequest", true);
    EXPECT_EQ(send(), Texts{"authRequest"});
    buffer.sendSuspended();
    add("newest");
    EXPECT_EQ(send(), (Texts{"older", "newer", "newest"}));
}

TEST_F(SendingBufferTest, ADisconnectKeepsTheGamesRequestsInOrder) {
    buffer.onConnected();
    for (const char* sq : {"fp", "u1", "ping", "authRequest"}) add(sq);
    send();
    for (const char* sq : {"getFullUserInfo", "authRequest", "p1"}) add(sq);
    // Gone are "ping", "authRequest" and "getFullUserInfo", whether sent or pending. The "fp" ping
    // stays and keeps its first tag.
    EXPECT_EQ(sendOnNewConnection(), (Texts{"fp_100;1", "u1", "p1"}));

    buffer.onDisconnected();
    buffer.clearBuffers();
    EXPECT_EQ(sendOnNewConnection(), Texts{});
}

TEST_F(SendingBufferTest, AConfirmationReachesWhatWasSentOrSuspendedButNotWhatIsPending) {
    buffer.onConnected();
    const std::string sent = add("sent");
    // Two requests may share a uniqid; one confirmation removes both.
    buffer.addToSendingBuffer(std::make_shared<Amf>(Members{{"sq", "twin"}, {"uniqid", sent}}), false);
    add("unanswered");
    send();
    const std::string pending = add("pending");
    // "100;" is only the beginning of the tags in use and must match none of them.
    for (const std::string& uniqId : {sent, pending, std::string("100;")}) buffer.confirmSendedMessage(uniqId);
    buffer.onDisconnected();
    buffer.confirmSendedMessage(add("suspended"));
    EXPECT_EQ(sendOnNewConnection(), (Texts{"unanswered", "pending"}));
}

TEST_F(SendingBufferTest, TheReturnToTheForegroundDropsThePingsThatWait) {
    const auto returnToForeground = [] {
        Observer<AppStateProtocol>::notify(nullptr, &AppStateProtocol::applicationWillEnterForeground);
    };
    buffer.onConnected();
    add("fp");
    add("fpx");
    send();
    add("fp");
    returnToForeground();
    // The sent "fp_100;1" is dropped, while "fp_100;3", which was not yet taken, stays. "fpx"
    // merely begins like a ping and is not one.
    EXPECT_EQ(sendOnNewConnection(), (Texts{"fpx", "fp_100;3"}));

    buffer.onDisconnected();
    returnToForeground();
    // By now the disconnect has suspended "fp_100;3", so this return drops it too.
    EXPECT_EQ(sendOnNewConnection(), Texts{"fpx"});
}

TEST_F(SendingBufferTest, ARequestExpiresByTheTimeOfItsFirstBuffering) {
    // Ages count in whole seconds and must exceed the limit: 110.9 is 10 seconds after 100 and
    // passes, 111 is 11 and does not. A clock behind the time of buffering counts as expired, a
    // limit of 0 switches the check off, and a request buffered at a time below zero does not
    // expire.
    const struct {
        int trust;
        double buffered, now;
        bool expired;
    } cases[] = {{10, 100, 110.9, false}, {10, 100, 111, true}, {10, 100, 99, true},
                 {0, 100, 5000, false},   {10, -5, 100, false}, {INT_MAX, 100, -1e300, true}};
    for (const auto& one : cases) {
        buffer.clearBuffers();
        buffer.maxRequestTrustTime = one.trust;
        time = one.buffered;
        add("buy", true);
        time = one.now;
        sendOnNewConnection();  // does not make it younger
        buffer.onDisconnected();
        EXPECT_EQ(buffer.hasExpiredSuspendedMessages(), one.expired) << one.buffered << " at " << one.now;
    }

    buffer.clearBuffers();
    buffer.maxRequestTrustTime = 10;
    time = 100;
    add("fp", true);
    time = 200;
    add("buy");
    buffer.onDisconnected();
    EXPECT_FALSE(buffer.hasExpiredSuspendedMessages()) << "an old ping takes nothing with it";
}

TEST_F(SendingBufferTest, TakesItsTimeOutFromTheSettings) {
    buffer.onConnected();
    // Four seconds hold until the first reset, after which the setting or the default of 30
    // applies.
    EXPECT_EQ(buffer.getUnconfirmedMessageReconnectTime(), 4);
    buffer.resetUnconfirmedMessageReconnectTime();
    EXPECT_EQ(buffer.getUnconfirmedMessageReconnectTime(), 30);

    // Settings of zero or less give the default, which is not doubled over HTTP. A proper setting
    // is, 10 becoming 20, and INT_MAX stays at INT_MAX instead of overflowing.
    const struct {
        int setting;
        bool overHttp;
        int seconds;
    } cases[] = {{0, true, 30}, {-3, false, 30}, {10, false, 10}, {10, true, 20}, {INT_MAX, true, INT_MAX}};
    for (const auto& one : cases) {
        deliver("settings", Members{{"unconfirmedMessageReconnectTime", one.setting}});
        overHttp = one.overHttp;
        buffer.onConnected();
        EXPECT_EQ(buffer.getUnconfirmedMessageReconnectTime(), one.seconds);
        // Fractions are cut off, not rounded.
        buffer.setUnconfirmedMessageReconnectTime(15.9f);
        EXPECT_EQ(buffer.getUnconfirmedMessageReconnectTime(), 15);
        buffer.resetUnconfirmedMessageReconnectTime();
        EXPECT_EQ(buffer.getUnconfirmedMessageReconnectTime(), one.seconds);
    }
}

TEST_F(SendingBufferTest, OverdueRequestsStartOneReconnectAndGetTheirTimeAnew) {
    buffer.onConnected();
    add("first");
    add("second");
    send();
    // A request is overdue when more than four seconds have gone by, so the fifth tick is the
    // first to act. Both requests are late then, but one reconnect serves them.
    pass(4);
    EXPECT_EQ(reconnects, Numbers{});
    pass(1);
    EXPECT_EQ(reconnects, Numbers{3});
    pass(20);
    EXPECT_EQ(sendOnNewConnection(), (Texts{"first", "second"}));
    // Sent again, the requests have another four seconds, although they were buffered long ago.
    pass(4);
    EXPECT_EQ(reconnects, Numbers{3});
    pass(1);
    EXPECT_EQ(reconnects, (Numbers{3, 3}));
}

TEST_F(SendingBufferTest, TellsOfALostNetworkOnceAndReconnectsOnAnotherOne) {
    deliver("settings", Members{{"onlineCheckFrequency", 2}});
    network = 2;
    buffer.onConnected();
    pass(2);
    network = 0;
    // The network is looked at every two seconds, so one second after the loss there is no news
    // yet.
    pass(1);
    EXPECT_EQ(news, Texts{});
    pass(5);
    EXPECT_EQ(news, Texts{"offline"});
    EXPECT_EQ(reconnects, Numbers{});

    network = 1;
    pass(2);
    EXPECT_EQ(news, (Texts{"offline", "online"}));
    // The lost network alone asked for no reconnect. It comes when network 1 is found where the
    // connection had started on 2.
    EXPECT_EQ(reconnects, Numbers{3});

    network = 2;  // nobody watches until the next connection, which starts from it
    pass(4);
    buffer.onConnected();
    pass(4);
    EXPECT_EQ(reconnects, Numbers{3});
}

}  // namespace
