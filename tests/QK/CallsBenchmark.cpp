/*
 * Measures what it costs to construct a call target, to create and call a functor, to tick a call
 * manager and to notify observers. The last two set up their targets or listeners once before the
 * loop, with the count taken from the benchmark argument, so only the tick or the notification
 * itself is timed.
 */
#include <benchmark/benchmark.h>

#include <deque>

#include "QK/QKCallManager/QKCallManager.h"
#include "QK/QKLocalObserver/QKNotifier.h"

// A battle ticks its own call manager in every step and notifies all the time, mostly with little or nothing to call.

namespace {

struct Target : QKCallableProtocol {
    int calls = 0;
    void update(float) { ++calls; }
};

struct MobProtocol : QKObserverProtocol {
    virtual void moved(int mob) = 0;
};

struct Listener : MobProtocol {
    int sum = 0;
    void moved(int mob) override { sum += mob; }
};

void constructTarget(benchmark::State& state) {
    for (auto _ : state) {
        Target target;
        benchmark::DoNotOptimize(target);
    }
}
BENCHMARK(constructTarget);

void createFunctor(benchmark::State& state) {
    Target target;
    for (auto _ : state) benchmark::DoNotOptimize(QKFuncCreate(&target, &Target::update));
}
BENCHMARK(createFunctor);

void callFunctor(benchmark::State& state) {
    Target target;
    const auto functor = QKFuncCreate(&target, &Target::update);
    for (auto _ : state) functor(1);
}
BENCHMARK(callFunctor);

void tick(benchmark::State& state, float interval) {
    QKCallManager manager;
    // The functors hold addresses of these elements. The deque gets its full size here and never
    // grows, so the addresses stay valid for the whole loop.
    std::deque<Target> targets(state.range(0));
    for (Target& target : targets) manager.schedule(QKFuncCreate(&target, &Target::update), interval, 0);
    for (auto _ : state) manager.tick(1);
}
// Steps of 1 don't come near an interval of 1e30, so these runs time ticks with nothing due. With
// an interval of 1, every step spans a whole interval.
BENCHMARK_CAPTURE(tick, waiting, 1e30f)->Arg(0)->Arg(1)->Arg(100);
BENCHMARK_CAPTURE(tick, firing, 1)->Arg(1)->Arg(100);

void notify(benchmark::State& state) {
    QKNotifier notifier;
    std::deque<Listener> listeners(state.range(0));
    for (Listener& listener : listeners) notifier.addObserver<MobProtocol>(&listener);
    for (auto _ : state) notifier.notify(&MobProtocol::moved, 3);
}
BENCHMARK(notify)->Arg(0)->Arg(1)->Arg(100);

}  // namespace

BENCHMARK_MAIN();
