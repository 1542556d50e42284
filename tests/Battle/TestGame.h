/*
 * Sets up a small world of battle data in memory, runs a battle in it and turns what the battle
 * reports into lines of text. TestGame fills the shared data holders, and its static helpers build
 * the records for them as well as waves and players. Fight owns a model with a BattleEar attached:
 * calls of a test go in as elapsed time, placed mobs and commands, and the answers come back
 * through the ear. The holders are singletons, so a TestGame should be built before a Fight, and
 * changed settings stay until they are delivered again.
 */
#pragma once

#include <map>
#include <memory>
#include <sstream>
#include <string>
#include <vector>

#include "Battle/Model/Activators/BattleActivatorsManager.h"
#include "Battle/Model/BattleModel.h"
#include "Battle/Model/Bullets/BattleBulletsManager.h"
#include "Battle/Model/Directors/BattleDirectorCampaign.h"
#include "Battle/Model/Mobs/BattleMobsManager.h"
#include "Battle/Model/Physics/BattlePhysics.h"
#include "Battle/Model/Players/BattlePlayersManager.h"
#include "Battle/Model/Protocols/BattleActivatorProtocol.h"
#include "GameLogic/Battle/BattleSettings.h"
#include "GameLogic/Busters/BusterHolder.h"
#include "support/Sections.h"

// A small game for tests of the battle: its data, a battle in it, and everything that the battle tells, as text.

using Texts = std::vector<std::string>;
using Record = std::map<std::string, Amf>;
using List = std::vector<Amf>;

// The right side wins where both have a key, which is how the helpers below replace a default:
// mob() sets "abil" to "none", and shooter() puts its own ability over it. The left side is a
// copy, so the record passed in stays as it was.
inline Record operator+(Record record, const Record& changes) {
    for (const auto& change : changes) record[change.first] = change.second;
    return record;
}

// Mobs 1 to 6 are one of each kind; see below for the rest.
class TestGame {
public:
    TestGame() {
        // The results are unused: the calls make sure that the holders exist before any data is
        // delivered to them.
        BattleSettings::instance();
        MobsDataHolder::instance();
        ActivatorDataHolder::instance();
        HeroDataHolder::instance();
        BusterHolder::instance();
        set({});
        // Mob 7 goes beyond the six kinds: it is a second soldier, set apart by its inspiring
        // ability.
        deliver("mobs", List{mob(1, "LOOSER", 10), mob(2, "SOLDIER", 30), shooter(3, 4), healer(4, 100, 1, 1),
                             mob(5, "MINI_BOSS", 100), mob(6, "MIDI_BOSS", 200), inspirer(7, 1, 1)});
        deliver("activator", List{activator(1, "BULLETS", {{"num", 2}, {"shoots", 1}}),
                                  activator(2, "POWER", {{"shootPower", 50}, {"shoots", 2}}),
                                  activator(3, "POISON", {{"delay", 500}, {"power", 10}, {"shoots", 2}}),
                                  activator(4, "AIM_DIST", {{"dist", 3}, {"shoots", 1}}),
                                  activator(5, "FREEZE", {{"duration", 3000}}),
                                  activator(6, "BOMB", {{"bombPower", 20}, {"bombRadius", 1}})});
        deliver("abilities", List{abil(1, "hitAll", {{"damage", 5}}), abil(2, "hitFirst", {{"damage", 5}}),
                                  abil(3, "hitStrongest", {{"damage", 5}, {"num", 2}}),
                                  abil(4, "pushOut", {{"steps", 2}}), abil(5, "freeze", {{"msec", 3000}})});
        // player() uses this hero, so players here cast ability 1 as the primary and ability 4 as
        // the second.
        deliver("heroes", List{Record{{"id", 1}, {"primaryAbil", 1}, {"secondAbil", 4}}});
    }

    // Delivers the full set each time with the changes laid over it. Changes therefore do not add
    // up over several calls, and set({}) brings all the defaults back.
    static void set(const Record& changes) {
        deliver("battleSettings", Record{{"arenaWidth", 10},
                                         {"arenaHeight", 11},
                                         {"turnDuration", 10000},
                                         {"reloadDuration", 1000},
                                         {"dashPerSec", 10000},
                                         {"bulletTTL", 30000},
                                         {"bulletOverPowerX", 3},
                                         {"bulletOverPowerY", 250},
                                         {"bulletOverPowerZ", 2000},
                                         {"rageCap", 50},
                                         {"resurrectionCooldown", 5000}} +
                                      changes);
    }

    // The base for the other mob helpers: an attack of 20, 2 rage for a kill and no ability.
    static Record mob(int id, const char* kind, int hp) {
        return {{"id", id},         {"kind", Record{{"code", kind}}},  {"baseHP", hp}, {"baseAttack", 20},
                {"rageForKill", 2}, {"abil", Record{{"code", "none"}}}};
    }
    static Record shooter(int id, int power) {
        return mob(id, "SHOOTER", 20) + Record{{"abil", Record{{"code", "shoot"}, {"power", power}}}};
    }
    static Record healer(int id, int power, int radius, int period) {
        return mob(id, "HEALER", 20) +
               Record{{"abil", Record{{"code", "heal"}, {"power", power}, {"radius", radius}, {"period", period}}}};
    }
    // The ability sits in the record and not in the kind, so an ordinary SOLDIER can carry it. The
    // bonus is the same for every inspirer, and only radius and period vary.
    static Record inspirer(int id, int radius, int period) {
        const Record bonus{{"maxHp", 500}, {"shoot", 500}, {"damage", 250}};
        return mob(id, "SOLDIER", 20) +
               Record{{"abil", Record{{"code", "inspire"}, {"radius", radius}, {"period", period}, {"stats", bonus}}}};
    }
    // The kind goes inside params, beside the numbers that belong to it, and would replace a
    // "kind" given by the caller.
    static Record activator(int id, const char* kind, const Record& params) {
        return Record{{"id", id}, {"params", params + Record{{"kind", kind}}}};
    }
    // Each ability costs 10 rage and has a single level, 1, which holds all of its parameters.
    static Record abil(int id, const char* choice, const Record& params) {
        const Amf level = params + Record{{"level", 1}};
        return Record{{"id", id}, {"rage", 10}, {"levels", Record{{"choice", choice}, {"a", List{level}}}}};
    }

    // A wave of an encounter: so many of each mob.
    static Amf wave(const std::vector<std::pair<int, int>>& mobs) {
        // Each pair becomes a pack of its own, in the given order. A mob named twice gives two
        // packs, and an empty list gives a wave without mobs.
        List packs;
        for (const auto& [mobId, count] : mobs) {
            const Record enemy{{"choice", "mob"}, {"mobItem", mobId}};
            packs.push_back(Record{{"choice", "standart"}, {"enemyChoice", enemy}, {"cnt", count}});
        }
        return Record{{"mobs", packs}};
    }

    static BattlePlayerInfo player(int id) {
        BattlePlayerInfo info;
        info.id = id;
        info.name = "Player " + std::to_string(id);
        // Refers to the hero delivered by the constructor, so a player's abilities come from that
        // data.
        info.hero = Hero(1, Amf());
        info.stats = BattlePlayerStats::getDefault();
        return info;
    }
};

// Writes down what a battle tells.
class BattleEar final : public BattleModelProtocol, public BattleMobProtocol, public BattleActivatorProtocol {
public:
    // Each protocol is a separate subscription. An event of a protocol that is not registered here
    // would never be heard, even with its method overridden below.
    explicit BattleEar(BattleModel& model) {
        model.context.notifier.addObserver<BattleModelProtocol>(this);
        model.context.notifier.addObserver<BattleMobProtocol>(this);
        model.context.notifier.addObserver<BattleActivatorProtocol>(this);
    }

    // Hands over the lines and empties the list in one go, so each call returns just what was
    // heard since the last.
    Texts take() { return std::exchange(heard, {}); }
    void listenFor(const std::string& part) {  // of an event's name; from now on
        only = part;
        heard.clear();
    }

    void battleDestructing() override { hear("battleDestructing"); }
    // Written as a number, so expected texts depend on the order of the states in their enum.
    void directorStateChanged(BattleState state) override { hear("directorStateChanged", static_cast<int>(state)); }
    void modelCorruped() override { hear("modelCorruped"); }
    void turnFinishing(int turn) override { hear("turnFinishing", turn); }
    void turnFinished(int turn) override { hear("turnFinished", turn); }
    void turnStarted(int turn) override { hear("turnStarted", turn); }
    void stepBacked() override { hear("stepBacked"); }
    void playerDied(int id) override { hear("playerDied", id); }
    void playerMoved(int id) override { hear("playerMoved", id); }
    void playerRised(int id) override { hear("playerRised", id); }
    void playerHpChanged(int id, int hp, int maxHp) override { hear("playerHpChanged", id, hp, maxHp); }
    void playerAbilCasted(int id, int abil) override { hear("playerAbilCasted", id, abil); }
    void playerDash(int id, Fix16 target, int ms) override { hear("playerDash", id, target, ms); }
    void playerAttack(int id) override { hear("playerAttack", id); }
    // The ids are read during the call and no pointer is kept, so the lines stay valid after a
    // bullet or mob is gone.
    void bulletWithMobCollision(BattleBullet* bullet, BattleMob* mob) override {
        hear("bulletWithMobCollision", bullet->id, mob->id);
    }
    void bulletWithActivatorCollision(BattleBullet* bullet, BattleActivator* activator) override {
        hear("bulletWithActivatorCollision", bullet->id, activator->id);
    }
    void bulletWithGroundCollision(BattleBullet* bullet, int edge) override {
        hear("bulletWithGroundCollision", bullet->id, edge);
    }
    void bulletLaunched(int bullet, int player) override { hear("bulletLaunched", bullet, player); }
    void bulletWillDestroyed(const BattleBullet* bullet) override { hear("bulletWillDestroyed", bullet->id); }

    void mobMoved(int id) override { hear("mobMoved", id); }
    void mobHided(int id, bool hidden) override { hear("mobHided", id, hidden); }
    void mobWound(int id) override { hear("mobWound", id); }
    void mobAffected(int id, const std::string& effect) override { hear("mobAffected", id, effect); }
    void mobHpChanged(int id) override { hear("mobHpChanged", id); }
    void mobDead(int id) override { hear("mobDead", id); }
    void mobDestroy(int id) override { hear("mobDestroy", id); }
    void mobAbilCast(int id) override { hear("mobAbilCast", id); }

    void activatorMoved(int id) override { hear("activatorMoved", id); }
    void activatorHided(int id, bool hidden) override { hear("activatorHided", id, hidden); }
    void activatorActivated(int id) override { hear("activatorActivated", id); }
    void activatorDestroy(int id) override { hear("activatorDestroy", id); }

private:
    // Writes the name and then each value after a space, so playerHpChanged(1, 80, 100) becomes
    // "playerHpChanged 1 80 100". A bool appears as 1 or 0: hiding mob 4 gives "mobHided 4 1".
    template <class... Values>
    void hear(const std::string& event, const Values&... values) {
        // Searches the name only, not the values, and minds the case: "mob" lets mobMoved through
        // but not bulletWithMobCollision. Until listenFor() is called the part is empty and is
        // found in every name.
        if (event.find(only) == std::string::npos) return;
        std::ostringstream text;
        text << event;
        ((text << ' ' << values), ...);
        heard.push_back(text.str());
    }

    Texts heard;
    std::string only;
};

// A battle of one or two players, without waves unless they are given.
class Fight {
public:
    // The players are numbered from 1. A count of 2 makes a coop battle, and any other count a
    // battle for one. The seed is fixed by default, so runs repeat unless a test asks for another.
    explicit Fight(const List& waves = {}, int players = 1, int seed = 1) {
        const BattlePlayerInfo first = TestGame::player(1);
        init(players == 2 ? BattleModelInitParams::createForCoop(first, TestGame::player(2), Encounter(waves), seed)
                          : BattleModelInitParams::createForCampaign(first, Encounter(waves), seed));
    }
    explicit Fight(BattleModelInitParams params) { init(std::move(params)); }

    // One step is 16 ms, given to the model as a single update: step(10) is one call with 160, not
    // ten calls with 16.
    void step(int count = 1) { model->update(16 * count); }
    // Passes on the difference from the present, so at 160 stepTo(320) updates by 160. The time
    // must not lie in the past.
    void stepTo(int time) { model->update(time - model->time); }  // a multiple of 16

    // The mob is added first and then moved to its cell, so the ear may already have heard of it
    // before it stands there. The manager keeps the mob, and the reference is good only as long as
    // it does.
    BattleMob& addMob(int article, QKVec2<int> cell) {
        BattleMob* mob = model->mobsManager->addMob(article);
        mob->setAnchorCell(cell);
        return *mob;
    }
    BattleActivator& addActivator(int article, QKVec2<int> cell) {
        BattleActivator* activator = model->activatorsManager->addActivator(article);
        activator->setAnchorCell(cell);
        return *activator;
    }
    BattlePlayer& player(int id = 1) { return *model->playersManager->getPlayer(id); }
    // The cast is not checked at run time, so this may be used only where the model really has a
    // campaign director.
    BattleDirectorCampaign& director() { return static_cast<BattleDirectorCampaign&>(*model->director); }

    // Fills in the header alone: sent now and applied at the given time. What the player does is
    // added by the caller before perform().
    BattlePlayerCommand command(int playerId, int applyTime) const {
        BattlePlayerCommand command;
        command.playerId = playerId;
        command.sendTime = model->time;
        command.applyTime = applyTime;
        return command;
    }
    template <class Part>
    void perform(BattlePlayerCommand command, Part BattlePlayerCommand::*part) {
        // Every part carries a header of its own, which must agree with the command's. Copying it
        // here means that callers fill in only what is special to the part, and since the command
        // is passed by value, their own copy stays untouched.
        static_cast<BattleCommandHeader&>(command.*part) = command;
        model->playersManager->performCommand(command);
    }
    void attack(int applyTime, QKVec2<Fix16> dir = {0, 1}, int playerId = 1) {
        BattlePlayerCommand attack = command(playerId, applyTime);
        // The position is the one at the time of the call, not at applyTime, so a player who moves
        // in between still shoots from here as far as the command is concerned. It has to be set
        // before the next line, which starts the aim at the same place, at a height of 0.5. The
        // default direction points straight up.
        attack.attack.position = player(playerId).position;
        attack.attack.aimStart = {attack.attack.position, 0.5};
        attack.attack.aimDir = dir;
        perform(attack, &BattlePlayerCommand::attack);
    }

    std::unique_ptr<BattleModel> model = std::make_unique<BattleModel>();
    // Has to be declared after the model, since it is built from it, and it is destroyed before
    // it. The constructors call init() only when both exist, so the ear also hears what the model
    // tells while it is being set up.
    std::unique_ptr<BattleEar> ear = std::make_unique<BattleEar>(*model);

private:
    void init(BattleModelInitParams params) { model->init(std::move(params)); }
};
