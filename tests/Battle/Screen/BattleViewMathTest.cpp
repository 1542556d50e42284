/*
 * Feeds fixed inputs to three functions that turn battle numbers into something to draw: the fill
 * of the rage bar, the angle of a bullet and the name of its picture. Expected values are written
 * out as plain numbers and names, so a change to the layout constants or picture files behind them
 * has to be repeated here.
 */
#include "Battle/View/BattleViewMath.h"

#include <gtest/gtest.h>

using namespace BattleViewMath;

TEST(BattleViewMath, RageJumpsOverTheButtonWhenTheAbilityCanBePaid) {
    // Below its cost rage fills the lower stretch of the bar, and from the cost on it fills the
    // upper one, which starts at 0.7704402. So 15 between a cost of 10 and a cap of 20 lies
    // halfway up that stretch: (0.7704402 + 1) / 2 = 0.8852201. A cost equal to the cap leaves no
    // upper stretch and gives 1 at once, while a free ability starts at 0.7704402 with no rage at
    // all.
    const struct {
        int rage, cost, cap;
        float progress;
    } cases[] = {{0, 10, 20, 0},  {5, 10, 20, 0.2279874f}, {10, 10, 20, 0.7704402f}, {15, 10, 20, 0.8852201f},
                 {20, 10, 20, 1}, {10, 10, 10, 1},         {0, 0, 20, 0.7704402f}};
    for (const auto& c : cases) {
        EXPECT_NEAR(rageProgress(c.rage, c.cost, c.cap), c.progress, 1e-6) << c.rage << " " << c.cost << " " << c.cap;
    }
}

TEST(BattleViewMath, ABulletPointsWhereItFlies) {
    // The argument is in radians with 16 fractional bits and the result is 90 minus that angle in
    // degrees: 51472 / 65536 is about 0.7854, or 45 degrees, which leaves 45.
    EXPECT_NEAR(bulletRotation(0), 90, 0.001);
    EXPECT_NEAR(bulletRotation(Fix16::fromRaw(51472)), 45, 0.001);
    EXPECT_NEAR(bulletRotation(Fix16::fromRaw(102944)), 0, 0.001);
}

TEST(BattleViewMath, TheStrongestMarkOfABulletChoosesItsPicture) {
    const struct {
        bool BulletLook::*mark;  // each joins those before it
        const char *own, *partners;
    } marks[] = {{nullptr, "bullet.png", "bullet_another.png"},
                 {&BulletLook::additional, "bullet_aditional.png", "bullet_aditional.png"},
                 {&BulletLook::overPowered, "bullet_fast2.png", "bullet_fast2another.png"},
                 {&BulletLook::superOverPowered, "bullet_fast1.png", "bullet_fast1another.png"},
                 {&BulletLook::electric, "bullet_electro.png", "bullet_electro.png"},
                 {&BulletLook::poisoned, "bullet_poison.png", "bullet_poison.png"}};
    BulletLook look;
    for (const auto& next : marks) {
        // Marks are set and not cleared again, so each row also proves that its mark outranks
        // those above it. The first row has no mark and checks the plain bullet.
        if (next.mark) look.*next.mark = true;
        look.own = true;
        EXPECT_EQ(bulletFrameName(look), next.own);
        look.own = false;
        EXPECT_EQ(bulletFrameName(look), next.partners);
    }
}
