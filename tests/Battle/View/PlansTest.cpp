/*
 * Checks two calculations behind the battle view: the pose a weapon takes for an aim, and the rays
 * and explosions a bomb shows. The weapon test sends a table of aims through WeaponPose::forAim.
 * The bomb tests build their plans with planOf and compare them with lines of text or with a grid
 * of delays.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <map>

#include "Battle/View/BombPlan.h"
#include "Battle/View/WeaponPose.h"
#include "QK/AMF/Amf.h"

namespace {

using Texts = std::vector<std::string>;

TEST(WeaponPose, TheHeroTurnsToTheAimsSideAndRaisesTheWeaponToIt) {
    constexpr float upright = 1.5707964f;
    const struct {
        engine::Vec2 aim;
        float minAngle, maxAngle;
        bool mirrored;
        // Runs from 0 at minAngle to just under 2 at maxAngle: 30 degrees of a range of 90 give a
        // third of 2. Aims outside the range stop at its nearer end.
        float trackTime;
    } cases[] = {
        {{-1, 1}, 0, upright, true, 1},
        {{0.8660254f, 0.5f}, 0, upright, false, 0.6666666f},
        {{0, 1}, 0, upright, false, 1.9999999f},
        {{-1, 0}, 0, upright, true, 0},
        {{-1, -1}, 0, upright, false, 0},  // below the horizon he doesn't turn round
        {{NAN, 1}, 0, upright, false, 0},
        {{5, 5}, 0.5f, 1.0707964f, false, 1},  // a weapon that doesn't reach all angles
        {{9, 1}, 0.5f, 1, false, 0},
        {{-1, 9}, 0.5f, 1, true, 1.9999999f},
        {{1, 1}, 0, 0, false, 0.99999994f},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.aim.x << ", " << c.aim.y);
        const WeaponPose pose = WeaponPose::forAim(c.aim, c.minAngle, c.maxAngle);
        EXPECT_EQ(pose.mirrored, c.mirrored);
        EXPECT_NEAR(pose.trackTime, c.trackTime, 1e-6);
        // The tolerance above would let exactly 2 pass for 1.9999999.
        EXPECT_LT(pose.trackTime, 2);
    }
}

BombPlan planOf(int radius, const Texts& directions, QKVec2<int> cell) {
    Amf params;
    params["bombRadius"] = radius;
    params["direction"] = std::vector<Amf>(directions.begin(), directions.end());
    return {params, cell, {7, 12}};
}

// A ray is as long as the least of the radius and the free cells on its way, where row 0 doesn't
// count. From (4, 8), "top_left" has 4 columns and 3 rows, so it is 3 long. A ray of length 0 or
// with an unknown name, such as "Right", is left out.
TEST(BombPlan, RaysEndAtTheRadiusOrTheWallsAndSpareTheHeroesRow) {
    const struct {
        int radius;
        Texts directions;
        QKVec2<int> cell;
        Texts rays;
    } cases[] = {
        {3, {"left", "top", "bottom_right"}, {2, 5}, {"damage_left-2 4", "damage_up-3 2", "damage_right-3 4"}},
        {9, {"right", "top", "bottom"}, {2, 3}, {"damage_right-4 4", "damage_up-8 2", "damage_bottom-2 4"}},
        {9,
         {"top_left", "top_right", "bottom_left"},
         {4, 8},
         {"damage_left-3 2", "damage_up-2 2", "damage_bottom-4 4"}},
        {9, {"bottom", "bottom_right", "left", "Right"}, {0, 1}, {}},
        {0, {"left"}, {3, 5}, {}},
    };
    for (const auto& c : cases) {
        const BombPlan plan = planOf(c.radius, c.directions, c.cell);
        Texts rays;
        for (const BombPlan::Ray& ray : plan.rays) rays.push_back(ray.animation + " " + std::to_string(ray.z));
        EXPECT_EQ(rays, c.rays);
        EXPECT_TRUE(plan.explosions.empty());
        EXPECT_EQ(plan.bombZ, 3);
    }
}

TEST(BombPlan, ARoundBlastSpreadsOverEachCellAroundOnce) {
    // The millisecond of each cell from (-2, 2) to (2, -2).
    const auto timesOf = [](const BombPlan& plan) {
        std::vector<int> times(25);
        for (const BombPlan::Explosion& explosion : plan.explosions) {
            // Adding instead of assigning makes a cell that is hit twice show the sum of both
            // delays. Offset (1, -1) goes to 3 * 5 + 3 = 18.
            times.at((2 - explosion.offset.y) * 5 + explosion.offset.x + 2) += static_cast<int>(explosion.delay * 1000);
        }
        return times;
    };
    // clang-format off
    EXPECT_EQ(timesOf(planOf(5, {"round"}, {3, 5})), (std::vector<int>{
        200, 150, 116, 150, 200,
        150, 100,  66, 100, 150,
        116,  66,   0,  66, 116,
        150, 100,  66, 100, 150,
        200, 150, 116, 150, 200}));
    // The columns left of 0 and the row below 0 are outside the field. Row 0 itself is hit, unlike
    // by rays.
    EXPECT_EQ(timesOf(planOf(2, {"round"}, {0, 1})), (std::vector<int>{
          0,   0, 116, 150, 200,
          0,   0,  66, 100, 150,
          0,   0,   0,  66, 116,
          0,   0,  66, 100, 150,
          0,   0,   0,   0,   0}));
    // clang-format on
    EXPECT_EQ(planOf(1, {"round"}, {3, 5}).explosions.size(), 8u);
    EXPECT_EQ(planOf(1, {"round"}, {6, 11}).explosions.size(), 3u);
    EXPECT_EQ(planOf(1, {"round", "right"}, {3, 5}).bombZ, 6);
}

}  // namespace
