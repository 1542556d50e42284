#include <benchmark/benchmark.h>

#include "Battle/TestGame.h"

// Co-op battles are built anew whenever a command comes late, so five minutes of the busiest battle must be played
// again within one frame: below 0.9 microseconds a step.

namespace {

// Mobs that fill the field from row `lowest` to the top, of all small kinds.
void fill(Fight& fight, int lowest) {
    const int articles[] = {1, 2, 3, 1, 4, 2, 1, 7, 2, 1};
    const QKVec2<int> size = fight.model->arenaCellsSize();
    for (int y = lowest; y < size.y; ++y) {
        for (int x = 0; x < size.x; ++x) fight.addMob(articles[(x + 3 * y) % 10], {x, y});
    }
}

List waves(int count) {
    List list;
    for (int i = 0; i < count; ++i) list.push_back(TestGame::wave({{1, 4}, {2, 3}, {3, 1}, {4, 1}, {7, 1}}));
    return list;
}

// Everybody shoots as soon as he can, each time elsewhere.
void shoot(Fight& fight, std::vector<BattlePlayerCommand>* log = nullptr) {
    for (const auto& entry : fight.model->getPlayers()) {
        BattlePlayer& player = *entry.second;
        if (!player.canAttack()) continue;
        BattlePlayerCommand command = fight.command(player.id, fight.model->time + 16);
        static_cast<BattleCommandHeader&>(command.attack) = command;
        command.attack.position = player.position;
        command.attack.aimStart = {player.position, 0.5};
        command.attack.aimDir = {Fix16(fight.model->time / 16 * 37 % 200 - 100) / 100, 1};
        fight.model->playersManager->performCommand(command);
        if (log) log->push_back(command);
    }
}

void report(benchmark::State& state, double steps) {
    state.counters["per_step"] =
        benchmark::Counter(steps, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void steps(benchmark::State& state, int lowestRow, bool shooting) {
    TestGame game;
    game.set({{"turnDuration", 1000000000}});
    List mobs;
    for (int id : {1, 2, 3, 4, 7}) mobs.push_back(TestGame::mob(id, "LOOSER", 1 << 30));  // they stay
    deliver("mobs", mobs);
    Fight fight({}, 2);
    fight.ear.reset();
    if (lowestRow > 0) fill(fight, lowestRow);
    for (auto _ : state) {
        if (shooting) shoot(fight);
        fight.step();
    }
    report(state, 1);
}
BENCHMARK_CAPTURE(steps, idle, 0, false);
BENCHMARK_CAPTURE(steps, idle_full_field, 2, false);
BENCHMARK_CAPTURE(steps, empty_field, 0, true);
BENCHMARK_CAPTURE(steps, usual_field, 8, true);
BENCHMARK_CAPTURE(steps, full_field, 2, true);

void busyFiveMinutes(benchmark::State& state) {
    TestGame game;
    // So strong that the field stays full, and players whom nothing kills
    game.set({{"arenaWidth", 10}, {"arenaHeight", 11}});
    deliver("mobs", List{TestGame::mob(1, "LOOSER", 300), TestGame::mob(2, "SOLDIER", 500), TestGame::shooter(3, 4),
                         TestGame::healer(4, 100, 1, 1), TestGame::inspirer(7, 1, 1)});
    BattlePlayerInfo one = TestGame::player(1);
    BattlePlayerInfo two = TestGame::player(2);
    one.stats.hp = two.stats.hp = 1 << 30;
    const auto params = BattleModelInitParams::createForCoop(one, two, Encounter(waves(60)), 1);
    constexpr int STEPS = 5 * 60 * 1000 / 16;

    std::vector<BattlePlayerCommand> commands;
    Fight live(params);
    live.ear.reset();
    size_t mobs = 0, bullets = 0;
    for (int i = 0; i < STEPS; ++i) {
        shoot(live, &commands);
        live.step();
        mobs += live.model->mobsManager->getMobs().size();
        bullets += live.model->bulletsManager->getBullets().size();
    }
    state.counters["mobs"] = double(mobs) / STEPS;
    state.counters["bullets"] = double(bullets) / STEPS;
    state.counters["commands"] = double(commands.size());

    uint64_t hash = 0;
    for (auto _ : state) {
        BattleModel model;
        model.init(params);
        for (const BattlePlayerCommand& command : commands) model.playersManager->performCommand(command);
        model.updateTo(STEPS * 16);
        hash = model.stateHash();
    }
    if (hash != live.model->stateHash()) state.SkipWithError("the replay differs");
    report(state, STEPS);
}
BENCHMARK(busyFiveMinutes)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
