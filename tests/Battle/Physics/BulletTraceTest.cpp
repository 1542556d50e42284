/*
 * Pins a few bullet traces to the last raw unit, each with a single contact whose body, point and
 * new direction are compared, so that a change in the fixed-point arithmetic shows even where the
 * flight looks the same.
 */
#include <gtest/gtest.h>

#include "Battle/Physics/TestBattle.h"
#include "support/Asserts.h"

namespace {

QKVec2<Fix16> raw(int32_t x, int32_t y) { return {Fix16::fromRaw(x), Fix16::fromRaw(y)}; }

const QKVec2<Fix16> UP = raw(0, 65536);

void expectContact(const BattlePhysics::Contact& contact, int bodyId, QKVec2<Fix16> point, QKVec2<Fix16> dir) {
    EXPECT_EQ(contact.bodyId, bodyId);
    EXPECT_EQ(contact.point.x.raw(), point.x.raw());
    EXPECT_EQ(contact.point.y.raw(), point.y.raw());
    EXPECT_EQ(contact.dir.x.raw(), dir.x.raw());
    EXPECT_EQ(contact.dir.y.raw(), dir.y.raw());
}

}  // namespace

TEST(BulletTrace, TurnsBackAtTheEdges) {
    TestBattle battle;
    const struct {
        QKVec2<Fix16> from, dir;
        int bodyId;
        QKVec2<Fix16> point, next;
    } cases[] = {
        {raw(294912, 32768), UP, battle.physics.getTopEdgeId(), raw(294912, 779876), raw(0, -65536)},
        {raw(294912, 393216), raw(65536, 0), 0, raw(583264, 393216), raw(-65536, 0)},
        {raw(294912, 393216), raw(-65536, 0), 0, raw(6560, 393216), raw(65536, 0)},
    };
    // The points stop just short of the walls: 2 raw units at the top (779878) and 6 at the sides
    // (583270 and 6554).
    for (const auto& ray : cases) {
        const auto contacts = battle.physics.bulletTrace(ray.from, ray.dir);
        ASSERT_EQ(contacts.size(), 1u);
        expectContact(contacts[0], ray.bodyId, ray.point, ray.next);
    }
}

TEST(BulletTrace, TurnsAwayAtARoundedCorner) {
    TestBattle battle;
    const int mob = battle.addMob({4, 6});
    // 330957 is 5.05 cells, 0.05 past the mob's side at 5, so the bullet meets the rounded lower
    // right corner. Its normal there, about (0.53, -0.85), turns the bullet to about (0.90,
    // -0.43).
    const auto contacts = battle.physics.bulletTrace(raw(330957, 32768), UP);
    ASSERT_EQ(contacts.size(), 1u);
    expectContact(contacts[0], mob, raw(330957, 388016), raw(59269, -28106));
}
