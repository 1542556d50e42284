/*
 * Sets up a whole-game test in a fresh temporary folder: servers with their database there, an
 * unseen device with its home there, and a robot that plays on that device. The folder goes when
 * the test ends.
 */
#include "support/GameTest.h"

#include <cstdlib>
#include <filesystem>

namespace {

std::string makeFolder() {
    // mkdtemp replaces the six X in place, so this must be a writable array.
    char name[] = "/tmp/game v1.0 XXXXXX";
    return mkdtemp(name);
}

}  // namespace

GameTest::GameTest() : saves(makeFolder()) { std::filesystem::create_directories(folder); }

GameTest::~GameTest() {
    // The servers end before their database is deleted beneath them.
    servers.reset();
    std::error_code ignored;  // the game's threads may still be writing
    std::filesystem::remove_all(saves, ignored);
}

void GameTest::startServers(const Texts& options) { servers.emplace(folder + "/server.sqlite", options); }

void GameTest::startGame() {
    host::Device::Options options;
    options.width = 540;
    options.height = 960;
    options.data = DEMO_FILES;
    options.home = folder + "/player";
    device = Robot::startUnseen(options);
    const char* pictures = std::getenv("GRAVETIDE_PICTURES");
    robot.emplace(*device, pictures ? pictures : "");
}

GameTest::Texts GameTest::windows() {
    Texts names;
    for (const Window* window : WindowManager::instance()->stack.getObjects()) names.push_back(classNameOf(window));
    return names;
}
