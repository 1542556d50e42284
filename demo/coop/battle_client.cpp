// One player of a co-op battle. He meets his partner in a room of the relay, whose address is in GRAVETIDE_RELAY, and
// plays by himself until the battle is decided. What he computed, he prints:
//     state <model time> <hash>    a later line for the same time corrects an earlier one
//     picture <text>               a row of the field; the one without a text ends it
//     result <text>                what everybody must agree on
//     note <text>                  what only this device knows

#include <chrono>
#include <ctime>
#include <iomanip>
#include <iostream>
#include <map>
#include <sstream>
#include <thread>

#include "Battle/ClientBattleBase.h"
#include "Battle/Model/Directors/BattleDirector.h"
#include "Battle/Model/Players/BattlePlayersManager.h"
#include "Battle/Network/BattleNetwork.h"
#include "GameLogic/Battle/BattleSettings.h"
#include "Utils/TimeUtils.h"
#include "world/AutoPlayer.h"
#include "world/DemoGame.h"
#include "world/FieldView.h"
#include "world/Options.h"

namespace {

using Clock = std::chrono::steady_clock;

const char* const USAGE = R"(battle_client [options]: one player of a co-op battle
  --player N     1 or 2; the two differ in nothing else
  --room NAME    where they meet
  --seed N       another battle
  --waves N      only so many of it
  --pictures     prints the field, too
  --data DIR     other game data
)";

const auto FRAME = std::chrono::microseconds(16667);
const auto PICTURE_PERIOD = std::chrono::milliseconds(100);
const int STATE_PERIOD = 400;   // ms of model time
const int LONGEST_DELAY = 400;  // ms from a command to its effect

struct Settings {
    int player = 1;
    int seed = 1;
    int waves = 0;  // all
    bool pictures = false;
    std::string room = "demo";
    std::string data = "demo/data";
};

bool parse(int argc, char** argv, Settings& settings) {
    const Options options{{{"--player", &settings.player}, {"--seed", &settings.seed}, {"--waves", &settings.waves}},
                          {{"--room", &settings.room}, {"--data", &settings.data}},
                          {{"--pictures", &settings.pictures}}};
    return options.parse(argc, argv) && (settings.player == 1 || settings.player == 2);
}

enum class Outcome { Open, Decided, BrokenOff };

// The battle, and who plays it. The dead watch it to its end.
class CoopPlayer final : public ClientBattleBase {
public:
    CoopPlayer(int userId, Outcome& outcome) : player(userId), outcome(outcome) {}
    ~CoopPlayer() override {
        if (outcome == Outcome::Open) outcome = Outcome::BrokenOff;
    }

    void play() {
        const int time = model->time;
        if (model->state != BattleModelState::RUNNING || time < busyUntil) return;
        const std::optional<BattlePlayerCommand> wish = player.decide(*model, 0);
        if (!wish) return;
        busyUntil = time + LONGEST_DELAY;
        if (wish->attack.playerId > 0) {
            attack(wish->playerId, wish->attack.aimStart, wish->attack.aimDir);
        } else if (wish->abil.playerId > 0) {
            abil(wish->abil.slot);
        } else {
            resurrect();
            resurrectAccepted(++rises);  // the game server would say so
        }
    }

    bool hasBegun() const { return model->state != BattleModelState::READY; }

private:
    void finish() override {
        setStopReason(BattleStopReason::Finished);
        printResult();
        outcome = Outcome::Decided;
        destroy(this);
    }

    void printResult() const {
        std::ostringstream alive;
        for (const auto& [id, one] : getResult().modelResult.players) {
            if (one.alive) alive << (alive.tellp() > 0 ? " and " : "") << model->getPlayer(id)->info.name;
        }
        const bool won = alive.tellp() > 0;
        std::cout << "result The gate " << (won ? "holds" : "has fallen") << "; " << (won ? alive.str() : "nobody")
                  << " lived to see it\n"
                  << "note " << network->getReceivedCommands().size() << " commands, " << models - 1
                  << " late, round trip " << network->getRTT(getSelfPlayer()->id) << " ms\n";
    }

    void modelCreated() override {
        ++models;
        model->context.callManager.scheduleEveryFrame(QKFuncCreate(this, &CoopPlayer::onStep));
    }
    void onStep(float) {
        if (model->time % STATE_PERIOD != 0) return;
        const uint64_t hash = model->stateHash();
        uint64_t& told = states[model->time];
        if (told != hash) {
            std::cout << "state " << model->time << ' ' << std::hex << hash << std::dec << "\n";
        }
        told = hash;
    }

    AutoPlayer player;
    Outcome& outcome;   // outlives the battle
    int busyUntil = 0;  // ms of model time, until he has seen what his last command did
    int rises = 0;
    int models = 0;                  // built so far; each but the first for a command that came late
    std::map<int, uint64_t> states;  // told so far, by model time
};

}  // namespace

int main(int argc, char** argv) {
    Settings settings;
    if (!parse(argc, argv, settings)) {
        std::cerr << USAGE;
        return 2;
    }
    if (!DemoGame::load(settings.data)) return 1;
    const BattleSettings& battleSettings = *BattleSettings::instance();
    TimeUtils::serverClock = [] { return static_cast<double>(std::time(nullptr)); };

    Encounter encounter = DemoGame::encounter();
    if (settings.waves > 0 && settings.waves < static_cast<int>(encounter.waves.size())) {
        encounter.waves.erase(encounter.waves.begin() + settings.waves, encounter.waves.end());
    }
    BattleInitParams params = BattleInitParams::createForCoop(1, DemoGame::player(0), DemoGame::player(1), 1, encounter,
                                                              settings.room, TimeUtils::serverTime(), settings.seed);
    params.selfPlayerId = (settings.player == 1 ? params.player1 : params.player2).id;

    Outcome outcome = Outcome::Open;
    auto* battle = new CoopPlayer(params.selfPlayerId, outcome);
    battle->init(params);
    // The game server ends what doesn't begin in time, or takes too long.
    const auto start = Clock::now();
    const std::chrono::seconds beginLimit(battleSettings.getOpponentAwaitCooldown() +
                                          battleSettings.getCoopPreparingTime());
    const std::chrono::seconds endLimit(battleSettings.getCoopFightMaxDiration());
    auto lastFrame = start;
    auto lastPicture = start;
    while (outcome == Outcome::Open) {
        std::this_thread::sleep_until(lastFrame + FRAME);
        const auto now = Clock::now();
        const std::chrono::duration<float> dt = now - lastFrame;
        lastFrame = now;
        QKSingleton<QKCallManager>::instance()->tick(dt.count());
        if (outcome != Outcome::Open) break;
        battle->play();
        if (settings.pictures && now - lastPicture >= PICTURE_PERIOD) {
            lastPicture = now;
            std::istringstream rows(drawField(battle->getModel(), true));
            for (std::string row; std::getline(rows, row);) std::cout << "picture " << row << "\n";
            std::cout << "picture\n";
        }
        std::cout.flush();
        if (now - start > (battle->hasBegun() ? endLimit : beginLimit)) battle->breakBattle();
    }
    if (outcome == Outcome::Decided) return 0;
    std::cout << "note The battle was broken off\n";
    return 1;
}
