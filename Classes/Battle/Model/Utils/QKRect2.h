#pragma once

#include "Battle/Model/Utils/QKVec2.h"

// A rectangle by its lowest corner and its size. Over int it covers the cells x to x + width - 1, y to y + height - 1.
template <typename T>
struct QKRect2 {
    T x;
    T y;
    T width;
    T height;

    // The sides belong to it. For Fix16 only: a rectangle of cells ends before x + width.
    constexpr bool contains(QKVec2<T> point) const {
        return point.x >= x && point.x <= x + width && point.y >= y && point.y <= y + height;
    }
    constexpr QKVec2<T> clamp(QKVec2<T> point) const {
        return {point.x < x           ? x
                : point.x > x + width ? x + width
                                      : point.x,
                point.y < y            ? y
                : point.y > y + height ? y + height
                                       : point.y};
    }

    // About its centre. For Fix16 only; the size stays positive for a negative factor.
    QKRect2& operator*=(T factor);

    friend constexpr bool operator==(const QKRect2& a, const QKRect2& b) {
        return a.x == b.x && a.y == b.y && a.width == b.width && a.height == b.height;
    }
    friend constexpr bool operator!=(const QKRect2& a, const QKRect2& b) { return !(a == b); }
};

template <>
QKRect2<Fix16>& QKRect2<Fix16>::operator*=(Fix16 factor);
