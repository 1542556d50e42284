#pragma once

#include "QK/AMF/Amf.h"

// Whether two values are the same in type and content, down to the bits of numbers.
inline bool sameAmf(const Amf& a, const Amf& b) {
    if (a.type() != b.type()) return false;
    if (!a.isArray()) return a.serializeAmf() == b.serializeAmf();
    if (a.assocSize() != b.assocSize() || a.indexedSize() != b.indexedSize()) return false;
    for (auto x = a.begin(), y = b.begin(); x != a.end(); ++x, ++y) {
        if (x->first != y->first || !sameAmf(x->second, y->second)) return false;
    }
    for (int i = 0; i < a.indexedSize(); ++i) {
        if (!sameAmf(a[i], b[i])) return false;
    }
    return true;
}
