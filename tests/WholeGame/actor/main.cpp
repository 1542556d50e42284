// The whole game on a Stage, with a robot or a monkey in the player's place.

#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <map>
#include <mutex>
#include <thread>

#include "Battle/ClientBattle.h"
#include "Battle/View/BattleWindow.h"
#include "GameLogic/Battle/BattlesController.h"
#include "GameLogic/Loading/LoadingWindow.h"
#include "GameLogic/UserController/UserController.h"
#include "Network/EservAsynkConnection/EservTransport.h"
#include "Network/ServerConnection/ServerConnection.h"
#include "QK/Observer/Observer.h"
#include "UI/Hub/HubWindow.h"
#include "UI/OverBattle/BattleResultWindow.h"
#include "UI/OverBattle/BattleSearchWindow.h"
#include "UI/OverBattle/CoopInviteWindow.h"
#include "UI/OverBattle/PreBattleHelpWindow.h"
#include "Utils/TimeUtils.h"
#include "WholeGame/Cues.h"
#include "WholeGame/actor/Monkey.h"
#include "engine/Hooks.h"
#include "robot/Steps.h"
#include "world/Options.h"

namespace {

const char* const usage = R"(usage: actor --stage SOCKET --role monkey|owner|helper --data DIR --home DIR [--seed N]
             [--idle SECONDS] [--away SECONDS]
Prints lines of a number and what it has counted: frames by their top window, battles by their end, assertions.
An owner and a helper fight one battle together, and print its result first. After the first shot one can be idle for a
while, or away in another program; who was away only waits for the result.
)";

// What has happened in this run.
class Tally : public BattlesProtocol {
public:
    void count(const std::string& what) {  // from any thread
        const std::lock_guard lock(mutex);
        counts[what]++;
    }
    // The map keeps the lines sorted by what was counted.
    void print() {
        const std::lock_guard lock(mutex);
        for (const auto& [what, number] : counts) std::printf("%d %s\n", number, what.c_str());
    }

    void battleStarted(const BattleData&) override {}
    void battleAwarded(const BattleData&) override {}
    void battleFinished(const BattleData& battle) override {
        // Indexed by the stop reason, so the order must follow the values of that enum, which have
        // to lie between 0 and 3.
        const char* const ends[] = {"", "broken off", "left", "fought out"};
        count("battles, " + battle.type + ", " + ends[static_cast<int>(battle.result.stopReason)]);
        lastBattle = battle;
    }

    // Filled when a battle finishes, and read by fightTogether() after the fight. The mutex guards
    // the counts alone.
    BattleData lastBattle;

private:
    std::mutex mutex;
    std::map<std::string, int> counts;
};

// Global, because the assertion listener and leave() use it without an Actor at hand.
Tally tally;

// Messages that differ only in their numbers share one count: "index 12 of 7" and "index 3 of 9"
// both become "index  of ".
std::string kindOf(const std::string& message) {  // in one line, and without the numbers of the case
    std::string kind;
    for (const char letter : message) {
        // The cast is needed because isdigit() is undefined for negative values, which a plain
        // char can have in UTF-8 text.
        if (!std::isdigit(static_cast<unsigned char>(letter))) kind += letter == '\n' ? ' ' : letter;
    }
    return kind;
}

// A loading window counts as waiting only while it is alone on the stack; with another window over
// it there may be something to do.
bool isWaiting() {
    if (Screens::findFirstWindow<LoadingWindow>()) return WindowManager::instance()->stack.getObjects().size() == 1;
    const ServerConnection& server = *ServerConnection::instance();
    // Must come before the last line, which takes every state but AUTORISED for waiting.
    if (server.getState() == ConnectionState::LOOP_TIMEOUT) return false;
    return server.getState() != ConnectionState::AUTORISED || server.isAwaitingAnswer();
}

// Plays one role in step with the stage. Since endFrame() is the robot's pace, reports and cues
// are exchanged inside the robot's steps and waits, and the roles read like plain scripts.
class Actor {
public:
    Actor(host::Device& device, int stage) : robot(device), device(device), stage(stage) {
        // The callback holds this object's address, so an Actor must stay where it was made.
        robot.setPace([this] { endFrame(); });
    }

    void playMonkey(unsigned seed);
    void playOwner();
    void playHelper();

    int secondsIdle = 0, secondsAway = 0;

private:
    void endFrame();
    void fightTogether();

    Robot robot;
    host::Device& device;
    const int stage;  // socket
    // Play from the beginning, as the first answer of the stage comes only with the end of a
    // frame.
    Cue cue = Cue::Play;
    // True only between the monkey's return to the hub and the end of the calm.
    bool isAtHome = false;
};

// Nothing after a call runs, not even destructors, so the tally has to be printed here.
[[noreturn]] void leave(int code) {
    tally.print();
    host::exitProcess(code);
}

void Actor::endFrame() {
    const Window* top = WindowManager::instance()->lastStackWindow();
    if (!device.isInBackground()) tally.count("frames, " + (top ? className(typeid(*top)) : "no window"));
    // A player who closes the game has ended the run properly, hence the code 0. The stage gets no
    // report for this frame.
    if (device.isClosed()) {
        tally.count("exits");
        device.stop();
        leave(0);
    }

    Report report = isAtHome ? Report::AtHome : Report::Playing;
    // Waiting outranks being at home, but a game in the background never reports it.
    if (!device.isInBackground() && isWaiting()) report = Report::Waiting;
    // One byte goes out and one comes in, so Report and Cue must each be one byte wide. The next
    // frame starts only after the answer, which keeps the game at the stage's speed; a line that
    // has closed ends the process with 1.
    if (write(stage, &report, 1) != 1 || read(stage, &cue, 1) != 1) leave(1);
    if (cue == Cue::Leave) leave(0);
}

void Actor::playMonkey(unsigned seed) {
    Monkey monkey(robot, seed);
    // The cue changes inside the calls, through endFrame(). A habit that has begun is finished
    // before the monkey turns home, and a new Play after the calm sends him off again.
    for (;;) {
        while (cue == Cue::Play) monkey.doSomething();
        monkey.goToHub();
        tally.count("returns to the hub");
        isAtHome = true;
        while (cue == Cue::CalmDown) robot.frame();
        isAtHome = false;
    }
}

void Actor::playOwner() {
    steps::openPreBattle(robot);
    robot.tap("twoPlayersBtn");
    robot.tap("fightBtn");
    robot.waitFor<BattleSearchWindow>();
    fightTogether();
}

void Actor::playHelper() {
    // Looked up once, before there is a call. The node is already in the hub then, so its presence
    // says nothing, and the wait below goes by the invitation's id.
    const engine::Node& call = *robot.waitFor<HubWindow>().findByName("coopInvite");
    robot.waitUntil("a call", [] { return UserController::instance()->battlesController->getActiveInvite().inviteId; });
    robot.tap(call);
    robot.waitFor<CoopInviteWindow>();
    robot.tap("acceptBtn");
    robot.waitFor<PreBattleHelpWindow>();
    robot.tap("fightBtn");
    fightTogether();
}

void Actor::fightTogether() {
    robot.waitFor<BattleWindow>();
    // The shot comes before any idling or absence, so each player has taken part in the battle.
    steps::shoot(robot);
    robot.wait(secondsIdle);
    if (secondsAway > 0) {
        device.setBackground(true);
        robot.wait(secondsAway);
        device.setBackground(false);
        // Who was away doesn't go on fighting: the battle must have been decided without this
        // player.
        robot.waitFor<BattleResultWindow>();
    }
    const bool won = steps::fightToTheEnd(robot);
    const BattleData& battle = tally.lastBattle;
    // TogetherTest reads these lines by position: own name, partner's name, outcome, report. The
    // partner's name is read from the result window, so this must happen before closeResult().
    std::printf("%s\n%s\n%s\n", UserController::instance()->name.c_str(), robot.read("name").c_str(),
                won ? "victory" : "defeat");
    std::string report = battle.toAmf().dump();
    // The dump has several lines, and the report must stay one line to be found by its position
    // and compared whole.
    std::replace(report.begin(), report.end(), '\n', ' ');
    std::puts(report.c_str());
    steps::closeResult(robot);
    // Leaving at once could cut off what the game still has to tell the server.
    robot.waitForServer();
}

}  // namespace

int main(int argc, char** argv) {
    host::Device::Options options;
    std::string role;
    int stage = -1, seed = 0, secondsIdle = 0, secondsAway = 0;
    const Options commandLine{
        {{"--stage", &stage}, {"--seed", &seed}, {"--idle", &secondsIdle}, {"--away", &secondsAway}},
        {{"--role", &role}, {"--data", &options.data}, {"--home", &options.home}},
        {}};
    // The socket has no default: -1 stays when it isn't given, and is refused here. A missing seed
    // is 0.
    if (!commandLine.parse(argc, argv) || stage < 0 || (role != "monkey" && role != "owner" && role != "helper")) {
        std::fputs(usage, stderr);
        return 2;
    }
    options.width = 702;
    options.height = 1248;
    // Each frame advances the game by the same step, however long it takes to compute.
    options.dt = stageFrameSeconds;
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    setenv("LP_NUM_THREADS", "0", 1);
    setenv("GALLIUM_NOOP", "1", 1);  // everything is drawn, and nothing painted

    // Set before the device exists, so that assertions during the start are counted too.
    QKLog::assertListener = [](const QKLog::AssertReport& report) {
        tally.count("assertions, " + report.at("func") + ": " + kindOf(report.at("message")));
    };
    if (role == "monkey") {  // his line splits messages, and half a second of real time would be minutes of his
        EservTransport::pauseReading = [] { std::this_thread::sleep_for(std::chrono::milliseconds(1)); };
    }
    const RoomClock roomClock(TimeUtils::getTime);
    try {
        const std::unique_ptr<host::Device> device = host::Device::create(options);
        // Sounds take real time, so ours run out of channels. The game reports that, and only a monkey doesn't mind.
        if (role != "monkey") engine::hooks().createAudioBackend = [] { return nullptr; };
        if (!device || !device->start()) leave(1);
        // The C library's generator gets the same seed as the monkey's dice.
        srand48(seed);
        // Must precede the play, or no battle would be counted and lastBattle would stay empty.
        Observer<BattlesProtocol>::add(&tally);
        Actor actor(*device, stage);
        actor.secondsIdle = secondsIdle;
        actor.secondsAway = secondsAway;
        // playMonkey() never returns; otherwise the next line would make a helper of him.
        if (role == "monkey") actor.playMonkey(static_cast<unsigned>(seed));
        role == "owner" ? actor.playOwner() : actor.playHelper();
        leave(0);
    } catch (const std::exception& error) {
        // The tally is still printed after a failure, and the code 1 tells the stage of it.
        std::fprintf(stderr, "%s: %s\n", role.c_str(), error.what());
        leave(1);
    }
}
