/*
 * Runs the server inside the test process and meets it as bytes on its two ports, with small rules
 * that make its behaviour visible. A test sets options and rules first, since start() hands them
 * over, then logs in over HTTP and authenticates on the game socket or the long-poll channel. The
 * fixture's database outlasts a second start(), which is how a restart is played. The times in
 * messages come from the fixture's own clock, which moves only when a test sets it.
 */
#include "server/Server.h"

#include <poll.h>
#include <zlib.h>

#include <atomic>
#include <future>
#include <list>
#include <optional>

#include "demo/server/Clients.h"
#include "support/KeptPort.h"
#include "support/WritableFolder.h"

namespace {

const std::string loginOfDev1 = fromHex(
    "09010d616374696f6e060b6c6f67696e09617574680901076d6f620901136465766963655f6964060964657631096964666106076164311f"
    "756e697175655f757365725f6b6579060a01011f636f6e6669675f706c6174666f726d0613646174612d657463310f636f756e7472790605"
    "5553096c616e670605656e11706c6174666f726d060f616e64726f69640f76657273696f6e060731353101");
// The whole frame, its four length bytes included; substr(4) below gives the payload alone. It
// fits user 7 at the fixture's starting time.
const std::string welcomeOfUser7 = fromHex(
    "0000004109010565760903010901056563061175736572496e666f0775696404070105727304010573710617617574685265717565737407"
    "746d730541d954fc4030000001");
const std::string firstPing = fromHex(
    "000000410901116275696c644e756d060731353105726306056670057371061f66705f313730303030303030303b310d756e697169640619"
    "313730303030303030303b3101");
const std::string compressedKeepAlive = fromHex("7061636b0000000d01000000789c63000000010001");

// The plain length goes before the zlib stream with its lowest byte first, the reverse of a
// frame's length: 65 is 41 00 00 00. compress() takes the buffer's capacity in size and leaves the
// stream's real length there.
std::string zipped(const std::string& plain) {
    uLongf size = compressBound(plain.size());
    std::string stream(size, '\0');
    compress(reinterpret_cast<Bytef*>(stream.data()), &size, reinterpret_cast<const Bytef*>(plain.data()),
             plain.size());
    const std::string length = lengthBytes(plain.size());
    return std::string(length.rbegin(), length.rend()) + stream.substr(0, size);
}

Amf command(const char* name, const std::string& uniqid) {
    return record({{"rc", name}, {"sq", name}, {"uniqid", uniqid}});
}

class ServerTest : public testing::Test {
protected:
    // A poll may wait an hour, so one that ends sooner was ended by a message, another poll or the
    // server.
    ServerTest() {
        options.database = folder.path + "server.sqlite";
        options.www = folder.path + "www";
        options.httpPort = httpPort.number();
        options.gamePort = gamePort.number();
        options.clock = [this] { return now.load(); };
        options.tickTime = {};
        options.pollTime = std::chrono::hours(1);
        // Adds one and answers the new total, so a request applied twice, or an answer given
        // again, shows in the number.
        rules.commands["earn"] = [](demo::Call& call) {
            call.user["coins"] += 1;
            call.answer["data"] = call.user["coins"];
        };
    }

    // Ends the running server, if there is one, so that its ports and database are free for the
    // next. Called again, it is a restart.
    void start() {
        server.reset();
        server.emplace(options, rules);
    }
    std::unique_ptr<Client> connect(const Amf& login) {
        auto client = std::make_unique<Client>(options.gamePort);
        EXPECT_EQ(client->ask(authRequest(login)).getInt("rs", -1), 1);
        return client;
    }
    int coinsOf(int userId) {
        int coins = 0;
        server->play([&](demo::Turn& turn) { coins = turn.user(userId).getInt("coins", 0); });
        return coins;
    }
    // Ids are given in order from 1, so on an empty database dev1 becomes user 7 after six others,
    // the one in the known bytes.
    Amf seventhUser() {
        for (int id = 1; id < 7; ++id) logIn(options.httpPort, std::to_string(id));
        return logIn(options.httpPort, "dev1");
    }

    WritableFolder folder;
    const KeptPort httpPort, gamePort;
    // Atomic, because the server reads it on another thread while the test sets it. The fraction
    // must reach the client unrounded in tms.
    std::atomic<double> now = 1700000000.75;
    demo::ServerOptions options;
    demo::Rules rules;
    std::optional<demo::Server> server;
};

TEST_F(ServerTest, AStrangerRegistersOnceAndThenLogsIn) {
    start();
    Client http(options.httpPort);
    EXPECT_EQ(decode(http.post("/proj/auth.php", loginOfDev1).body).getString("action", ""), "register");
    const Amf first = logIn(options.httpPort, "dev1");
    EXPECT_EQ(logIn(options.httpPort, "dev1").getString("error", ""), "ERROR_ALREADY_REGISTERED");
    const auto oldLink = connect(first);

    const Amf second = decode(http.post("//proj//auth.php?x", loginOfDev1).body);
    EXPECT_EQ(second.getString("action", ""), "connect_esrv");
    EXPECT_EQ(second.getString("cid", ""), "1");
    EXPECT_EQ(second.getString("port", ""), std::to_string(options.gamePort));
    EXPECT_EQ(second.getString("content_url", ""), "http://127.0.0.1:" + std::to_string(options.httpPort) + "/");
    EXPECT_EQ(channelPath(second).find(second.getString("key", "")), std::string::npos);

    // The new session ends the old one.
    EXPECT_TRUE(oldLink->isClosed());
    EXPECT_EQ(Client(options.gamePort).ask(authRequest(first)).getString("err", ""), "ERROR_BAD_AUTH");
    EXPECT_EQ(http.post(channelPath(first), "\1").status, 503);
    connect(second);

    for (const std::string& bad : {std::string(), loginOfDev1.substr(0, 100), std::string("\4\1")}) {
        EXPECT_EQ(decode(http.post("/proj/auth.php", bad).body).getString("error", ""), "ERROR_BAD_INPUT");
    }
}

TEST_F(ServerTest, SpeaksTheKnownBytesHoweverTheyAreSplit) {
    start();
    Client client(options.gamePort);
    // One byte at a time, even the length arrives in pieces, and the server must gather them into
    // a whole frame.
    for (char byte : frame(authRequest(seventhUser()).serializeAmf())) client.write({byte});
    EXPECT_EQ(client.read(welcomeOfUser7.size()), welcomeOfUser7);

    // The pong below still has 1700000000.75: the server's time doesn't go back with the system's.
    now = 5;  // the system's clock is set back
    // The frame of one byte in front gets no answer. The second ping repeats the number of the
    // first and gets the same pong.
    client.write(fromHex("0000000100") + firstPing + firstPing);
    const Amf pong = record({{"sq", "fp_1700000000;1"}, {"uniqid", "1700000000;1"}, {"rs", 1}, {"tms", 1700000000.75}});
    EXPECT_EQ(client.readPayload(), pong.serializeAmf());
    EXPECT_EQ(client.readPayload(), pong.serializeAmf());
}

TEST_F(ServerTest, CompressesOnBothChannels) {
    options.compressed = true;
    start();
    const Amf login = seventhUser();
    EXPECT_EQ(login.getInt("zipDisabled", -1), 0);
    const std::string auth = zipped(authRequest(login).serializeAmf());
    const std::string welcome = frame(zipped(welcomeOfUser7.substr(4)));

    Client client(options.gamePort);
    // On the game socket "pack" stands before a frame; over HTTP it stands before the zipped
    // message, which has no frame length there.
    client.write(compressedKeepAlive + "pack" + frame(auth));
    EXPECT_EQ(client.read(4 + welcome.size()), "pack" + welcome);

    Client http(options.httpPort);
    const std::string path = channelPath(login);
    for (const std::string& body : {zipped("\1"), auth, zipped(firstPing.substr(4))}) {
        EXPECT_EQ(http.post(path, "pack" + body).status, 200);
    }
    const std::string body = http.post(path, "").body;
    ASSERT_EQ(body.substr(0, 4 + welcome.size()), "pack" + welcome);
    // The 8 bytes besides the welcome are the "pack" at the front and the length of the second
    // frame, so one answer bears "pack" once.
    EXPECT_EQ(decode(body.substr(8 + welcome.size()), true).getString("sq", ""), "fp_1700000000;1");
    EXPECT_TRUE(client.isClosed());  // one link for a user

    // Over 5 million equal characters shrink to a small frame, so the limit has to hold for the
    // unpacked size as well.
    Client bomber(options.gamePort);
    bomber.write("pack" + frame(zipped(Amf(std::string(5 << 20, 'x')).serializeAmf())));
    EXPECT_TRUE(bomber.isClosed());
}

TEST_F(ServerTest, AKeyProvesOnlyItsOwnUser) {
    start();
    const Amf ann = logIn(options.httpPort, "ann"), bob = logIn(options.httpPort, "bob");
    for (const Amf& key : {bob.at("key"), Amf(""), Amf()}) {
        Client client(options.gamePort);
        const Amf answer = client.ask(authRequest(record({{"cid", ann.at("cid")}, {"key", key}})));
        EXPECT_EQ(answer.getInt("rs", -1), 0);
        EXPECT_EQ(answer.getString("err", ""), "ERROR_BAD_AUTH");
        // After a refusal the server closes the link without running what comes next.
        client.send(command("earn", "1;1"));
        EXPECT_TRUE(client.isClosed());
    }
    EXPECT_EQ(coinsOf(1), 0);
}

TEST_F(ServerTest, ClosesALinkThatBreaksTheProtocol) {
    start();
    const Amf login = logIn(options.httpPort, "ann");
    const std::string cut = command("earn", "1;1").serializeAmf();
    // The header 00400001 announces 4,194,305 bytes, one more than 4 MiB, and nothing follows, so
    // the link has to be closed on the length alone. Further on, a message lacks its last byte, a
    // second authRequest comes, a uniqid is 257 characters long, and a bundle's requests are no
    // list or number 5000.
    for (const std::string& bytes :
         {fromHex("00000000"), fromHex("ffffffff"), fromHex("00400001"), compressedKeepAlive, frame("\4\1"),
          frame(cut.substr(0, cut.size() - 1)), frame(authRequest(login).serializeAmf()),
          frame(command("earn", std::string(257, '1')).serializeAmf()),
          frame(record({{"rc", "bulkRequest"}, {"requests", 1}}).serializeAmf()),
          frame(record({{"rc", "bulkRequest"}, {"requests", std::vector<Amf>(5000, command("earn", ""))}})
                    .serializeAmf())}) {
        const auto client = connect(login);
        client->write(bytes);
        EXPECT_TRUE(client->isClosed());
    }
    // Of the 5000 in the bundle, not even the first was applied.
    EXPECT_EQ(coinsOf(1), 0);

    Client http(options.httpPort);
    http.write("GET / HTTP/1.1\r\nEndless: " + std::string(100'000, 'x'));
    EXPECT_NE(http.readPage().status, 200);
    EXPECT_NE(Client(options.httpPort).post("/proj/pub/client_api.php", std::string(5 << 20, 'x')).status, 200);
}

TEST_F(ServerTest, AppliesARepeatedRequestOnceEvenAcrossARestart) {
    start();
    const Amf login = logIn(options.httpPort, "ann");
    auto client = connect(login);
    EXPECT_EQ(client->ask(command("earn", "1;1")).getInt("data", 0), 1);
    EXPECT_EQ(client->ask(command("getFullUserInfo", "1;2")).at("ev")[0].getInt("coins", 0), 1);
    EXPECT_EQ(client->ask(command("earn", "1;3")).getInt("data", 0), 2);

    now = now + 10;
    start();
    EXPECT_TRUE(client->isClosed());
    client = connect(login);
    const Amf again = client->ask(command("earn", "1;1"));
    // The first answer comes again, though the total is 2 by now; its tms is the present time.
    EXPECT_EQ(again.getInt("data", 0), 1);
    EXPECT_EQ(again.getDouble("tms", 0), now);
    // A mere reading isn't replayed: under the same number it first gave 1 and now gives the
    // current 2.
    EXPECT_EQ(client->ask(command("getFullUserInfo", "1;2")).at("ev")[0].getInt("coins", 0), 2);

    // Requests without a number, and those of a new session, are never repeats.
    EXPECT_EQ(client->ask(record({{"rc", "earn"}})).getInt("data", 0), 3);
    EXPECT_EQ(client->ask(record({{"rc", "earn"}})).getInt("data", 0), 4);
    EXPECT_EQ(connect(logIn(options.httpPort, "ann", "login"))->ask(command("earn", "1;1")).getInt("data", 0), 5);
}

TEST_F(ServerTest, ACommandThatThrowsLeavesNoTrace) {
    int runs = 0;
    rules.commands["gamble"] = [&](demo::Call& call) {
        call.user["coins"] = 100;
        call.turn.push(call.userId, record({{"ec", "jackpot"}}));
        if (++runs == 1) throw std::runtime_error("on purpose");
        throw demo::Refusal{"ERROR_NO_LUCK"};
    };
    start();
    const Amf login = logIn(options.httpPort, "ann");
    // An unexpected exception closes the link, and the nothing that is then read decodes to an
    // undefined value.
    EXPECT_TRUE(connect(login)->ask(command("gamble", "1;1")).isUndef());

    const auto client = connect(login);
    // The first run left no stored answer, so the same number runs the command again. The refusal
    // is stored and comes the second time without a run: two runs in all. A jackpot event that got
    // out would arrive in place of an answer.
    for (int time = 0; time < 2; ++time) {
        const Amf answer = client->ask(command("gamble", "1;1"));
        EXPECT_EQ(answer.getInt("rs", -1), 0);
        EXPECT_EQ(answer.getString("err", ""), "ERROR_NO_LUCK");
    }
    EXPECT_EQ(coinsOf(1), 0);
    EXPECT_EQ(runs, 2);
}

TEST_F(ServerTest, RulesFillNewUsersPushToOthersAndKeepTime) {
    options.admins = options.enableAsserts = options.enableLog = true;
    options.tickTime = std::chrono::milliseconds(1);
    rules.newUser = [](demo::Turn& turn, int userId) { turn.user(userId)["coins"] = 10 * userId; };
    rules.commands["invite"] = [](demo::Call& call) {
        call.turn.world()["deadline"] = call.turn.now + 30;
        call.turn.push(2, record({{"ec", "invited"}}));
        call.turn.push(3, record({{"ec", "nobody hears this"}}));
    };
    rules.tick = [](demo::Turn& turn) {
        // Without a deadline the default of 1e300 is never reached. Once a deadline is reached it
        // is removed, so that later ticks, a millisecond apart, don't push again.
        if (turn.now < turn.world().getDouble("deadline", 1e300)) return;
        turn.world().unset("deadline");
        for (int userId : turn.onlineUsers) turn.push(userId, record({{"ec", "expired"}}));
    };
    start();
    // Ann has to register first: the rule above pushes to user 2, who is to be bob.
    const auto ann = connect(logIn(options.httpPort, "ann"));
    Client bob(options.gamePort);
    const Amf bobsData = record(
        {{"ec", "userInfo"}, {"uid", 2}, {"coins", 20}, {"isAdmin", 1}, {"enableAsserts", 1}, {"logEnabled", 1}});
    EXPECT_EQ(bob.ask(authRequest(logIn(options.httpPort, "bob"))).at("ev")[0].dump(), bobsData.dump());

    ann->ask(command("invite", "1;1"));
    EXPECT_EQ(bob.receive().at("ev")[0].getString("ec", ""), "invited");
    now = now + 30;
    for (Client* client : {ann.get(), &bob}) {
        const Amf message = client->receive();
        EXPECT_EQ(message.at("ev")[0].getString("ec", ""), "expired");
        EXPECT_EQ(message.getDouble("tms", 0), now);
        EXPECT_FALSE(message.isSet("sq"));
    }
}

TEST_F(ServerTest, TheLongPollChannelStandsInForARefusedSocket) {
    options.refuseSocket = true;
    start();
    EXPECT_FALSE(Client(options.gamePort).connected);
    const Amf login = seventhUser();
    const std::string path = channelPath(login);
    Client sender(options.httpPort);
    EXPECT_EQ(sender.post(path, "\1").status, 200);
    EXPECT_EQ(sender.post(path, command("earn", "1;1").serializeAmf()).status, 503);  // the URL alone proves nothing

    // Of two polls, the one that came first ends empty, and the other gets the messages.
    Client polls[] = {Client(options.httpPort), Client(options.httpPort)};
    for (Client& client : polls) client.request("POST", path);
    pollfd waits[] = {{polls[0].descriptor, POLLIN, 0}, {polls[1].descriptor, POLLIN, 0}};
    // Exactly one poll is over, and it isn't known which: the server may take the two connections
    // in either order.
    ASSERT_EQ(poll(waits, 2, -1), 1);
    const int older = waits[0].revents ? 0 : 1;
    const Client::Page ended = polls[older].readPage();
    EXPECT_EQ(ended.status, 200);
    EXPECT_EQ(ended.body, "");
    sender.post(path, authRequest(login).serializeAmf());
    EXPECT_EQ(polls[1 - older].readPage().body, welcomeOfUser7);

    Amf bundle = record({{"rc", "bulkRequest"}, {"sq", "bulkRequestResult"}, {"filler", std::string(20'000, 'x')}});
    std::string expected;
    for (const auto& [uniqid, coins] : {std::pair("1;1", 1), {"1;2", 2}, {"1;1", 1}}) {
        // The third request repeats the first: its answer is 1 again while the total stays 2. The
        // bundle itself gets no answer; those to its requests come as separate frames in one poll.
        bundle["requests"].add(command("earn", uniqid));
        expected += frame(record({{"sq", "earn"}, {"uniqid", uniqid}, {"rs", 1}, {"tms", now.load()}, {"data", coins}})
                              .serializeAmf());
    }
    EXPECT_EQ(sender.post(path, bundle.serializeAmf()).status, 200);
    EXPECT_EQ(polls[0].post(path, "").body, expected);

    // A waiting poll doesn't hold the server up, and one that nothing comes for ends empty.
    polls[0].request("POST", path);
    options.pollTime = std::chrono::milliseconds(1);
    start();
    const Client::Page empty = Client(options.httpPort).post(path, "");
    EXPECT_EQ(empty.status, 200);
    EXPECT_EQ(empty.body, "");
}

TEST_F(ServerTest, EachOfTwentyLongPollsWaitsOnItsOwn) {
    start();
    std::vector<Amf> logins;
    std::list<Client> polls;
    for (int user = 1; user <= 20; ++user) {
        logins.push_back(logIn(options.httpPort, std::to_string(user)));
        polls.emplace_back(options.httpPort).request("POST", channelPath(logins.back()));
    }
    Client sender(options.httpPort);
    for (const Amf& login : logins) {
        EXPECT_EQ(sender.post(channelPath(login), authRequest(login).serializeAmf()).status, 200);
        // If the remaining polls kept the server busy, this would hang, as none of them runs out
        // for an hour.
        EXPECT_NE(polls.front().readPage().body, "");
        polls.pop_front();
    }
}

TEST_F(ServerTest, OutlivesACrowdThatIsTooLarge) {
    start();
    {
        // The last of 300 connections is turned away. After the block they all close, and until
        // the server has room again a get may bring status 0, so the loop asks until the 404
        // comes.
        std::list<Client> crowd;
        for (int number = 0; number < 300; ++number) crowd.emplace_back(options.httpPort);
        EXPECT_TRUE(crowd.back().isClosed());
    }
    while (Client(options.httpPort).get("/").status != 404) std::this_thread::yield();
}

TEST_F(ServerTest, ServesItsFolderAndNothingElse) {
    folder.write("www/shr/ae/config_en_etc1.amf", "first");
    folder.write("secret", "secret");
    start();
    Client http(options.httpPort);
    EXPECT_EQ(http.get("//shr/ae/config_en_etc1.amf?123").body, "first");
    // The secret lies beside www, so a path that climbs out of it, plainly or by %2e, would find
    // the file.
    for (const char* path : {"/shr", "/missing", "/../secret", "/shr/%2e%2e/%2e%2e/secret", "/shr/../../secret"}) {
        EXPECT_EQ(http.get(path).status, 404) << path;
    }

    const Amf before = logIn(options.httpPort, "ann");
    EXPECT_FALSE(before.isSet("lang"));
    // Changed under the running server, the file must lead to a new build_timestamp, though the
    // fixture's clock stands still.
    folder.write("www/shr/ae/config_en_etc1.amf", "second");
    const Amf after = logIn(options.httpPort, "ann", "login", "de");
    EXPECT_NE(after.getString("build_timestamp", ""), before.getString("build_timestamp", ""));
    // The folder has no German configuration, so the answer names the language to use instead.
    // When the wish can be met, as in the first login, lang is left out.
    EXPECT_EQ(after.getString("lang", ""), "en");
}

TEST_F(ServerTest, TakesReportsAndTurnsOldClientsAway) {
    // The report is handled on another thread, and the future waits for it. A promise takes one
    // value, so a second report would throw.
    std::promise<std::string> reported;
    options.onClientReport = [&](const Amf& report) { reported.set_value(report.getString("action", "")); };
    options.wrongVersionUrl = "https://example.org/game";
    start();
    const std::string report = record({{"action", "Service:log"}}).serializeAmf();
    EXPECT_EQ(decode(Client(options.httpPort).post("/proj/pub/client_api.php", report).body).getInt("status", 0), 1);
    EXPECT_EQ(reported.get_future().get(), "Service:log");

    const Amf answer = logIn(options.httpPort, "ann");
    EXPECT_EQ(answer.getString("error", ""), "ERROR_BAD_CLIENT_VERSION");
    EXPECT_EQ(answer.at("settings").getString("appStoreURL", ""), "https://example.org/game");
}

}  // namespace
