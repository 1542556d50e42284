// The game with a robot in the player's place: a new player's first minutes, without a screen and faster than life.

#include <atomic>
#include <cstdio>
#include <filesystem>

#include "QK/Debug/QKLog.h"
#include "Utils/TimeUtils.h"
#include "robot/Steps.h"
#include "world/Options.h"

namespace {

const char* const usage = R"(usage: robot [OPTION]...
Logs in at GRAVETIDE_AUTH_HOST. Ends with 0 when it has come to the exit and the game has raised no assertion.
  --size WxH, --data DIR, --home DIR   as for the game
  --pictures DIR                       takes a picture of each screen
)";

std::atomic<int> assertions{0};  // from any thread

// The try block spans the whole function, so an exception from the start, the steps or the stop
// ends in one message and status 1. The robot is declared after the device it is built on, and so
// is destroyed before it.
int play(const host::Device::Options& options, const std::string& pictures) try {
    const std::unique_ptr<host::Device> device = Robot::startUnseen(options);
    const double began = TimeUtils::getTime();
    Robot robot(*device, pictures);
    steps::playFirstMinutes(robot);
    device->stop();
    // Whole seconds, cut off rather than rounded: 125.8 is printed as 2 min 5 s.
    const int seconds = static_cast<int>(TimeUtils::getTime() - began);
    std::printf("Played %d min %d s of the game, from its first start to its exit.\n", seconds / 60, seconds % 60);
    // One assertion is enough to fail a run that came to its exit.
    return assertions == 0 ? 0 : 1;
} catch (const std::exception& error) {
    std::fprintf(stderr, "robot: %s\n", error.what());
    return 1;
}

}  // namespace

int main(int argc, char** argv) {
    host::Device::Options options;
    std::string size = "702x1248", pictures;
    const Options commandLine{
        {}, {{"--size", &size}, {"--data", &options.data}, {"--home", &options.home}, {"--pictures", &pictures}}, {}};
    // Both numbers must be read: "702x1248" gives 2, while "702" gives 1 and ends in the usage
    // text, with a status of its own beside the 1 of a failed run.
    if (!commandLine.parse(argc, argv) || std::sscanf(size.c_str(), "%dx%d", &options.width, &options.height) != 2) {
        std::fputs(usage, stderr);
        return 2;
    }
    // Set before play() starts the device, so that assertions during the start count too.
    QKLog::assertListener = [](const QKLog::AssertReport& report) {
        ++assertions;
        std::fprintf(stderr, "robot: assertion in %s, %s: %s\n", report.at("file").c_str(), report.at("func").c_str(),
                     report.at("message").c_str());
    };
    // The device makes the data's folder the current one.
    host::exitProcess(play(options, pictures.empty() ? "" : std::filesystem::absolute(pictures)));
}
