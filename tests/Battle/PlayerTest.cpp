/*
 * Tests what a player may do and what becomes of it, from his numbers, boosters and buffs to
 * shots, dashes, abilities, death and the order of commands. Most tests put game data in place
 * first, because a fight is built from it, then create the fight, give it commands with a time to
 * apply them and advance it in steps of 16 ms. Results are read from the player and the model, or
 * as lines of text from the ear, which keeps only events that match what it listens for. Refusals
 * show up as asserts, and tests that expect them collect them.
 */
#include <gtest/gtest.h>

#include "Battle/TestGame.h"
#include "support/Asserts.h"

namespace {

const List manyWaves(20, TestGame::wave({}));

// A booster with two steps: from might 2 it gives the value, from might 5 ten times as much.
Amf buster(int id, const char* choice, const char* key, int value) {
    const Record low{{"might", 2}, {key, value}};
    const Record high{{"might", 5}, {key, 10 * value}};
    return Record{{"id", id}, {"type", Record{{"choice", choice}, {"a", List{low, high}}}}};
}

}  // namespace

TEST(Player, GetsHisNumbersRoundedUp) {
    TestGame game;
    struct {
        int hp, hpMult, rage, rageCap;
        // The multiplier counts in thousandths: 7 points with 100 make 7.7, so 8. The cap is
        // rounded up too: 25 percent over 10 is 12.5 and gives 13. It can also end one above a
        // whole product, as 10 percent over 10 gives 12 and over 100 gives 111, while 50 percent
        // over 10 gives exactly 15.
        int maxHealth, cap;
    } const cases[] = {
        {150, 0, 10, 0, 150, 10}, {150, 100, 10, 10, 165, 12}, {7, 100, 10, 20, 8, 12},   {7, 100, 10, 25, 8, 13},
        {7, 100, 10, 30, 8, 14},  {7, 100, 10, 50, 8, 15},     {7, 100, 100, 10, 8, 111},
    };
    for (const auto& test : cases) {
        game.set({{"rageCap", test.rageCap}});
        deliver("abilities", List{TestGame::abil(1, "hitAll", {}) + Record{{"rage", test.rage}}});
        BattlePlayerInfo info = TestGame::player(1);
        info.stats.hp = test.hp;
        info.stats.hpMult = test.hpMult;
        Fight fight(BattleModelInitParams::createForCampaign(info, {}, 1));
        EXPECT_EQ(fight.player().hp, test.maxHealth);
        EXPECT_EQ(fight.player().rageCap, test.cap) << test.rageCap << " percent over " << test.rage;
        // Far more than any cap here, so the rage must stop at the cap.
        fight.player().addRage(1000);
        EXPECT_EQ(fight.player().rage, test.cap);
    }
}

TEST(Player, BringsBoostersOfHisMight) {
    TestGame game;
    deliver("boosters", List{buster(1, "bullet", "bulletNum", 1), buster(2, "power", "powerInc", 2),
                             buster(3, "bomb", "bombNum", 3), buster(4, "Bomb", "bombNum", 4)});
    struct {
        int might;
        std::vector<int> busters;
        // Without boosters he has 5 bullets, power 10 and no bombs. Might 1 reaches no step. At
        // might 2 booster 1 counts twice, 5 + 1 + 1 = 7. At might 4 the misspelt choice "Bomb" and
        // the unknown id 12345 add nothing. At might 9 the higher step replaces the lower one: 5 +
        // 10 = 15 bullets, not 16.
        int bullets, power, bombs;
    } const cases[] = {
        {1, {1, 2, 3}, 5, 10, 0},
        {2, {1, 1, 2}, 7, 12, 0},
        {4, {2, 3, 4, 12345}, 5, 12, 3},
        {9, {1, 2, 3}, 15, 30, 30},
    };
    for (const auto& test : cases) {
        BattlePlayerInfo info = TestGame::player(1);
        info.might = test.might;
        info.busters = test.busters;
        Fight fight(BattleModelInitParams::createForCampaign(info, {}, 1));
        EXPECT_EQ(fight.player().getBulletsNum(), test.bullets);
        EXPECT_EQ(fight.player().getBulletPower(), test.power);
        EXPECT_EQ(fight.player().bombParams.at("bombNum").intValue(), test.bombs);
    }
}

TEST(Player, BuffsLastForTheirAttacks) {
    TestGame game;
    Fight fight(manyWaves);
    BattlePlayer& player = fight.player();
    // The first number of a buff is how many attacks it lasts, the second how many bullets it
    // adds: attack one gets 1 + 2 = 3 more, attacks two and three get 2, the fourth none. The
    // second poison sets the limit: it is gone after two attacks, although the first was given for
    // nine.
    player.addBuff({1, 1, 0, 0});
    player.addBuff({3, 2, 150, 0});
    player.addBuff({3, 0, 150, 0});
    player.addPoison({100, 1}, 9);
    player.addPoison({500, 5}, 2);
    Texts shots;
    for (int i = 0; i < 5; ++i) {
        fight.attack(fight.model->time + 1);
        fight.step(60);
        std::ostringstream shot;
        for (const auto& entry : fight.model->bulletsManager->getBullets()) {
            const BattleBullet& bullet = *entry.second;
            // Bullets of earlier attacks may still be flying. Attacks are 100 steps or 1600 ms
            // apart, and 60 steps after the command everything launched in the last 960 ms belongs
            // to this one.
            if (bullet.launchTime < fight.model->time - 960) continue;
            shot << (bullet.electric ? 'e' : 'b') << (bullet.additional ? "+" : "") << bullet.power
                 << (bullet.poison.power ? "p " : " ");
        }
        shots.push_back(shot.str());
        fight.step(40);
    }
    EXPECT_EQ(shots, (Texts{"e14p e14p e14p e14p e14p e+14p e+14p e+14p ", "e14p e14p e14p e14p e14p e+14p e+14p ",
                            "e14 e14 e14 e14 e14 e+14 e+14 ", "b10 b10 b10 b10 b10 ", "b10 b10 b10 b10 b10 "}));
}

// Whatever is used up first, nothing of it stays.
TEST(Player, ForgetsSpentBuffs) {
    TestGame game;
    std::set<uint64_t> states;
    for (const int first : {1, 2}) {
        Fight fight(manyWaves);
        // One fight gets buffs for 1, 2 and 0 attacks, the other for 2, 1 and 0, so they run out
        // in a different order. After two attacks both must have the same hash; a leftover that
        // depends on the order would make two.
        for (const int attacks : {first, 3 - first, 0}) fight.player().addBuff({attacks, 0, 0, 1});
        for (int i = 0; i < 2; ++i) {
            fight.attack(fight.model->time + 1);
            fight.step(100);
        }
        states.insert(fight.model->stateHash());
    }
    EXPECT_EQ(states.size(), 1u);
}

// From the command to the end of the dash, by the millisecond
TEST(Player, ShootsAndDashes) {
    TestGame game;
    Fight fight(manyWaves);
    BattlePlayer& player = fight.player();
    fight.ear->listenFor("");
    fight.attack(100, {9, 1});
    Texts events;
    int canAttackFrom = 0;
    while (fight.model->time < 2000) {
        fight.step();
        for (const std::string& event : fight.ear->take()) {
            const bool counts =
                event.find("Launched") != std::string::npos || event.find("player") == 0 || event.find("director") == 0;
            if (counts && event != "playerMoved 1") events.push_back(std::to_string(fight.model->time) + ' ' + event);
        }
        // He can attack before the command is played at 112 as well, so only times after it count
        // as the end of his reload.
        if (player.canAttack() && canAttackFrom == 0 && fight.model->time > 112) canAttackFrom = fight.model->time;
    }
    // The command for 100 is played at 112, the first step that reaches its time.
    EXPECT_EQ(events, (Texts{"112 playerAttack 1", "128 bulletLaunched 3 1", "128 directorStateChanged 1",
                             "240 bulletLaunched 4 1", "368 bulletLaunched 5 1", "496 bulletLaunched 6 1",
                             "624 bulletLaunched 7 1"}));
    EXPECT_EQ(canAttackFrom, 1120);
}

TEST(Player, DashesToWhereHisShotCameDown) {
    TestGame game;
    Fight fight(manyWaves, 2);
    BattlePlayer& player = fight.player();
    const int ground = fight.model->physics->getGroundEdgeId();
    // Puts the bullet above the given place and reports the collision by hand, so that the test
    // needn't wait for a real flight to end there.
    const auto land = [&](int bulletId, Fix16 x, int edgeId) {
        BattleBullet* bullet = fight.model->getBullet(bulletId);
        bullet->launch({x, 5}, {0, 1}, 15);
        fight.model->context.notifier.notify(&BattleModelProtocol::bulletWithGroundCollision, bullet, edgeId);
    };
    fight.attack(100);
    fight.stepTo(400);
    const int first = fight.model->bulletsManager->getBullets().begin()->first;
    fight.ear->listenFor("playerDash");
    land(first, 5, fight.model->physics->getTopEdgeId());
    land(fight.model->bulletsManager->addBullet(1, 1, {0, 0}, false)->id, 5, ground);  // of no shot
    // The first bullet of the shot to reach the ground settles where he goes, though not when. 9.9
    // is too close to the wall for him, so he will stop at 9.25. The top edge and the bullet of no
    // shot don't count.
    land(first, 9.9, ground);
    land(first + 1, 3, ground);  // not the first to come down
    fight.stepTo(608);
    EXPECT_EQ(fight.ear->take(), Texts{}) << "one bullet is still to leave";
    fight.step();
    // The last of the five bullets leaves at 624, and only then does he go: 7.25 cells from 2 to
    // 9.25 in 725 ms, which is 10 cells a second.
    EXPECT_EQ(fight.ear->take(), Texts{"playerDash 1 9.25 725"});
    fight.stepTo(624 + 368);
    EXPECT_NEAR(player.position.toFloat(), 2 + 7.25 * 368 / 725, 0.001);
    fight.stepTo(1344);
    // The dash ends at 624 + 725 = 1349, between the steps 1344 and 1360.
    EXPECT_FALSE(player.canAttack());
    fight.step();
    EXPECT_TRUE(player.canAttack());
    EXPECT_EQ(player.position, Fix16(9.25));
}

// A command that was made before the dash ended is played in the very step in which it ends.
TEST(Player, AnAttackAtTheEndOfADashLeavesHimWhereHeIs) {
    TestGame game;
    // The reload from 16 is over at 716, well before 928. So it is the end of the dash that
    // decides whether the second attack is allowed.
    game.set({{"reloadDuration", 700}});
    Fight fight(manyWaves);
    fight.attack(16, {1, 1});
    // By now all five bullets have left, so the landing reported below starts the dash at once. It
    // ends at 528 + 400 = 928, just when the next attack applies.
    fight.stepTo(528);
    BattleBullet* bullet = fight.model->bulletsManager->getBullets().begin()->second;
    bullet->launch({6, 5}, {0, 1}, 15);
    fight.model->context.notifier.notify(&BattleModelProtocol::bulletWithGroundCollision, bullet,
                                         fight.model->physics->getGroundEdgeId());
    ASSERT_TRUE(fight.player().isDashing());  // for 400 ms
    BattlePlayerCommand attack = fight.command(1, 928);
    attack.attack.position = 5.5;
    attack.attack.aimStart = {5.5, 0.5};
    fight.perform(attack, &BattlePlayerCommand::attack);
    fight.stepTo(928);
    // The dash was going to 6. If its end were handled after the attack, it would pull him there
    // from the 5.5 of the command.
    EXPECT_EQ(fight.player().position, Fix16(5.5));
    fight.step(10);
    EXPECT_EQ(fight.player().position, Fix16(5.5));
}

TEST(Player, IsRefusedWhatHeCantDo) {
    TestGame game;
    Fight fight(manyWaves);
    BattlePlayer& player = fight.player();
    ExpectedAsserts asserts;
    player.castAbil(AbilSlot::Primary);
    player.castAbil(static_cast<AbilSlot>(7));
    EXPECT_EQ(asserts.take(), (Texts{"not enough rage", "no abil in slot"}));
    player.rage = 15;
    EXPECT_TRUE(player.canAbil());

    fight.attack(16);
    // This comes while the first shot is still leaving. It is refused as an attack, but its aim is
    // taken over for the bullets still to come: there are five in the end, not ten, and the last
    // flies level at a height of about 0.5.
    fight.attack(80, {1, 0});
    fight.step(5);
    EXPECT_EQ(asserts.take(), Texts{"can't attack"});
    player.castAbil(AbilSlot::Primary);
    EXPECT_EQ(asserts.take(), Texts{"can't abil"});
    // A refused ability costs no rage.
    EXPECT_EQ(player.rage, 15);
    fight.step(40);
    EXPECT_EQ(fight.model->bulletsManager->getBullets().size(), 5u);
    const BattleBullet* last = std::prev(fight.model->bulletsManager->getBullets().end())->second;
    EXPECT_LT(std::abs(last->getPosition().y.toFloat() - 0.5), 0.1) << "it leaves along the new aim";
}

TEST(PlayerAbility, StrikesItsMobs) {
    TestGame game;
    // hit points, anchor cell; the last but one is hidden, the last is two cells high
    const std::tuple<int, int, int> mobs[] = {{30, 0, 3}, {30, 5, 2}, {30, 1, 2}, {40, 0, 7}, {90, 3, 1}, {20, 7, 3}};
    struct {
        int abil;
        std::vector<int> struck;
    } const cases[] = {{1, {0, 1, 2, 3, 5}}, {2, {1, 2, 5}}, {3, {2, 3}}};
    for (const auto& test : cases) {
        deliver("heroes", List{Record{{"id", 1}, {"primaryAbil", test.abil}}});
        Fight fight(manyWaves);
        std::vector<BattleMob*> all;
        for (const auto& [hp, x, y] : mobs) {
            BattleMob& mob = fight.addMob(all.size() == 5 ? 5 : 2, {x, y});
            mob.stats.hp = hp;
            all.push_back(&mob);
        }
        all[4]->setHidden(true);
        fight.player().rage = 10;
        BattlePlayerCommand cast = fight.command(1, 16);
        cast.abil.slot = AbilSlot::Primary;
        fight.perform(cast, &BattlePlayerCommand::abil);
        fight.ear->listenFor("Casted");
        fight.step();
        EXPECT_EQ(fight.ear->take(), Texts{"playerAbilCasted 1 " + std::to_string(test.abil)});
        EXPECT_EQ(fight.player().rage, 0);
        std::vector<int> struck;
        for (int i = 0; i < 6; ++i) {
            if (all[i]->stats.hp < std::get<0>(mobs[i])) struck.push_back(i);
        }
        EXPECT_EQ(struck, test.struck) << "ability " << test.abil;
    }
}

TEST(PlayerAbility, MovesTheFieldAndTheTime) {
    TestGame game;
    Fight fight(manyWaves);
    fight.director().start();
    BattleMob& mob = fight.addMob(2, {4, 5});
    fight.player().rage = 20;
    fight.player().castAbil(AbilSlot::Second);
    EXPECT_EQ(mob.body->getAnchorCell(), (QKVec2<int>{4, 7}));

    deliver("heroes", List{Record{{"id", 1}, {"primaryAbil", 5}}});
    Fight frozen(manyWaves);
    frozen.director().start();
    frozen.player().rage = 10;
    frozen.player().castAbil(AbilSlot::Primary);
    // 187 steps are 2992 ms in which the turn doesn't come nearer; the step after them counts its
    // full 16 ms again.
    frozen.step(187);
    EXPECT_EQ(frozen.director().getTimeToTurn(), 10000);
    frozen.step();
    EXPECT_EQ(frozen.director().getTimeToTurn(), 9984);
}

TEST(Player, DiesOnceAndRises) {
    TestGame game;
    const Record push{{"choice", "moveMobs"}, {"moveDistance", 2}};
    const Record freeze{{"choice", "freezeScale"}, {"seconds", 33}};  // ms in truth
    const Record bombs{{"choice", "addBombs"}, {"count", 1}, {"activatorArticle", 6}};
    const auto row = [](int number, const List& adds) {
        List list;
        for (const Amf& add : adds) list.push_back(Record{{"type", add}});
        return Record{{"number", number}, {"adds", list}};
    };
    // One row for each time he may rise. The choice "?" stands between two good ones to show that
    // an unknown one is reported and the rest still work.
    game.set({{"resurrection", List{row(1, {push, Record{{"choice", "?"}}, freeze}), row(2, {bombs})}}});
    Fight fight(manyWaves);
    fight.director().start();
    BattlePlayer& player = fight.player();
    BattleMob& mob = fight.addMob(1, {4, 5});
    fight.stepTo(1600);
    fight.ear->listenFor("player");
    // From 150 to -50. Further damage changes the hit points but reports no second death, and
    // healing to 40 leaves him dead.
    player.damage(200);
    player.damage(10);
    player.heal(100);
    EXPECT_EQ(fight.ear->take(), (Texts{"playerHpChanged 1 -50 150", "playerDied 1", "playerHpChanged 1 -60 150",
                                        "playerHpChanged 1 40 150"}));
    EXPECT_TRUE(player.dead) << "healing doesn't bring him back";
    // A moment of model time, not a duration: he died at 1600 and has 5000 ms to rise. 6592 is the
    // last step before it.
    EXPECT_EQ(player.getRiseCooldown(), 6600);
    fight.stepTo(6592);
    EXPECT_FALSE(player.isRiseExpired());

    ExpectedAsserts asserts;
    player.rise();
    EXPECT_EQ(asserts.take().size(), 1u);
    EXPECT_EQ(fight.ear->take(), (Texts{"playerRised 1", "playerHpChanged 1 150 150"}));
    EXPECT_EQ(mob.body->getAnchorCell().y, 7);
    const int timeToTurn = fight.director().getTimeToTurn();
    fight.step(2);
    EXPECT_EQ(fight.director().getTimeToTurn(), timeToTurn - 16) << "32 ms of frost";

    player.damage(150);
    player.rise();
    // The bomb of the second row isn't placed by rising itself; it comes in with the next front.
    fight.director().stepFront_DEBUG();
    EXPECT_EQ(fight.model->activatorsManager->getActivators().size(), 1u);
    // Both rows are used up, so this death is final at once and the next step ends the battle.
    player.damage(150);
    EXPECT_TRUE(player.isRiseExpired()) << "there is no third time";
    fight.step();
    EXPECT_EQ(fight.director().state, BattleState::FINISHED);
    EXPECT_FALSE(fight.model->getResult().players.at(1).alive);
}

TEST(Commands, ArePlayedInTheirOrder) {
    TestGame game;
    Fight fight(manyWaves, 2);
    fight.ear->listenFor("Attack");
    fight.attack(30, {0, 1}, 2);
    fight.attack(30, {0, 1}, 1);
    // Given last but for an earlier time, so it is played first. The attack of player 2 for 30
    // then meets his own shot and is refused. A second attack of player 1 for the same 30 is
    // turned down as soon as it is given.
    fight.attack(20, {0, 1}, 2);
    ExpectedAsserts asserts;
    fight.attack(30, {0, 1}, 1);
    EXPECT_EQ(asserts.take(), Texts{"action already performed"});
    fight.step();
    EXPECT_EQ(fight.ear->take(), Texts{});
    BattlePlayerCommand stranger = fight.command(3, 31);
    // An unknown player is noticed only when the command is played, at 32, and doesn't disturb the
    // others.
    fight.perform(stranger, &BattlePlayerCommand::rise);
    fight.step();
    EXPECT_EQ(fight.ear->take(), (Texts{"playerAttack 2", "playerAttack 1"}));
    EXPECT_EQ(asserts.take(), (Texts{"can't attack", "no player with id 3"}));
}

TEST(Commands, PrintAnAttack) {
    BattlePlayerAttackCommand attack;
    attack.playerId = 7;
    attack.sendTime = 16;
    attack.applyTime = 64;
    attack.position = 2.5;
    attack.aimStart = {2.5, 0.1};
    // 0.1 has no exact fixed-point value; the nearest is 6554 / 65536, printed as 0.100006, while
    // 2.5 is exact. The direction was never set, so its default is printed.
    EXPECT_EQ(attack.toString(),
              "    playerId: 7\n    sendTime: 16\n    applyTime: 64\n    attack\n"
              "    position: 2.5\n    aimStart: 2.5, 0.100006\n    aimDir: 0, 1\n");
}
