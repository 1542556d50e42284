/*
 * Checks what activators and bombs do in a battle. Each test sets up a TestGame and then a Fight,
 * puts activators on the field, sets them off and compares the players' buffs, the health of the
 * mobs or the events that were heard. The ear hears only events whose names match what it listens
 * for, so listening starts just before the step that counts. Expected complaints are collected by
 * ExpectedAsserts and compared as texts.
 */
#include <gtest/gtest.h>

#include "Battle/TestGame.h"
#include "support/Asserts.h"

namespace {

// The id tells two activators apart that send the same event.
std::string name(const std::string& event, const BattleActivator& activator) {
    return event + ' ' + std::to_string(activator.id);
}

// In the middle of the field, with these parameters
BattleActivator& addBomb(Fight& fight, QKVec2<int> cell, const Record& params) {
    // The article is made here and not looked up, so each case can have its own parameters. A bomb
    // takes 10 from what it strikes.
    const ActivatorArticle article(TestGame::activator(9, "BOMB", Record{{"bombPower", 10}} + params));
    BattleActivator* bomb = fight.model->activatorsManager->addActivator(article);
    bomb->setAnchorCell(cell);
    return *bomb;
}

}  // namespace

TEST(Activator, GivesToAllPlayers) {
    TestGame game;
    Fight fight({}, 2);
    // The second player is hurt first, to show that this does not keep the buffs from him.
    fight.player(2).damage(1000);
    for (int article : {1, 2, 4}) fight.addActivator(article, {article, 5}).activate();
    for (int id : {1, 2}) {
        const BattlePlayer::Buffs buffs = fight.player(id).getBuffsSumm();
        EXPECT_EQ(buffs.bulletsNum, 2) << "player " << id;
        EXPECT_EQ(buffs.powerMult, 500) << "per mille of 50 percent";
        EXPECT_EQ(buffs.aimDist, 3);
        // 5 bullets and 2 more.
        EXPECT_EQ(fight.player(id).getBulletsNum(), 7);
        // 500 per mille on top of a power of 10.
        EXPECT_EQ(fight.player(id).getBulletPower(), 15);
        EXPECT_EQ(fight.player(id).getAimDist().raw(), 52428);
    }
}

TEST(Activator, WorksOnceAndLingersForFiveSeconds) {
    TestGame game;
    Fight fight;
    BattleActivator& activator = fight.addActivator(1, {4, 5});
    fight.stepTo(1600);
    // Only from here on, so that nothing sent while the activator was added is heard.
    fight.ear->listenFor("activator");
    activator.activate();
    EXPECT_EQ(fight.ear->take(),
              (Texts{name("activatorHided", activator) + " 1", name("activatorActivated", activator)}));
    ExpectedAsserts asserts;
    activator.activate();
    EXPECT_EQ(asserts.take(), Texts{"activator inactive"});
    // Still 5 and 2: the second call gave nothing.
    EXPECT_EQ(fight.player().getBulletsNum(), 7);

    // Set off at 1600, it is due to go at 6600. At 6592 it is still there, and the next step
    // passes that moment.
    fight.stepTo(6592);
    EXPECT_EQ(fight.model->activatorsManager->getActivatorAtCell({4, 5}), &activator);
    const std::string destroyed = name("activatorDestroy", activator);
    fight.step();
    EXPECT_EQ(fight.ear->take(), Texts{destroyed});
    EXPECT_EQ(fight.model->activatorsManager->getActivatorAtCell({4, 5}), nullptr);
}

TEST(Activator, IsSetOffByABulletThatFliesOn) {
    TestGame game;
    Fight fight({TestGame::wave({})});
    BattleActivator& activator = fight.addActivator(1, {2, 5});
    fight.attack(16);
    // Narrow enough to leave out activatorHided and activatorDestroy.
    fight.ear->listenFor("activatorA");
    fight.step(40);
    EXPECT_EQ(fight.ear->take(), Texts{name("activatorActivated", activator)});
    // All 5 bullets are still flying, so the one that set it off was not used up.
    EXPECT_EQ(fight.model->bulletsManager->getPlayerBullets(1).size(), 5u);
}

TEST(Bomb, StrikesItsDirections) {
    TestGame game;
    struct {
        const char* what;
        Record params;
        std::vector<QKVec2<int>> struck;  // around the bomb
    } const cases[] = {
        {"all around", {{"bombRadius", 1}}, {{-1, -1}, {-1, 0}, {-1, 1}, {0, -1}, {0, 1}, {1, -1}, {1, 0}, {1, 1}}},
        {"nothing", {{"bombRadius", 0}}, {}},
        {"two ways", {{"bombRadius", 2}, {"direction", List{"left", "top_right"}}}, {{-2, 0}, {-1, 0}, {1, 1}, {2, 2}}},
        {"no list of ways",
         {{"bombRadius", 1}, {"direction", "left"}},
         {{-1, -1}, {-1, 0}, {-1, 1}, {0, -1}, {0, 1}, {1, -1}, {1, 0}, {1, 1}}},
        {"an unknown way", {{"bombRadius", 2}, {"direction", List{"Left"}}}, {}},
    };
    // Each case gets a new fight with 24 mobs around the bomb, two cells deep, so a strike that
    // reaches too far or goes astray shows as well. Directions count only as a list; an unknown
    // one in it, here for its capital letter, strikes nothing.
    for (const auto& test : cases) {
        Fight fight;
        BattleActivator& bomb = addBomb(fight, {5, 5}, test.params);
        for (int x = -2; x <= 2; ++x) {
            for (int y = -2; y <= 2; ++y) {
                if (x != 0 || y != 0) fight.addMob(2, {5 + x, 5 + y});
            }
        }
        bomb.activate();
        std::vector<QKVec2<int>> struck;
        for (int x = -2; x <= 2; ++x) {
            for (int y = -2; y <= 2; ++y) {
                const BattleMob* mob = fight.model->mobsManager->getMobAtCell({5 + x, 5 + y});
                // A mob of this article starts with 30, so 20 means struck exactly once. The loops
                // go through x and then y, the order in which the table lists its cells.
                if (mob && mob->stats.hp == 20) struck.push_back({x, y});
            }
        }
        EXPECT_EQ(struck, test.struck) << test.what;
    }
}

TEST(Bomb, SetsOffOthersWithinItsOwnEffect) {
    TestGame game;
    Fight fight;
    BattleActivator& first = addBomb(fight, {5, 5}, {{"bombRadius", 1}});
    BattleActivator& second = addBomb(fight, {6, 5}, {{"bombRadius", 1}});
    BattleMob& between = fight.addMob(2, {5, 6});  // struck by both
    BattleMob& beyond = fight.addMob(2, {7, 5});
    BattleMob& wide = fight.addMob(5, {3, 6});  // two of its cells lie in the first one's area
    fight.ear->listenFor("activator");
    first.activate();
    // The events are nested: the second bomb goes off while the first is still at work, so its
    // activation is complete first. The first also lies in the area of the second, but is not set
    // off again.
    EXPECT_EQ(fight.ear->take(), (Texts{name("activatorHided", first) + " 1", name("activatorHided", second) + " 1",
                                        name("activatorActivated", second), name("activatorActivated", first)}));
    // From 30, struck by both bombs. The one beyond is reached only by the second, which shows
    // that this one strikes around its own cell.
    EXPECT_EQ(between.stats.hp, 10);
    EXPECT_EQ(beyond.stats.hp, 20);
    // Struck once, from 100, although two of its cells are hit: the damage counts per mob, not per
    // cell.
    EXPECT_EQ(wide.stats.hp, 90);
}

TEST(Activator, NeedsItsRulesAndItsArticle) {
    TestGame game;
    ExpectedAsserts asserts;
    BattleModelInitParams params;
    params.kind = BattleKind::TURN_PVP;
    params.geometry = {10, 12};
    // The fight is built in spite of the complaint, but has no rules for this kind, so activating
    // below is refused.
    Fight fight(params);
    EXPECT_EQ(asserts.take(), Texts{"unknown battle kind"});
    fight.addActivator(5, {4, 5}).activate();
    EXPECT_EQ(asserts.take(), Texts{"wrong battle mode"});

    BattleActivatorsManager& manager = *fight.model->activatorsManager;
    const int last = fight.model->context.lastEntityId;
    EXPECT_EQ(manager.addActivator(12345), nullptr);
    manager.destroyActivator(12345);
    EXPECT_EQ(asserts.take(), (Texts{"article is empty", "no activator to destroy"}));
    // A failed call must not use up an id.
    EXPECT_EQ(fight.model->context.lastEntityId, last);
    manager.destroyActivator(fight.addActivator(1, {0, 5}).id);
    // The one that was refused is still there; only the last, destroyed by its id, has gone.
    EXPECT_EQ(manager.getActivators().size(), 1u);
}
