// From the start of the process to a hub that takes a finger, in real time and against the servers as programs: on a
// new device, and on one that has the user and the admin data. Each start is this program once more.

#include <benchmark/benchmark.h>

#include <chrono>
#include <cstdio>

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
    std::puts("hub");
    std::fflush(stdout);
    robot.wait(0.5);  // for what it still writes to its files
    return 0;
}

double secondsToHub(const std::string& home, benchmark::State& state) {
    const auto began = std::chrono::steady_clock::now();
    Program game({"/proc/self/exe", "--play", home});
    const bool arrived = !game.read().empty();
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - began;
    if (game.wait() != 0 || !arrived) state.SkipWithError("the game did not get to the hub");
    return time.count();
}

void start(benchmark::State& state, bool isFirst) {
    const Folder folder;
    const Servers servers(folder.path + "server.sqlite", {"--veterans"});  // a beginner starts in a battle
    const double waits = isFirst ? registrationWait + sendingWait : sendingWait;
    double work = 0;
    int devices = 0;
    for (auto _ : state) {
        const std::string home = folder.path + std::to_string(++devices);
        if (!isFirst) secondsToHub(home, state);
        const double seconds = secondsToHub(home, state);
        state.SetIterationTime(seconds);
        work += seconds - waits;
    }
    state.counters["waits_ms"] = waits * 1000;
    state.counters["work_ms"] = {work * 1000, benchmark::Counter::kAvgIterations};
}
BENCHMARK_CAPTURE(start, first, true)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(3);
BENCHMARK_CAPTURE(start, second, false)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(3);

}  // namespace

int main(int argc, char** argv) {
    if (argc == 3 && argv[1] == std::string("--play")) host::exitProcess(playUntilHub(argv[2]));
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
