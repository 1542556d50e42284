#include "demo/client/World.h"

#include "Battle/Model/Directors/BattleDirector.h"
#include "GameLogic/Map/MapController.h"
#include "GameLogic/Money/MoneyController.h"
#include "Network/EservAsynkConnection/EservTransport.h"
#include "Network/ServerConnection/ServerConnection.h"
#include "QK/Observer/Observer.h"
#include "make/sections/Publisher.h"
#include "sources/Sources.h"
#include "world/HeadlessBattle.h"

namespace {

ServerConnection& session() { return *ServerConnection::instance(); }

}  // namespace

std::atomic<double> World::now{1'700'000'000};

World::World(unsigned seed) : sections(demo::readJsonFolder("demo/data/sections")), link(seed) {
    Observer<BattlesProtocol>::add(this);
    Observer<ServerProtocol>::add(this);
    ServerTimeController::wallClock = [] { return now.load(); };
    EservTransport::pauseReading = [] { std::this_thread::sleep_for(std::chrono::milliseconds(1)); };
    sections["settings"]["disableHTTP"] = 1;  // that way would lead round the link
    srand48(seed);
}

World::~World() {
    launcher.reset();
    server.reset();
    link.cut();
    threadsEnd.reset();
}

void World::open(demo::NewUsers newUsers) {
    demo::Publisher www(folder.path + "www");
    for (const auto& [name, section] : sections) www.addSection(name, section);
    www.publish();

    launcher.emplace(folder.path + "game/", "tested");
    follower.emplace(*launcher);
    threadsEnd.emplace();

    demo::ServerOptions options;
    options.www = folder.path + "www";
    options.publicGamePort = link.port();
    options.tickTime = {};
    options.clock = [] { return now.load(); };
    server.emplace(options, demo::gameRules(sections, newUsers));
    link.forwardTo(server->gamePort());
    setenv("no_proxy", "127.0.0.1", 1);
    setenv("GRAVETIDE_AUTH_HOST", ("127.0.0.1:" + std::to_string(server->httpPort())).c_str(), 1);
    start();
}

void World::start() {
    while (!launcher->isStarted()) {
        if (launcher->getStage() == HeadlessLauncher::Stage::Stopped) launcher->launch();
        // A new user is asked to register, which the client does a second later.
        if (launcher->getStage() == HeadlessLauncher::Stage::LoggingIn) HeadlessLauncher::frame(1);
        needsTime() ? frame(0.5f) : step();
    }
}

// --- time

void World::step() {
    session().sendUnsendeed();
    link.step(now);
    ThreadManager::instance()->mainThreadRunloop(0);
    std::this_thread::sleep_for(std::chrono::microseconds(100));  // the other threads' turn
}

void World::frame(float seconds) {
    now = now + seconds;
    link.step(now);
    HeadlessLauncher::frame(seconds);
}

void World::pass(int seconds) {
    ASSERT_TRUE(settle());  // or what is unanswered would be overdue
    now = now + seconds;
    server->tick();
    HeadlessLauncher::frame(0.01f);  // the client's clock follows
    ASSERT_TRUE(settle());
    HeadlessLauncher::frame(1);  // the client's timers see the new time
}

// Waiting alone would not help. A client that sends nothing learns of a cut only by its time-outs.
bool World::needsTime() {
    link.step(now);
    const ConnectionState state = session().getState();
    const bool believesInLine = state == ConnectionState::CONNECTED || state == ConnectionState::AUTORISED;
    return link.isStalling() || state == ConnectionState::LOOP_TIMEOUT || (believesInLine && !link.hasConnections());
}

// The answer to this request comes behind all earlier ones.
bool World::roundTrip() {
    if (!launcher->isStarted()) return false;
    const std::string mark = "mark" + std::to_string(++marks);
    session().requestTemplate("rc", "ping", "sq", mark);
    while (launcher->isStarted() && !answered.count(mark)) needsTime() ? frame(0.25f) : step();
    return launcher->isStarted();
}

// An answer may make the client ask for the user's data: twice in a row without a reconnect, and nothing is left.
bool World::settle() {
    for (;;) {
        const int before = reconnects;
        if (!roundTrip() || !roundTrip()) return false;
        if (reconnects == before && !session().isInSilentReconnect()) return true;
    }
}

void World::fightToTheEnd() {
    // The monsters wait for the first shot, and one who only looks on never fires it.
    if (!HeadlessBattle::manner.fights) UserBattle::activeBattle->getModel().director->start();
    for (int frames = 1; UserBattle::activeBattle; ++frames) {
        frame(0.25f);
        if (frames % 20 == 0) roundTrip();  // the line keeps up with the battle
    }
}

// --- the user

int World::caps() { return user().moneyController->getMoney(Money::kCaps).getCount(); }

int World::energy() { return user().moneyController->getMoney(Money::kEnergy).getCount(); }

int World::pointToFight() { return user().mapController->getPointToFight().id; }

void World::expectSameAfterFreshLogin() {
    const FaultyLink::Faults faults = std::exchange(link.faults, {});
    if (settle()) {
        const std::string before = belongings();
        launcher->stop("a fresh login");
        start();
        EXPECT_EQ(belongings(), before);
    }
    link.faults = faults;
}
