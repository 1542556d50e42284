/*
 * Follows the launcher from login to the hub, and into the windows that show when something fails.
 * The fixture observes server and loading events itself and collects them in heard, so tests can
 * compare the order of stages with the open windows. Where a connection has to fail first, the
 * game is pointed at gate instead of the real server. ExpectedAsserts collects the asserts that a
 * test provokes on purpose.
 */
#include "System/Launcher.h"

#include <filesystem>
#include <fstream>

#include "Battle/ClientBattle.h"
#include "Battle/View/BattleWindow.h"
#include "GameLogic/Loading/LoadingWindow.h"
#include "QK/Observer/Observer.h"
#include "UI/ChoiceHero/ChoiceHeroWindow.h"
#include "UI/Dev/DevWindow.h"
#include "UI/Hub/HubWindow.h"
#include "UI/Reconnect/ReconnectWindow.h"
#include "UI/Reconnect/WrongVerionWindow.h"
#include "UI/Tutorial/TutorialOverlay.h"
#include "Utils/TimeUtils.h"
#include "support/Asserts.h"
#include "support/FaultyLink.h"
#include "support/GameTest.h"

namespace {

class LauncherTest : public GameTest, public ServerProtocol, public GameLoadingProtocol {
protected:
    LauncherTest() {
        // Registered before any test starts the game, so the very first stage is heard too.
        Observer<ServerProtocol>::add(this);
        Observer<GameLoadingProtocol>::add(this);
    }

    void fullDisconnectWithFullReset(ReconnectReason reason, const std::string& text, const ServerErrorDesc&) override {
        // The number is the enum's value, as in "reset 1 authPhpFail".
        heard.push_back("reset " + std::to_string(static_cast<int>(reason)) + " " + text);
    }
    void gameStartingStatus(std::string stage) override { heard.push_back(stage); }
    // Tells whether the launcher already counts as started when the event arrives, so a wrong
    // order shows up in the list.
    void gameStarted(void*) override { heard.push_back(Launcher::instance()->isStarted() ? "started" : "too early"); }

    // A port that is ours all along, and closes each connection until it is told where they lead.
    int openGate() {
        // The gate has no thread of its own and moves only when stepped, so the scheduler does it
        // along with the game's frames.
        const auto pass = [this](float) { gate.step(TimeUtils::getTime()); };
        engine::Director::getInstance()->getScheduler()->scheduleUpdate(pass, &gate, 0, false);
        return gate.port();
    }

    void reconnect() {
        robot->waitFor<ReconnectWindow>();
        robot->waitUntil("the button", [&] { return robot->read("timer") == "Connection is available"; });
        // Cleared just before the tap, so that heard holds the events of the new attempt alone.
        heard.clear();
        robot->tap("conenctBtn");
    }

    Texts heard;
    FaultyLink gate{1};
};

TEST_F(LauncherTest, WithoutAServerItOffersToConnectAndGetsInOnceThereIsOne) {
    startServers({"--veterans"});
    // The address must be set before the game starts. It stays the same throughout, and only what
    // lies behind the port changes.
    setenv("GRAVETIDE_AUTH_HOST", ("127.0.0.1:" + std::to_string(openGate())).c_str(), 1);
    startGame();
    const Texts failedLogin{"authphp", "reset 1 authPhpFail", "reset 2 error_curl_perform"};
    robot->waitFor<ReconnectWindow>();
    robot->takePicture("no-server");
    EXPECT_EQ(heard, failedLogin);

    reconnect();
    robot->waitFor<ReconnectWindow>();
    // Going back must not close the window, as nothing usable lies beneath it; both windows are
    // still there below.
    robot->back();
    robot->wait(0.5);
    EXPECT_EQ(heard, failedLogin);
    EXPECT_EQ(windows(), (Texts{"LoadingWindow", "ReconnectWindow"}));

    gate.forwardTo(servers->getHttpPort());
    reconnect();
    robot->waitFor<HubWindow>();
    EXPECT_EQ(heard, (Texts{"authphp", "eservconnect", "started"}));
    EXPECT_EQ(windows(), Texts{"HubWindow"});
}

TEST_F(LauncherTest, MissingAdminDataEndInTheReconnectWindow) {
    std::filesystem::create_directory(folder + "/nothing");
    // With an empty folder the login itself works, and the start fails one stage later, at the
    // static data.
    startServers({"--www", folder + "/nothing"});
    ExpectedAsserts asserts;
    startGame();
    robot->waitFor<ReconnectWindow>();
    EXPECT_EQ(heard, (Texts{"authphp", "reset 1 loadAndParseStaticDataFailed"}));
    EXPECT_EQ(asserts.take(), Texts{"QKTRans (QKStringsFromAmf) is not inited!"}) << "the error's text is admin data";
}

TEST_F(LauncherTest, AnOutdatedGameLeadsToTheNewOneAndNowhereElse) {
    // The desktop's opener, which writes down what it is to open.
    const std::string opener = folder + "/xdg-open", opened = opener + ".txt";
    // Writes to a second name and renames it, so the awaited file appears only with its full
    // content. The path /bin/mv is spelled out because PATH will hold nothing but the test's
    // folder.
    std::ofstream(opener) << "#!/bin/sh\necho \"$1\" > \"$0.new\" && /bin/mv \"$0.new\" \"$0.txt\"\n";
    std::filesystem::permissions(opener, std::filesystem::perms::owner_all);
    setenv("PATH", folder.c_str(), 1);
    startServers({"--wrong-version", "https://store.example/gravetide"});
    startGame();
    robot->waitFor<WrongVerionWindow>();
    robot->takePicture("wrong-version");

    robot->back();
    robot->tap("conenctBtn");
    robot->waitUntil("the opener", [&] { return std::filesystem::exists(opened); });
    std::string address;
    std::ifstream(opened) >> address;
    EXPECT_EQ(address, "https://store.example/gravetide");
    EXPECT_EQ(windows(), (Texts{"LoadingWindow", "WrongVerionWindow"}));
    // An outdated version is no disconnect: no reset is heard, and no stage after the login.
    EXPECT_EQ(heard, Texts{"authphp"});
}

TEST_F(LauncherTest, AResetInTheFirstBattleClearsTheScreenAndTheTutorialGoesOnWithoutASecondChoice) {
    startServers();
    startGame();
    robot->waitFor<ChoiceHeroWindow>();
    EXPECT_EQ(windows(), (Texts{"HubWindow", "BattleWindow", "ChoiceHeroWindow"}));
    steps::chooseHero(*robot, Gender::Boy);
    robot->waitFor<BattleWindow>();
    robot->waitForServer();
    ASSERT_TRUE(TutorialOverlay::anyExist());

    // Sends the event by hand, without any network fault. No frame runs before the checks below,
    // so the clean-up has to happen within this call.
    Observer<ServerProtocol>::notify(this, &ServerProtocol::fullDisconnectWithFullReset, ReconnectReason::ServerError,
                                     "any", ServerErrorDesc{});
    EXPECT_FALSE(ClientBattle::activeBattle);
    EXPECT_FALSE(TutorialOverlay::anyExist());
    EXPECT_EQ(windows(), (Texts{"LoadingWindow", "ReconnectWindow"}));

    reconnect();
    robot->waitFor<BattleWindow>();
    // No ChoiceHeroWindow this time: the hero chosen before the reset still counts.
    EXPECT_EQ(windows(), (Texts{"HubWindow", "BattleWindow"}));
    EXPECT_TRUE(TutorialOverlay::anyExist());
}

TEST_F(LauncherTest, AnAdminGetsTheDevelopersWindowAndMayLoadTheDataAnew) {
    startServers({"--admins"});
    startGame();
    robot->waitFor<DevWindow>();
    EXPECT_EQ(windows(), Texts{"DevWindow"});
    EXPECT_FALSE(ClientBattle::activeBattle);
    // Empties the list as well, so that the loop below waits for an event of the new load.
    EXPECT_EQ(std::exchange(heard, {}), (Texts{"authphp", "eservconnect", "started"}));

    ExpectedAsserts asserts;
    robot->tap("UPD STATIC");
    while (heard.empty()) robot->frame();  // the load takes real time, which the robot's patience does not count
    EXPECT_EQ(heard, Texts{"eservconnect"});
    EXPECT_EQ(asserts.take().size(), 1u) << "the running session refuses a second connect";
}

TEST_F(LauncherTest, RefusesASecondLoginBesideTheFirstAndOneInARunningGame) {
    startServers({"--veterans"});
    startGame();
    ExpectedAsserts asserts;
    // The first call meets a login still under way, the second a running game. Each ends in its
    // own assert, and heard shows a single login.
    Launcher::instance()->relaunch();
    robot->waitFor<HubWindow>();
    Launcher::instance()->relaunch();
    EXPECT_EQ(asserts.take(), (Texts{"auth already in progress", "game already started"}));
    EXPECT_EQ(heard, (Texts{"authphp", "eservconnect", "started"}));
}

}  // namespace
