// Battles from the first touch to the last mob.

#include <map>

#include "Battle/Model/Physics/BattleBody.h"
#include "Battle/Model/Players/BattlePlayersManager.h"
#include "Battle/Screen/BattleScreenTest.h"
#include "Battle/View/BattleViewMath.h"

using namespace engine;

namespace {

struct Setting {
    const char* name;
    Size screen;
    bool withPartner;
};
void PrintTo(const Setting& setting, std::ostream* out) { *out << setting.name; }

// Plays a battle through touches on the screen, choosing each one from what the screen shows and
// what the model allows.
class WholeBattle : public BattleScreenTest, public testing::WithParamInterface<Setting> {
protected:
    WholeBattle() : BattleScreenTest(GetParam().screen) {}

    // One event of the finger at a time, as between two frames.
    void act() {
        // A press is followed by a lift at the same point in the next call, and the exchange
        // clears aimingAt so that the call after that can press again. The ability is tried before
        // an attack, otherwise a player who is able to shoot would never cast it.
        if (aimingAt) {
            lift(*std::exchange(aimingAt, std::nullopt));
        } else if (isShown("firstAbilBgActive")) {
            press(*(aimingAt = centreOf(find("firstAbilIcon"))));
        } else if (self().canAttack()) {
            press(*(aimingAt = onScreen(target())));
        }
    }
    // The oldest mob, which has come down furthest.
    static Vec2 target() {
        for (const auto& [id, mob] : model().mobsManager->getMobs()) {
            if (!mob->hidden) return BattleViewMath::toVec2(mob->body->getCenter());
        }
        // With no mob in sight the shot still goes somewhere, which keeps turns and waves coming.
        return {1, 6};
    }
    void look(const std::string& moment) { savePicture(GetParam().name + ("-" + moment)); }

    std::optional<Vec2> aimingAt;
};
INSTANTIATE_TEST_SUITE_P(, WholeBattle,
                         testing::Values(Setting{"tall", {702, 1248}, false}, Setting{"wide", {936, 1248}, true}));

TEST_P(WholeBattle, IsWonByTouchesAloneWhileTheScreenOnlyWatches) {
    start({wave({{BONELET, 3}, {SEXTON, 1}}, {1, 2}), wave({{SPITTER, 1}, {NUN, 1}, {RATTLER, 2}}, {3, 6}),
           wave({{DRUMMER, 1}, {GRAVEDIGGER, 2}}, {4, 5}), wave({{GOLEM, 1}, {SPITTER, 1}}, {7}),
           wave({{TIDE_MOTHER, 1}})},
          [](BattleInitParams& params) {
              params.player1.stats.bulletsNum = GetParam().withPartner ? 5 : 8;
              params.player1.stats.bulletPower = 40;
              params.player1.stats.hp = 500;
              if (GetParam().withPartner) addPartner(params);
          });

    std::map<int, uint64_t> hashes;  // by model time
    std::set<BattlePlayerCommand> commands;
    int aims = 0;
    for (int frame = 0; battle(); ++frame) {
        // The loop ends only with the battle, so this limit on model time stops one that is never
        // won.
        ASSERT_LT(model().time, 150'000);
        ASSERT_TRUE(showsTheModel()) << "at " << model().time;
        // Taken before act(), so the hash holds the state that this frame's touch has not yet
        // influenced.
        hashes[model().time] = model().stateHash();
        if (frame > 0) act();
        // Copied in each frame because the log goes away with the battle, and the last copy is
        // needed after the loop.
        commands = battle()->getCommandLog();
        // aimingAt is set here only in a frame that has just pressed, so aims counts presses. At
        // every fourth the model is rebuilt while the finger is down, and the screen has to match
        // it at once.
        if (aimingAt && ++aims % 4 == 0) {
            battle()->recreateModel_DEBUG();
            ASSERT_TRUE(showsTheModel()) << "rebuilt at " << model().time;
        }
        if (frame % 41 == 1) look(std::to_string(frame));
        step(1, 0.15f);
    }
    EXPECT_TRUE(record().hasSurvived(userId));
    EXPECT_TRUE(std::any_of(commands.begin(), commands.end(), [](const auto& c) { return c.abil.playerId != 0; }));

    // Replays the battle in a model without a screen. All commands are handed over before time
    // starts, so each has to wait for its own moment, and the map yields the times in ascending
    // order as updateTo() needs. A differing hash means that the screen or a rebuild has
    // influenced the rules.
    BattleModel unseen;
    unseen.init(params);
    for (const BattlePlayerCommand& command : commands) unseen.playersManager->performCommand(command);
    for (const auto& [time, hash] : hashes) {
        unseen.updateTo(time);
        ASSERT_EQ(unseen.stateHash(), hash) << "at " << time;
    }
}

}  // namespace
