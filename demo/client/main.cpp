// A co-op partner without a screen, for one battle. It tells how far it has come, a line each:
//     started, tired (no energy), searching, invited, preparing, fighting, free (a match has come to nothing),
//     result <who lived>, award <money>, reset <cause>

#include <chrono>
#include <cstdlib>
#include <iostream>
#include <thread>
#include <utility>

#include "GameLogic/Battle/BattlesController.h"
#include "GameLogic/Map/MapController.h"
#include "GameLogic/Map/MapHolder.h"
#include "GameLogic/UserController/UserController.h"
#include "QK/Observer/Observer.h"
#include "client/CoopFollower.h"
#include "client/HeadlessLauncher.h"
#include "client/HeadlessUser.h"
#include "world/HeadlessBattle.h"
#include "world/Options.h"

namespace {

const char* const usage = R"(usage: player --folder FOLDER --role ROLE [OPTION]...
Logs in at GRAVETIDE_AUTH_HOST, meets a partner at GRAVETIDE_RELAY, and fights one battle.
  --folder FOLDER   for the downloads
  --device NAME     the account; otherwise the folder keeps one
  --role ROLE       owner, who asks for a helper; helper, who waits to be asked; or refuser
  --stop-at STAGE   invited, preparing or fighting: from there on he does nothing
)";

// A second divided by 60, rounded to whole microseconds.
const auto framePeriod = std::chrono::microseconds(16667);

struct Settings {
    std::string folder, device, role, stopAt;
};

// std::endl flushes, so whoever reads a pipe gets each line at once. The end of main depends on
// that, too.
void say(const std::string& line) { std::cout << line << std::endl; }

BattlesController& battles() { return *UserController::instance()->battlesController; }

// Goes through one role by polling. main calls begin() once the game has started and lookAround()
// after every frame from then on, while the end of a battle arrives through the two overrides of
// BattlesProtocol. Whatever finishes the role sets done, and that ends the loop in main.
class Player : BattlesProtocol {
public:
    explicit Player(const Settings& settings) : settings(settings) {
        Observer<BattlesProtocol>::add(this);
        // The manner is static, so it can be set before there is a battle. With --stop-at fighting
        // he still confirms and goes in like the others; only this flag differs.
        HeadlessBattle::manner.fights = settings.stopAt != "fighting";
        HeadlessBattle::manner.onShown = [] { say("fighting"); };
    }

    bool isDone() const { return done; }

    void begin() {
        say("started");
        // The helper and the refuser have nothing to ask for: they wait for an invite in
        // lookAround().
        if (settings.role != "owner") return;
        // A match that is still open is taken up, not asked for again. The field status begins as
        // STATUS_NONE, so the lookAround() that follows sees a change and reports it.
        if (battles().getActualCoopStatus() != BattleCoopState::STATUS_NONE) return;  // from his last run
        if (!HeadlessUser::findEnergy(UserController::instance()->mapController->getPointToFight().energy)) {
            say("tired");
            // Being tired is a regular end: the exit code will be 0.
            done = true;
        } else {
            battles().requestCoopStart(HeadlessUser::pickBoosters());
        }
    }

    void lookAround() {
        // While an answer is under way nothing is looked at; the next frame tries again.
        if (battles().isWaitingForCoopAnswer()) return;
        // An invite stays active over many frames. Remembering its id makes him tell and answer it
        // once; an id of 0 counts as no invite.
        if (const int id = battles().getActiveInvite().inviteId; id != 0 && id != inviteId) {
            inviteId = id;
            say("invited");
            // Every role but the helper answers with a no.
            if (settings.stopAt != "invited") battles().requestCoopAnswerInvite(settings.role == "helper");
        }
        // Tells changes, not states. A status that comes and goes within one frame is missed.
        if (const auto now = battles().getActualCoopStatus(); now != status) {
            status = now;
            statusChanged();
        }
    }

private:
    void statusChanged() {
        if (status == BattleCoopState::STATUS_SEARCHING) {
            say("searching");
        } else if (status == BattleCoopState::STATUS_PREPARING) {
            say("preparing");
            // The owner has nothing to confirm here, as he sent his boosters along with
            // requestCoopStart().
            if (settings.role == "helper" && settings.stopAt != "preparing") confirm();
        } else if (status == BattleCoopState::STATUS_NONE) {
            say("free");
            // The first STATUS_NONE never gets here, since it is no change. So for the owner this
            // means that his match is gone, and the run with it; a helper goes on waiting for the
            // next invite.
            done = settings.role == "owner";
        } else if (status == BattleCoopState::STATUS_FIGHT_OVER) {
            done = true;  // with an award, or without: he fell and left
        }
    }

    static void confirm() {
        // The helper pays another price than the owner: energyHelper, at the point that the shared
        // state names.
        if (HeadlessUser::findEnergy(MapHolder::instance()->getPoint(battles().getCoopState().pointId).energyHelper)) {
            battles().requestCoopFight(HeadlessUser::pickBoosters());
        } else {
            battles().requestCoopCancel();
        }
    }

    // Prints, for example, "result 7:alive 9:dead". It leaves done alone, because the award may
    // still follow.
    void battleFinished(const BattleData& battle) override {
        std::string line = "result";
        for (const auto& [id, one] : battle.result.modelResult.players) {
            line += " " + std::to_string(id) + (one.alive ? ":alive" : ":dead");
        }
        say(line);
    }
    void battleAwarded(const BattleData& battle) override {
        std::cout << "award " << battle.award.moneySet << std::endl;
        done = true;
    }

    // Kept by reference, so the settings must outlive the player, as they do in main.
    const Settings& settings;
    BattleCoopState::Status status = BattleCoopState::STATUS_NONE;
    int inviteId = 0;  // the last one seen
    bool done = false;
};

}  // namespace

int main(int argc, char** argv) {
    Settings settings;
    const Options options{{},
                          {{"--folder", &settings.folder},
                           {"--device", &settings.device},
                           {"--role", &settings.role},
                           {"--stop-at", &settings.stopAt}},
                          {}};
    // A role that wasn't given equals none of the names, so --role is as necessary as --folder.
    const auto isRole = [&](auto... names) { return ((settings.role == names) || ...); };
    if (!options.parse(argc, argv) || settings.folder.empty() || !isRole("owner", "helper", "refuser")) {
        std::cerr << usage;
        return 2;
    }

    HeadlessLauncher launcher(settings.folder + "/", settings.device);
    const CoopFollower follower(launcher);
    Player player(settings);
    // Comes after the player is built, so that he is already observing when the game begins to
    // run.
    launcher.launch();
    auto lastFrame = std::chrono::steady_clock::now();
    while (!player.isDone() && launcher.getResetCount() == 0) {
        std::this_thread::sleep_until(lastFrame + framePeriod);
        // The frame gets the time that has really passed. As the next one is due a period after
        // this moment, a slow frame isn't followed by a burst of short ones.
        const auto before = std::exchange(lastFrame, std::chrono::steady_clock::now());
        const bool wasStarted = launcher.isStarted();
        HeadlessLauncher::frame(std::chrono::duration<float>(lastFrame - before).count());
        if (!launcher.isStarted()) continue;
        // Compares the moments before and after the frame, so begin() runs on the very frame in
        // which the game gets started.
        if (!wasStarted) player.begin();
        player.lookAround();
    }
    if (!player.isDone()) say("reset " + launcher.getResetCause());
    // _Exit runs no destructors and need not flush any stream, so each line must have been flushed
    // when it was printed.
    std::_Exit(player.isDone() ? 0 : 1);  // the game's threads are never joined
}
