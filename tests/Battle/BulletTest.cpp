/*
 * Checks a bullet from launch to end: its power, the side of a mob it strikes, its lifetime, its
 * late gravity and the events around its removal. The fixture gives every test a new fight, and
 * shoot adds a bullet and launches it at once. Game settings are changed through the game object,
 * sometimes with bullets already in flight, and apply to those too.
 */
#include <gtest/gtest.h>

#include "Battle/TestGame.h"
#include "support/Asserts.h"

namespace {

struct Bullets : testing::Test {
    TestGame game;
    Fight fight;
    BattleBulletsManager& manager = *fight.model->bulletsManager;

    BattleBullet& shoot(QKVec2<Fix16> from, QKVec2<Fix16> dir, int power = 10) {
        BattleBullet* bullet = manager.addBullet(1, power, {0, 0}, false);
        bullet->launch(from, dir, 15);
        return *bullet;
    }
};

}  // namespace

TEST_F(Bullets, GrowStrongerWithTheirHits) {
    struct {
        // The factor is 1 + (hits - x) * y / 1000, at most z / 1000. With 3, 333, 1500 a base of 7
        // stays 7 at 3 hits, becomes 7 * 1.333 at 4, and at 5 the 1.666 is cut to 1.5, giving
        // 10.5. A limit under 1000 never weakens the bullet.
        int x, y, z;
        int hits;
        int power;  // raw, of a base of 7
        // Strong means more hits than x, even if y adds nothing. Strongest means that the factor
        // equals the limit, so a limit of 1000 is reached with no hits at all.
        bool strong, strongest;
    } const cases[] = {
        {3, 333, 1500, 3, 458752, false, false}, {3, 333, 1500, 4, 611513, true, false},
        {3, 333, 1500, 5, 688128, true, true},   {0, 0, 0, 1, 458752, true, false},
        {3, 333, 900, 9, 458752, true, false},   {3, 333, 1000, 0, 458752, false, true},
        {3, 0, 1500, 9, 458752, true, false},
    };
    for (const auto& test : cases) {
        game.set({{"bulletOverPowerX", test.x}, {"bulletOverPowerY", test.y}, {"bulletOverPowerZ", test.z}});
        BattleBullet* bullet = manager.addBullet(1, 7, {0, 0}, false);
        bullet->hits = test.hits;
        EXPECT_EQ(bullet->getPower().raw(), test.power) << test.hits << " hits, at most " << test.z;
        EXPECT_EQ(bullet->isOwerPowered(), test.strong);
        EXPECT_EQ(bullet->isSuperOwerPowered(), test.strongest);
    }
}

TEST_F(Bullets, StrikeTheSideThatTheyCameFrom) {
    // The holder hands its table out as const, and the cast lets the test put in a modifier of its
    // own.
    auto& modifiers = const_cast<std::map<int, MobModifierArticle>&>(MobsDataHolder::instance()->getModifiers());
    modifiers[1] = {1, 1000, 0, 1};  // lets nothing through
    struct {
        // Measured from the mob's centre, with y pointing up. The longer part decides: -0.6
        // against 0.5 is LEFT. On a tie the vertical wins, and the centre itself counts as TOP.
        QKVec2<Fix16> offset;
        Side side;
    } const cases[] = {
        {{-0.6, 0.5}, Side::LEFT},  {{0.6, -0.5}, Side::RIGHT}, {{0.5, 0.5}, Side::TOP},
        {{-0.5, -0.5}, Side::DOWN}, {{0, 0}, Side::TOP},
    };
    for (const auto& test : cases) {
        BattleMob& mob = fight.addMob(2, {4, 5});
        mob.stats.setDefence(test.side, 1);
        // The same shot is fired twice, with the defence and without, so the lost 10 points can
        // only be due to that side.
        shoot(mob.body->getCenter() + test.offset, {0, 1}).hit(&mob);
        EXPECT_EQ(mob.stats.hp, 30) << test.offset;
        mob.stats.setDefence(test.side, 0);
        shoot(mob.body->getCenter() + test.offset, {0, 1}).hit(&mob);
        EXPECT_EQ(mob.stats.hp, 20) << test.offset;
        mob.remove();
        fight.step();
    }
}

TEST_F(Bullets, EndWhenTheirTimeIsOver) {
    game.set({{"bulletTTL", 100}});
    BattleBullet& first = shoot({5, 5}, {0, 1});
    const int firstId = first.id;
    fight.step(2);
    const int secondId = shoot({5, 5}, {0, 1}).id;
    fight.ear->listenFor("Destroyed");
    // Now 96 ms: the first has lived 96 and the second 64, both under 100.
    fight.step(4);
    EXPECT_EQ(manager.getBulletIds(), (std::set<int>{firstId, secondId}));
    fight.step();  // 112 ms
    EXPECT_EQ(fight.ear->take(), Texts{"bulletWillDestroyed " + std::to_string(firstId)});
    // At 144 ms the second, launched at 32, has lived 112.
    fight.step(2);
    EXPECT_EQ(manager.getBulletIds(), std::set<int>{});

    fight.step();
    manager.addBullet(1, 10, {0, 0}, false);  // never launched, so its time counts from the beginning
    fight.step();
    EXPECT_EQ(manager.getBulletIds(), std::set<int>{});

    shoot({5, 5}, {0, 1});
    game.set({{"bulletTTL", INT_MAX}});  // a sum that wraps has passed
    fight.step();
    EXPECT_EQ(manager.getBulletIds(), std::set<int>{});
}

TEST_F(Bullets, GrowHeavyAfterEightSeconds) {
    BattleBullet& middle = shoot({5, 6}, {1, 0});  // from wall to wall
    BattleBullet& low = shoot({5, 3}, {1, 0});
    BattleBullet& reversed = shoot({5, 3}, {1, 0});
    reversed.reversed = true;
    // One step short of 8000 ms. The bullets fly level, so their launch heights still hold when
    // gravity sets in.
    fight.stepTo(7984);
    EXPECT_EQ(middle.getGravityScale(), Fix16(0));
    fight.step();
    EXPECT_EQ(middle.getGravityScale(), Fix16(1));
    // Below the middle the pull is weaker, and for a reversed bullet it is stronger by the same
    // quarter.
    EXPECT_EQ(low.getGravityScale(), Fix16(0.75));
    EXPECT_EQ(reversed.getGravityScale(), Fix16(1.25));
    fight.stepTo(9600);
    EXPECT_LT(middle.getPosition().y, Fix16(6)) << "it has left a wall since";
}

TEST_F(Bullets, AreGoneFromTheTableWhenTheirEndIsTold) {
    struct Witness final : BattleModelProtocol {
        // Looks itself up by id while it is being told of its end; the object is still valid, but
        // the table must have let it go.
        void bulletWillDestroyed(const BattleBullet* bullet) override { found = bullet->getBullet(bullet->id); }
        BattleBullet* found = nullptr;
    } witness;
    fight.model->context.notifier.addObserver<BattleModelProtocol>(&witness);
    BattleBullet& bullet = shoot({5, 5}, {0, 1});
    // Set beforehand, so that a null afterwards proves the event came.
    witness.found = &bullet;
    const int id = bullet.id;
    manager.destroyBullet(id);
    EXPECT_EQ(witness.found, nullptr);
    ExpectedAsserts asserts;
    manager.destroyBullet(id);
    EXPECT_EQ(asserts.take(), Texts{"no bullet to destroy"});
}

// The ground takes a bullet, unless somebody who heard of it was quicker.
TEST_F(Bullets, EndAtTheGroundOnce) {
    struct Catcher final : BattleModelProtocol {
        void bulletWithGroundCollision(BattleBullet* bullet, int) override {
            // Destroys the bullet inside the event. The manager must notice this and not end it a
            // second time, or another bulletWillDestroyed would follow.
            if (catches) bullet->context.model.bulletsManager->destroyBullet(bullet);
        }
        bool catches = false;
    } catcher;
    fight.model->context.notifier.addObserver<BattleModelProtocol>(&catcher);
    // Short enough to match both the ground collision and the destruction.
    fight.ear->listenFor("bulletW");
    for (bool catches : {false, true}) {
        catcher.catches = catches;
        const std::string id = std::to_string(shoot({5, 1}, {0, -1}).id);
        fight.step(20);
        EXPECT_EQ(fight.ear->take(), (Texts{"bulletWithGroundCollision " + id + " 1", "bulletWillDestroyed " + id}));
    }
}
