// From the start of the process to a hub that takes a finger, in real time and against the servers as programs: on a
// new device, and on one that has the user and the admin data. Each start is this program once more.

#include <benchmark/benchmark.h>

#include <chrono>
#include <cstdio>
#include <ctime>

#include "UI/Hub/HubWindow.h"
#include "robot/Robot.h"
#include "start/Servers.h"
#include "support/Folder.h"

namespace {

// Seconds that the game waits on purpose, however fast the machine is.
constexpr double sendingWait = 0.5;     // the authorisation leaves with the first turn of the send loop
constexpr double registrationWait = 1;  // between the login that an unknown device is refused and its registration

int playUntilHub(const char* home) {
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    host::Device::Options options;
    options.width = 702;
    options.height = 1248;
    options.data = DEMO_FILES;
    options.home = home;
    const std::unique_ptr<host::Device> device = host::Device::create(options);
    if (!device || !device->start()) return 1;
    Robot robot(*device);  // it has one pixel painted, since the rest is a graphics card's work
    robot.waitFor<HubWindow>();
    robot.frame();
    std::printf("%f\n", static_cast<double>(std::clock()) / CLOCKS_PER_SEC);
    std::fflush(stdout);
    robot.wait(0.5);  // for what it still writes to its files
    return 0;
}

struct Seconds {
    double passed = 0;
    double computed = 0;  // by all threads, also while the game waits; a busy machine hardly changes this one
};

Seconds timeToHub(const std::string& home, benchmark::State& state) {
    const auto began = std::chrono::steady_clock::now();
    Program game({"/proc/self/exe", "--play", home});
    const std::vector<std::string> said = game.read();
    const std::chrono::duration<double> passed = std::chrono::steady_clock::now() - began;
    if (game.wait() == 0 && !said.empty()) return {passed.count(), std::stod(said[0])};
    state.SkipWithError("the game did not get to the hub");
    return {};
}

void start(benchmark::State& state, bool isFirst) {
    const Folder folder;
    const Servers servers(folder.path + "server.sqlite", {"--veterans"});  // a beginner starts in a battle
    const double waits = isFirst ? registrationWait + sendingWait : sendingWait;
    int devices = 0;
    const auto note = [&](const char* counter, double seconds) {
        state.counters[counter].value += seconds * 1000 / static_cast<double>(state.max_iterations);
    };
    for (auto _ : state) {
        const std::string home = folder.path + std::to_string(++devices);
        if (!isFirst) timeToHub(home, state);
        const Seconds seconds = timeToHub(home, state);
        state.SetIterationTime(seconds.passed);
        note("waits_ms", waits);
        note("work_ms", seconds.passed - waits);
        note("cpu_ms", seconds.computed);
    }
}
BENCHMARK_CAPTURE(start, first, true)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(3);
BENCHMARK_CAPTURE(start, second, false)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(3);

}  // namespace

int main(int argc, char** argv) {
    if (argc == 3 && argv[1] == std::string("--play")) host::exitProcess(playUntilHub(argv[2]));
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
