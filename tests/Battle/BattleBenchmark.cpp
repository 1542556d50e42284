/*
 * Measures what it costs to replay five minutes of a co-op battle from its recorded commands. A
 * live fight is played first, outside the timed loop, and shoot keeps a copy of each command it
 * issues. The timed loop then builds a new model from the same parameters, hands it those commands
 * and runs it to the same end time. Equal state hashes show that both runs ended alike; otherwise
 * the timing is discarded with an error.
 */
#include <benchmark/benchmark.h>

#include "Battle/TestGame.h"

// Co-op battles are built anew whenever a command comes late, so five minutes of a busy battle must be played again
// within one frame: below 0.9 microseconds a step.

namespace {

// A step is 16 ms, so this is 300000 / 16 = 18750 without remainder, and STEPS * 16 ends the
// replay at the very step where the live fight stopped.
constexpr int STEPS = 5 * 60 * 1000 / 16;

// What comes with every turn besides a pick-up: counts by mob article. The first kind dies soon, the others last.
using Line = std::vector<std::pair<int, int>>;
const Line EMPTY_FIELD{};
const Line USUAL_FIELD{{1, 3}, {3, 1}, {4, 1}};
const Line FULL_FIELD{{1, 3}, {2, 3}, {3, 1}, {4, 1}, {7, 1}};
// The dearest: bullets break through and stay among the mobs for long.
const Line CRUMBLING_FIELD{{1, 5}, {2, 1}, {3, 1}, {4, 1}, {7, 1}};

BattleModelInitParams makeParams(const Line& line, int bulletsInAttack) {
    const Record tough{{"baseHP", 5000}};
    deliver("mobs", List{TestGame::mob(1, "LOOSER", 50), TestGame::mob(2, "SOLDIER", 0) + tough,
                         TestGame::shooter(3, 4) + tough, TestGame::healer(4, 10, 1, 1) + tough,
                         TestGame::inspirer(7, 1, 1) + tough});
    List waves;
    for (int turn = 0; turn < 60; ++turn) {
        const int pickUps[] = {1, 2, 3, 4, 6};
        const Record pickUp{{"choice", "activator"}, {"activatorItem", pickUps[turn % 5]}};
        Amf wave = TestGame::wave(line);
        // An empty line gets no pick-up either, so EMPTY_FIELD leaves the bullets nothing to
        // strike.
        if (!line.empty()) wave["mobs"].add(Record{{"choice", "standart"}, {"cnt", 1}, {"enemyChoice", pickUp}});
        waves.push_back(wave);
    }
    BattlePlayerInfo players[] = {TestGame::player(1), TestGame::player(2)};
    for (BattlePlayerInfo& player : players) {
        player.stats.hp = 1 << 30;  // nothing kills them
        player.stats.bulletsNum = bulletsInAttack;
    }
    return BattleModelInitParams::createForCoop(players[0], players[1], Encounter(waves), 1);
}

// Moves the front height - 2 times before any command is given. The live fight and the replay both
// need it, or they would start from different fields.
void fillField(BattleModel& model) {
    for (int row = 1; row < model.arenaCellsSize().y - 1; ++row) model.director->stepFront_DEBUG();
}

// Everybody shoots as soon as he can, each time elsewhere.
void shoot(Fight& fight, std::vector<BattlePlayerCommand>& commands) {
    for (const auto& entry : fight.model->getPlayers()) {
        BattlePlayer& player = *entry.second;
        if (!player.canAttack()) continue;
        // Stamped one step ahead, because a command for the current time or earlier is late and
        // stops the model.
        BattlePlayerCommand command = fight.command(player.id, fight.model->time + 16);
        // Assigns the header part alone, so the attack carries the same header as the command
        // around it.
        static_cast<BattleCommandHeader&>(command.attack) = command;
        command.attack.position = player.position;
        command.attack.aimStart = {player.position, 0.5};
        // Sweeps x from -1 to 0.99 in hundredths: at 16 ms it is 37 - 100, so -0.63, at 32 ms
        // -0.26. As 37 and 200 share no factor, 200 steps pass before a direction returns.
        command.attack.aimDir = {Fix16(fight.model->time / 16 * 37 % 200 - 100) / 100, 1};
        fight.model->playersManager->performCommand(command);
        commands.push_back(command);
    }
}

struct Counts final : BattleModelProtocol, BattleMobProtocol {
    void bulletLaunched(int, int) override { ++launched; }
    void bulletWithMobCollision(BattleBullet*, BattleMob*) override { ++strikes; }
    void mobDead(int) override { ++deaths; }

    double launched = 0, strikes = 0, deaths = 0;
};

void fiveMinutes(benchmark::State& state, const Line& line) {
    TestGame game;
    const BattleModelInitParams params = makeParams(line, static_cast<int>(state.range(0)));

    std::vector<BattlePlayerCommand> commands;
    Fight live(params);
    live.ear.reset();
    fillField(*live.model);
    Counts counts;
    live.model->context.notifier.addObserver<BattleModelProtocol>(&counts);
    live.model->context.notifier.addObserver<BattleMobProtocol>(&counts);
    double mobs = 0, bullets = 0;
    for (int i = 0; i < STEPS; ++i) {
        if (state.range(0) > 0) shoot(live, commands);
        live.step();
        for (const auto& entry : live.model->mobsManager->getMobs()) mobs += !entry.second->hidden;
        bullets += live.model->bulletsManager->getBullets().size();
    }
    state.counters["mobs"] = mobs / STEPS;
    state.counters["bullets"] = bullets / STEPS;
    state.counters["attacks"] = commands.size();
    state.counters["launched"] = counts.launched;
    state.counters["strikes"] = counts.strikes;
    state.counters["deaths"] = counts.deaths;

    uint64_t hash = 0;
    // Building and destroying the model is timed too, since a late command costs the whole
    // rebuild.
    for (auto _ : state) {
        BattleModel model;
        model.init(params);
        fillField(model);
        // All commands go in before time moves, so none of them can be late.
        for (const BattlePlayerCommand& command : commands) model.playersManager->performCommand(command);
        model.updateTo(STEPS * 16);
        hash = model.stateHash();
    }
    if (hash != live.model->stateHash()) state.SkipWithError("the replay differs");
    // Inverting the rate gives seconds per step: 16.875 ms an iteration come out as 0.9
    // microseconds.
    state.counters["per_step"] =
        benchmark::Counter(STEPS, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void bursts(benchmark::internal::Benchmark* benchmark) {
    benchmark->ArgName("burst")->Arg(5)->Arg(10)->Unit(benchmark::kMillisecond);
}
// With a burst of 0 shoot is never called, which leaves the cost of the field itself.
BENCHMARK_CAPTURE(fiveMinutes, nobody_shoots, FULL_FIELD)->ArgName("burst")->Arg(0)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(fiveMinutes, empty_field, EMPTY_FIELD)->Apply(bursts);
BENCHMARK_CAPTURE(fiveMinutes, usual_field, USUAL_FIELD)->Apply(bursts);
BENCHMARK_CAPTURE(fiveMinutes, full_field, FULL_FIELD)->Apply(bursts);
BENCHMARK_CAPTURE(fiveMinutes, crumbling_field, CRUMBLING_FIELD)->Apply(bursts);

}  // namespace

BENCHMARK_MAIN();
