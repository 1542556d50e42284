/*
 * Easing, angles, quaternions and matrix blending for moving and turning objects. The functions
 * keep no state. Angles go in and out in degrees and are turned into radians only for the
 * trigonometry, and the quaternions built here are normalized before use where their sum or blend
 * may have lost unit length.
 */
#include <cmath>
#include <cstring>

#include "QK/StableMath.h"
#include "Utils/GameUtils/GameUtils.h"

using engine::Mat4;
using engine::Quaternion;
using engine::Vec2;
using engine::Vec3;

namespace {

constexpr float degreesPerRadian = 57.29578f;
constexpr float radiansPerDegree = 0.017453292f;

Vec3 cross(Vec3 a, const Vec3& b) {
    a.cross(b);
    return a;
}

}  // namespace

float GameUtils::movement_0_1_WithUniformAccelerationAndDeceleration(float t) {
    if (t <= 0) return 0;
    if (t >= 1) return 1;
    const float u = t - 0.5f;
    // The curve written around its middle, u = t - 0.5: t = 0.25 gives 0.125 + 0.03125 = 0.15625.
    return (u * 1.5f + 0.5f) + u * (u * (u * -2));  // 3t^2 - 2t^3
}

float GameUtils::angleTo(Vec3 from, Vec3 to) {
    const Vec3 way = to - from;
    // Straight below gives -90 + 90 = 0; to the right gives 180 + 90 = 270, brought back to -90.
    const float angle = stable_atan2(way.y, -way.x) * degreesPerRadian + 90;
    return angle > 180 ? angle - 360 : angle;
}

float GameUtils::angleToRange_minus180_plus180(float angle) {
    if (angle > 180) return angle - 360;
    return angle < -180 ? angle + 360 : angle;
}

Vec2 GameUtils::getProjectedPointOnLineFast(Vec2 point, Vec2 a, Vec2 b) {
    const Vec2 line = b - a;
    const double product = (point - a).dot(line);
    const double square = line.dot(line);
    // For the point (3, 4) and a line from (0, 0) to (10, 0) this is 10 * 30 / 100 = 3, so (3, 0).
    // The result isn't held between a and b, which must differ, or 0 / 0 gives NaN.
    return {static_cast<float>(line.x * product / square + a.x), static_cast<float>(line.y * product / square + a.y)};
}

Vec3 GameUtils::rotation3DFromQuaternion(const Quaternion& rotation) {
    const double x = rotation.x, y = rotation.y, z = rotation.z, w = rotation.w;
    const auto degrees = [](double sine, double cosine) {
        return static_cast<float>(std::atan2(sine, cosine) * degreesPerRadian);
    };
    return {degrees(2 * (y * z + w * x), 1 - 2 * (x * x + z * z)),
            degrees(2 * (x * z + w * y), 1 - 2 * (x * x + y * y)),
            degrees(2 * (x * y + w * z), 1 - 2 * (y * y + z * z))};
}

Quaternion GameUtils::quaternionFromRotation3D(const Vec3& rotation) {
    const float x = rotation.x * 0.5f * radiansPerDegree;
    const float y = rotation.y * 0.5f * radiansPerDegree;
    // Quaternions turn counterclockwise, hence the minus: 90 about z alone gives z = -0.707 and w
    // = 0.707.
    const float z = -(rotation.z * 0.5f * radiansPerDegree);  // clockwise
    const float sx = std::sin(x), cx = std::cos(x);
    const float sy = std::sin(y), cy = std::cos(y);
    const float sz = std::sin(z), cz = std::cos(z);
    Quaternion result(sx * cy * cz - cx * sy * sz, cx * sy * cz + sx * cy * sz, cx * cy * sz - sx * sy * cz,
                      cx * cy * cz + sx * sy * sz);
    result.normalize();
    return result;
}

Quaternion GameUtils::rotationFromVectorToVector(Vec3 from, Vec3 to) {
    const Vec3 a = from.getNormalized();
    const Vec3 b = to.getNormalized();
    const float cosine = a.dot(b);
    if (cosine >= 1) return {};
    // Near -1 the divisor s below would approach 0, so opposite directions need their own way.
    if (cosine < 1e-6f - 1) {
        // Opposite: half a turn about any axis that is perpendicular.
        Vec3 axis = cross({1, 0, 0}, from);
        // The first product is zero when from lies along the x axis; then the y axis serves
        // instead.
        axis = axis == Vec3() ? cross({0, 1, 0}, from) : cross(axis, from);
        axis.normalize();
        return {axis, 3.1415927f};
    }
    // This is twice the cosine of half the angle, so no trigonometry is needed: at 90 degrees s is
    // 1.414, and both w and the length of the axis part become 0.707.
    const float s = std::sqrt((1 + cosine) * 2);
    const Vec3 axis = cross(a, b) * (1 / s);
    Quaternion result(axis.x, axis.y, axis.z, s * 0.5f);
    result.normalize();
    return result;
}

bool GameUtils::isMatZero(const Mat4& matrix) { return isMatEquals(matrix, Mat4::zero()); }

bool GameUtils::isMatEquals(const Mat4& a, const Mat4& b) { return std::memcmp(a.m, b.m, sizeof a.m) == 0; }

Mat4 GameUtils::lerpMat(const Mat4& a, const Mat4& b, float t) {
    // The comparisons also turn a NaN into 1.
    t = t < 1 ? t : 1;
    t = t > 0 ? t : 0;
    Vec3 scaleA, scaleB, wayA, wayB;
    Quaternion turnA, turnB;
    a.decompose(&scaleA, &turnA, &wayA);
    b.decompose(&scaleB, &turnB, &wayB);
    Quaternion turn = Quaternion::lerp(turnA, turnB, t);
    // A linear blend of two unit quaternions is shorter than 1 and would distort the rotation.
    turn.normalize();
    Mat4 result;
    // Scale goes in before the movement and so multiplies it: at scale 2 a way of 3 moves by 6.
    result.scale(scaleA * (1 - t) + scaleB * t);
    result.translate(wayA * (1 - t) + wayB * t);
    result.rotate(turn);
    return result;
}
