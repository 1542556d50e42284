/*
 * Takes a client through registration, loading, a second load and a session against a demo server
 * in the same process, for four kinds of connection. The sections read from a folder are published
 * to www, loaded by Start and compared with their source as dumps. The login leaves its parameters
 * in DataHolder and the session connects with them, so these steps can't change places. The
 * session's answers come through callbacks that fill connected and answers, which the test waits
 * for.
 */
#include "Network/AdminDataLoader/client/Start.h"
#include "Network/ServerConnection/ServerConnection.h"
#include "make/sections/Publisher.h"
#include "server/Server.h"
#include "sources/Sources.h"
#include "support/Asserts.h"
#include "support/WritableFolder.h"

namespace {

struct Line {
    const char* name;
    bool compressed, refuseSocket;
};

// GoogleTest prints a parameter with this, so a failing case shows its name.
std::ostream& operator<<(std::ostream& out, const Line& line) { return out << line.name; }

class RealServer : public testing::TestWithParam<Line>, public QKCallableProtocol, public ServerProtocol {
public:
    void onConnect(bool success) { connected = success; }
    void serverAnswer(const std::string& sq, const Amf& answer) override { answers[sq] = answer; }

    // Empty until the callback comes, which tells a connection still being made from one that
    // failed.
    std::optional<bool> connected;
    std::map<std::string, Amf> answers;
};

TEST_P(RealServer, AClientRegistersLoadsAllDataConnectsAndIsAnswered) {
    const WritableFolder folder;
    auto threadsEnd = std::make_unique<ThreadsEnd>();
    const Amf sections = demo::readJsonFolder("demo/data/sections");
    demo::Publisher www(folder.path + "www");
    for (const auto& [name, section] : sections) www.addSection(name, section);
    www.publish();
    demo::ServerOptions options;
    options.www = folder.path + "www";
    options.compressed = GetParam().compressed;
    options.refuseSocket = GetParam().refuseSocket;
    demo::Rules rules;
    rules.commands["double"] = [](demo::Call& call) { call.answer["data"] = 2 * call.request.getInt("n", 0); };
    auto server = std::make_unique<demo::Server>(options, rules);

    Start start(folder.path + "game/", server->httpPort());
    ASSERT_EQ(start.logIn(AuthAction::REGISTER), "");
    ASSERT_EQ(start.load(), "");
    EXPECT_EQ(Amf(start.sections).dump(), sections.dump());

    // The second start can't be downloading anything.
    ASSERT_EQ(start.logIn(AuthAction::LOGIN), "");
    std::filesystem::remove_all(folder.path + "www");
    ASSERT_EQ(start.load(), "");
    EXPECT_EQ(Amf(start.sections).dump(), sections.dump());

    // The game's time stands still, but for the wait before HTTP is tried.
    ServerConnection& session = *ServerConnection::instance();
    Observer<ServerProtocol>::add(this);
    session.connectToHost(DataHolder::instance()->authParams.connectParams,
                          QKFuncCreate<void, bool>(this, &RealServer::onConnect, std::placeholders::_1));
    // Ten ticks of half a second add up to 5 s of game time; with a socket to talk to, the loop
    // doesn't run.
    for (int i = 0; i < 10 && options.refuseSocket; ++i) QKSingleton<QKCallManager>::instance()->tick(0.5f);
    stepUntil([&] { return session.getState() != ConnectionState::CONNECTING; });
    session.sendUnsendeed();
    stepUntil([&] { return connected.has_value(); });
    ASSERT_TRUE(*connected);

    session.requestTemplate("rc", "double", "n", 21);
    session.requestTemplate("rc", "unknown");
    session.sendUnsendeed();
    // "unknown" has no rule on the server but must be answered too. It was asked last, so its
    // answer ends the wait for both; had "double" got none, the lookup below would give 0, not 42.
    stepUntil([&] { return answers.count("unknown"); });
    EXPECT_EQ(answers["double"].getInt("data", 0), 42);
    session.fullDisconnect();

    ExpectedAsserts asserts;  // the last long poll may still be open when the server goes
    server.reset();
    threadsEnd.reset();
    for (const std::string& message : asserts.take()) EXPECT_EQ(message, "Nothing is readed!");
}

INSTANTIATE_TEST_SUITE_P(Over, RealServer,
                         testing::Values(Line{"Socket", false, false}, Line{"CompressedSocket", true, false},
                                         Line{"Http", false, true}, Line{"CompressedHttp", true, true}));

}  // namespace
