/*
 * Makes up a battle from a seed and plays it with players who act at random. The constructor
 * delivers settings and catalogues before it draws players and encounter, since the parameters and
 * models made later build on them. Playing then alternates between giving commands and updating
 * the model by 16 ms, and records the commands and, at intervals, hashes of the state. A command
 * may be held back until its time has passed; the model is then replaced by a new one that gets
 * all recorded commands and catches up. Every choice takes numbers from one generator, so adding,
 * removing or moving a draw changes everything after it.
 */
#pragma once

#include <functional>
#include <optional>
#include <random>

#include "Battle/TestGame.h"

// One of endlessly many battles, each with other game data, another encounter and other players. These do whatever the
// game allows them, wise or not. All of it follows from the seed, on every device.
class RandomBattle {
public:
    // How many, and how long, make up the hash that all devices must get.
    static constexpr int COMPARED = 100;
    static constexpr int COMPARED_MS = 60000;

    explicit RandomBattle(int seed) : random(seed) {
        deliverSettings();
        deliverCatalogues();
        const int players = from(1, 2);
        const BattlePlayerInfo one = anyPlayer(1);
        // Drawn even for a single player, so that the encounter comes from the same numbers in
        // both cases.
        const BattlePlayerInfo two = anyPlayer(2);
        const Encounter encounter = anyEncounter(from(1, 30));
        params = players == 2 ? BattleModelInitParams::createForCoop(one, two, encounter, seed)
                              : BattleModelInitParams::createForCampaign(one, encounter, seed);
    }

    // A model with all that has been done so far.
    std::unique_ptr<BattleModel> makeModel() const {
        // The new model stands at time 0 with its commands waiting; whoever needs a later moment
        // has to update it.
        auto battle = std::make_unique<BattleModel>();
        battle->init(params);
        for (const BattlePlayerCommand& command : commands) battle->playersManager->performCommand(command);
        return battle;
    }

    // Until it is over, or for so many ms. Now and then a command comes late, and the battle is built anew.
    void play(int ms, const std::function<void(BattleModel&)>& afterStep = {}) {
        model = makeModel();
        while (model->time < ms && model->director->state != BattleState::FINISHED) {
            // While a command is held back nobody acts, and each step has a chance of one in ten
            // to bring it in, so it takes ten steps or 160 ms on average.
            if (!late) {
                act();
            } else if (oneIn(10)) {
                comeLate();
            }
            model->update(16);
            if (model->time % 320 == 0) hashes[model->time] = model->stateHash();
            // A rebuild destroys the old model, so a callback mustn't keep pointers into it from
            // one step to the next.
            if (afterStep) afterStep(*model);
        }
    }

    // Each wave has 0 to 4 packs. The numbers come from the battle's own generator, so a call from
    // outside changes what the players do afterwards.
    Encounter anyEncounter(int waves) {
        List list;
        for (int i = 0; i < waves; ++i) {
            List packs;
            for (int j = below(5); j > 0; --j) packs.push_back(anyPack());
            list.push_back(Record{{"mobs", packs}});
        }
        return Encounter(list);
    }

    bool someComeLate = true;  // of the commands
    BattleModelInitParams params;
    std::unique_ptr<BattleModel> model;
    // In the order they were given, which for a late one is after it came in, not when it was
    // sent.
    std::vector<BattlePlayerCommand> commands;  // that the model has got
    // One for every 320 ms. After a rebuild some are missing, as those dropped aren't taken again
    // while the new model catches up.
    std::map<int, uint64_t> hashes;             // of its state, by model time
    int rebuilds = 0;

private:
    // A plain remainder, because the standard fixes what mt19937 yields but not what its
    // distributions make of it, and those differ between libraries. The limit must be above 0.
    int below(int limit) { return static_cast<int>(random() % limit); }
    // Both ends are included.
    int from(int low, int high) { return low + below(high - low + 1); }
    bool oneIn(int count) { return below(count) == 0; }

    void deliverSettings() {
        List resurrections;
        // The limit is drawn anew on each pass: 3 of 4 battles get a first row, half of those a
        // second, a quarter of these a third, and there is never a fourth.
        for (int number = 1; number <= below(4); ++number) {
            List adds;
            for (int i = below(3); i > 0; --i) adds.push_back(Record{{"type", anyAdd()}});
            resurrections.push_back(Record{{"number", number}, {"adds", adds}});
        }
        // Values in braces are evaluated from left to right, so these draws have the same order
        // with every compiler. As arguments of an ordinary call they wouldn't.
        TestGame::set({{"arenaWidth", from(3, 12)},
                       {"arenaHeight", from(4, 12)},
                       {"turnDuration", from(500, 8000)},
                       {"reloadDuration", from(100, 3000)},
                       {"dashPerSec", from(1000, 20000)},
                       {"bulletTTL", from(2000, 30000)},
                       {"bulletOverPowerX", below(5)},
                       {"bulletOverPowerY", below(500)},
                       {"bulletOverPowerZ", below(4000)},
                       {"rageCap", below(200)},
                       {"resurrectionCooldown", from(1000, 10000)},
                       {"resurrection", resurrections}});
    }

    Record anyAdd() {
        switch (below(3)) {
            case 0:
                return {{"choice", "moveMobs"}, {"moveDistance", from(1, 3)}};
            case 1:
                return {{"choice", "freezeScale"}, {"seconds", from(100, 5000)}};
            default:
                return {{"choice", "addBombs"}, {"count", from(1, 3)}, {"activatorArticle", from(6, 8)}};
        }
    }

    // The ids given here are drawn elsewhere by range: mobs 1 to 7 and activators 1 to 8 for the
    // packs, bombs 6 to 8 for resurrections, abilities 1 to 5 for the hero and boosters 1 to 3 for
    // the players. Whoever adds an entry must widen those ranges too, or it is never used.
    void deliverCatalogues() {
        const auto mob = [&](int id, const char* kind, const Record& abil) {
            const Record changes{{"abil", abil}, {"rageForKill", below(10)}};
            // Half of the kinds have at most 30 hit points, so that they die soon; the others may
            // have up to 600.
            return TestGame::mob(id, kind, from(1, oneIn(2) ? 30 : 600)) + changes;
        };
        const Record none{{"code", "none"}};
        const Record bonus{{"maxHp", below(900)}, {"shoot", below(900)}, {"damage", below(900)}};
        const Record inspire{{"code", "inspire"}, {"radius", below(4)}, {"period", below(4)}, {"stats", bonus}};
        deliver("mobs",
                List{mob(1, "LOOSER", none), mob(2, "SOLDIER", none),
                     mob(3, "SHOOTER", {{"code", "shoot"}, {"power", below(10)}}),
                     mob(4, "HEALER",
                         {{"code", "heal"}, {"power", below(1500)}, {"radius", below(4)}, {"period", below(4)}}),
                     mob(5, "MINI_BOSS", none), mob(6, "MIDI_BOSS", inspire), mob(7, "SOLDIER", inspire)});

        const auto activator = [&](int id, const char* kind, const Record& effect) {
            return TestGame::activator(id, kind, effect + Record{{"shoots", below(5)}});
        };
        const auto bomb = [&](int id, const List& directions) {
            return TestGame::activator(
                id, "BOMB", {{"bombPower", below(200)}, {"bombRadius", below(5)}, {"direction", directions}});
        };
        deliver(
            "activator",
            List{activator(1, "BULLETS", {{"num", below(6)}}), activator(2, "POWER", {{"shootPower", below(200)}}),
                 activator(3, "POISON", {{"delay", below(3000)}, {"power", below(50)}}),
                 activator(4, "AIM_DIST", {{"dist", below(100)}}), activator(5, "FREEZE", {{"duration", below(5000)}}),
                 bomb(6, {}), bomb(7, {"left", "right", "top", "bottom"}), bomb(8, {"top_left", "*", "?"})});

        deliver("abilities", List{TestGame::abil(1, "hitAll", {{"damage", below(100)}}),
                                  TestGame::abil(2, "hitFirst", {{"damage", below(100)}}),
                                  TestGame::abil(3, "hitStrongest", {{"damage", below(100)}, {"num", below(5)}}),
                                  TestGame::abil(4, "pushOut", {{"steps", below(4)}}),
                                  TestGame::abil(5, "freeze", {{"msec", below(5000)}})});
        deliver("heroes", List{Record{{"id", 1}, {"primaryAbil", from(1, 5)}, {"secondAbil", from(1, 5)}}});

        const auto booster = [&](int id, const char* choice, const Record& effect) {
            // With a step at might 0 a booster works whatever might the player has.
            const List steps{effect + Record{{"might", 0}}};
            return Record{{"id", id}, {"type", Record{{"choice", choice}, {"a", steps}}}};
        };
        deliver("boosters",
                List{booster(1, "bullet", {{"bulletNum", below(6)}}), booster(2, "power", {{"powerInc", below(30)}}),
                     booster(3, "bomb", {{"bombNum", below(6)}, {"activatorArticle", from(1, 8)}})});
    }

    BattlePlayerInfo anyPlayer(int id) {
        BattlePlayerInfo info = TestGame::player(id);
        for (int buster = 1; buster <= 3; ++buster) {
            if (oneIn(2)) info.busters.push_back(buster);
        }
        // Matched by position, so the order must be that of the struct's fields. Three of them
        // start at 1 and are never zero.
        info.stats = {from(1, 200), below(500), from(1, 8), from(1, 40), below(500), below(100)};
        return info;
    }

    Record anyPack() {
        if (oneIn(2)) return anyFiller() + Record{{"choice", "standart"}};
        return {{"choice", "weightPack"}, {"mobPack", List{anyFiller(), anyFiller()}}};
    }
    Record anyFiller() {
        const Record enemy = oneIn(4) ? Record{{"choice", "activator"}, {"activatorItem", from(1, 8)}}
                                      : Record{{"choice", "mob"}, {"mobItem", from(1, 7)}};
        // Counts and weights may be 0, even both weights of a pack.
        return {{"enemyChoice", enemy}, {"cnt", below(5)}, {"weight", below(4)}};
    }

    // Everything is played in the next step: by then nothing can forbid it any more.
    void act() {
        for (const auto& entry : model->getPlayers()) {
            const BattlePlayer& player = *entry.second;
            if (oneIn(4)) continue;
            BattlePlayerCommand command;
            command.playerId = player.id;
            command.sendTime = model->time;
            // From 1 to 16 ms ahead: at 320 this gives 321 to 336, all reached by the update that
            // follows.
            command.applyTime = model->time + from(1, 16);
            if (player.dead) {
                if (player.isRiseExpired() || !oneIn(50)) continue;
                // Copies only the header, with player and times, into the part for this action;
                // the rest of that part stays as it is.
                static_cast<BattleCommandHeader&>(command.rise) = command;
            } else if (player.canAbil() && oneIn(10)) {
                command.abil.slot = oneIn(2) ? AbilSlot::Primary : AbilSlot::Second;
                static_cast<BattleCommandHeader&>(command.abil) = command;
            } else if (player.canAttack()) {
                command.attack.position = player.position;
                command.attack.aimStart = anyStart(player.position);
                command.attack.aimDir = anyDirection(command.attack.aimStart);
                static_cast<BattleCommandHeader&>(command.attack) = command;
            } else {
                continue;
            }
            if (someComeLate && !late && oneIn(200)) {
                // Neither given to the model nor recorded yet. The loop goes on, so the other
                // player may still act in this step.
                late = command;
            } else {
                commands.push_back(command);
                model->playersManager->performCommand(command);
            }
        }
    }

    // Nobody has done anything since, so all that was done before is still allowed.
    void comeLate() {
        model->playersManager->performCommand(*late);
        if (model->state != BattleModelState::CORRUPTED) return;  // never, or nobody acts again
        commands.push_back(*late);
        // The command is played in the step that reaches its time, so a hash of that very moment
        // is wrong too. If it applies at 640 and comes at 1000, those of 640 and 960 go and that
        // of 320 stays.
        hashes.erase(hashes.lower_bound(late->applyTime), hashes.end());
        late.reset();
        ++rebuilds;
        // Read before the model is replaced, as the new one starts at 0.
        const int time = model->time;
        model = makeModel();
        model->updateTo(time);
    }

    // Near the hero; also on a wall, or on the border of two cells.
    QKVec2<Fix16> anyStart(Fix16 position) {
        QKVec2<Fix16> start{position, 0.5};
        // A whole number from 0 to the width, so both walls can come up.
        if (oneIn(4)) start.x = Fix16(below(model->arenaCellsSize().x + 1));
        // From 0 to about 1.22, which is on both sides of the first border between rows.
        if (oneIn(4)) start.y = Fix16::fromRaw(below(80000));
        return model->physics->getWallsRect().clamp(start);
    }

    // Also along a wall or a diagonal, nearly or quite, or exactly to the corner of a cell.
    QKVec2<Fix16> anyDirection(QKVec2<Fix16> start) {
        const QKVec2<int> cells = model->arenaCellsSize();
        const Fix16 side = oneIn(2) ? 1 : -1;
        const int32_t size = 1 << below(10);
        // Minus, zero or plus a power of two of up to 512 raw units, which is less than 0.008:
        // exactly along the line or just beside it.
        const Fix16 little = Fix16::fromRaw(size * from(-1, 1));
        QKVec2<Fix16> dir{Fix16::fromRaw(from(-65536, 65536)), Fix16::fromRaw(from(-65536, 65536))};
        // Case 4 isn't listed: it keeps the direction drawn above, which may also point down.
        switch (below(5)) {
            case 0:
                dir = {little, 1};
                break;
            case 1:
                dir = {side, little};
                break;
            case 2:
                dir = {side, Fix16(1) + little};
                break;
            case 3:
                // A corner at height 1 or more, so never on the ground.
                dir = QKVec2<Fix16>{below(cells.x + 1), from(1, cells.y)} - start;
                break;
        }
        // Must come before normalizing: a start that lies on the chosen corner gives a zero
        // vector, which has no direction.
        if (distance(dir, {0, 0}) < Fix16(0.1)) dir = {0, 1};
        dir.normalize();
        return dir;
    }

    std::mt19937 random;
    std::optional<BattlePlayerCommand> late;  // on its way; until it comes nobody does anything
};
