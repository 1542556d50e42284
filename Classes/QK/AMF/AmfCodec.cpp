/*
 * Keeps the tables that let a message name a repeated string or object by its number. While
 * encoding, indexOf() looks a text up through HashIndex and numbers the new ones; while decoding,
 * strings and objects are listed in the order in which they are read. HashIndex stores just hashes
 * and numbers, so its owner must append one record for each add(), in the same order.
 */
#include "QK/AMF/AmfCodec.h"

#include <algorithm>
#include <cstring>

#include "QK/AMF/AmfArray.h"

void HashIndex::put(Slot slot) {
    for (uint32_t at = slot.hash; at != slot.hash + kMaxTries; ++at) {
        Slot& place = _slots[at & (_slots.size() - 1)];
        if (place.number >= 0) continue;
        place = slot;
        return;
    }
}

// The count goes up even when put() finds no place, which keeps the numbers in step with the
// owner's records. The table starts with 32 slots and grows fourfold when more than half would be
// taken: the 17th record makes it 128.
void HashIndex::add(uint32_t hash) {
    if (_slots.size() < 2 * (static_cast<size_t>(_count) + 1)) {
        std::vector<Slot> old(std::max<size_t>(32, _slots.size() * 4), Slot{0, -1});
        old.swap(_slots);
        for (const Slot& slot : old) {
            if (slot.number >= 0) put(slot);
        }
    }
    put({hash, _count++});
}

uint32_t HashIndex::hash(const void* bytes, size_t length) {
    constexpr uint64_t kFactor = 0x9E3779B97F4A7C15;
    const auto* from = static_cast<const unsigned char*>(bytes);
    uint64_t result = length;
    uint64_t piece = 0;
    for (; length > 8; from += 8, length -= 8) {
        memcpy(&piece, from, 8);
        result = (result ^ piece) * kFactor;
        result ^= result >> 32;
    }
    // For 4 to 8 bytes the two reads overlap: 5 bytes are covered by bytes 0 to 3 and 1 to 4,
    // without reading beyond the end.
    if (length >= 4) {
        uint32_t first, last;
        memcpy(&first, from, 4);
        memcpy(&last, from + length - 4, 4);
        piece = uint64_t(first) << 32 | last;
    } else if (length > 0) {
        piece = from[0] | from[length / 2] << 8 | from[length - 1] << 16;
    } else {
        piece = 0;
    }
    result = (result ^ piece) * kFactor;
    return static_cast<uint32_t>(result >> 32);
}

int Amf::EncodeEnv::indexOf(const char* text, size_t length) {
    if (length == 0) return -1;
    const uint32_t hash = HashIndex::hash(text, length);
    const int known = _index.find(hash, [&](int number) {
        const Text& other = _texts[number];
        return other.length == length && memcmp(&_bytes[other.begin], text, length) == 0;
    });
    if (known >= 0) return known;
    _texts.push_back({static_cast<uint32_t>(_bytes.size()), static_cast<uint32_t>(length)});
    _bytes.append(text, length);
    _index.add(hash);
    return -1;
}

Amf::DecodeEnv::~DecodeEnv() {
    // The uses were set far too high at the start. Giving back the rest in one step leaves just
    // those that arrays and slabs hold.
    for (const Names& names : _names) names.names->release(names.usesLeft);
    if (_slab) _slab->release(_slabUsesLeft);
}

void Amf::DecodeEnv::putStr(const std::string& text) {
    _ownStrings.push_back(text + std::string(sizeof(Slot), 0));  // so that a Slot can be read from the last byte on
    _strings.push_back(
        {reinterpret_cast<const uint8_t*>(_ownStrings.back().data()), static_cast<uint32_t>(text.size())});
}

bool Amf::DecodeEnv::getStr(std::string& text, int index) const {
    if (index < 0 || static_cast<size_t>(index) >= _strings.size()) return false;
    text = _strings[index].view();
    return true;
}

void Amf::DecodeEnv::putObj(const Amf& value) {
    Slot slot{};
    slot.heap = const_cast<Amf*>(&value);
    slot.kind = Elsewhere;
    _objects.push_back(slot);
}

bool Amf::DecodeEnv::getObj(Amf& target, int index) const {
    const Amf* source = object(index);
    if (source) target = *source;
    return source;
}

const Amf* Amf::DecodeEnv::object(int index) const {
    if (index < 0 || static_cast<size_t>(index) >= _objects.size()) return nullptr;
    const Slot& slot = _objects[index];
    return slot.kind == Elsewhere ? static_cast<const Amf*>(slot.heap) : reinterpret_cast<const Amf*>(&slot);
}
