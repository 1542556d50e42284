#include <csignal>

#include "coop/Program.h"
#include "support/WritableFolder.h"

namespace {

std::string firstLineWith(const std::string& text, Program& program) {
    for (std::vector<std::string> lines; !(lines = program.read()).empty();) {
        for (const std::string& line : lines) {
            if (line.find(text) != line.npos) return line;
        }
    }
    return "";
}

// Its output ends with the last of its servers and players, who write to it, too.
void killAll(Program& program) {
    program.kill(SIGKILL);
    while (!program.read().empty()) {
    }
}

// The player is a robot here. It begins by clearing its folder.
TEST(Start, AFolderHasOneGameUntilThatEndsHoweverItEnds) {
    const WritableFolder saves;
    const std::string folder = saves.path + "robot", picture = folder + "/pictures/01-loading.png";
    const std::vector<std::string> command{"/bin/sh", "-c", "exec \"$0\" robot \"$1\" 2>&1", START, saves.path};

    Program first(command);
    EXPECT_EQ(firstLineWith(folder, first), "  " + picture);
    Program second(command);
    EXPECT_EQ(firstLineWith(folder, second), "start: another game is running in " + folder);
    EXPECT_EQ(second.wait(), 1);
    EXPECT_TRUE(std::filesystem::exists(picture));

    killAll(first);
    Program third(command);
    EXPECT_EQ(firstLineWith(folder, third), "  " + picture);
    killAll(third);
}

}  // namespace
