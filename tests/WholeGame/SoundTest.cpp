/*
 * Plays the game against local servers while SDL writes the sound to a file instead of a device.
 * The test passes as soon as that file holds a byte other than zero, and fails if the game ends
 * first.
 */
#include <gtest/gtest.h>
#include <poll.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <iterator>

#include "start/Servers.h"
#include "support/Folder.h"

namespace {

bool holdsSound(const std::string& recording) {
    std::ifstream file(recording, std::ios::binary);
    return std::any_of(std::istreambuf_iterator<char>(file), {}, [](char byte) { return byte != 0; });
}

TEST(Sound, OfTheGameReachesTheDevice) {
    const Folder folder;
    const std::string recording = folder.path + "sound.raw";
    setenv("SDL_AUDIODRIVER", "disk", 1);
    setenv("SDL_DISKAUDIOFILE", recording.c_str(), 1);
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    const Servers servers(folder.path + "server.sqlite", {"--veterans"});

    const char* const frames = "20000";  // more than five minutes: the music starts with the hub
    Program game(
        {GRAVETIDE, "--size", "351x624", "--data", DEMO_FILES, "--home", folder.path + "home", "--frames", frames});
    // Each pass waits up to 20 ms for output and reads it away; an empty read means that the game
    // has ended.
    for (pollfd output{game.getOutput(), POLLIN, 0}; !holdsSound(recording);) {
        ASSERT_FALSE(poll(&output, 1, 20) > 0 && game.read().empty()) << "it has ended in silence";
    }
}

}  // namespace
