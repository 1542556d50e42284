#include <gtest/gtest.h>

#include "Battle/TestGame.h"
#include "support/Asserts.h"

TEST(Battle, Smoke) {
    TestGame game;
    Fight battle({TestGame::wave({{1, 3}}), TestGame::wave({{5, 1}})});
    std::string all;
    for (const auto& t : battle.ear->take()) all += t + "\n";
    for (int i = 0; i < 100; ++i) {
        if (battle.player().canAttack()) battle.attack(battle.model->time + 16, {0.3, 1});
        battle.step(16);
        for (const auto& t : battle.ear->take()) all += std::to_string(battle.model->time) + " " + t + "\n";
    }
    puts(all.c_str());
}
