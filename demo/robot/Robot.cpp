/*
 * Runs the game from the caller's own thread: waiting, touching and taking a picture all come down
 * to frame(), which handles the device's events, advances the game by one frame and then decides
 * whether to sleep. Nothing happens in the game between two calls, so what a search has found in
 * the scene stays valid until the next frame and should be looked up again after it.
 */
#include "robot/Robot.h"

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <thread>

#include "Battle/ClientBattle.h"
#include "Network/ServerConnection/ServerConnection.h"
#include "QK/QKFormat/QKFmt.h"
#include "System/Launcher.h"
#include "UIExtensions/Windows/Window/FarmWindow.h"
#include "Utils/TimeUtils.h"
#include "engine/Hooks.h"
#include "engine/Label.h"

using namespace engine;

namespace {

constexpr double sendInterval = 0.6;  // seconds that a request may wait before it leaves

bool isWaitingForServer() {
    // A game that is still starting counts as waiting, and so does a connection that is not
    // authorised yet, even if no request is open.
    if (!Launcher::instance()->isStarted()) return true;
    const ServerConnection& server = *ServerConnection::instance();
    return server.getState() != ConnectionState::AUTORISED || server.isAwaitingAnswer();
}

bool isFightingOnline() {
    return ClientBattle::activeBattle && !ClientBattle::activeBattle->getParams().roomName.empty();
}

}  // namespace

std::unique_ptr<host::Device> Robot::startUnseen(host::Device::Options options) {
    // SDL reads these two when it opens video and audio, so they must be set before the device is
    // created.
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    setenv("LP_NUM_THREADS", "0", 1);  // waking the software renderer's threads takes longer than our one pixel
    options.dt = 1 / 20.f;
    std::unique_ptr<host::Device> device = host::Device::create(options);
    // Sounds take real time, and a game that is played faster would run out of channels.
    engine::hooks().createAudioBackend = [] { return nullptr; };
    if (!device || !device->start()) throw std::runtime_error("The game did not start.");
    srand48(1);  // the game has seeded it with the time, and each run would fight other battles
    return device;
}

Robot::Robot(host::Device& device, const std::string& pictureFolder) : device(device), pictureFolder(pictureFolder) {
    lookAway();
}

void Robot::lookAway() { device.getView().setWatched(device.getView().isOnScreen()); }

// --- time

void Robot::frame() {
    const auto began = std::chrono::steady_clock::now();
    const double gameTime = TimeUtils::getTime();
    device.readEvents();
    device.frame();
    // A pace that was set replaces everything below, the waiting for servers included.
    if (pace) return pace();

    // Other programs live in real time, and the game gives up on them by its own.
    const double seconds = TimeUtils::getTime() - gameTime;
    // At 1/20 second a frame, about a dozen frames of waiting still run at full speed. After that
    // each one lasts at least its 50 ms of real time, until nothing is owed any more. An online
    // battle is held to real time from its first frame.
    serverWait = isWaitingForServer() ? serverWait + seconds : 0;
    if (serverWait > sendInterval || isFightingOnline()) {
        std::this_thread::sleep_until(began + std::chrono::duration<double>(seconds));
    }
}

void Robot::wait(double seconds) {
    const double end = TimeUtils::getTime() + seconds;
    while (TimeUtils::getTime() < end) frame();
}

void Robot::waitUntil(const std::string& what, const std::function<bool()>& condition, double patience) {
    const double end = TimeUtils::getTime() + patience;
    // The condition is tested before the clock and before any frame, so one that already holds
    // costs no time.
    while (!condition()) {
        if (TimeUtils::getTime() > end) giveUp(what);
        frame();
    }
}

void Robot::giveUp(const std::string& awaited) {
    // The picture takes one more frame, so the state of the windows in the message is that after
    // the picture.
    takePicture("stuck");
    throw Stuck("Waited in vain for " + awaited + ".\n" + WindowManager::instance()->getWindowManagerState());
}

void Robot::waitForServer() {
    waitUntil("the server's answers", [] { return !isWaitingForServer(); });
}

// --- eyes

Window* Robot::readyWindow() {
    Window* top = WindowManager::instance()->lastStackWindow();
    // A window on top may still be closed to touches: not open yet, not the one that is enabled,
    // still in its opening animation, or with all events switched off.
    if (!top || !top->isOpen() || top != WindowManager::instance()->lastEnabledWindow()) return nullptr;
    if (const auto* popup = dynamic_cast<FarmWindow*>(top); popup && popup->getIsOpening()) return nullptr;
    return Director::getInstance()->getEventDispatcher()->isEnabled() ? top : nullptr;
}

Node* Robot::find(const std::string& name, const Node* root) {
    if (!root) {
        for (const Node* overlay : WindowManager::instance()->getOverlays()) {
            if (Node* found = find(name, overlay)) return found;
        }
        return readyWindow() ? find(name, readyWindow()) : nullptr;
    }
    for (Node* child : root->getChildren()) {
        // Goes depth first and skips a hidden node with everything below it. The root itself is
        // never a result.
        if (!child->isVisible()) continue;
        if (child->getName() == name) return child;
        if (Node* found = find(name, child)) return found;
    }
    return nullptr;
}

Node& Robot::waitForNode(const std::string& name) {
    waitUntil('"' + name + '"', [&] { return find(name); });
    // No frame has run since the condition held, so the second search finds the node again.
    return *find(name);
}

std::string Robot::read(const std::string& labelName) {
    // Throws std::bad_cast when the node is not a label.
    return dynamic_cast<const LabelProtocol&>(waitForNode(labelName)).getString();
}

void Robot::takePicture(const std::string& name) {
    // Without a folder not even the frame is run.
    if (pictureFolder.empty()) return;
    std::filesystem::create_directories(pictureFolder);
    const std::string file = QKFmt("{}/{:02}-{}.png", pictureFolder, ++pictureCount, name);
    bool saved = false;
    EventDispatcher* events = Director::getInstance()->getEventDispatcher();
    // The view is saved once the frame has been drawn. The listener refers to local variables, so
    // it must be removed before this returns.
    EventListener* camera =
        events->addCustomListener(Director::EVENT_AFTER_DRAW, [&](Event*) { saved = device.getView().savePng(file); });
    device.getView().setWatched(true);
    frame();
    lookAway();
    events->removeListener(camera);
    if (!saved) throw std::runtime_error("Can't write " + file);
    std::printf("  %s\n", file.c_str());
    std::fflush(stdout);
}

// --- finger

Vec2 Robot::middleOf(const Node& node) {
    return node.convertToWorldSpace({node.getContentSize().width / 2, node.getContentSize().height / 2});
}

void Robot::tap(const std::string& name) { tap(waitForNode(name)); }

void Robot::tap(Vec2 place) {
    // Press and lift take a frame each, so the game sees the finger down for one frame.
    press(place);
    lift(place);
}

void Robot::touch(EventTouch::Code code, Vec2 place) {
    const Vec2 pixel = Director::getInstance()->convertToUI(place);  // the game makes a point a pixel
    device.touch(code, pixel.x, pixel.y);
    frame();
}

void Robot::back() {
    device.pressBack();
    frame();
}
