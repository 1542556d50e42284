// The session's states: connecting, losing the connection, restoring it and giving up.

#include <cmath>

#include "QK/QKSettings.h"
#include "QK/UniqData/QKUniqData.h"
#include "SessionTest.h"
#include "Utils/TimeUtils.h"
#include "support/Threads.h"

namespace {

using Connect = SessionTest;
using Reconnect = SessionTest;
using Foreground = SessionTest;
using Results = std::vector<bool>;

// The three numbers are the error code, "_cid" and "tm" of a server's message; they are zero when
// the session gives up by itself.
const std::string noAuthorisation = "reset 3 error_authorisation_timeout_failed 0,0,0";
const std::string noConnection = "reset 3 too_much_reconnect_tries 0,0,0";

TEST_F(Connect, AuthorisesWithWhatTheLoginGave) {
    // The two build stamps have different sources: "build_ts_server" is what the login gave,
    // "build_ts_client" what the settings had stored.
    AuthParams& login = DataHolder::instance()->authParams;
    login.cid = "7";
    login.eid = "e";
    login.key = "k";
    login.buildTimestamp = "new";
    QKSettings::instance()->setString("old", "content_build_ts");
    QKUniqData::instance()->setLanguage("en");

    server.connect();
    EXPECT_EQ(session.getState(), State::CONNECTED);
    // The request takes two passes of the loop to arrive, so the first quarter of a second shows
    // nothing.
    server.pass(0.25);
    EXPECT_TRUE(server.takeArrived().empty());
    server.pass(0.25);
    const Members auth{{"rc", "auth"},
                       {"sq", "authRequest"},
                       {"lang", "en"},
                       {"country", "US"},
                       {"cid", "7"},
                       {"eid", "e"},
                       {"key", "k"},
                       {"deviceId", QKUniqData::instance()->getUniqueIdentifier()},
                       {"build_ts_server", "new"},
                       {"build_ts_client", "old"}};
    // Comparing the whole dump also proves that there is no uniqid or buildNum: without a server
    // time the request goes out unstamped.
    EXPECT_EQ(Amf(server.takeArrived()).dump(), Amf(std::vector<Amf>{auth}).dump());

    // Whoever hears of the answer finds the session authorised and its clock set; the launcher hears last.
    whenHeard = [&] {
        EXPECT_EQ(session.getState(), State::AUTORISED);
        EXPECT_EQ(session.getServerTime(), 1700000000.75);
        EXPECT_EQ(server.connectResults, Results{});
    };
    server.answer(auth, {{"tms", 1700000000.75}, {"ev", server.events("userInfo", {{"uid", 7}})}});
    whenHeard = nullptr;
    EXPECT_EQ(heard(), (Texts{"authorised", "answer authRequest", "event userInfo"}));
    EXPECT_EQ(server.connectResults, Results{true});
    EXPECT_EQ(TimeUtils::serverTime(), 1700000000);
    // The unstamped authorisation took no number, so the first request of the game gets 1.
    EXPECT_EQ(session.requestTemplate("rc", "buy"), "1700000000;1");
    EXPECT_EQ(all("rc", server.takeRequests()), Texts{"buy"});

    // Ten seconds are well beyond the limit of four for the first authorisation, which must have
    // ended with the answer. "buy" is unanswered, but it has thirty.
    server.pass(10);
    EXPECT_EQ(heard(), Texts{});
}

// The authorisation alone does not complete the login. It takes an event named exactly "userInfo"
// that has a "uid", and each further one reports success again, so the callback has to bear being
// called repeatedly.
TEST_F(Connect, IsCompletedByEveryUserInfoThatNamesTheUser) {
    server.connect();
    server.answer(server.takeRequest());
    server.push("userInfo");
    server.push("userInfoUpdate", {{"uid", 1}});
    EXPECT_EQ(server.connectResults, Results{});
    server.push("userInfo", {{"uid", 1}});
    server.push("userInfo", {{"uid", 1}});
    EXPECT_EQ(server.connectResults, (Results{true, true}));
}

// Without a connection to restore there is no second try and no reset is announced: the callback's
// false is all the caller learns.
TEST_F(Connect, AFailedFirstAttemptEndsTheSessionAndAnotherCanStart) {
    server.setLine(Line::Refusing);
    server.connect();
    server.pass(10);
    EXPECT_EQ(server.connectResults, Results{false});
    EXPECT_EQ(session.getState(), State::FULL_DISCONNECTED);
    EXPECT_EQ(server.attempts(), 1);
    EXPECT_EQ(heard(), Texts{});

    server.setLine(Line::Accepting);
    server.logIn();
    EXPECT_EQ(server.connectResults, (Results{false, true}));
}

// The second round uses the same session, which was never authorised. The shorter limit therefore
// belongs to the first attempt, not to the first success.
TEST_F(Connect, WaitsFourSecondsForTheFirstAuthorisationAndThirtyLater) {
    for (const double limit : {4, 30}) {
        server.connect();
        server.pass(limit - 0.25);
        EXPECT_EQ(heard(), Texts{});
        server.pass(0.25);
        EXPECT_EQ(heard(), Texts{noAuthorisation});
        EXPECT_EQ(session.getState(), State::FULL_DISCONNECTED);
    }
}

TEST_F(Connect, WaitsTwiceAsLongOverHttp) {
    deliver("settings", Members{{"unconfirmedMessageReconnectTime", 3}, {"disableSocket", 1}});
    server.params.httpFallback = true;
    server.connect();
    server.pass(0.25);
    // The limit runs from the moment the connection stands: twice the setting of 3 is 6 seconds,
    // so 5.75 pass quietly and the next quarter ends it.
    stepUntil([&] { return session.getState() == State::CONNECTED; });
    server.pass(5.75);
    EXPECT_EQ(heard(), Texts{});
    server.pass(0.25);
    EXPECT_EQ(heard(), Texts{noAuthorisation});
}

TEST_F(Connect, WhatComesInTheWrongStateIsReportedAndChangesNothing) {
    ExpectedAsserts asserts;
    server.setLine(Line::Hanging);
    server.connect();
    // State 2 is the attempt that hangs. connectToHost and reconnect report it and leave it alone,
    // whereas checkConnection does nothing and reports nothing.
    session.connectToHost({}, {});
    EXPECT_EQ(asserts.take(), Texts{"wrong connection state 2(awaiting 0) in function connectToHost"});
    session.reconnect(0);
    EXPECT_EQ(asserts.take(), Texts{"wrong connection state 2"});
    session.checkConnection();

    server.setLine(Line::Accepting);
    server.logIn();
    EXPECT_EQ(server.connectResults, Results{true});
    // A second answer to the authorisation finds the session in state 6, already authorised. It
    // must not complete the login again or send anything.
    server.answer(Members{{"sq", "authRequest"}});
    EXPECT_EQ(asserts.take(), Texts{"wrong connection state 6(awaiting 5) in function onAutorised"});
    EXPECT_EQ(session.getState(), State::AUTORISED);
    EXPECT_TRUE(server.takeRequests().empty());
}

TEST_F(Connect, AResetByAnybodyLeavesNothingOfTheSession) {
    logIn();
    session.requestTemplate("rc", "answered");
    server.answer(server.takeRequest());
    // One request is confirmed and one is not, so that both the last confirmed tag and the
    // buffered request would show if they survived the reset.
    session.requestTemplate("rc", "lost");
    server.setLine(Line::Refusing);
    server.cut();
    Observer<ServerProtocol>::notify(nullptr, &ServerProtocol::fullDisconnectWithFullReset,
                                     ReconnectReason::LoginConflict, "", ServerErrorDesc{});
    EXPECT_FALSE(session.isInSilentReconnect());
    server.pass(10);
    EXPECT_EQ(session.getServerTime(), 0);
    // The login and the one refused attempt after the cut; in ten seconds no retry has followed
    // the reset.
    EXPECT_EQ(server.attempts(), 2);

    server.setLine(Line::Accepting);
    server.connect();
    const Amf auth = server.takeRequest();
    // The confirmed "answered" would have given a "reconnectUniqid", and a clock still running
    // would have given the request a tag.
    EXPECT_FALSE(auth.isSet("reconnectUniqid") || auth.isSet("uniqid")) << auth;
    server.answer(auth, {{"ev", server.events("userInfo")}});
    // "lost" is not sent again, and no user data is asked for, because this is a new login and not
    // a reconnect.
    EXPECT_TRUE(server.takeRequests().empty());
}

TEST_F(Reconnect, SendsAgainWhatWasNotAnsweredAndEndsWithFreshUserData) {
    logIn();
    session.requestTemplate("rc", "answered");
    session.requestTemplate("rc", "unanswered");
    server.answer(server.takeRequests().at(0));
    session.requestTemplate("rc", "unsent");
    heard();

    server.setLine(Line::Refusing);
    server.cut();
    EXPECT_EQ(session.getState(), State::LOOP_TIMEOUT);
    server.pass(4.75);
    session.requestTemplate("rc", "meanwhile");
    // Attempts come at once and then every 2.5 seconds: the login is the first, the cut brings the
    // second, 2.5 seconds later the third. The one at 5 seconds gets through.
    EXPECT_EQ(server.attempts(), 3);
    server.setLine(Line::Accepting);
    server.pass(0.25);

    const Amf auth = server.takeRequest();
    EXPECT_EQ(auth.getString("reconnectUniqid", ""), "1000;1");
    server.answer(auth);
    const std::vector<Amf> again = server.takeRequests();
    EXPECT_EQ(all("rc", again), (Texts{"unanswered", "unsent", "meanwhile", "getFullUserInfo"}));
    // Requests keep the tags they got when they were made, so the server can recognise them.
    // Number 5 went to the authorisation, which is stamped as well now that there is a server
    // time.
    EXPECT_EQ(all("uniqid", again), (Texts{"1000;2", "1000;3", "1004;4", "1005;6"}));
    EXPECT_TRUE(session.isInSilentReconnect());

    // An empty "sq" makes the answers confirm their requests without being heard, which keeps the
    // list below short.
    for (const Amf& request : again) server.answer(request, {{"sq", ""}});
    server.push("userInfo");
    server.pass(60);
    EXPECT_EQ(heard(),
              (Texts{"reconnect begins", "authorised", "answer authRequest", "reconnect ends", "event userInfo"}));
    EXPECT_EQ(server.attempts(), 4);
}

TEST_F(Reconnect, DoesNotEndWithUserDataThatMayBeOlderThanARequest) {
    logIn();
    server.cut();
    server.answer(server.takeRequest());
    session.requestTemplate("rc", "buy");
    // Takes both the user data request that followed the authorisation and "buy", which left after
    // it.
    server.takeRequests();

    // This data may have been put together before the server saw "buy", so the session asks once
    // more and stays in its silent reconnect.
    server.push("userInfo");
    EXPECT_TRUE(session.isInSilentReconnect());
    EXPECT_EQ(all("sq", server.takeRequests()), Texts{"getFullUserInfo"});
    // "fp" and "ping" change nothing about the user, so they do not make the next data stale.
    session.requestTemplate("rc", "fp");
    session.requestTemplate("rc", "ping");
    server.push("userInfo");
    EXPECT_FALSE(session.isInSilentReconnect());
    EXPECT_EQ(all("rc", server.takeRequests()), (Texts{"fp", "ping"}));
}

// The tag joins the later of two times, that of the confirmed request and that of the last events,
// with the confirmed number: 5100.5 and "5000;42" give "5100;42". An empty or three-part tag is
// ignored and leaves the login's "1000;0", as an infinite time leaves the tag's own. A two-part
// tag whose time is zero, no number or too large is not ignored: the result is none.
TEST_F(Reconnect, TellsTheServerWhereTheLastConnectionEnded) {
    const struct {
        const char* confirmed;
        double lastEvents;
        const char* told;
    } cases[] = {
        {"5000;42", 5100.5, "5100;42"}, {"5000;42", 4999, "5000;42"},     {"", 900, "1000;0"},
        {"5;6;7", 900, "1000;0"},       {"5000;42", INFINITY, "5000;42"}, {"0;9", 900, "none"},
        {"x;1", 900, "none"},           {"99999999999;1", 900, "none"},
    };
    for (const auto& one : cases) {
        server.logIn();
        server.send(Members{{"ev", Amf::Array}, {"tms", one.lastEvents}});
        server.send(Members{{"uniqid", one.confirmed}, {"tms", 9000.0}});  // no events: this time does not count
        server.cut();
        EXPECT_EQ(all("reconnectUniqid", server.takeRequests()), Texts{one.told}) << one.confirmed;
        session.fullDisconnect();
    }
}

TEST_F(Reconnect, OneExpiredRequestDropsThemAll) {
    deliver("settings", Members{{"serverMaxRequestTrustTime", 12}, {"pingLowDelay", 1000}});
    // One second decides: in the second round "old" has expired and takes "young" along, though
    // that was made just before the line came back. The request for user data is made after the
    // authorisation and goes out in both.
    for (const auto& [age, sent] :
         {std::pair{10, Texts{"old", "young", "getFullUserInfo"}}, std::pair{11, Texts{"getFullUserInfo"}}}) {
        server.logIn();
        session.requestTemplate("rc", "old");
        server.setLine(Line::Hanging);
        server.cut();
        server.pass(age);
        session.requestTemplate("rc", "young");
        server.setLine(Line::Accepting);
        server.answer(server.takeRequest());
        EXPECT_EQ(all("rc", server.takeRequests()), sent);
        session.fullDisconnect();
    }
}

TEST_F(Reconnect, AnUnansweredRequestLeadsToTwoAttemptsAndAReset) {
    deliver("settings", Members{{"unconfirmedMessageReconnectTime", 4}, {"pingLowDelay", 1000}});
    server.setTime(100.25);  // the buffer looks before the clock has made the frame's step: it sees whole seconds
    logIn();
    session.requestTemplate("rc", "buy");
    // This stops new connections only; the standing one stays up and simply never answers.
    server.setLine(Line::Refusing);

    server.pass(4.75);
    EXPECT_EQ(heard(), Texts{});
    // A limit of four seconds has to be exceeded, so the reconnect begins at the fifth. It has
    // three seconds: attempts are made at once and after 2.5, and the next tick, at 5, is past the
    // deadline.
    server.pass(0.25);
    EXPECT_EQ(heard(), Texts{"reconnect begins"});
    EXPECT_EQ(server.attempts(), 2);
    server.pass(4.75);
    EXPECT_EQ(server.attempts(), 3);
    EXPECT_EQ(heard(), Texts{});
    server.pass(0.25);
    EXPECT_EQ(heard(), Texts{noConnection});
    EXPECT_EQ(session.getState(), State::FULL_DISCONNECTED);
    EXPECT_EQ(server.attempts(), 3);
}

TEST_F(Reconnect, GivesUpAtTheFirstTickAfterItsDeadline) {
    // Ticks are 2.5 seconds apart and the deadline must have passed. A timeout of 0 means 30
    // seconds: the tick at 30 still tries, the one at 32.5 gives up. From 1000.7 with 3 the
    // deadline is 1003, so the tick at 1003.2 ends it. With -1 it is past from the start, and with
    // 6 the tick at 7.5 is the first beyond it.
    const struct {
        double start;
        int timeout;
        Line line;
        double lasts;
    } cases[] = {{1000, 0, Line::Refusing, 32.5},
                 {1000.7, 3, Line::Refusing, 2.5},  // the deadline is a whole second
                 {1000, -1, Line::Refusing, 0},
                 {1000, 6, Line::Hanging, 7.5}};
    for (const auto& one : cases) {
        server.setTime(one.start);
        server.setLine(Line::Accepting);
        logIn();
        server.setLine(one.line);
        session.reconnect(one.timeout);
        double passed = 0;
        // Steps of 1.25 fall on every tick and add up exactly in a double, which allows the plain
        // comparison; the bound of 100 ends the loop if the session never gives up.
        for (; session.getState() != State::FULL_DISCONNECTED && passed < 100; passed += 1.25) server.pass(1.25);
        EXPECT_EQ(passed, one.lasts);
        EXPECT_EQ(heard(), (Texts{"reconnect begins", noConnection}));
    }
}

// The deadline is a point in server time, and the connection is cut before any answer has set that
// clock. The attempts go on every 2.5 seconds, and the one at 50 completes the original login.
TEST_F(Reconnect, BeforeAnyServerTimeItNeverGivesUp) {
    server.connect();
    server.setLine(Line::Refusing);
    server.cut();
    server.pass(49.75);
    EXPECT_EQ(heard(), Texts{"reconnect begins"});
    server.setLine(Line::Accepting);
    server.pass(0.25);
    server.logIn();
    EXPECT_EQ(server.connectResults, Results{true});
    EXPECT_FALSE(session.isInSilentReconnect());
}

// Until settings come the limit is 60 seconds, and only a longer stay counts. The difference is
// taken without its sign, so a clock set back by 61 restarts the connection as well.
TEST_F(Foreground, ALongStayStartsAnUnauthorisedConnectionAnew) {
    server.connect();
    server.passInBackground(60);
    EXPECT_EQ(server.attempts(), 1);
    server.passInBackground(61);
    EXPECT_EQ(server.attempts(), 2);
    server.passInBackground(-61);  // the player has set the device's clock back
    EXPECT_EQ(server.attempts(), 3);

    deliver("Settings", Amf::Array);  // not the session's section
    server.setLine(Line::Refusing);
    server.passInBackground(61);
    EXPECT_EQ(server.connectResults, Results{false});  // it is a first attempt, not a silent one
    EXPECT_EQ(heard(), Texts{});

    deliver("settings", Amf::Array);  // without the limit there is none
    server.setLine(Line::Accepting);
    server.connect();
    server.passInBackground(5000);
    EXPECT_EQ(server.attempts(), 5);
}

TEST_F(Foreground, ALongStayGivesAReconnectANewDeadline) {
    deliver("settings", Members{{"sleepToRestartConnect", 40}});
    logIn();
    server.setLine(Line::Refusing);
    server.cut();
    // Without a new deadline the 41 seconds away would already have used up the reconnect's
    // thirty.
    server.passInBackground(41);
    server.pass(30);
    EXPECT_EQ(heard(), Texts{"reconnect begins"});

    server.setLine(Line::Accepting);
    // The deadline is looked at before the attempt: 32.5 seconds after the return the session
    // gives up, although the line would accept again.
    server.pass(2.5);
    EXPECT_EQ(heard(), Texts{noConnection});
}

// The sent ping looks 300 seconds old after the return. It would count as missed and start a
// reconnect if the buffer did not drop waiting pings on coming to the foreground.
TEST_F(Foreground, AnAuthorisedSessionGoesOnWithTheTimeAwayOnItsClock) {
    logIn();
    session.requestTemplate("rc", "fp");
    server.takeRequests();
    server.passInBackground(300);
    EXPECT_EQ(session.getServerTime(), 1300);
    server.pass(5);  // the ping's answer is not missed
    EXPECT_EQ(heard(), Texts{});
    EXPECT_EQ(server.attempts(), 1);
}

// The values 7 and -1 name no state and add no text, so the two names stand side by side.
TEST(ConnectionState, PrintsItsNameOrNothing) {
    std::ostringstream out;
    out << State::AUTORISED << State(7) << State(-1) << State::LOOP_TIMEOUT;
    EXPECT_EQ(out.str(), "AUTORISEDLOOP_TIMEOUT");
}

}  // namespace
