// Devices as processes of their own, which can be killed.

#include <gtest/gtest.h>
#include <signal.h>

#include <cstdlib>

#include "coop/Program.h"

namespace {

// Reads until a line begins so; false when there are no more.
bool hears(Program& program, const std::string& beginning) {
    for (;;) {
        const std::vector<std::string> lines = program.read();
        if (lines.empty()) return false;
        for (const std::string& line : lines) {
            if (line.compare(0, beginning.size(), beginning) == 0) return true;
        }
    }
}

}  // namespace

TEST(CoopProcesses, SurviveAKilledPartnerAndNoticeAKilledServer) {
    Program server({ROOMD, "--port", "0"});
    const std::vector<std::string> port = server.read();
    ASSERT_EQ(port.size(), 1u);
    setenv("GRAVETIDE_RELAY", ("127.0.0.1:" + port[0]).c_str(), 1);
    Program one({BATTLE_CLIENT, "--player", "1"});
    Program two({BATTLE_CLIENT, "--player", "2"});
    ASSERT_TRUE(hears(one, "state 400 "));
    ASSERT_TRUE(hears(two, "state 400 "));

    two.kill(SIGKILL);
    EXPECT_EQ(two.wait(), 128 + SIGKILL);
    ASSERT_TRUE(hears(one, "state 1200 "));

    server.kill(SIGKILL);
    EXPECT_TRUE(hears(one, "note The battle was broken off"));
    EXPECT_EQ(one.wait(), 1);
}
