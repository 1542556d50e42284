// What an authorised session sends, and what it makes of the server's messages, errors and time.

#include <cmath>

#include "Network/EservAsynkConnection/EservWire.h"
#include "SessionTest.h"

namespace {

using namespace std::string_literals;

using Requests = SessionTest;
using Messages = SessionTest;
using Errors = SessionTest;
using Clock = SessionTest;

// The first four bytes hold the length of what follows, 0x41 being 65. A string is preceded by
// twice its length plus one, so the 15 characters of "fp_1700000000;1" have 0x1f. The literal is
// split because a hex escape would swallow letters such as the b of "buildNum", and the s suffix
// keeps the leading zero bytes.
TEST_F(Requests, TheFirstPingOnTheWire) {
    server.setTime(1700000000.9);
    logIn();
    session.requestTemplate("rc", "fp");
    EXPECT_EQ(EservWire::socketFrame(server.takeRequest(), false),
              "\0\0\0\x41\x09\x01\x11"
              "buildNum\x06\x07"
              "151\x05rc\x06\x05"
              "fp\x05sq\x06\x1f"
              "fp_1700000000;1\x0duniqid\x06\x19"
              "1700000000;1\x01"s);
}

TEST_F(Requests, LeaveInOrderWithTheNextPassOfTheLoop) {
    logIn();
    // requestTemplate uses "rc" as "sq" too, while request sends the "sq" it is given.
    session.requestTemplate("rc", "buy", "id", 3, "name", "x"s);
    session.request(Members{{"rc", "fight"}, {"sq", "fight_1"}});
    server.pass(0.25);
    EXPECT_TRUE(server.takeArrived().empty());
    server.pass(0.25);
    const std::vector<Amf> expected{
        Members{{"rc", "buy"}, {"sq", "buy"}, {"id", 3}, {"name", "x"}, {"uniqid", "1000;1"}, {"buildNum", "151"}},
        Members{{"rc", "fight"}, {"sq", "fight_1"}, {"uniqid", "1000;2"}, {"buildNum", "151"}}};
    EXPECT_EQ(Amf(server.takeArrived()).serializeAmf(), Amf(expected).serializeAmf());
}

TEST_F(Requests, PingsGoOutAfterAWholeDelayOfSilence) {
    logIn();
    server.pass(20);
    EXPECT_TRUE(server.takeRequests().empty());  // not before the settings have come

    // Delays below four seconds are raised to four, and "pingHighDelay" has no say here.
    for (const auto& [setting, delay] : {std::pair{0, 4}, std::pair{3, 4}, std::pair{7, 7}}) {
        deliver("settings", Members{{"pingLowDelay", setting}, {"pingHighDelay", 100}});
        server.pass(2);
        // Two seconds into the silence a request starts the count anew, so the first ping comes a
        // whole delay after it.
        session.requestTemplate("rc", "buy");
        server.answer(server.takeRequest());
        for (int ping = 0; ping < 2; ++ping) {
            server.pass(delay - 0.25);
            EXPECT_TRUE(server.takeRequests().empty());
            server.pass(0.25);
            const Amf request = server.takeRequest();
            EXPECT_EQ(request.getString("rc", ""), "fp");
            server.answer(request, {{"uniqid", "1;1"}});  // its tag alone confirms it
        }
    }
    server.cut();
    server.pass(10);  // no pings until it is authorised
    server.answer(server.takeRequest());
    EXPECT_EQ(all("rc", server.takeRequests()), Texts{"getFullUserInfo"});
}

TEST_F(Messages, EventsComeInOrderBehindTheAnswer) {
    logIn();
    Amf events;
    events.add(Members{{"ec", "b"}});
    events.add(5);
    events.add(Members{{"ec", "a"}});
    server.send(Members{{"sq", "buy"}, {"ev", events}});
    // The 5 is no event, but it keeps its place in the order and is passed on with an empty name.
    EXPECT_EQ(heard(), (Texts{"answer buy", "event b", "event ", "event a"}));

    // Once there are named members they alone are read and the list is passed over. Their order is
    // that of text, so "10" comes before "2".
    events["2"]["ec"] = "two";
    events["10"]["ec"] = "ten";
    server.send(Members{{"sq", ""}, {"ev", events}});
    EXPECT_EQ(heard(), (Texts{"event ten", "event two"}));

    server.send(Members{{"ev", "text"}});
    server.send(17);
    EXPECT_EQ(heard(), Texts{});
}

// Two events in one message cause one request for user data. The data that answers this request
// must not cause another, or the two sides would go on forever.
TEST_F(Messages, UserDataAfterARequestIsAskedForAgainOnce) {
    logIn();
    session.requestTemplate("rc", "buy");
    const Amf event = Members{{"ec", "userInfo"}};
    server.answer(server.takeRequest(), {{"ev", std::vector<Amf>{event, event}}});
    server.answer(server.takeRequest(), {{"ev", std::vector<Amf>{event}}});
    EXPECT_EQ(heard(),
              (Texts{"answer buy", "event userInfo", "event userInfo", "answer getFullUserInfo", "event userInfo"}));
    EXPECT_TRUE(server.takeRequests().empty());
}

// A refusal is "rs" 0 or a text there, even without "err". For the authorisation an "err" is
// enough, whatever "rs" says. The text "%s%n" has to come through as it is, never as a format.
TEST_F(Errors, OneThatNobodyTakesResetsTheGameAndIsDropped) {
    const struct {
        Members message;
        const char* offered;
        const char* reset;
    } cases[] = {
        {{{"sq", "buy"}, {"rs", 0}}, "error buy ", "reset 5  0,0,0"},
        {{{"rs", "no"}, {"err", "E"}, {"errcode", 7}, {"_cid", 12}, {"tm", 900}}, "error  E", "reset 5 E 7,12,900"},
        {{{"sq", "authRequest"}, {"err", "BAD"}}, "error authRequest BAD", "reset 5 BAD 0,0,0"},
        {{{"sq", "authRequest"}, {"rs", 1}, {"err", "%s%n"}}, "error authRequest %s%n", "reset 5 %s%n 0,0,0"},
    };
    // A copy, because each message gets an event and a time. Neither may have an effect: "gift" is
    // not heard, and the clock is at 0 after the reset, not at 2000.
    for (auto one : cases) {
        logIn();
        ExpectedAsserts asserts;
        one.message["ev"] = server.events("gift");
        one.message["tms"] = 2000.0;
        server.send(one.message);
        EXPECT_EQ(asserts.take(), Texts{"Server error: " + Amf(one.message).dump()});
        EXPECT_EQ(heard(), (Texts{one.offered, one.reset}));
        EXPECT_EQ(session.getState(), State::FULL_DISCONNECTED);
        EXPECT_EQ(session.getServerTime(), 0);
    }
}

TEST_F(Errors, OneThatIsTakenGoesOnAsAnAnswer) {
    logIn();
    server.send(Members{{"sq", "fight"}, {"err", "FIGHT_ALREADY_STARTED"}});  // none at all without "rs" 0
    EXPECT_EQ(heard(), Texts{"answer fight"});

    takesErrors = true;
    session.requestTemplate("rc", "buy");
    server.refuse(server.takeRequest(), "ERROR_SERVER_TECH_WORKS");
    // An unanswered request would start a reconnect after 30 seconds, so 40 quiet ones show that
    // the refusal counted as a confirmation.
    server.pass(40);  // and it has confirmed its request
    EXPECT_EQ(heard(), (Texts{"error buy ERROR_SERVER_TECH_WORKS", "answer buy"}));
}

// Unlike other errors that nobody takes, this one has its own reason, reports no assert and is
// still delivered as an answer after the reset.
TEST_F(Errors, MaintenanceResetsQuietly) {
    logIn();
    session.requestTemplate("rc", "buy");
    server.refuse(server.takeRequest(), "ERROR_SERVER_TECH_WORKS");
    EXPECT_EQ(heard(),
              (Texts{"error buy ERROR_SERVER_TECH_WORKS", "reset 16 Error: server on techworks 0,0,0", "answer buy"}));
    EXPECT_EQ(session.getState(), State::FULL_DISCONNECTED);
}

TEST_F(Clock, RunsOnBetweenMessagesAndTakesEveryTimeThatIsANumber) {
    logIn();
    server.pass(2.5);
    EXPECT_EQ(session.getServerTime(), 1002.5);
    for (const double nonsense : {NAN, INFINITY, -INFINITY}) server.send(Members{{"tms", nonsense}});
    server.send(Members{{"sq", "timeless"}});
    EXPECT_EQ(session.getServerTime(), 1002.5);

    // "tms" wins over "tm", and the clock follows the server backwards too. "tm" alone is used as
    // well, but reported.
    server.send(Members{{"tms", 900.5}, {"tm", 5}});
    EXPECT_EQ(session.getServerTime(), 900.5);
    {
        ExpectedAsserts asserts;
        server.send(Members{{"sq", "old"}, {"tm", 950}});
        EXPECT_EQ(asserts.take(), Texts{"ConnectionLogic::parseEservCommand error, no tms given! Using tm.. old"});
        EXPECT_EQ(session.getServerTime(), 950);
    }
    server.setTime(1e300);
    // The clock itself may go beyond an int; the tag's time stops at the largest one.
    EXPECT_EQ(session.requestTemplate("rc", "buy"), "2147483647;1");
}

TEST_F(Clock, AJumpBackBeyondTheThresholdBringsOnePing) {
    deliver("settings", Members{{"maxNegativeTimeSyncToFastPing", 2}, {"pingLowDelay", 1000}});
    logIn();
    server.pass(0.5);
    // The clock stood at 1000.5, so this is a step back of 0.3 seconds, within the threshold of 2.
    // The later one to 990 is beyond it and brings a single ping.
    server.setTime(1000.2);
    server.pass(3);
    EXPECT_TRUE(server.takeRequests().empty());

    server.setTime(990);
    server.pass(1);
    EXPECT_EQ(all("rc", server.takeRequests()), Texts{"fp"});
    server.pass(5);
    EXPECT_TRUE(server.takeRequests().empty());

    deliver("settings", Members{{"pingLowDelay", 1000}});  // no threshold, from the next authorisation on
    session.fullDisconnect();
    logIn();
    server.setTime(500);
    server.pass(3);
    EXPECT_TRUE(server.takeRequests().empty());
}

TEST_F(Clock, AConnectionCheckTrustsNoTimeBeforeItsAnswer) {
    logIn();
    session.checkConnection();
    const Amf check = server.takeRequest();
    // While the check is open, only the message with its tag may set the clock. This one has
    // another tag, so its 500 is passed over.
    server.send(Members{{"uniqid", "999;9"}, {"tms", 500.0}});
    EXPECT_EQ(session.getServerTime(), 1000);
    server.answer(check, {{"tms", 1001.0}});
    EXPECT_EQ(session.getServerTime(), 1001);
    EXPECT_EQ(heard(), (Texts{"checked", "answer ping"}));

    // Unanswered, it is missed after 15 seconds instead of 30, and the next connection's time counts.
    session.checkConnection();
    server.pass(16);
    EXPECT_EQ(heard(), Texts{});
    server.pass(1);
    EXPECT_EQ(heard(), Texts{"reconnect begins"});
    // The new connection lifts the restriction that the unanswered check had left, and the
    // authorisation's time is taken.
    server.answer(server.takeRequests().back(), {{"tms", 2000.0}});
    EXPECT_EQ(session.getServerTime(), 2000);
}

}  // namespace
