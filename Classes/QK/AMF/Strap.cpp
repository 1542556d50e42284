/*
 * Fills, copies, reads out and frees a chain of fixed-size chunks. Bytes go into the last chunk,
 * and another is linked on only when that one is full. Copying a strap runs through the same
 * append, chunk by chunk.
 */
#include "QK/AMF/Strap.h"

#include <algorithm>

Strap& Strap::operator=(const Strap& other) {
    // Without this, clear() would free the very bytes to be copied.
    if (this == &other) return *this;
    clear();
    append(other);
    return *this;
}

void Strap::clear() {
    while (_first) delete std::exchange(_first, _first->next);
    _last = nullptr;
    _size = 0;
}

int Strap::append(const void* bytes, int length) {
    if (!_first) _first = _last = new Chunk;
    const char* from = static_cast<const char*>(bytes);
    while (length > 0) {
        if (_last->fill == Chunk::kCapacity) _last = _last->next = new Chunk;
        const int piece = std::min(length, Chunk::kCapacity - _last->fill);
        memcpy(_last->data + _last->fill, from, piece);
        _last->fill += piece;
        _size += piece;
        from += piece;
        length -= piece;
    }
    return _size;
}

void Strap::append(const Strap& other) {
    int left = other._size;  // it may be this one, which grows meanwhile
    // When a strap of 1500 bytes is appended to itself, its second chunk has grown from 500 to
    // 1000 by its turn; left cuts the piece back to 500.
    for (Iterator chunk = other.begin(); left > 0; ++chunk) {
        const int piece = std::min(left, chunk.size());
        append(chunk.data(), piece);
        left -= piece;
    }
}

void Strap::output(void* destination) const {
    char* to = static_cast<char*>(destination);
    for (Iterator chunk = begin(); chunk != end(); ++chunk) {
        memcpy(to, chunk.data(), chunk.size());
        to += chunk.size();
    }
}
