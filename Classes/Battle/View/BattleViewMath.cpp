/*
 * Turns the model's cells, angles, rage and bullet flags into the points, degrees, bar fractions
 * and picture names that the battle views draw with. All of it is stateless apart from the frame
 * names, which are built once and returned by reference.
 */
#include "Battle/View/BattleViewMath.h"

#include "QK/Screen/QKDefine.h"

using namespace engine;

namespace BattleViewMath {

float deviceScale() { return QKDefine::forDevice(0.5f, 0.65f, 1.f); }

// This is 118 times deviceScale() on each class of device (0.65 gives 76.7), so both must change
// together.
float cellSize() { return QKDefine::forDevice(59.f, 76.7f, 118.f); }

Vec2 toVec2(QKVec2<Fix16> cells) { return {cells.x.toFloat(), cells.y.toFloat()}; }

QKVec2<Fix16> toFix16(Vec2 cells) { return {Fix16(cells.x), Fix16(cells.y)}; }

Vec2 toPoints(QKVec2<Fix16> cells) { return toVec2(cells) * cellSize(); }

// With cost 50 and cap 100, rage 25 gives 0.23, 50 jumps to 0.77, 75 gives 0.89 and 100 fills the
// bar. A cost of 0 never reaches the first division, and a cap not above the cost returns before
// the second.
float rageProgress(int rage, int cost, int cap) {
    constexpr float belowButton = 145.f / 318;
    constexpr float buttonTop = 245.f / 318;
    constexpr float aboveButton = 73.f / 318;
    const float have = static_cast<float>(rage);
    const float need = static_cast<float>(cost);
    if (rage < cost) return have / need * belowButton;
    if (cap <= cost) return 1;
    return buttonTop + (have - need) / (static_cast<float>(cap) - need) * aboveButton;
}

// A flight angle of 0 gives 90, and one of pi/2, straight up, gives 0.
float bulletRotation(Fix16 flightAngle) { return 90 - flightAngle.toFloat() * 57.29578f; }

const std::string& bulletFrameName(const BulletLook& look) {
    // Asked for every bullet in every frame, so the texts are made once.
    static const std::string poison = "bullet_poison.png", electro = "bullet_electro.png",
                             additional = "bullet_aditional.png";
    // The bool own is the index: false takes the "another" picture, true the player's own.
    static const std::string fastest[] = {"bullet_fast1another.png", "bullet_fast1.png"};
    static const std::string fast[] = {"bullet_fast2another.png", "bullet_fast2.png"};
    static const std::string plain[] = {"bullet_another.png", "bullet.png"};

    // The order is the precedence, so a poisoned bullet that is also overpowered shows as
    // poisoned.
    if (look.poisoned) return poison;
    if (look.electric) return electro;
    if (look.superOverPowered) return fastest[look.own];
    if (look.overPowered) return fast[look.own];
    if (look.additional) return additional;
    return plain[look.own];
}

}  // namespace BattleViewMath
