#include <benchmark/benchmark.h>

#include "Battle/Screen/BattleScreenTest.h"
#include "host/SdlView.h"

// A frame of a full field may cost an eighth of one at 60 Hz: 2.1 ms. The frame in which a late command has five
// minutes of battle built anew, with all their views, must fit into one: 16.7 ms. Run it from the repository's root.
// The driver paints nothing, as that is a graphics card's work; with GALLIUM_NOOP=0 it does, and takes minutes.

using namespace engine;

namespace {

constexpr float FRAME = 1.f / 60;

// Two players whom nothing kills, against so many lasting mobs in each row, and a pick-up cell.
class Fight : public BattleScreenTest {
public:
    explicit Fight(int mobsInRow) {
        setenv("SDL_VIDEODRIVER", "offscreen", 1);
        setenv("GALLIUM_NOOP", "1", 0);
        static const RefPtr<GLView> view(host::SdlView::create("benchmark", 702, 1248));
        director->setGLView(view);
        view->setDesignResolutionSize(702, 1248, 0);

        std::vector<Amf> waves;
        for (int row = 0; row < 200; ++row) {
            std::vector<std::pair<int, int>> mobs;
            for (int i = 0; i < mobsInRow; ++i) mobs.emplace_back(BONELET + (row + i) % 5, 1);
            const int cells[] = {1, 3, 4, 6, 7};
            waves.push_back(mobsInRow > 0 ? wave(mobs, {cells[row % 5]}) : wave({}));
        }
        start(waves, [](BattleInitParams& params) {
            params.player1.stats.hp = 1 << 30;
            params.player1.stats.bulletsNum = 10;
            params.player1.stats.bulletPower = 2;
            addPartner(params);
        });
    }

    void frame() {
        if (self().canAttack()) shootAt({static_cast<float>(model().time / 16 % 7) + 0.5f, 4});
        step(1, FRAME);
    }
    void playUntil(int seconds) {
        while (model().time < seconds * 1000) frame();
    }
    void rebuild() { battle()->recreateModel_DEBUG(); }

    void measuredFrame(benchmark::State& state) {
        frame();
        const auto add = [&](const char* name, size_t count) {
            state.counters[name].flags = benchmark::Counter::kAvgIterations;
            state.counters[name].value += static_cast<double>(count);
        };
        add("draw calls", director->getRenderer()->getDrawnBatches());
        add("mobs", model().mobsManager->getMobs().size());
        add("bullets", model().bulletsManager->getBullets().size());
    }

private:
    void TestBody() override {}
};

void frame(benchmark::State& state, int mobsInRow) {
    Fight fight(mobsInRow);
    fight.playUntil(80);  // the first row has come all the way down
    for (auto _ : state) fight.measuredFrame(state);
}
BENCHMARK_CAPTURE(frame, empty, 0)->Iterations(3600)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(frame, usual, 2)->Iterations(3600)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(frame, full, 6)->Iterations(3600)->Unit(benchmark::kMicrosecond);

void rebuildFiveMinutes(benchmark::State& state, int mobsInRow) {
    Fight fight(mobsInRow);
    fight.playUntil(300);
    for (auto _ : state) {
        fight.rebuild();
        fight.measuredFrame(state);
    }
}
BENCHMARK_CAPTURE(rebuildFiveMinutes, usual, 2)->Iterations(60)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(rebuildFiveMinutes, full, 6)->Iterations(60)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
