#pragma once

#include <iosfwd>
#include <ostream>

#include "Battle/Model/Utils/Fix16.h"

// A point, a direction or a size: over Fix16 in the arena, over int in cells.
template <typename T>
struct QKVec2 {
    T x;
    T y;

    constexpr QKVec2& operator+=(QKVec2 b) { return *this = *this + b; }
    constexpr QKVec2& operator-=(QKVec2 b) { return *this = *this - b; }

    friend constexpr QKVec2 operator+(QKVec2 a, QKVec2 b) { return {a.x + b.x, a.y + b.y}; }
    friend constexpr QKVec2 operator-(QKVec2 a, QKVec2 b) { return {a.x - b.x, a.y - b.y}; }
    friend constexpr QKVec2 operator*(QKVec2 a, T k) { return {a.x * k, a.y * k}; }
    friend constexpr bool operator==(QKVec2 a, QKVec2 b) { return a.x == b.x && a.y == b.y; }
    friend constexpr bool operator!=(QKVec2 a, QKVec2 b) { return !(a == b); }
    friend std::ostream& operator<<(std::ostream& out, QKVec2 v) { return out << '(' << v.x << ", " << v.y << ')'; }

    // For Fix16 only.

    // To length one, within rounding. Too short or too long to have a length: unchanged.
    void normalize();
    // From this direction to the other, counter-clockwise, in radians. Of a direction with itself it is -1 raw.
    T getAngle(QKVec2 other) const;
};

template <>
void QKVec2<Fix16>::normalize();
template <>
Fix16 QKVec2<Fix16>::getAngle(QKVec2<Fix16> other) const;

// Between two points of the arena.
Fix16 distance(QKVec2<Fix16> a, QKVec2<Fix16> b);
