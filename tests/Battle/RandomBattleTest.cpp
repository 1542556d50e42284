/*
 * Plays seeded random battles and checks that the model is deterministic: a fresh model made from
 * the same battle must reach the same state hashes, whether it runs to the end in one update or in
 * updates of 16 ms. Two watchers ride along in the callback given to play. One compares bullet
 * positions between calls, the other observes the model and collects the names of what happened.
 * The second test holds those names against a fixed set, which shows how much the battles chosen
 * for comparison between devices cover.
 */
#include "Battle/RandomBattle.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "Battle/Heap.h"
#include "Battle/LogReader.h"

namespace {

// Finds bullets that stay where they are for several steps. In a narrow corner one may turn twice on the spot.
class StuckBullets {
public:
    // Each call is compared with the one before, so it has to see every step of one battle in
    // order. A bullet seen first has 0 steps, and five further calls at rest bring it to 5, which
    // fails. Testing for exactly 5 reports a long rest once and not again at 6 or 7.
    void look(const BattleModel& battle) {
        std::map<int, Place> now;
        for (const auto& [id, bullet] : battle.bulletsManager->getBullets()) {
            Place place{bullet->getPosition(), 0};
            const auto before = last.find(id);
            const bool rests = before != last.end() && distance(place.position, before->second.position) < Fix16(0.03);
            if (rests) place.steps = before->second.steps + 1;
            EXPECT_NE(place.steps, 5) << "bullet " << id << " at " << place.position << ", " << battle.time << " ms";
            now[id] = place;
        }
        // Replacing the whole map drops bullets that are gone, so an id missing from one call
        // starts again at 0.
        last = std::move(now);
    }

private:
    struct Place {
        QKVec2<Fix16> position;
        int steps;
    };
    std::map<int, Place> last;
};

// Notes what a battle consists of.
class Witness final : public BattleModelProtocol, public BattleMobProtocol, public BattleActivatorProtocol {
public:
    explicit Witness(const RandomBattle& battle) : battle(battle) {}

    void watch(BattleModel& newModel) {
        // The callback hands over the model again and again. Registering only when its address
        // changes keeps one event from being noted through several registrations.
        if (model == &newModel) return;
        model = &newModel;
        model->context.notifier.addObserver<BattleModelProtocol>(this);
        model->context.notifier.addObserver<BattleMobProtocol>(this);
        model->context.notifier.addObserver<BattleActivatorProtocol>(this);
    }

    void playerAbilCasted(int, int abilId) override { seen.insert(HeroDataHolder::instance()->getAbil(abilId).choice); }
    void playerRised(int playerId) override {
        // Counts this player's rise commands that are due by now, which tells the how-manieth
        // resurrection this is: with two due, article 2 is looked up. A command with a later
        // applyTime is left out.
        const auto number = std::count_if(battle.commands.begin(), battle.commands.end(), [&](const auto& command) {
            return command.rise.playerId == playerId && command.applyTime <= model->time;
        });
        const ResurrectionArticle& article = BattleSettings::instance()->getResurrection(static_cast<int>(number));
        for (const Amf& add : article.adds) seen.insert(add.at("choice").stringValue());
    }
    void mobAffected(int, const std::string& effect) override { seen.insert(effect); }
    void mobAbilCast(int mobId) override {
        seen.insert("mob: " + model->getMob(mobId)->article.abilData.at("abils")[0].at("code").stringValue());
    }
    void activatorActivated(int activatorId) override {
        std::ostringstream kind;
        kind << model->activatorsManager->getActivator(activatorId)->kind;
        seen.insert(kind.str());
    }

    std::set<std::string> seen;

private:
    const RandomBattle& battle;
    BattleModel* model = nullptr;
};

}  // namespace

// GRAVETIDE_BATTLES=n plays n battles of up to five minutes instead.
TEST(RandomBattle, GoesTheSameWayAgain) {
    const char* wanted = std::getenv("GRAVETIDE_BATTLES");
    const int battles = wanted ? std::atoi(wanted) : isSanitized() ? 200 : 1000;
    const int length = wanted ? 300000 : 30000;

    TestGame game;
    LogReader log;
    size_t commands = 0, logged = 0;
    int rebuilds = 0;
    // Stops after the first battle with a failure, whose seed then stands in the trace.
    for (int seed = 1; seed <= battles && !testing::Test::HasFailure(); ++seed) {
        SCOPED_TRACE("battle " + std::to_string(seed));
        QKLog::enableLogging = false;
        RandomBattle battle(seed);
        StuckBullets stuck;
        battle.play(length, [&](const BattleModel& model) { stuck.look(model); });
        const int end = battle.model->time;
        commands += battle.commands.size();
        rebuilds += battle.rebuilds;

        // One single update over the whole length has to split itself at the same moments as the
        // play did, or the hashes differ.
        const auto atOnce = battle.makeModel();
        atOnce->updateTo(end);
        EXPECT_EQ(atOnce->stateHash(), battle.model->stateHash());

        // Seeds 50, 100 and so on replay with logging on, 20 of 1000 battles, so the hash check
        // below also shows that logging leaves the state alone.
        QKLog::enableLogging = seed % 50 == 0;
        const auto inSteps = battle.makeModel();
        while (inSteps->time < end) {
            inSteps->update(16);
            const auto hash = battle.hashes.find(inSteps->time);
            // Play noted hashes only at some times, and steps that fall between them have nothing
            // to compare with.
            if (hash == battle.hashes.end()) continue;
            ASSERT_EQ(inSteps->stateHash(), hash->second) << "after " << inSteps->time << " ms";
        }
        logged += log.take().size();
    }
    // These bounds keep the test from passing on battles in which little happens. For 1000 battles
    // they ask for more than 20000 commands and more than 100 rebuilds. Below 10 battles the
    // division gives 0, so one rebuild is enough.
    EXPECT_GT(commands, battles * 20u);
    EXPECT_GT(rebuilds, battles / 10);
    EXPECT_GT(logged, commands);
}

// What every device must compute alike has everything in it.
TEST(RandomBattle, ComparesEverythingBetweenDevices) {
    TestGame game;
    std::set<std::string> seen;
    int rebuilds = 0;
    for (int seed = 1; seed <= RandomBattle::COMPARED; ++seed) {
        RandomBattle battle(seed);
        Witness witness(battle);
        battle.play(RandomBattle::COMPARED_MS, [&](BattleModel& model) { witness.watch(model); });
        seen.merge(witness.seen);
        rebuilds += battle.rebuilds;
    }
    const std::set<std::string> everything{// activators
                                           "AIM_DIST", "BOMB", "BULLETS", "FREEZE", "POISON", "POWER",
                                           // what resurrections bring
                                           "addBombs", "freezeScale", "moveMobs",
                                           // effects on mobs
                                           "bullet", "electrobullet", "heal", "inspire", "poison",
                                           // abilities
                                           "freeze", "hitAll", "hitFirst", "hitStrongest", "pushOut", "mob: heal",
                                           "mob: inspire", "mob: shoot"};
    // Equality works both ways: a name that no longer turns up fails, and so does a new one that
    // is not listed yet.
    EXPECT_EQ(seen, everything);
    EXPECT_GT(rebuilds, 0);
}
