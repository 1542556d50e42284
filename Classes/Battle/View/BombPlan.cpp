/*
 * Turns a bomb's parameters into rays and single explosions, cut to the arena. The constructor
 * goes through the direction names: a straight or diagonal one finds its row in rayLooks and
 * becomes a ray as long as radius and arena allow, while ROUND adds one or two rings of
 * explosions. A name that is listed twice adds its pictures twice.
 */
#include "Battle/View/BombPlan.h"

#include <algorithm>
#include <climits>

#include "Battle/Model/Utils/BattleDirection.h"
#include "QK/AMF/Amf.h"
#include "QK/QKFormat/QKFmt.h"

namespace {

// How one direction is drawn. addRay puts the ray's length into the pattern, so three cells to the
// left play "damage_left-3".
struct RayLook {
    BattleDirection direction;
    const char* pattern;  // of the animation's name, for the cells that it covers
    int z;
};

// There are pictures for four directions; a diagonal borrows one of them.
// clang-format off
constexpr RayLook rayLooks[] = {
    {BattleDirection::LEFT,         "damage_left-{}",   4},
    {BattleDirection::TOP,          "damage_up-{}",     2},
    {BattleDirection::RIGHT,        "damage_right-{}",  4},
    {BattleDirection::BOTTOM,       "damage_bottom-{}", 4},
    {BattleDirection::TOP_LEFT,     "damage_left-{}",   2},
    {BattleDirection::TOP_RIGHT,    "damage_up-{}",     2},
    {BattleDirection::BOTTOM_LEFT,  "damage_bottom-{}", 4},
    {BattleDirection::BOTTOM_RIGHT, "damage_right-{}",  4},
};

// Seconds from the start, rising from about 0.067 to 0.2, so that a round blast spreads outwards.
constexpr float wave1 = 1.f / 15, wave2 = 0.1f, wave3 = 7.f / 60, wave4 = 0.15f, wave5 = 0.2f;

// The eight neighbours, sides before corners. The three with y -1 have z 7 and the others 5, which
// leaves 6 between them for the bomb's own figure.
constexpr BombPlan::Explosion innerRing[] = {
    {wave1, { 1,  0}, 5, false}, {wave1, {-1,  0}, 5, true},  {wave1, { 0,  1}, 5, false}, {wave1, { 0, -1}, 7, true},
    {wave2, {-1,  1}, 5, false}, {wave2, { 1, -1}, 7, false}, {wave2, { 1,  1}, 5, true},  {wave2, {-1, -1}, 7, true},
};
constexpr BombPlan::Explosion outerRing[] = {
    {wave3, {-2,  0}, 5, false}, {wave3, { 2,  0}, 5, false}, {wave3, { 0, -2}, 7, true},  {wave3, { 0,  2}, 5, false},
    {wave4, {-2,  1}, 5, false}, {wave4, {-2, -1}, 7, true},  {wave4, { 2,  1}, 5, false}, {wave4, { 2, -1}, 7, false},
    {wave4, { 1, -2}, 7, false}, {wave4, {-1,  2}, 5, false}, {wave4, { 1,  2}, 7, true},  {wave4, {-1, -2}, 5, false},
    {wave5, { 2, -2}, 7, false}, {wave5, {-2,  2}, 5, true},  {wave5, { 2,  2}, 7, false}, {wave5, {-2, -2}, 5, true},
};
// clang-format on

// How many steps along one axis stay within first..last.
int roomFor(int step, int from, int first, int last) {
    // A direction that doesn't move along this axis isn't limited by it: INT_MAX drops out of the
    // minimum in addRay.
    if (step == 0) return INT_MAX;
    return step > 0 ? last - from : from - first;
}

}  // namespace

BombPlan::BombPlan(const Amf& params, QKVec2<int> cell, QKVec2<int> arenaCells) {
    const int radius = params.at("bombRadius").intValue();

    const auto addRay = [&](const RayLook& look) {
        const QKVec2<int> step = cellStep(look.direction);
        // The tightest limit wins: with radius 3 in column 1, a ray to the left has room for one
        // cell and gets length 1. Next to the border the length is 0 and there is no ray.
        const int length = std::min({radius, roomFor(step.x, cell.x, 0, arenaCells.x - 1),
                                     roomFor(step.y, cell.y, 1, arenaCells.y - 1)});  // row 0 is the heroes'
        if (length >= 1) rays.push_back({QKFmt(look.pattern, length), look.z});
    };
    const auto addRing = [&](const auto& ring) {
        for (const Explosion& explosion : ring) {
            const QKVec2<int> at = cell + explosion.offset;
            // Each explosion is tested by itself, so a ring at the border loses just the cells
            // outside. Unlike the rays, rings may reach row 0.
            if (at.x >= 0 && at.x < arenaCells.x && at.y >= 0 && at.y < arenaCells.y) explosions.push_back(explosion);
        }
    };

    const Amf& names = params.at("direction");
    for (int i = 0; i < names.size(); ++i) {
        const BattleDirection direction = battleDirectionFromString(names[i].stringValue());
        for (const RayLook& look : rayLooks) {
            if (look.direction == direction) addRay(look);
        }
        if (direction == BattleDirection::ROUND) {
            addRing(innerRing);
            // Two rings are all there is: a radius above 2 looks like 2.
            if (radius >= 2) addRing(outerRing);
            bombZ = 6;
        }
    }
}
