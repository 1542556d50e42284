// Plays one battle: from a seed, and from commands that a simple player makes up or a file holds.

#include <unistd.h>

#include <chrono>
#include <fstream>
#include <iomanip>
#include <iostream>
#include <map>
#include <thread>

#include "Battle/Model/Directors/BattleDirector.h"
#include "Battle/Model/Players/BattlePlayersManager.h"
#include "QK/AMF/Amf.h"
#include "QK/Debug/QKLog.h"
#include "engine/Files.h"
#include "world/AutoPlayer.h"
#include "world/CommandLog.h"
#include "world/DemoGame.h"
#include "world/FieldView.h"
#include "world/Options.h"

namespace {

const char* const USAGE = R"(play [options]: plays one battle and shows it
  --seed N         another battle
  --players 2      two players together
  --speed N        so many times faster than a person plays; 0: at once, without pictures
  --commands FILE  plays the commands of the file instead of making them up
  --record FILE    writes the commands that were played
  --log            prints the battle log
  --hashes FILE    writes a hash of the whole state after each step
  --check FILE     compares the state after each step with such a file
  --data DIR       other game data
)";

const int STEP = 16;                    // ms
const int THINKING_TIME = 100;          // ms from a decision to its effect
const int LONGEST_BATTLE = 15 * 60000;  // ms; nobody wins or loses any more then

struct Settings {
    int seed = 1;
    int players = 1;
    int speed = 5;
    bool log = false;
    std::string commands, record, hashes, check;
    std::string data = "demo/data";
};

bool parse(int argc, char** argv, Settings& settings) {
    const Options options{{{"--seed", &settings.seed}, {"--players", &settings.players}, {"--speed", &settings.speed}},
                          {{"--commands", &settings.commands},
                           {"--record", &settings.record},
                           {"--hashes", &settings.hashes},
                           {"--check", &settings.check},
                           {"--data", &settings.data}},
                          {{"--log", &settings.log}}};
    // The options point into the settings, so one that is not given leaves its default. Any number
    // of players but 1 or 2 is refused like an unknown option.
    return options.parse(argc, argv) && (settings.players == 1 || settings.players == 2);
}

void startLog() {
    engine::FileUtils::getInstance()->setWritablePath("build/log/");
    QKLog::initQKLogFileStream("");
    QKLog::enableLogging = true;
    QKLog::enableLoggingToConsole = true;
}

BattleModelInitParams makeParams(const Settings& settings) {
    return settings.players == 2
               ? BattleModelInitParams::createForCoop(DemoGame::player(0), DemoGame::player(1), DemoGame::encounter(),
                                                      settings.seed)
               : BattleModelInitParams::createForCampaign(DemoGame::player(0), DemoGame::encounter(), settings.seed);
}

bool isOver(const BattleModel& battle) {
    // The limit of 900000 ms ends a battle that would otherwise keep the main loop running for
    // ever.
    return battle.director->state == BattleState::FINISHED || battle.time >= LONGEST_BATTLE;
}

// The picture of a running battle: over the last one in a terminal, a new one each turn in a file.
class Screen {
public:
    explicit Screen(int speed) : speed(speed) {}

    void show(const BattleModel& battle) {
        // Speed 0 has to leave before the remainder below, which would divide by zero.
        if (speed == 0) return;
        if (!terminal) {
            if (battle.director->turnNum != lastTurn) std::cout << drawField(battle, false) << "\n";
            // Every step comes through here, but a file gets a picture only when the turn number
            // has changed.
            lastTurn = battle.director->turnNum;
        } else if (battle.time % (STEP * speed) == 0) {
            // At speed 5 this is reached once in 80 ms of battle and then sleeps 16 ms, which
            // makes the battle five times as fast. The first picture clears the terminal; later
            // ones only move the cursor home and draw over the last, which avoids flicker.
            std::cout << (started ? "\033[H" : "\033[2J\033[H") << drawField(battle, true) << std::flush;
            started = true;
            std::this_thread::sleep_for(std::chrono::milliseconds(STEP));
        }
    }

private:
    const int speed;
    const bool terminal = isatty(STDOUT_FILENO);
    bool started = false;
    int lastTurn = -1;
};

// The state after each step, as lines "<time> <hash>".
class Witness {
public:
    explicit Witness(const Settings& settings) {
        if (!settings.hashes.empty()) out.open(settings.hashes);
        if (!settings.check.empty()) expected.open(settings.check);
        // Only a file that was asked for can fail. The caller looks at this before the battle
        // starts.
        failed = (!settings.hashes.empty() && !out) || (!settings.check.empty() && !expected);
        if (failed) std::cerr << "can't open the file of hashes\n";
    }

    void see(const BattleModel& battle) {
        if (!out.is_open() && !expected.is_open()) return;
        std::ostringstream line;
        // The time goes out before the stream turns to hexadecimal, so it stays decimal. The hash
        // is padded to 16 digits, so equal states give equal text and whole lines can be compared.
        line << battle.time << ' ' << std::hex << std::setfill('0') << std::setw(16) << battle.stateHash();
        if (out.is_open()) out << line.str() << '\n';
        std::string other;
        // After the first difference nothing more is compared, as every later state would probably
        // differ too; the hashes are still written. A file that ends before the battle does counts
        // as a difference.
        if (failed || !expected.is_open() || (std::getline(expected, other) && other == line.str())) return;
        failed = true;
        std::cerr << "the battles part at " << line.str() << ", expected " << other << "\n";
    }

    // Set by a file that can't be opened or by the first difference, and never cleared. It also
    // decides the exit code.
    bool failed = false;

private:
    std::ofstream out;
    std::ifstream expected;
};

void printResult(const BattleModel& battle) {
    bool won = false;
    // One living player is enough, but only in a battle that has finished: one that was stopped at
    // the time limit counts as lost, even with everybody alive.
    for (const auto& [id, player] : battle.getResult().players) won |= player.alive;
    won &= battle.director->state == BattleState::FINISHED;
    std::cout << (won ? "The gate holds" : "The gate has fallen") << " after " << battle.time / 1000 << " seconds and "
              << battle.director->turnNum << " turns.\n";
}

// A battle is nothing but its seed and its commands: played again from them, in one go, it must end the same.
bool playAgain(const BattleModel& battle, const BattleModelInitParams& params,
               const std::vector<BattlePlayerCommand>& commands) {
    BattleModel again;
    again.init(params);
    // In the first battle the made-up commands came in between the steps; here all of them are
    // handed over before the first one, and the time is covered by a single call. Equal hashes
    // therefore show that neither the moment of handing over nor the size of the steps changes the
    // outcome.
    for (const BattlePlayerCommand& command : commands) again.playersManager->performCommand(command);
    const auto start = std::chrono::steady_clock::now();
    again.updateTo(battle.time);
    const std::chrono::duration<double, std::milli> duration = std::chrono::steady_clock::now() - start;
    const bool same = again.stateHash() == battle.stateHash();
    std::cout << "Played again from its " << commands.size() << " commands in " << std::fixed << std::setprecision(1)
              << duration.count() << " ms: " << (same ? "the same battle." : "ANOTHER BATTLE.") << "\n";
    return same;
}

}  // namespace

int main(int argc, char** argv) {
    Settings settings;
    if (!parse(argc, argv, settings)) {
        std::cerr << USAGE;
        return 2;
    }
    if (!DemoGame::load(settings.data)) return 1;
    std::vector<BattlePlayerCommand> commands;
    const bool replay = !settings.commands.empty();
    if (replay && !readCommands(settings.commands, commands)) {
        std::cerr << settings.commands << ": no commands of a battle\n";
        return 1;
    }
    Witness witness(settings);
    if (witness.failed) return 1;
    if (settings.log) startLog();

    // Kept for the second playing at the end, which has to start from the very same parameters.
    const BattleModelInitParams params = makeParams(settings);
    BattleModel battle;
    battle.init(params);
    // Empty unless a file was given. Such a battle gets all its commands now, and the loop below
    // asks no player for more.
    for (const BattlePlayerCommand& command : commands) battle.playersManager->performCommand(command);

    std::vector<AutoPlayer> players;
    for (const auto& [id, player] : battle.getPlayers()) players.emplace_back(id);
    // The battle time before which a player makes no new decision, with the same index as in
    // players.
    std::vector<int> busyUntil(players.size());
    // The log and the pictures would both go to the console. Speed 0 drops the pictures and with
    // them the sleeping, so a logged battle runs at full speed.
    Screen screen(settings.log ? 0 : settings.speed);
    screen.show(battle);
    while (!isOver(battle)) {
        for (size_t i = 0; i < players.size() && !replay; ++i) {
            if (battle.time < busyUntil[i]) continue;
            std::optional<BattlePlayerCommand> command = players[i].decide(battle, THINKING_TIME);
            // Without a decision the player does not become busy and is asked again at the next
            // step.
            if (!command) continue;
            // A command decided at 1600 ms takes effect at 1700; the player decides again from
            // 1716 on, one step later, when its effect is part of the battle it looks at.
            busyUntil[i] = battle.time + THINKING_TIME + STEP;
            battle.playersManager->performCommand(*command);
            commands.push_back(*command);
        }
        battle.update(STEP);
        witness.see(battle);
        screen.show(battle);
    }

    // The second playing would otherwise print the whole log once more.
    QKLog::enableLogging = false;
    printResult(battle);
    const bool same = playAgain(battle, params, commands);
    // Written even when the two playings or the hashes differ, so that such a battle can be played
    // again from the file.
    if (!settings.record.empty() && !writeCommands(settings.record, commands)) {
        std::cerr << "can't write " << settings.record << "\n";
        return 1;
    }
    // A lost battle is no failure: the code tells only whether the states agreed. Wrong options
    // have returned 2 above.
    return same && !witness.failed ? 0 : 1;
}
