// What ./run starts: the servers, and the game in front of them. When the game has ended, so have the servers.

#include <fcntl.h>
#include <sys/file.h>

#include <cerrno>
#include <cstdio>
#include <exception>
#include <filesystem>
#include <list>
#include <string>
#include <system_error>
#include <vector>

#include "host/SdlView.h"
#include "start/Servers.h"

namespace {

namespace fs = std::filesystem;
using Words = std::vector<std::string>;

const char* const usage = R"(usage: start game|coop|dev|robot FOLDER [OPTION]...
Each way to play keeps its players in a folder of its own below FOLDER. The options are the game's.
)";

// One window of the game.
struct Seat {
    const char* name;
    Words options;
};

struct Setting {
    Words serverOptions;
    std::vector<Seat> seats;
};

Words gameCommand(const char* program, const fs::path& home, const Words& options) {
    Words command{program, "--size", "702x1248", "--data", DEMO_FILES, "--home", home};
    command.insert(command.end(), options.begin(), options.end());
    return command;
}

// Makes the folder, and keeps everybody else out of it until this process has ended, however it ends. The lock is on
// the folder itself, so no file is left behind; and the programs that we start don't inherit it, or a browser that the
// game has opened would hold it, too.
void occupy(const fs::path& folder) {
    fs::create_directories(folder);
    const int descriptor = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (descriptor >= 0 && flock(descriptor, LOCK_EX | LOCK_NB) == 0) return;
    if (errno == EWOULDBLOCK) throw std::runtime_error("another game is running in " + folder.string());
    throw std::system_error(errno, std::generic_category(), folder.string());
}

int play(const Setting& setting, const fs::path& folder, const Words& options) {
    occupy(folder);
    const Servers servers(folder / "server.sqlite", setting.serverOptions);
    std::list<Program> games;
    for (Seat seat : setting.seats) {
        seat.options.insert(seat.options.end(), options.begin(), options.end());
        games.emplace_back(gameCommand(GRAVETIDE, folder / seat.name, seat.options));
    }
    std::printf("The mouse is your finger, Esc is Back. Progress is kept in %s\n", folder.c_str());
    std::fflush(stdout);

    int result = 0;
    for (Program& game : games) {
        if (const int code = game.wait(); code != 0) result = code;
    }
    return result;
}

int letRobotPlay(const fs::path& folder, Words options) {
    occupy(folder);
    for (const fs::path& old : fs::directory_iterator(folder)) fs::remove_all(old);  // it is a new player each time
    const Servers servers(folder / "server.sqlite");
    options.insert(options.begin(), {"--pictures", folder / "pictures"});
    Program robot(gameCommand(ROBOT, folder / "player", options));
    for (Words lines; !(lines = robot.read()).empty();) {
        for (const std::string& line : lines) std::puts(line.c_str());
        std::fflush(stdout);
    }
    return robot.wait();
}

int start(const std::string& what, const fs::path& saves, const Words& options) {
    if (what == "robot") return letRobotPlay(saves / "robot", options);

    Setting setting{{}, {{"player", {}}}};
    if (what == "coop") {
        setting = {{"--veterans"}, {{"left", {"--place", "left"}}, {"right", {"--place", "right"}}}};
    } else if (what == "dev") {
        setting.serverOptions = {"--admins", "--enable-asserts", "--enable-log"};
    } else if (what != "game") {
        std::fputs(usage, stderr);
        return 2;
    }
    if (host::SdlView::hasScreen()) return play(setting, saves / what, options);

    if (what != "game") {
        std::fputs("There is no screen to open a window on.\n", stderr);
        return 2;
    }
    std::puts("There is no screen, so a robot plays a new player's first minutes.");
    std::fflush(stdout);
    return letRobotPlay(saves / "robot", options);
}

}  // namespace

int main(int argc, char** argv) {
    if (argc < 3) {
        std::fputs(usage, stderr);
        return 2;
    }
    try {
        return start(argv[1], fs::absolute(argv[2]), Words(argv + 3, argv + argc));
    } catch (const std::exception& error) {
        std::fprintf(stderr, "start: %s\n", error.what());
        return 1;
    }
}
