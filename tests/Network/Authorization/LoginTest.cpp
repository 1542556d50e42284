/*
 * Drives Authorization against a scripted HTTP listener and checks what it sends, which callback
 * it calls and what it changes in the client: language, user, restrictions, log and session. The
 * fixture plays the caller: start() sets the script and sends a login, the listener takes one
 * scripted answer for each request, and the callbacks add a line to outcomes. Retries wait for
 * tick(), so a test decides when they come. The last two tests go on from the login to a game
 * session and search the logs for secrets.
 */
#include <gtest/gtest.h>

#include "GameLogic/Catalogue/ContentRestrictionsHolder.h"
#include "Network/AdminDataLoader/DataHolder.h"
#include "Network/Authorization/Authorization.h"
#include "Network/ServerConnection/ServerConnection.h"
#include "QK/Debug/LogKeys.h"
#include "QK/QKSettings.h"
#include "QK/UniqData/QKUniqData.h"
#include "Utils/TimeUtils.h"
#include "demo/server/Clients.h"
#include "java/Answers.h"
#include "java/Machine.h"
#include "server/Server.h"
#include "support/Asserts.h"
#include "support/ConsoleLog.h"
#include "support/HttpListener.h"
#include "support/ScriptedServer.h"
#include "support/TcpListener.h"
#include "support/Threads.h"

namespace {

using Members = std::map<std::string, Amf>;
using Texts = std::vector<std::string>;

const std::string service = "xy/lynx/korvservice/KorvServiceCpp";

// The lambda keeps its own copy of the value and gives it whatever the arguments are.
void javaAnswers(const std::string& className, const char* method, const char* signature, java::Value value) {
    java::Machine::get().on(className, method, signature, [value](auto, auto) { return value; });
}

// Two digits for each byte, the high half first. The loop variable must be unsigned: a negative
// char shifted right would index before the start of the digits.
std::string hexOf(const std::string& bytes) {
    std::string hex;
    for (unsigned char byte : bytes) hex += {"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]};
    return hex;
}

HttpListener::Answer ok(const Members& answer) { return {200, Amf(answer).serializeAmf()}; }

// Plays the launcher, which lets go of the login as soon as it hears from it.
class Login : public testing::Test, public QKCallableProtocol {
protected:
    // All members exist by the time this body runs, so the listener, though declared last, can
    // already name its host. The variable must be set before a login is sent.
    Login() {
        java::installAnswers({"", "dev1", {}});
        javaAnswers(service, "getAdvertisingIdentifier", "()Ljava/lang/String;", std::string("ad1"));
        QKUniqData::instance()->setLanguage("en");
        setenv("GRAVETIDE_AUTH_HOST", server.host().c_str(), 1);
        setenv("no_proxy", "*", 1);
    }

    void start(std::vector<HttpListener::Answer> script) {
        {
            // nextAnswer() takes the same lock, so a request finds either the old script or the
            // whole new one.
            const std::lock_guard<std::mutex> lock(mutex);
            answers = std::move(script);
        }
        using namespace std::placeholders;
        login = std::make_shared<Authorization>(QKFuncCreate<void, AuthParams>(this, &Login::onSuccess, _1),
                                                QKFuncCreate<void, AuthError, Amf>(this, &Login::onError, _1, _2));
        login->sendAuth(AuthAction::LOGIN);
    }
    void awaitAnswer() {
        // A callback resets login, so a null pointer means that an outcome is there. A login that
        // waits to try again has no request in flight either, and ends the wait with outcomes
        // still empty.
        stepUntil([&] { return !login || !login->isRequestInFlight(); });
    }
    Texts outcomeOf(HttpListener::Answer answer) {
        start({std::move(answer)});
        awaitAnswer();
        // Leaves outcomes empty for the next call. An empty result means that neither callback has
        // come so far.
        return std::exchange(outcomes, {});
    }
    static void tick(float seconds) { QKSingleton<QKCallManager>::instance()->tick(seconds); }
    Amf posted(size_t number) const {
        // at() throws if there were fewer requests, so a missing one fails the test instead of
        // being read past the end.
        const std::string body = server.requests().at(number).body;
        Amf request;
        request.decode(body.data(), static_cast<int>(body.size()), false);
        return request;
    }

    WritableFolder folder;
    std::shared_ptr<Authorization> login;
    Texts outcomes;
    AuthParams params;
    Amf errorAnswer;

private:
    // Both callbacks take their arguments by value, so these outlast the login that is let go
    // first.
    void onSuccess(AuthParams given) {
        login.reset();
        params = given;
        outcomes.push_back("success");
    }
    void onError(AuthError error, Amf answer) {
        login.reset();
        errorAnswer = answer;
        outcomes.push_back("error " + std::to_string(static_cast<int>(error)));
    }
    HttpListener::Answer nextAnswer() {
        const std::lock_guard<std::mutex> lock(mutex);
        // A request beyond the script gets a bare 500, so an unexpected retry turns into an error,
        // not a hang.
        if (answers.empty()) return {500};
        const HttpListener::Answer next = answers.front();
        answers.erase(answers.begin());
        return next;
    }

    std::mutex mutex;
    std::vector<HttpListener::Answer> answers;

protected:
    // Declared last so that it is destroyed first: its handler uses mutex and answers, which must
    // still be there while it can be called.
    HttpListener server{[this](const auto&) { return nextAnswer(); }};
};

TEST_F(Login, TheRequestOnTheWire) {
    EXPECT_EQ(outcomeOf(ok({})), Texts{"success"});
    const HttpListener::Request request = server.requests().at(0);
    EXPECT_EQ(request.method + " " + request.target, "POST /proj/auth.php");
    // The whole body is compared byte for byte, so another key, another order of keys or another
    // encoding fails here.
    EXPECT_EQ(hexOf(request.body),
              "09010d616374696f6e060b6c6f67696e09617574680901076d6f620901136465766963655f6964060964657631096964666106"
              "076164311f756e697175655f757365725f6b6579060a01011f636f6e6669675f706c6174666f726d0613646174612d65746331"
              "0f636f756e74727906055553096c616e670605656e11706c6174666f726d060f616e64726f69640f76657273696f6e06073135"
              "3101");
    // A login by itself must not bring the session's singleton to life.
    EXPECT_FALSE(ServerConnection::exists());
    // An answer without an action leaves the record as it was made.
    EXPECT_EQ(params.connectParams.socketTimeout, 0);
    EXPECT_FALSE(params.connectParams.zipEnabled);
}

// Three requests are made: a login told to register, a registration told that the user exists, and
// a login again.
TEST_F(Login, RegistersOrLogsInAgainASecondAfterTheServerSaysSo) {
    javaAnswers("xy/lynx/games/mobile/QK", "getLocalTimeZone", "()F", 5.5f);
    start({ok({{"action", "register"}, {"logEnabled", 1}}),
           ok({{"error", "ERROR_ALREADY_REGISTERED"}, {"logEnabled", 1}}), ok({{"action", "connect_esrv"}})});
    for (int round = 0; round < 2; ++round) {
        awaitAnswer();
        // 0.75 s is too early for the retry and the next 0.25 s completes the second, so each
        // round pins the wait from both sides.
        tick(0.75f);
        ASSERT_EQ(outcomes, Texts{});
        EXPECT_FALSE(login->isRequestInFlight());
        tick(0.25f);
    }
    awaitAnswer();
    EXPECT_EQ(outcomes, Texts{"success"});
    EXPECT_EQ(posted(1)["action"].toStr(), "register");
    // 5.5 hours times 3600 are 19800 seconds, sent as a double and so with six decimals in its
    // text.
    EXPECT_EQ(posted(1)["timezoneOffset"].toStr(), "19800.000000");
    EXPECT_EQ(server.requests().at(2).body, server.requests().at(0).body);
    // The first two answers had logEnabled 1, but an answer that only leads to another request
    // doesn't switch the log.
    EXPECT_FALSE(QKLog::enableLogging);
}

TEST_F(Login, ARequestUnderWayKeepsItAliveButARetryDoesNot) {
    start({ok({{"action", "connect_esrv"}})});
    // The test gives up its pointer while the request runs. The success below shows that the
    // request itself held the object, and the expiry that it let go afterwards.
    std::weak_ptr<Authorization> watched = std::exchange(login, nullptr);
    stepUntil([&] { return watched.expired(); });
    EXPECT_EQ(std::exchange(outcomes, {}), Texts{"success"});

    EXPECT_EQ(outcomeOf(ok({{"action", "register"}})), Texts{});
    watched = std::exchange(login, nullptr);
    // Goes well past the one second after which a retry would come. The count of 2 below is one
    // request from each half of the test, so none was added.
    tick(2);
    EXPECT_TRUE(watched.expired());
    EXPECT_EQ(server.requests().size(), 2u);
}

TEST_F(Login, EachFailureHasItsNumber) {
    const std::string whole = ok({{"action", "connect_esrv"}, {"logEnabled", 1}, {"port", 9000}}).body;
    // A body that can't be read gives 4, even with status 404. One that can be read gives 0 if the
    // status is 500 or 201, though it would be a success with 200.
    const std::pair<HttpListener::Answer, int> unreadable[] = {
        {{500, whole}, 0},
        {{201, whole}, 0},
        {{404, "<html>Not found</html>"}, 4},
        {{200, ""}, 4},
        {{200, std::string(1, '\0')}, 4},
        {{200, whole.substr(0, whole.size() - 3)}, 4},
    };
    for (const auto& [answer, number] : unreadable) {
        EXPECT_EQ(outcomeOf(answer), Texts{"error " + std::to_string(number)}) << answer.status << " " << answer.body;
    }
    // An error wins over the action that stands beside it. Codes are compared with their case, so
    // "error_bad_auth" ends as 12, just as an empty code does.
    const std::pair<const char*, int> refused[] = {
        {"ERROR_BAD_AUTH", 1},           {"ERROR_USER_LOGIN_CONFLICT", 2}, {"ERROR_SERVER_UNAVAILABLE", 3},
        {"ERROR_BAD_INPUT", 6},          {"ERROR_SOCNET_EXISTS", 9},       {"ERROR_USER_BANNED", 10},
        {"ERROR_SERVER_TECH_WORKS", 11}, {"error_bad_auth", 12},           {"", 12},
    };
    for (const auto& [code, number] : refused) {
        const Members answer{{"error", code}, {"action", "connect_esrv"}, {"uid", 5}, {"logEnabled", 1}};
        EXPECT_EQ(outcomeOf(ok(answer)), Texts{"error " + std::to_string(number)}) << code;
        // The caller gets the answer whole, with the keys that the login itself has no use for.
        EXPECT_EQ(errorAnswer.dump(), Amf(answer).dump());
    }
    EXPECT_FALSE(QKLog::enableLogging);
}

TEST_F(Login, AnOutdatedClientIsShownTheStoreAndNothingElseHappens) {
    // Static, so that the two lambdas can use it without a capture.
    static Texts told;
    Authorization::setUserId = [](int uid) { told.push_back("user " + std::to_string(uid)); };
    Authorization::openWrongVersion = [](const std::string& url) { told.push_back("store " + url); };
    const char* const code = "ERROR_BAD_CLIENT_VERSION";
    EXPECT_EQ(outcomeOf(ok({{"error", code}, {"uid", 77}, {"settings", Members{{"appStoreURL", "u"}}}})), Texts{});
    EXPECT_EQ(outcomeOf(ok({{"error", code}})), Texts{});
    tick(5);
    EXPECT_FALSE(login->isRequestInFlight());
    // The second answer has neither uid nor settings: no user is set, but the store is still
    // opened, with an empty address.
    EXPECT_EQ(told, (Texts{"user 77", "store u", "store "}));
}

// The session ends within sendAuth(), but the error waits for the next tick, so the caller is not
// called back from inside its own call. Nothing is sent, and the error comes with an undefined
// answer.
TEST_F(Login, OfflineItEndsTheSessionAndFailsInTheNextFrame) {
    ScriptedServer game;
    game.logIn();
    javaAnswers(service, "getReachability", "()I", 0);
    start({});
    EXPECT_EQ(ServerConnection::instance()->getState(), ConnectionState::FULL_DISCONNECTED);
    EXPECT_EQ(outcomes, Texts{});
    tick(0.01f);
    EXPECT_EQ(outcomes, Texts{"error 0"});
    EXPECT_TRUE(errorAnswer.isUndef());
    EXPECT_TRUE(server.requests().empty());
}

TEST_F(Login, ASessionsAnswerSetsUpTheClient) {
    // Returns the Java calls about the user, without the class name and in their order. The list
    // of calls is cleared first, so that each login shows just its own.
    const auto logInWith = [&](Members answer) {
        answer["action"] = "connect_esrv";
        answer["content_url"] = "http://h/";
        java::Machine::get().calls.clear();
        EXPECT_EQ(outcomeOf(ok(answer)), Texts{"success"});
        std::string aboutUser;
        for (const std::string& call : java::Machine::get().calls) {
            if (call.find("User(") != call.npos) aboutUser += call.substr(service.size());
        }
        return aboutUser;
    };
    const ContentRestrictionsHolder& restrictions = *ContentRestrictionsHolder::instance();

    // A new user 7 replaces the current one. Restriction 1 is given as 0 and 2 as 1, and 2 is the
    // id named for group B, so the role is B.
    EXPECT_EQ(logInWith({{"cid", 7},
                         {"stime_offset", 10800},
                         {"lang", "de"},
                         {"ABTestIsARestrictionId", 1},
                         {"ABTestIsBRestrictionId", 2},
                         {"loginRestrictions", Members{{"1", 0}, {"2", 1}}}}),
              R"(.removeCurrentUser().registerNewUser("7").authUser("7"))");
    EXPECT_EQ(TimeUtils::getServerTimeOffset(), 10800);
    EXPECT_EQ(params.configUrl, "http://h/shr/ae/config_de_etc1.amf");
    EXPECT_EQ(restrictions.getABTestUserRole(), ContentRestrictionsHolder::ROLE_B);

    // The text "7" is the same user as the number 7, so it is only authorised again. A language
    // that holds a path is refused and "de" stays, as the unchanged config address shows. Without
    // loginRestrictions the role goes back to none.
    EXPECT_EQ(
        logInWith({{"cid", "7"}, {"lang", "../../x"}, {"ABTestIsARestrictionId", 1}, {"ABTestIsBRestrictionId", 2}}),
        R"(.authUser("7"))");
    EXPECT_EQ(params.configUrl, "http://h/shr/ae/config_de_etc1.amf");
    EXPECT_EQ(restrictions.getABTestUserRole(), ContentRestrictionsHolder::ROLE_NONE);

    // A config_url in the answer wins over the address built from content_url and the language. An
    // empty language leaves the old one.
    logInWith({{"lang", ""}, {"config_url", "elsewhere"}});
    EXPECT_EQ(params.configUrl, "elsewhere");
    EXPECT_EQ(QKUniqData::instance()->getLanguage(), "de");
}

TEST_F(Login, TheAnswerSwitchesTheLog) {
    // An action that the client doesn't know calls neither callback, yet the log settings beside
    // it are taken, and channels from both lists are switched on.
    EXPECT_EQ(outcomeOf(ok({{"action", "unheard of"},
                            {"logEnabled", 1},
                            {"logChannels", std::vector<Amf>{"A"}},
                            {"clientLogSettings", std::vector<Amf>{"B"}}})),
              Texts{});
    EXPECT_TRUE(QKLog::isLogChannelEnabled("A") && QKLog::isLogChannelEnabled("B"));

    // The steps build on each other, so their order matters. A missing logEnabled or a 0 leaves
    // logging as it was and -1 switches it off, while sendClientLogEnabled 1 switches on both
    // sending and logging.
    const struct {
        Members answer;
        bool logging, sending;
    } steps[] = {{{}, true, false},
                 {{{"logEnabled", -1}}, false, false},
                 {{{"action", "connect_esrv"}, {"sendClientLogEnabled", 1}}, true, true},
                 {{{"logEnabled", 0}, {"sendClientLogEnabled", 0}}, true, false}};
    for (const auto& step : steps) {
        outcomeOf(ok(step.answer));
        EXPECT_EQ(QKLog::enableLogging, step.logging);
        EXPECT_EQ(QKLog::enableSendLogsOnAssert, step.sending);
    }
}

TEST_F(Login, NeitherTheSessionsKeysNorTheDeviceStandInAnyLog) {
    const demo::Server issuer;
    const Amf answer = logIn(issuer.httpPort(), "dev1");
    const std::string key = answer.getString("key", ""), channelUrl = answer.getString("http", "");
    // Takes as many characters from the end of the address as the key has. An address shorter than
    // the key would make substr() throw.
    const std::string channel = channelUrl.substr(channelUrl.size() - key.size());  // whoever has it can spend his caps
    const LogKeys keys;
    QKLog::publicKeyPem = keys.publicPem().c_str();
    ScriptedServer game;
    const ConsoleLog console;
    QKLog::enableLoggingToFile = true;
    QKLog::setEnableLogging(true);

    // Answers that fail on the way, or are cut, or give the request back; then a good one.
    const std::string whole = answer.serializeAmf();
    outcomeOf({201, whole});
    outcomeOf({500, "Out of order"});
    outcomeOf({200, whole.substr(0, whole.size() - 3)});
    // This answer holds the first request, so the device's id comes back inside an error and could
    // reach the log that way.
    outcomeOf(ok({{"error", "ERROR_BAD_INPUT"}, {"request", posted(0)}}));
    ASSERT_EQ(outcomeOf({200, whole}), Texts{"success"});

    DataHolder::instance()->authParams = params;
    game.params.httpUrl = params.connectParams.httpUrl;
    game.logIn({{"deviceId", "dev1"}});
    game.cut();
    const Amf auth = game.takeRequest();
    // Makes sure that the session's request really carries both secrets; otherwise their absence
    // from the log would prove nothing.
    EXPECT_EQ(auth.getString("key", "") + auth.getString("deviceId", ""), key + "dev1");
    game.answer(auth, {{"data", auth}});
    ExpectedAsserts asserts;
    // The refusal also gives the request back, and must raise exactly one assert.
    game.refuse(auth, "ERROR_BAD_AUTH", {{"request", auth}});
    EXPECT_EQ(asserts.take().size(), 1u);

    const std::string file =
        keys.read(WritableFolder::readFile(QKSettings::instance()->stringForKey("lastLogFileName")));
    for (const std::string& log : {console.text(), file}) {
        // These lines must be there first: an empty log would hold no secrets either.
        for (const char* line : {"Auth amf: ", "unique_user_key", "Error returned: Out of order",
                                 "Auth answer amf: ", "add to sending buffer ", "build_ts_client",
                                 "Server command userInfo", "Server error: "}) {
            EXPECT_NE(log.find(line), log.npos) << line;
        }
        // The advertising id is searched with its opening quote, so that the three letters inside
        // some other word don't count.
        for (const std::string& secret : {key, channel, std::string("dev1"), std::string("\"ad1")}) {
            EXPECT_EQ(log.find(secret), log.npos) << secret;
        }
    }
}

TEST_F(Login, ItsAnswerLeadsToASessionOverARealSocketWhoseLogKeepsTheSecrets) {
    using namespace std::string_literals;
    const std::string key = "5ec2e7c0ffee";
    const ConsoleLog console;
    TcpListener game;
    outcomeOf(
        ok({{"action", "connect_esrv"}, {"host", "127.0.0.1"}, {"port", game.port}, {"zipDisabled", 1}, {"key", key}}));
    // Done by hand here, as the launcher would do it, before the session starts.
    DataHolder::instance()->authParams = params;

    ServerConnection& session = *ServerConnection::instance();
    session.connectToHost(params.connectParams, {});
    game.accept();
    stepUntil([&] { return session.getState() == ConnectionState::CONNECTED; });
    tick(0.5f);
    // A message starts with four bytes that give its length, so these are read first and then
    // exactly that many more.
    int length = 0;
    Amf::decodeInt(length, game.receive(4).data(), 4);
    const std::string auth = game.receive(length);
    // On the wire the key and the device must be readable, which gives the two zero counts at the
    // end their meaning.
    EXPECT_TRUE(auth.find(key) != auth.npos && auth.find("dev1") != auth.npos);

    // {ev: [{ec: "userInfo", uid: 7}], rs: 1, sq: "authRequest", tms: 1700000000.75}
    ServerTimeController::wallClock = [] { return 1.0; };
    // The first four bytes say that 0x41, or 65, bytes follow. The s suffix keeps the zero bytes,
    // at which a plain literal would be cut. Keys such as "ev" follow octal escapes, since a hex
    // escape would swallow the e as one more digit.
    game.send(
        "\0\0\0\x41\x09\x01\5ev\x09\x03\x01\x09\x01\5ec\x06\x11userInfo\7uid\x04\x07\x01\5rs\x04\x01"
        "\5sq\x06\027authRequest\7tms\x05\x41\xd9\x54\xfc\x40\x30\0\0\x01"s);
    stepUntil([&] { return session.getState() == ConnectionState::AUTORISED; });
    // The client's clock stands at 1, so this time can only come from the answer.
    EXPECT_EQ(session.getServerTime(), 1700000000.75);
    session.fullDisconnect();
    const BackgroundAtRest closed;

    // One line about the sending shows that the log was on while the secrets went out.
    EXPECT_EQ(console.count("sending amf"), 1);
    EXPECT_EQ(console.count(key) + console.count("dev1"), 0);
}

}  // namespace
