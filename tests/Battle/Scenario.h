/*
 * Builds a co-op battle from fixed game data and a fixed seed, then plays it while choosing
 * commands from the state of the model. The constructor only prepares the parameters; record has
 * to run before there are any commands or hashes. Together these let another model replay the same
 * commands and be compared at the same model times.
 */
#pragma once

#include "Battle/TestGame.h"

// Two players who use everything there is, for a minute.
struct Scenario {
    Scenario() {
        game.set({{"arenaHeight", 7},
                  {"turnDuration", 3000},
                  {"reloadDuration", 1800},
                  {"resurrectionCooldown", 20000},
                  {"resurrection", List{Record{{"number", 1}}, Record{{"number", 2}}}}});
        deliver("mobs", List{TestGame::mob(1, "LOOSER", 60), TestGame::mob(2, "SOLDIER", 120), TestGame::shooter(3, 4),
                             TestGame::healer(4, 100, 1, 1), TestGame::mob(5, "MINI_BOSS", 200),
                             TestGame::mob(6, "MIDI_BOSS", 300), TestGame::inspirer(7, 1, 2)});
        const Record bombs{{"might", 0}, {"bombNum", 3}, {"activatorArticle", 6}};
        deliver("boosters", List{Record{{"id", 1}, {"type", Record{{"choice", "bomb"}, {"a", List{bombs}}}}}});
        BattlePlayerInfo one = TestGame::player(1);
        BattlePlayerInfo two = TestGame::player(2);
        one.busters = {1};
        one.stats.hp = two.stats.hp = 4;
        List waves;
        // The remainders walk through all seven mobs and six pick-ups at different paces, so the
        // mixtures vary. For i = 6 the changing entries are mobs 7 and 4, and the pick-up is 1.
        for (int i = 0; i < 20; ++i) {
            const Record pickUp{{"choice", "activator"}, {"activatorItem", 1 + i % 6}};
            Amf wave = TestGame::wave({{1 + i % 7, 1}, {1, 2}, {2, 2}, {3 + i % 5, 1}});
            wave["mobs"].add(Record{{"choice", "standart"}, {"cnt", 1}, {"weight", 1}, {"enemyChoice", pickUp}});
            waves.push_back(wave);
        }
        params = BattleModelInitParams::createForCoop(one, two, Encounter(waves), 12345);
    }

    // Plays it step by step, making up the commands on the way.
    void record() {
        Fight fight(params);
        const Fix16 aims[] = {-1.5, 0.2, 0.7, -0.4, 2};
        while (fight.model->time < END) {
            const int applyTime = fight.model->time + 48;
            for (const auto& entry : fight.model->getPlayers()) {
                BattlePlayer& player = *entry.second;
                BattlePlayerCommand command = fight.command(player.id, applyTime);
                // Points at the chosen part inside the command. Assigning the command through this
                // type copies just the header fields, so the part carries the same header as the
                // whole.
                BattleCommandHeader* part = nullptr;
                // The order matters: a dead player can only rise, and an ability goes before a
                // shot when both are possible. Each player gives at most one command per round,
                // and none if no case fits.
                if (player.dead && !player.isRiseExpired()) {
                    part = &command.rise;
                } else if (player.canAbil()) {
                    part = &command.abil;
                    // The count runs over both players' commands. At 0, 3, 6 and so on the second
                    // slot is used, otherwise the primary one.
                    command.abil.slot = commands.size() % 3 ? AbilSlot::Primary : AbilSlot::Second;
                } else if (player.canAttack()) {
                    part = &command.attack;
                    command.attack.position = player.position;
                    command.attack.aimStart = {player.position, 0.5};
                    command.attack.aimDir = {aims[commands.size() % 5], 1};
                }
                if (!part) continue;
                *part = command;
                commands.push_back(command);
                fight.model->playersManager->performCommand(command);
            }
            fight.step(4);
            // Taken after the step, so the hash belongs to the time the model has just reached.
            hashes[fight.model->time] = fight.model->stateHash();
        }
    }

    // The division rounds down first: 937 * 64 = 59968, the last multiple of 64 within a minute.
    static constexpr int END = 60000 / 64 * 64;
    TestGame game;
    BattleModelInitParams params;
    std::vector<BattlePlayerCommand> commands;
    std::map<int, uint64_t> hashes;  // by model time
};
