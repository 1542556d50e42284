/*
 * Tests the arena's bodies, its bullets and the tracing of their paths, often in raw Fix16 numbers
 * so that small changes show. Each test builds a TestBattle of its own, fills it, launches or
 * traces, and then compares the results. What the physics reports while battle.step() moves the
 * time on is gathered in battle.events as texts such as "edge 3 2": the kind, the bullet and the
 * body it met. Ids are given out in order: by default the ground has 1 and the top 2, and whatever
 * is added comes after them, while the side walls have 0.
 */
#include "Battle/Model/Physics/BattlePhysics.h"

#include <gtest/gtest.h>

#include "Battle/Physics/TestBattle.h"
#include "Box2D.h"
#include "support/Asserts.h"

namespace {

using Events = std::vector<std::string>;

// Takes coordinates as raw numbers, of which 65536 make one cell: 294912 is 4.5 cells.
QKVec2<Fix16> raw(int32_t x, int32_t y) { return {Fix16::fromRaw(x), Fix16::fromRaw(y)}; }

const QKVec2<Fix16> UP{0, 1};
const QKVec2<Fix16> DOWN{0, -1};
const Fix16 SPEED = Fix16::fromRaw(655);  // ten cells a second

// Steps until something is reported; the model time then.
int untilEvent(TestBattle& battle) {
    // Earlier events go first, or the loop would end at once. The limit is on the whole model
    // time, not on the time since the call; if nothing happens, the list stays empty and the
    // caller's comparison shows it.
    battle.events.clear();
    while (battle.events.empty() && battle.now < 60000) battle.step();
    return battle.now;
}

}  // namespace

TEST(BattlePhysics, KnowsItsEdges) {
    TestBattle battle(9, 12, 40);
    EXPECT_EQ(battle.physics.getGroundEdgeId(), 41);
    EXPECT_EQ(battle.physics.getTopEdgeId(), 42);
    const QKRect2<Fix16>& walls = battle.physics.getWallsRect();
    // In cells, the walls reach from 0.1 to 8.9 across (6554 + 576716 = 583270) and from -0.15 to
    // 11.9 upwards (-9830 + 789708 = 779878). Other tests rely on these borders.
    EXPECT_EQ(walls.x.raw(), 6554);
    EXPECT_EQ(walls.y.raw(), -9830);
    EXPECT_EQ(walls.width.raw(), 576716);
    EXPECT_EQ(walls.height.raw(), 789708);
}

TEST(BattlePhysics, TakesAnInvalidArenaWithAComplaint) {
    ExpectedAsserts asserts;
    TestBattle battle(0, 12);
    EXPECT_EQ(asserts.take(), Events{"invalid geometry size"});
    // The complaint does not stop the construction: the top edge gets the same id as in an
    // ordinary arena.
    EXPECT_EQ(battle.physics.getTopEdgeId(), 2);
}

TEST(BattleBody, CoversTheCellsBelowItsAnchor) {
    TestBattle battle;
    const int mob = battle.addMob({4, 7}, {2, 3});
    const BattleBody& body = *battle.bodies[mob];
    // The anchor is the first column and the highest row, and the body reaches down from there:
    // anchor row 7 with height 3 gives the rows 7 - 3 + 1 = 5 to 7.
    EXPECT_EQ(body.getCells(), (std::vector<QKVec2<int>>{{4, 5}, {4, 6}, {4, 7}, {5, 5}, {5, 6}, {5, 7}}));
    EXPECT_EQ(body.getCellRect(), (QKRect2<int>{4, 5, 2, 3}));
    // 4 + 2 / 2 = 5 across and 5 + 3 / 2 = 6.5 upwards.
    EXPECT_EQ(body.getCenter(), (QKVec2<Fix16>{5, 6.5}));
    EXPECT_EQ(body.getRect(), (QKRect2<Fix16>{4, 5, 2, 3}));
    // The ring of cells around the body is tried too, so that a border off by one shows.
    for (int x = 3; x < 7; ++x) {
        for (int y = 4; y < 9; ++y) {
            const bool inside = x >= 4 && x <= 5 && y >= 5 && y <= 7;
            EXPECT_EQ(body.covers({x, y}), inside) << x << ", " << y;
        }
    }
}

TEST(BattleBody, LiesAtTheOriginUntilItIsPlaced) {
    TestBattle battle;
    BattleBody* body = battle.physics.createMobBody(7, {1, 1}, BattleBody::Kind::MOB);
    // Half a cell to each side of (0, 0), since a body's position is its centre.
    EXPECT_EQ(body->getRect(), (QKRect2<Fix16>{-0.5, -0.5, 1, 1}));
    EXPECT_EQ(battle.physics.bulletTrace({0.5, 2}, {0, -1}).back().bodyId, 7);
    battle.physics.destroyBody(body);
}

TEST(BattleBody, IsStruckOnlyWhileItIsSolid) {
    TestBattle battle;
    const int mob = battle.addMob({4, 6});
    const auto above = [&] { return battle.physics.bulletTrace({4.5, 1}, UP).back().bodyId; };
    EXPECT_EQ(above(), mob);
    // Lowered by hand, so that the check below sees the change made by setMaterial and not an
    // earlier one.
    battle.physics.worldChanged = false;
    battle.bodies[mob]->setMaterial(false);
    EXPECT_TRUE(battle.physics.worldChanged);
    EXPECT_EQ(above(), battle.physics.getTopEdgeId());
    battle.bodies[mob]->setMaterial(true);
    EXPECT_EQ(above(), mob);
    battle.remove(mob);
    EXPECT_EQ(above(), mob);  // until the end of the next update
    battle.step();
    EXPECT_EQ(above(), battle.physics.getTopEdgeId());
}

TEST(BulletBody, ReachesTheTopInItsTime) {
    TestBattle battle;
    battle.settle();
    BattleBulletBody* bullet = battle.addBullet();
    EXPECT_EQ(bullet->getPosition(), (QKVec2<Fix16>{0, 0}));
    EXPECT_FALSE(bullet->isLaunched());
    bullet->launch(raw(294912, 32768), UP, SPEED);
    EXPECT_TRUE(bullet->isLaunched());
    // A quarter turn in raw radians, pi / 2 * 65536, is straight up; angle 0 points along x.
    EXPECT_EQ(bullet->getRotation().raw(), 102943);

    while (battle.now < 800) battle.step();
    // The position is the start plus this share of the way: 45600 / 65536 of the 747108 units from
    // 32768 to 779876 is 519838, which leads to 552606.
    EXPECT_EQ(bullet->getProgress().raw(), 45600);
    EXPECT_EQ(bullet->getPosition().y.raw(), 552606);

    EXPECT_EQ(untilEvent(battle), 1152);
    EXPECT_EQ(battle.events, Events{"edge 3 2"});
    // In the step that reports the edge the bullet is left exactly at the contact point, two raw
    // units below the edge at 779878. It flies back with the next step.
    EXPECT_EQ(bullet->getPosition(), raw(294912, 779876));
    battle.step();
    EXPECT_LT(bullet->getPosition().y.raw(), 779876);
}

TEST(BulletBody, EndsAtTheGround) {
    TestBattle battle;
    BattleBulletBody* bullet = battle.addBullet();
    bullet->launch({4.5, 3}, DOWN, SPEED);
    untilEvent(battle);
    EXPECT_EQ(battle.events, (Events{"edge 3 1", "destroy 3"}));
    battle.events.clear();
    // The bullet is gone, so neither another edge nor a second end may be reported.
    for (int i = 0; i < 1000; ++i) battle.step();
    EXPECT_EQ(battle.events, Events{});
}

TEST(BulletBody, ReportsWhatItFliesThroughAndStrikes) {
    TestBattle battle;
    const int mob = battle.addMob({4, 9});
    // The farther one is created first, so the expected order, near before far, differs from the
    // order of creation.
    const int far = battle.addActivator({4, 6});
    const int near = battle.addActivator({4, 5});
    // Lies behind the mob, where the bullet must not report it.
    battle.addActivator({4, 10});
    battle.settle();
    const std::string name = std::to_string(battle.lastId + 1) + " ";
    battle.addBullet()->launch({4.5, 1}, UP, Fix16(0.4));  // both activators within one step
    battle.step();
    EXPECT_EQ(battle.events,
              (Events{"activator " + name + std::to_string(near), "activator " + name + std::to_string(far)}));
    untilEvent(battle);
    EXPECT_EQ(battle.events, Events{"mob " + name + std::to_string(mob)});
}

TEST(BulletBody, StopsWhereItIsDestroyed) {
    TestBattle battle;
    battle.addActivator({4, 5});
    battle.addActivator({4, 6});
    battle.settle();
    // Now the bullet is destroyed at its first report, so the activator in row 6 must stay
    // unreported although it lies on the traced path. The activators have the ids 3 and 4, the
    // bullet 5.
    battle.endsBullets = true;
    battle.addBullet()->launch({4.5, 1}, UP, Fix16(0.5));
    for (int i = 0; i < 100; ++i) battle.step();
    EXPECT_EQ(battle.events, (Events{"activator 5 3", "destroy 5"}));
}

TEST(BulletBody, FindsANewWayWhenTheArenaChanges) {
    TestBattle battle;
    const int mob = battle.addMob({4, 9});
    battle.addBullet()->launch({4.5, 1}, UP, SPEED);
    for (int i = 0; i < 10; ++i) battle.step();
    // After ten steps the bullet is at about 1 + 1.6 = 2.6, still below row 5. The path from its
    // launch ended at the mob in row 9 and no longer holds.
    const int inTheWay = battle.addMob({4, 5});
    untilEvent(battle);
    EXPECT_EQ(battle.events, Events{"mob 4 " + std::to_string(inTheWay)});

    // The bullet is already heading down from the nearer mob. This change has the paths traced
    // again, and it must keep its direction.
    battle.bodies[mob]->setMaterial(false);
    untilEvent(battle);
    EXPECT_EQ(battle.events, (Events{"edge 4 1", "destroy 4"}));
}

TEST(BulletBody, GoesOnFromWhereItIsShifted) {
    TestBattle battle;
    BattleBulletBody* bullet = battle.addBullet();
    bullet->launch({4.5, 5}, {0.6, 0.8}, SPEED);
    for (int i = 0; i < 10; ++i) battle.step();
    const QKVec2<Fix16> before = bullet->getPosition();
    const Fix16 rotation = bullet->getRotation();
    // The bullet gets a new path from the shifted place, so its progress begins at 0 again. The
    // rotation may come out slightly different, by 20 raw units or 0.0003 rad at most.
    bullet->shiftDown({0, -1});
    EXPECT_EQ(bullet->getPosition(), (before + QKVec2<Fix16>{0, -1}));
    EXPECT_EQ(bullet->getProgress().raw(), 0);
    EXPECT_NEAR(bullet->getRotation().raw(), rotation.raw(), 20);
}

// Its way to the wall is so short that no direction can be told from it.
TEST(BulletBody, GoesOnFromAWallThatItTouches) {
    TestBattle battle;
    BattleBulletBody* bullet = battle.addBullet();
    bullet->launch(raw(583270, 327680), {0.6, 0.8}, SPEED);
    // 583270 is the right wall itself. The rotation is straight up here, not that of (0.6, 0.8),
    // which would be about 60771.
    EXPECT_EQ(bullet->getRotation().raw(), 102943);
    bullet->shiftDown({0, -1});
    battle.step();
    battle.step();
    // It has turned left off the wall and rises from 4, where the shift has put it, so the real
    // direction was not lost.
    EXPECT_LT(bullet->getPosition().x, Fix16::fromRaw(583270));
    EXPECT_GT(bullet->getPosition().y, Fix16(4));
}

// A quarter of the way, rounding puts it a hair outside of the arena.
TEST(BulletBody, FliesAlongAWall) {
    TestBattle battle;
    battle.settle();
    BattleBulletBody* bullet = battle.addBullet();
    // The divisor is the flight time in milliseconds: the whole way takes 64, and one step of 16
    // is the quarter.
    bullet->launch(raw(583270, 32768), UP, Fix16::fromRaw((779876 - 32768) / 64));
    battle.step();
    EXPECT_EQ(bullet->getPosition().x.raw(), 583271);
    // Even a shift by nothing starts a new path, now from one raw unit beyond the wall at 583270.
    // The bullet must go on upwards all the same.
    bullet->shiftDown({0, 0});
    battle.step();
    EXPECT_GT(bullet->getPosition().y, Fix16(5));
}

TEST(BulletBody, BendsDownWithGravity) {
    for (const int side : {1, -1}) {
        TestBattle battle;
        BattleBulletBody* plain = battle.addBullet();
        BattleBulletBody* heavy = battle.addBullet();
        heavy->setGravity(1.5);
        for (BattleBulletBody* bullet : {plain, heavy}) bullet->launch({4.5, 5}, {Fix16(0.8) * side, 0.6}, SPEED);
        // These are 9.6 cells. The side wall is 4.4 / 0.8 = 5.5 cells away, so both bullets have
        // bounced once, and at about 5 + 9.6 * 0.6 = 10.8 they are still below the top.
        for (int i = 0; i < 60; ++i) battle.step();
        EXPECT_EQ(battle.events, Events{});  // side walls are not reported
        // Both fly up and back; 1.5 / 180 rad less steeply with gravity.
        const int32_t bend = plain->getRotation().raw() - heavy->getRotation().raw();
        // Launched to the right, the bullets come back towards the upper left, where less steep
        // means a greater angle, so plain minus heavy is negative. Launched to the left, it is the
        // other way round.
        EXPECT_NEAR(bend, side > 0 ? -546 : 546, 40);
    }
}

TEST(BulletBody, KeepsItsStateWhenThereIsNoWay) {
    ExpectedAsserts asserts;
    TestBattle battle;
    BattleBulletBody* bullet = battle.addBullet();
    // A zero direction has no path. The launch complains and leaves the bullet as it was,
    // unlaunched and at the origin.
    bullet->launch({4.5, 5}, {0, 0}, SPEED);
    EXPECT_EQ(asserts.take(), (Events{"wrong dir", "fail trace"}));
    EXPECT_FALSE(bullet->isLaunched());
    battle.step();  // the arena is new, so every path is traced
    EXPECT_EQ(asserts.take(), (Events{"wrong dir", "fail trace"}));
    battle.step();
    EXPECT_EQ(bullet->getPosition(), (QKVec2<Fix16>{0, 0}));
}

TEST(BulletTrace, BeginsInsideTheArena) {
    ExpectedAsserts asserts;
    TestBattle battle;
    // The start is clamped into the arena: x goes from -3 to the left wall at 6554, and y stays 5,
    // which is 327680. The single complaint belongs to the first call, as the second begins on the
    // wall itself.
    EXPECT_EQ(battle.physics.bulletTrace({-3, 5}, {1, 0}), battle.physics.bulletTrace(raw(6554, 327680), {1, 0}));
    EXPECT_EQ(asserts.take(), Events{"launch bullet outside of arena"});
}

// A mob beside the right wall is struck there, and the bullet flies on. Its next ray would begin beyond the wall.
TEST(BulletTrace, LeavesTheCornerBetweenAMobAndTheWall) {
    TestBattle battle;
    battle.addMob({8, 6});
    // Ten raw units left of the wall at 583270, and two below the mob's lower side, which at 6 -
    // 0.1 cells is about 386662.
    const QKVec2<Fix16> corner = raw(583260, 386660);
    const auto contacts = battle.physics.bulletTrace(corner, {0.6, -0.8});
    ASSERT_EQ(contacts.size(), 1u);
    EXPECT_EQ(contacts[0].bodyId, 0);
    EXPECT_EQ(contacts[0].dir, (QKVec2<Fix16>{-0.6, -0.8}));
}

// Nearly along the wall that it leaves, the bullet lies on that wall for the first piece of its way.
TEST(BulletTrace, LeavesAWallThatItHardlyTurnsFrom) {
    TestBattle battle;
    const int32_t right = 583270, top = 779878;
    const struct {
        QKVec2<Fix16> from, dir;
    } cases[] = {
        {raw(right, 65536), raw(-400, 65535)},
        {raw(right, 600000), raw(-1, -65536)},
        {raw(65536, top), raw(65535, -400)},
        {raw(500000, top), raw(-65536, -1)},
    };
    for (const auto& ray : cases) {
        const auto contacts = battle.physics.bulletTrace(ray.from, ray.dir);
        ASSERT_EQ(contacts.size(), 1u);
        // The shortest of these ways, from 500000 to the left wall at 6554, is about 7.5 cells.
        // Striking the wall that is being left would give a distance near 0.
        EXPECT_GT(distance(ray.from, contacts[0].point), Fix16(7)) << ray.dir;
    }
}

TEST(BulletTrace, TurnsBackInACornerOfTheArena) {
    TestBattle battle(7, 7);
    const Fix16 side = Fix16::fromRaw(46341);
    // The start is 265421 units from the left wall and 265419 above the ground, so the diagonal
    // ends where the two edges meet. The ground takes the contact, and both parts of the direction
    // turn round.
    const auto contacts = battle.physics.bulletTrace(raw(271975, 255589), {-side, -side});
    ASSERT_EQ(contacts.size(), 1u);
    EXPECT_EQ(contacts[0].bodyId, battle.physics.getGroundEdgeId());
    EXPECT_EQ(contacts[0].point, raw(6554, -9830));
    EXPECT_EQ(contacts[0].dir, (QKVec2<Fix16>{side, side}));
}

TEST(AimLine, FollowsThePathForItsLength) {
    TestBattle battle;
    const BattlePhysics& physics = battle.physics;
    using Points = std::vector<QKVec2<Fix16>>;
    const QKVec2<Fix16> from{4.5, 1};
    // Without a direction there are no points at all, while a length or a last argument of 0 still
    // gives the start.
    EXPECT_EQ(physics.bulletTrace(from, {0, 0}, 10, 5), Points{});
    EXPECT_EQ(physics.bulletTrace(from, UP, 0, 5), Points{from});
    EXPECT_EQ(physics.bulletTrace(from, UP, 10, 0), Points{from});

    const Points whole = physics.bulletTrace(from, UP, 100, 5);  // ends at the ground
    ASSERT_EQ(whole.size(), 3u);
    EXPECT_NEAR(whole[1].y.raw(), 779878, 20);
    EXPECT_LT(whole[2].y.raw(), 0);

    // The 12 cells are spent as 10.9 up to the edge at 11.9 and 1.1 back down, so the last point
    // lies near 10.8.
    const Points part = physics.bulletTrace(from, UP, 12, 5);
    ASSERT_EQ(part.size(), 3u);
    EXPECT_NEAR((part[1].y - part[2].y + part[1].y - from.y).raw(), 12 << 16, 2);
}

TEST(BattlePhysics, DrawsEveryBody) {
    struct Canvas : b2Draw {
        void DrawPolygon(const b2Vec2*, int32, const b2Color&) override {}
        void DrawSolidPolygon(const b2Vec2* vertices, int32 count, const b2Color&) override {
            ++blocks;
            // Three vertices for each of the four rounded corners.
            EXPECT_EQ(count, 12);
            // The rightmost vertex: the centre at 4.5 cells, then 39322 units or 0.6 cells, which
            // is half a block and 0.1 of rounding.
            EXPECT_EQ(vertices[0].x.raw(), 4 * 65536 + 32768 + 39322);
        }
        void DrawCircle(const b2Vec2&, float32, const b2Color&) override {}
        void DrawSolidCircle(const b2Vec2&, float32, const b2Vec2&, const b2Color&) override {}
        void DrawSegment(const b2Vec2&, const b2Vec2&, const b2Color&) override { ++edges; }
        void DrawTransform(const b2Transform&) override {}
        void Clear() override {}
        int blocks = 0;
        int edges = 0;
    } canvas;
    canvas.SetFlags(b2Draw::e_shapeBit);
    TestBattle battle;
    battle.addMob({4, 6});
    // Drawing must also work while no canvas is set; this call adds nothing to the counts.
    battle.physics.debugDraw();
    battle.physics.setDebugDraw(&canvas);
    battle.physics.debugDraw();
    EXPECT_EQ(canvas.blocks, 1);
    EXPECT_EQ(canvas.edges, 4);
}

TEST(BattlePhysics, ABodyThatGoesWhilePathsAreTracedAnewLeavesNoneBehind) {
    TestBattle battle;
    const int mob = battle.addMob({4, 6});
    const int other = battle.addMob({0, 9});
    battle.settle();
    BattleBulletBody* slow = battle.addBullet();
    slow->launch({4.3, 0.5}, UP, SPEED);
    // It starts 0.4 cells below the mob's lower side at 5.9. At ten cells a second that takes 40
    // ms, so it arrives in the third step of 16 ms.
    battle.addBullet()->launch({4.7, 5.5}, UP, SPEED);
    battle.killsMobs = true;
    battle.step();
    battle.step();
    battle.bodies[other]->setAnchorCell({0, 8});  // so the second bullet arrives while all are traced
    battle.step();
    ASSERT_EQ(battle.events, Events{"mob " + std::to_string(slow->getBulletId() + 1) + ' ' + std::to_string(mob)});

    for (int i = 0; i < 50; ++i) battle.step();
    // 53 steps of 0.16 cells lead from 0.5 to about 9. On a path that still ended at the mob, it
    // would have turned at 5.9 and be far below 8.
    EXPECT_GT(slow->getPosition().y, Fix16(8)) << "it has bounced off nothing";
}

TEST(BattlePhysics, ARayIntoACornerMeetsTheActivatorsOnItsWay) {
    TestBattle battle(7, 7);
    const int activator = battle.addActivator({2, 2});
    std::vector<int> met;
    for (const auto& contact : battle.physics.bulletTrace(raw(271975, 255589), raw(-46341, -46341))) {
        met.push_back(contact.bodyId);
    }
    EXPECT_EQ(met, (std::vector<int>{activator, battle.physics.getGroundEdgeId()}));
}

// For the sanitizer: a peer may aim as he likes.
TEST(BattlePhysics, BearsADirectionThatOverflows) {
    ExpectedAsserts asserts;
    TestBattle battle;
    const QKRect2<Fix16>& walls = battle.physics.getWallsRect();
    const QKVec2<Fix16> corner{walls.x + walls.width, walls.y + walls.height};
    // 20000 fits into a Fix16, which ends just below 32768, but its square or twenty times its
    // value does not. The path means nothing then; each contact must still lie within the walls,
    // and Box2D's assertion must be the one complaint.
    for (const auto& contact : battle.physics.bulletTrace(corner, {20000, 20000})) {
        EXPECT_TRUE(walls.contains(contact.point));
    }
    EXPECT_EQ(asserts.take(), Events{"r.LengthSquared() > 0.0f"});
}
