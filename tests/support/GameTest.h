#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "robot/Steps.h"
#include "start/Servers.h"

// The real game in the test's process, the real servers beside it, and a robot to play. Library test_whole_game.
//
//     startServers({"--veterans"});
//     startGame();
//     robot->waitFor<HubWindow>();
//
// With GRAVETIDE_PICTURES=FOLDER in the environment, the robot's pictures go there.
class GameTest : public testing::Test {
protected:
    using Texts = std::vector<std::string>;

    GameTest();
    ~GameTest() override;

    void startServers(const Texts& options = {});
    void startGame();        // once in a test
    static Texts windows();  // their classes, from the bottom up

    // Holds the server's database and the game's home as ./run lays them out, below a name with a blank and a dot.
    const std::string saves;
    const std::string folder = saves + "/robot";

    std::optional<Servers> servers;
    std::unique_ptr<host::Device> device;
    std::optional<Robot> robot;
};
