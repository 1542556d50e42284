/*
 * Scales a fixed-point rectangle about its centre.
 */
#include "Battle/Model/Utils/QKRect2.h"

#include <algorithm>

template <>
QKRect2<Fix16>& QKRect2<Fix16>::operator*=(Fix16 factor) {
    const Fix16 two = 2;
    const QKVec2<Fix16> center{x + width / two, y + height / two};
    const QKVec2<Fix16> half{width * factor / two, height * factor / two};
    const QKVec2<Fix16> a = center - half;
    const QKVec2<Fix16> b = center + half;
    // A negative factor swaps the two corners, so the lowest is picked anew.
    x = std::min(a.x, b.x);
    y = std::min(a.y, b.y);
    width = std::max(a.x, b.x) - x;
    height = std::max(a.y, b.y) - y;
    return *this;
}
