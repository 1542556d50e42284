/*
 * Tries mobs out alone and in a fight: how their stats reckon blows and bonuses, how they die,
 * take poison and use abilities, and how they are found by cell. The stats and the grid search are
 * tested without a fight; elsewhere a TestGame comes first, then a Fight, whose clock goes in
 * steps of 16 ms. The fight's ear gathers events as texts, and take() empties it, so a comparison
 * covers what happened since the last one.
 */
#include <gtest/gtest.h>

#include "Battle/TestGame.h"
#include "support/Asserts.h"

namespace {

// No admin data brings modifiers yet, but mobs know what to do with them.
void addModifier(int id, int value, int weight = 0) {
    // The holder gives its map out as const, hence the cast. Writing by id replaces an earlier
    // modifier, which lets a loop use the same id again with another value.
    auto& modifiers = const_cast<std::map<int, MobModifierArticle>&>(MobsDataHolder::instance()->getModifiers());
    modifiers[id] = {id, value, weight, 1};
}

BattleMobStats statsOf(MobStats base) {
    MobArticle article;
    article.stats = base;
    BattleMobStats stats(article);
    stats.initHp();
    return stats;
}

std::string name(const std::string& event, int id) { return event + ' ' + std::to_string(id); }

}  // namespace

// Defence is in thousandths of the blow. At 500, a blow of 7 leaves 96 of 100: the half point lost
// counts against the mob. At -500, a blow of 10 takes 15. Above 1000 the blow heals: at 1500, a
// blow of 20 brings 50 up to 60, but 100 stays 100, as the maximum still holds.
TEST(MobStats, ADefenceHoldsOffItsShareOfABlow) {
    struct {
        int defence, hp, amount, left;
    } const cases[] = {
        {0, 100, 30, 70},     {500, 100, 30, 85},  {500, 100, 7, 96}, {1000, 100, 50, 100},
        {1500, 100, 50, 100}, {-500, 100, 10, 85}, {0, 100, 1000, 0}, {1500, 50, 20, 60},
    };
    for (const auto& test : cases) {
        addModifier(7, test.defence);
        BattleMobStats stats = statsOf({100, 0, 0, 0});
        stats.setDefence(Side::DOWN, 7);
        stats.hp = test.hp;
        stats.damage(test.amount, Side::DOWN);
        EXPECT_EQ(stats.hp, test.left) << test.defence << " per mille against " << test.amount;
        stats.hp = 100;
        // Four blows of 10 at full strength take 100 down to 60, although the defence on DOWN is
        // still set. The last side is no member of the enum and must do no harm.
        for (Side side : {Side::NONE, Side::LEFT, Side::TOP, static_cast<Side>(5)}) stats.damage(10, side);
        EXPECT_EQ(stats.hp, 60) << "other sides have none";
    }
    BattleMobStats stats = statsOf({100, 0, 0, 0});
    ExpectedAsserts asserts;
    // None of these can hold a defence, and each brings one assert; Texts(3, ...) in parentheses
    // is three copies of the text.
    for (int side : {-1, 0, 5}) stats.setDefence(static_cast<Side>(side), 7);
    EXPECT_EQ(asserts.take(), Texts(3, "unknown side"));
    stats.setDefence(Side::DOWN, 7);
    stats.setDefence(Side::DOWN, 12345);  // doesn't exist, and takes it away
    EXPECT_EQ(stats.getDefence(Side::DOWN), 0);
}

// In single precision, bonuses summed before they are applied
TEST(MobStats, BonusesAddSharesOfTheBase) {
    // Shares are in thousandths of the base and are cut to whole numbers, with the poison's share
    // apart from the bonuses. So 9 with 500 and 300 becomes 9 + 4 + 2 = 15, where one share of 800
    // would make 16. Two bonuses of 150 on 10 are added first and give 3, not 1 + 1. In the last
    // case single precision puts 251 thousandths of 1000 just below 251, so 1250 comes out.
    struct {
        MobStats base;
        int poison;
        std::vector<MobStats> bonuses;
        MobStats expected;
    } const cases[] = {
        {{1000, 7, 0, 9}, 300, {{0, 500, 0, 500}}, {1000, 12, 0, 15}},
        {{1000, 40, 0, 50}, 0, {{200, 0, 0, 250}, {200, 0, 0, 250}}, {1400, 40, 0, 75}},
        {{10, 0, 0, 0}, 0, {{150, 0, 0, 0}, {150, 0, 0, 0}}, {13, 0, 0, 0}},
        {{1000, 0, 0, 180}, 0, {{251, 0, 0, 650}}, {1250, 0, 0, 296}},
    };
    for (const auto& test : cases) {
        addModifier(8, test.poison);
        BattleMobStats stats = statsOf(test.base);
        stats.setPoison(8);
        for (const MobStats& bonus : test.bonuses) stats.inspire(bonus);
        const MobStats now = stats.getStats();
        EXPECT_EQ(now.maxHp, test.expected.maxHp);
        EXPECT_EQ(now.shoot, test.expected.shoot);
        EXPECT_EQ(now.heal, test.expected.heal);
        EXPECT_EQ(now.damage, test.expected.damage);

        // Far more than any maximum here, so hp ends at the maximum with the bonuses in it.
        stats.heal(1 << 20);
        EXPECT_EQ(stats.hp, test.expected.maxHp);
        stats.resetInspires();
        EXPECT_EQ(stats.hp, test.expected.maxHp) << "what was healed stays until the next change";
        // Healing by nothing is a change too, and cuts hp down to the maximum without bonuses: in
        // the second case from 1400 to 1000.
        stats.heal(0);
        EXPECT_EQ(stats.hp, test.base.maxHp);
    }
}

// A Fix16 has 65536 to the whole, so 163840 is 2.5. Halves are rounded away from zero: 2.5 takes
// 3, one raw unit less takes 2, and -1.5 gives 2 back.
TEST(Mob, IsStruckInWholeHitPoints) {
    TestGame game;
    Fight fight;
    BattleMob& mob = fight.addMob(2, {4, 5});
    struct {
        int32_t amount;
        int taken;
    } const cases[] = {{163840, 3}, {163839, 2},  {98304, 2},        {32768, 1},
                       {32767, 0},  {-98304, -2}, {INT32_MIN, 32767}};  // the mark of an overflow
    // hp is set anew for each blow, since the last one would leave the mob with none.
    for (const auto& test : cases) {
        mob.stats.hp = 10;
        mob.damage(Fix16::fromRaw(test.amount), Side::NONE);
        EXPECT_EQ(mob.stats.hp, std::max(0, 10 - test.taken)) << test.amount;
    }
}

TEST(Mob, TellsOfItsDeathInOrderAndLingersForASecond) {
    TestGame game;
    Fight fight({TestGame::wave({}), TestGame::wave({})});
    BattleMob& mob = fight.addMob(1, {4, 5});
    const int id = mob.id;
    fight.stepTo(1600);
    BattleBullet* bullet = fight.model->bulletsManager->addBullet(1, 10, {500, 5}, false);
    bullet->electric = true;
    bullet->launch({1, 5}, {0, 1}, 1);
    fight.player().rageCap = 100;
    fight.ear->take();

    // Looks at the mob in the middle of the notifications, which the ear's texts can't show. Both
    // flags start with the opposite of what is expected, so a call that never comes fails the test
    // as well.
    struct Witness final : BattleMobProtocol {
        void mobHided(int, bool) override { aliveWhenHidden = mob->alive; }
        void mobDead(int) override { aliveWhenDead = mob->alive; }
        BattleMob* mob;
        bool aliveWhenHidden = false, aliveWhenDead = true;
    } witness;
    witness.mob = &mob;
    fight.model->context.notifier.addObserver<BattleMobProtocol>(&witness);

    // The collision is called directly, so the test needn't wait for the bullet to fly there. The
    // order of the events below matters: the mob is hidden while still alive, then reported dead,
    // and the electric effect is told last.
    fight.model->bulletsManager->processBulletBodyCollision(bullet->id, id);
    EXPECT_EQ(fight.ear->take(),
              (Texts{"bulletWithMobCollision " + std::to_string(bullet->id) + name("", id), name("mobHpChanged", id),
                     name("mobHided", id) + " 1", name("mobDead", id), name("mobAffected", id) + " electrobullet"}));
    EXPECT_TRUE(witness.aliveWhenHidden);
    EXPECT_FALSE(witness.aliveWhenDead);
    EXPECT_EQ(fight.player().rage, 2);
    EXPECT_EQ(bullet->hits, 1);

    // Neither a second hit, damage, healing nor another death may tell anything or count for the
    // bullet once the mob is dead.
    bullet->hit(&mob);
    mob.damage(5, Side::TOP);
    mob.heal(5);
    mob.death();
    EXPECT_EQ(fight.ear->take(), Texts{}) << "the dead feel nothing";
    EXPECT_EQ(bullet->hits, 1);

    // Dead mobs no longer count as alive, yet they keep their cell until they are destroyed.
    EXPECT_FALSE(fight.model->mobsManager->hasAlive());
    // The mob died at 1600, so its second is over at 2600. The step to 2592 comes too early, and
    // the next one, to 2608, removes it.
    fight.stepTo(2592);
    EXPECT_EQ(fight.model->mobsManager->getMobAtCell({4, 5}), &mob);
    fight.ear->listenFor("mobDestroy");
    fight.step();
    EXPECT_EQ(fight.ear->take(), Texts{name("mobDestroy", id)});
    EXPECT_EQ(fight.model->mobsManager->getMobAtCell({4, 5}), nullptr);
}

TEST(Mob, PoisonStrikesOnceAfterItsDelay) {
    TestGame game;
    Fight fight;
    fight.ear->listenFor("mob");
    BattleMob& mob = fight.addMob(2, {4, 5});
    BattleMob& victim = fight.addMob(1, {6, 5});
    fight.stepTo(1600);
    fight.ear->take();
    // The first number is the delay in milliseconds, the second the damage. Given at 1600, a delay
    // of 1000 is over with the step to 2608.
    mob.addPoision({1000, 2});
    mob.addPoision({16, 20});  // while one works, others are ignored
    victim.addPoision({1000, 50});
    fight.stepTo(2592);
    EXPECT_EQ(fight.ear->take(), Texts{});
    fight.step();
    // The victim dies of its 50, and the poison is still told of after the death, as with the
    // electric bullet. The mob added first comes first.
    EXPECT_EQ(fight.ear->take(),
              (Texts{name("mobHpChanged", mob.id), name("mobWound", mob.id), name("mobAffected", mob.id) + " poison",
                     name("mobHpChanged", victim.id), name("mobHided", victim.id) + " 1", name("mobDead", victim.id),
                     name("mobAffected", victim.id) + " poison"}));
    // The 2 of the first poison is gone, and nothing of the ignored 20.
    EXPECT_EQ(mob.stats.hp, 28);

    // Poison outlasts its mob's death: it is still reported when its time comes, but there is no
    // change of hp. Seven steps are 112 ms, the first count to pass 100.
    mob.addPoision({100, 2});
    mob.death();
    fight.ear->take();
    fight.step(7);
    EXPECT_EQ(fight.ear->take(), Texts{name("mobAffected", mob.id) + " poison"});

    mob.addPoision({100, 0});  // no poison at all
    // Made after the poison was given, because the complaint comes when the delay runs out.
    ExpectedAsserts asserts;
    fight.step(7);
    EXPECT_EQ(asserts.take(), Texts{"poison is empty"});
    mob.addPoision({3000, 2});
    // 200 steps are 3200 ms, so the poison falls due long after the mob was destroyed. The
    // reference mob must not be used from here on.
    fight.step(200);  // by now the mob is gone
}

TEST(MobAbil, HealsEveryFewTurnsWhileItsOwnerIsThere) {
    TestGame game;
    Fight fight;
    fight.ear->listenFor("mobA");
    BattleMob* healer = fight.model->mobsManager->addMob(MobArticle(TestGame::healer(9, 72, 1, 2)));
    healer->setAnchorCell({4, 5});
    // With 0 turns between its casts, this one must not cast at all.
    BattleMob* never = fight.model->mobsManager->addMob(MobArticle(TestGame::healer(9, 72, 1, 0)));
    never->setAnchorCell({9, 9});
    BattleMob* big = fight.model->mobsManager->addMob(MobArticle(TestGame::mob(9, "SOLDIER", 750)));
    big->setAnchorCell({5, 6});
    big->stats.hp = 100;
    fight.addMob(2, {6, 5});  // too far away

    Texts casts;
    // A turn spent hidden isn't counted. With a cast every two turns, turns 1 and 2 lead to the
    // first, 3 is left out, 4 and 5 lead to the second, 6 and 7 to the third.
    const bool hidden[] = {false, false, true, false, false, false, false};
    for (int turn = 1; turn <= 7; ++turn) {
        healer->hidden = hidden[turn - 1];
        // The notification alone is enough to move the abilities on, so no turn has to be played.
        fight.model->context.notifier.notify(&BattleModelProtocol::turnFinishing, turn);
        for (const std::string& event : fight.ear->take()) casts.push_back(std::to_string(turn) + ' ' + event);
    }
    Texts expected;
    for (const char* turn : {"2 ", "5 ", "7 "}) {
        expected.push_back(turn + name("mobAffected", big->id) + " heal");
        expected.push_back(turn + name("mobAbilCast", healer->id));
    }
    EXPECT_EQ(casts, expected);
    // 72 thousandths of 750 would be 54, but the share is cut to 53, and three casts make 159.
    EXPECT_EQ(big->stats.hp, 100 + 3 * 53) << "53.999996 in single precision";
}

// The end of a turn still feels the bonus of its beginning.
TEST(MobAbil, ActInTheOrderOfATurn) {
    TestGame game;
    Fight fight;
    BattleMob& shooter = fight.addMob(3, {4, 8});
    BattleMob& boss = fight.addMob(5, {4, 7});
    BattleMob& inspirer = fight.addMob(7, {5, 8});
    BattleMob& striker = fight.addMob(1, {0, 1});
    // Brings the first bonuses, so that the step below ends a turn whose mobs are already
    // inspired.
    fight.model->context.notifier.notify(&BattleModelProtocol::turnStarted, 0);
    EXPECT_TRUE(shooter.isInspired());
    EXPECT_TRUE(inspirer.isInspired());
    EXPECT_FALSE(boss.isInspired());

    fight.ear->take();
    fight.director().stepFront_DEBUG();
    const Texts all = fight.ear->take();
    Texts events;
    // The moves are left out, as the test is about the order of blows, casts and turns.
    for (const std::string& event : all) {
        if (event.find("Moved") == std::string::npos) events.push_back(event);
    }
    // The striker takes 20 off the player's 150, then the shooter 6 more while the turn is
    // finishing. The new bonuses come only after turnStarted 1.
    EXPECT_EQ(events, (Texts{"playerHpChanged 1 130 150", name("mobHided", striker.id) + " 1", "turnFinishing 0",
                             "playerHpChanged 1 124 150", name("mobAbilCast", shooter.id), "turnFinished 0",
                             "turnStarted 1", name("mobAffected", shooter.id) + " inspire",
                             name("mobAffected", inspirer.id) + " inspire", name("mobAbilCast", inspirer.id)}));
    // The same 6 as the shot above: the second bonus replaces the first instead of adding to it.
    EXPECT_EQ(shooter.stats.getStats().shoot, 6);
}

TEST(MobsManager, FindsMobsByCells) {
    TestGame game;
    Fight fight;
    BattleMobsManager& manager = *fight.model->mobsManager;
    const int first = fight.model->context.lastEntityId + 1;
    BattleMob& boss = fight.addMob(5, {2, 7});  // (2, 6) to (3, 7)
    BattleMob& small = fight.addMob(1, {4, 5});
    BattleMob& onTop = fight.addMob(1, {3, 7});  // on a cell of the boss
    EXPECT_EQ(boss.id, first);
    EXPECT_EQ(manager.getMobAtCell({3, 7}), &boss) << "the oldest is found";
    EXPECT_EQ(manager.getMobAtCell({4, 7}), nullptr);
    const auto ids = [](const EntityTable<BattleMob>& mobs) {
        std::vector<int> ids;
        for (const auto& entry : mobs) ids.push_back(entry.first);
        return ids;
    };
    using Ids = std::vector<int>;
    // The boss is found through its cell (3, 6), and the small mob on the middle cell itself. The
    // result is keyed by id, so a mob on several cells appears once.
    EXPECT_EQ(ids(manager.getMobsAtRadius({4, 5, 1, 1}, 1)), (Ids{boss.id, small.id}));
    EXPECT_EQ(ids(manager.getMobsAtRadius({4, 5, 1, 1}, 0)), Ids{small.id});
    // An area of 3 by 3 leaves out its middle cell, (4, 5), where the small mob stands. The area
    // of a single cell above does search that cell.
    EXPECT_EQ(ids(manager.getMobsAtRadius({3, 4, 3, 3}, 0)), Ids{boss.id}) << "the centre isn't searched";
    // The way down to the right passes (2, 7), (3, 6) and (4, 5): the boss twice, then the small
    // mob.
    EXPECT_EQ(ids(manager.getMobsAtDirection({1, 8}, 3, BattleDirection::BOTTOM_RIGHT)), (Ids{boss.id, small.id}));
    EXPECT_EQ(ids(manager.getMobsAtDirection({4, 5}, 2, BattleDirection::ROUND)), Ids{small.id});
    EXPECT_EQ(ids(manager.getMobsAtDirection({4, 5}, 0, BattleDirection::NONE)), Ids{});

    ExpectedAsserts asserts;
    const int last = fight.model->context.lastEntityId;
    EXPECT_EQ(manager.addMob(12345), nullptr);
    EXPECT_EQ(asserts.take(), Texts{"article is empty"});
    // A failed addition uses up no id.
    EXPECT_EQ(fight.model->context.lastEntityId, last);
    EXPECT_EQ(onTop.article.id, 1);
}

TEST(GridQueries, LookAtTheRightCells) {
    struct Nobody {
        int id;
    };
    std::vector<QKVec2<int>> cells;
    // Notes the cell and finds nobody, so the search shows exactly which cells it asks for, and in
    // what order.
    const auto look = [&](QKVec2<int> cell) {
        cells.push_back(cell);
        return static_cast<Nobody*>(nullptr);
    };
    // One cell more on each side makes 5 by 5 from (1, 3) to (5, 7); without the middle, 24 are
    // left.
    getSomeAtRadius<Nobody>({2, 4, 3, 3}, 1, look);
    EXPECT_EQ(cells.size(), 24u);
    EXPECT_EQ(cells.front(), (QKVec2<int>{1, 3}));
    EXPECT_EQ(cells.back(), (QKVec2<int>{5, 7}));
    EXPECT_EQ(std::count(cells.begin(), cells.end(), QKVec2<int>{3, 5}), 0);

    cells.clear();
    // A direction begins beside the starting cell, which isn't asked for itself.
    getSomeAtDirection<Nobody>({2, 5}, 3, battleDirectionFromString("right"), look);
    EXPECT_EQ(cells, (std::vector<QKVec2<int>>{{3, 5}, {4, 5}, {5, 5}}));
    // Names must match to the letter: a capital, a trailing space or an empty text gives NONE.
    const std::pair<const char*, BattleDirection> names[] = {{"*", BattleDirection::ROUND},
                                                             {"round", BattleDirection::ROUND},
                                                             {"bottom_left", BattleDirection::BOTTOM_LEFT},
                                                             {"Left", BattleDirection::NONE},
                                                             {"left ", BattleDirection::NONE},
                                                             {"", BattleDirection::NONE}};
    for (const auto& [text, direction] : names) EXPECT_EQ(battleDirectionFromString(text), direction) << text;
}
