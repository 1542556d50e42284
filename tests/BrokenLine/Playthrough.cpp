/*
 * Runs the game, its servers and the partner from one hook, endFrame(), which the robot calls
 * after each frame. While playing, it moves the common clock on by a twentieth of a second.
 * Touches and the line's messages, except pings, go through pass(), which counts them and breaks
 * the line at the chosen place. Unless tapsOn is set, endFrame() then plays further frames itself
 * and so holds the robot back until the line is good or a battle or search is on the screen.
 */
#include "BrokenLine/Playthrough.h"

#include <climits>
#include <thread>

#include "Battle/View/BattleWindow.h"
#include "GameLogic/UserController/UserController.h"
#include "Network/ServerConnection/ServerConnection.h"
#include "System/Launcher.h"
#include "UI/OverBattle/BattleSearchWindow.h"
#include "Utils/TimeUtils.h"

namespace {

constexpr float frameSeconds = 1 / 20.f;  // as long as the robot's
constexpr int framesPerTurn = 4;          // of the game server, the line, and the game's own threads
constexpr double startTime = 1'700'000'000;

// Where things happen without him, he doesn't look away.
bool isBusy() { return Robot::sees<BattleWindow>() || Robot::sees<BattleSearchWindow>(); }

}  // namespace

// Static, because the server takes its clock as a plain function pointer, and a lambda with
// captures couldn't become one.
std::atomic<double> Playthrough::now{startTime};

Playthrough::Playthrough(const World& world, Options given)
    : options(std::move(given)), server(world, options.player, [] { return now.load(); }) {
    setenv("GRAVETIDE_AUTH_HOST", server.host().c_str(), 1);
    setenv("GALLIUM_NOOP", "1", 1);  // everything is drawn, and nothing painted
    host::Device::Options phone;
    phone.width = 702;
    phone.height = 1248;
    phone.data = DEMO_FILES;
    phone.home = world.home;
    device = Robot::startUnseen(phone);
    TimeUtils::wallClock = [] { return now.load(); };

    gameLine.beforeMessage = [this](const std::string& name) { pass(name); };
    player.emplace(*device);
    player->setPace([this] { endFrame(); });
    watchFinger();

    while (!Launcher::instance()->isStarted()) player->frame();
    roomLine.player = std::to_string(UserController::instance()->uid);
    partner.emplace(server, options.partner);
    // Only now may a message take time. While the clock stood still, one due 0.1 s later would
    // never have arrived.
    gameLine.tripTime = 0.1;
    srand48(1);
    isPlaying = true;
}

void Playthrough::watchFinger() {
    engine::TouchListener* listener = engine::TouchListener::create();
    listener->onTouchBegan = [this](engine::Touch*, engine::Event*) {
        isTouching = true;
        pass("a touch of " + classNameOf(WindowManager::instance()->lastStackWindow()));
        return true;
    };
    listener->onTouchEnded = [this](engine::Touch*, engine::Event*) { isTouching = false; };
    // A cancelled touch has to count as ended too, or endFrame() would return early from then on
    // and never wait for the line.
    listener->onTouchCancelled = listener->onTouchEnded;
    engine::Director::getInstance()->getEventDispatcher()->addFixedListener(listener, INT_MIN);
}

void Playthrough::pass(const std::string& messageOrTouch) {
    if (!isPlaying) return;
    // Counts from 0: with a place of 3, three pass and the line breaks before the fourth. The
    // count goes on, so this is true only once.
    const bool breaks = places++ == options.place;
    std::printf("%6.2f %s%s\n", now - startTime, messageOrTouch.c_str(),
                breaks ? "  <- the line breaks before this" : "");
    if (!breaks) return;
    isWaiting = !options.tapsOn;
    options.breakLine(*this);
}

void Playthrough::putPhoneAway(double seconds) {
    awayFrom = now + 1;
    awayUntil = awayFrom + seconds;
}

void Playthrough::endFrame() {
    if (isPlaying && !Launcher::instance()->isStarted()) throw Robot::Stuck("The game starts anew.");
    if (isPlaying) {
        now = now + frameSeconds;
        roomLine.advance(static_cast<int>(frameSeconds * 1000));
        ++frames;
    } else {
        // Login and downloads take real time, and so all clocks stand still.
        std::this_thread::sleep_for(std::chrono::microseconds(100));
    }
    // During login frames stays 0, so this holds at each frame. Later it holds at 4, 8, 12 and so
    // on, five times in a second of game time.
    if (frames % framesPerTurn == 0) {
        server.getSessions().tick();
        if (!device->isInBackground()) gameLine.step();
        if (partner) partner->step();
    }
    // The loops below call endFrame() again. In the background those inner calls end here, so the
    // time away isn't started a second time.
    if (isTouching || device->isInBackground()) return;

    if (now >= awayFrom && now < awayUntil) {
        device->setBackground(true);
        while (now < awayUntil) endFrame();
        device->setBackground(false);
    }
    if (!isWaiting) return;
    // Cleared before the loop, as the inner endFrame() would otherwise start the same waiting
    // again.
    isWaiting = false;
    while (!gameLine.isGood() && !isBusy()) {
        device->frame();
        endFrame();
    }
}

void Playthrough::finish() {
    player->waitFor<Window>();
    player->waitUntil("the server's answers",
                      [&] { return gameLine.isGood() && !ServerConnection::instance()->isAwaitingAnswer(); });
    // From here on the clock stands still again, and pass() neither counts nor breaks anything.
    isPlaying = false;
}
