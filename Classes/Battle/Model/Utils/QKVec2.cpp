/*
 * Brings fixed-point vectors to length one and measures angles and distances between them.
 */
#include "Battle/Model/Utils/QKVec2.h"

template <>
void QKVec2<Fix16>::normalize() {
    const Fix16 squaredLength = x * x + y * y;
    if (squaredLength == Fix16(1)) return;
    const int32_t excess = (squaredLength - Fix16(1)).raw();
    Fix16 inverse;
    if (excess > -256 && excess < 256) {
        // Near one, 1 / sqrt(1 + e) is about 1 - e / 2: an excess of 100 gives 65536 - 50 = 65486.
        inverse = Fix16::fromRaw(FIX16_ONE - (excess >> 1));  // what the root and the quotient below come to
    } else {
        const Fix16 length = sqrt(squaredLength);
        // Also catches a sum of squares that wrapped below zero, whose root is negative.
        if (length <= Fix16(0)) return;
        inverse = Fix16(1) / length;
    }
    x *= inverse;
    y *= inverse;
}

template <>
Fix16 QKVec2<Fix16>::getAngle(QKVec2 other) const {
    QKVec2 from = *this;
    from.normalize();
    other.normalize();
    const Fix16 angle = atan2(from.x * other.y - from.y * other.x, from.x * other.x + from.y * other.y);
    return abs(angle) < Fix16::fromRaw(1) ? Fix16(0) : angle;  // also the overflow, which has no magnitude
}

Fix16 distance(QKVec2<Fix16> a, QKVec2<Fix16> b) {
    const QKVec2<Fix16> way = b - a;
    return sqrt(way.x * way.x + way.y * way.y);
}
