#pragma once

#include <gtest/gtest.h>

#include <atomic>
#include <optional>
#include <set>

#include "GameLogic/Battle/BattlesController.h"
#include "GameLogic/UserController/UserController.h"
#include "client/CoopFollower.h"
#include "client/HeadlessLauncher.h"
#include "server/Server.h"
#include "server/rules/GameRules.h"
#include "support/Belongings.h"
#include "support/FaultyLink.h"
#include "support/Threads.h"
#include "support/WritableFolder.h"

// The real server, and the real client without its screen, with a link between them that is good until told otherwise.
// Both go by one clock, which moves only when the test lets time pass: no time-out depends on the machine's speed.
class World : public testing::Test, protected BattlesProtocol, protected ServerProtocol {
protected:
    explicit World(unsigned seed = 0);
    ~World() override;

    void open(demo::NewUsers newUsers);  // serves the sections as they are by now, and starts the game
    void start();                        // after a full reset

    void step();  // client and link do what has come; no time passes
    template <class Happened>
    void waitUntil(Happened happened) {
        while (!happened()) step();
    }
    void frame(float seconds);
    void pass(int seconds);  // for both sides, in one leap
    bool settle();           // until every request is answered and any reconnect has ended; false: reset instead
    void fightToTheEnd();    // of a battle on this device alone

    static UserController& user() { return *UserController::instance(); }
    static BattlesController& battles() { return *user().battlesController; }
    static int caps();
    static int energy();
    static int pointToFight();
    void expectSameAfterFreshLogin();

    Amf sections;
    WritableFolder folder;
    FaultyLink link;
    std::optional<ThreadsEnd> threadsEnd;
    std::optional<demo::Server> server;
    std::optional<HeadlessLauncher> launcher;
    std::vector<BattleData> finished, awarded;
    int reconnects = 0;

private:
    bool roundTrip();
    bool needsTime();

    void battleFinished(const BattleData& battle) override { finished.push_back(battle); }
    void battleAwarded(const BattleData& battle) override { awarded.push_back(battle); }
    void serverAnswer(const std::string& sq, const Amf&) override { answered.insert(sq); }
    void silentReconnectBegins() override { ++reconnects; }

    static std::atomic<double> now;
    std::optional<CoopFollower> follower;
    int marks = 0;
    std::set<std::string> answered;
};
