// Nothing that a finger or a line can do brings the game down or shuts it in. For a longer run, or other seeds:
//
//     MONKEY_ROUNDS=100 MONKEY_SEED=7 build/asan/tests/WholeGame/whole_game_test --gtest_filter='*Monkeys*'
//
// A seed fixes what is tried, but not how threads and processes take turns: a fault may need several runs to show
// again.

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <random>

#include "WholeGame/Stage.h"

using namespace std::chrono_literals;

namespace {

constexpr int framesPerRound = 2500;

int setting(const char* variable, int otherwise) {
    const char* value = std::getenv(variable);
    return value ? std::atoi(value) : otherwise;
}

// Two monkeys who can meet. In each round they and the lines run wild; then the lines are good, and both must get to
// the hub.
class Rampage {
public:
    Rampage(demo::NewUsers newUsers, unsigned seed) : stage(newUsers, seed), dice(seed) {
        for (Stage::Actor*& monkey : monkeys) {
            monkey = &stage.add({"--role", "monkey", "--seed", std::to_string(below(1'000'000))});
        }
    }

    void play(int rounds) {
        for (int round = 0; round < rounds && !testing::Test::HasFailure(); ++round) {
            runWild();
            calmDown();
            stage.giveEnergy();
        }
        stage.dismissActors();
        for (const Stage::Actor* monkey : monkeys) EXPECT_EQ(monkey->exitCode, 0);
        printCounts();
    }

private:
    int below(int limit) { return static_cast<int>(dice() % static_cast<unsigned>(limit)); }
    std::array<FaultyLink*, 3> lines() { return {&stage.httpLine, &stage.gameLine, &stage.roomLine}; }

    bool frame(Cue cue) {  // false: a game has gone down, or its monkey has found no way out
        stage.frame(cue);
        for (Stage::Actor* monkey : monkeys) {
            if (!monkey->hasLeft()) continue;
            EXPECT_EQ(monkey->exitCode, 0);
            if (monkey->exitCode == 0) monkey->enter();  // it was the exit window
        }
        return !testing::Test::HasFailure();
    }

    void runWild() {
        stage.patience = 20ms;  // an answer that comes too late is one more fault
        for (int left = framesPerRound; left > 0 && frame(Cue::Play); --left) {
            if (below(150) == 0) changeWeather();
        }
    }

    void changeWeather() {
        if (below(2) == 0) mendAll();  // or the troubles go on, some for longer than the game tries to reconnect
        FaultyLink& line = *lines()[below(3)];
        switch (below(12)) {
            case 0:
            case 1:
                ++counts["cuts"];
                return line.cut();
            case 2:
                ++counts["stalls"];
                return line.stall(below(40));
            case 3:
                ++counts["spells of a bad line"];
                line.faults = {&line == &stage.httpLine ? 5000 : 500, 8};
                return;
            case 4:
                ++counts["restarts of the server"];
                stage.stopGameServer();
                if (below(2) == 0) stage.startGameServer();
                return;
        }
    }

    void mendAll() {
        stage.startGameServer();
        for (FaultyLink* line : lines()) line->faults = {};
    }

    void calmDown() {
        mendAll();
        for (FaultyLink* line : lines()) line->stall(0);
        const auto isAtHome = [](const Stage::Actor* monkey) { return monkey->report == Report::AtHome; };
        while (frame(Cue::CalmDown) && !std::all_of(monkeys.begin(), monkeys.end(), isAtHome)) {
            // Answers that the troubles have swallowed cost little; a slow machine gets its time.
            stage.patience += 2ms;
        }
    }

    void printCounts() {
        for (const Stage::Actor* monkey : monkeys) {
            for (const std::string& line : monkey->said) {
                const std::string what = line.substr(line.find(' ') + 1);
                counts[what] += std::stoi(line);
                if (what.rfind("frames", 0) == 0) counts["frames"] += std::stoi(line);
            }
        }
        for (const auto& [what, number] : counts) std::printf("%9d %s\n", number, what.c_str());
    }

    Stage stage;
    std::mt19937 dice;
    std::array<Stage::Actor*, 2> monkeys{};  // the stage's
    std::map<std::string, int> counts;
};

class Monkeys : public testing::TestWithParam<int> {
protected:
    static void rampage(demo::NewUsers newUsers) {
        const auto seed = static_cast<unsigned>(setting("MONKEY_SEED", 0) * 10 + GetParam());
        Rampage(newUsers, seed).play(setting("MONKEY_ROUNDS", 1));
    }
};

TEST_P(Monkeys, InTheTutorial) { rampage(demo::NewUsers::Beginners); }

TEST_P(Monkeys, AfterTheTutorial) { rampage(demo::NewUsers::Veterans); }

INSTANTIATE_TEST_SUITE_P(Seeds, Monkeys, testing::Values(1, 2));

}  // namespace
