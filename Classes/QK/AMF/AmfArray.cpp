/*
 * Keeps the named elements sorted, so that lookups are binary searches. A new array has its
 * entries in one block, named by a table that copies can share. The first added or removed name
 * sets up _order, an array of pointers; from then on only pointers move, while entries stay where
 * they are. Slabs and name tables count their users and are freed by the last to leave.
 */
#include "QK/AMF/AmfArray.h"

#include <algorithm>
#include <new>

AmfNames* AmfNames::create(uint32_t count, uint32_t users) {
    auto* names = new (operator new(sizeof(AmfNames) + count * sizeof(std::string))) AmfNames{{users}, count};
    for (uint32_t i = 0; i < count; ++i) new (&(*names)[i]) std::string();
    return names;
}

void AmfNames::release(uint32_t leaving) {
    // fetch_sub() returns the count from before, so only a match means nobody is left: one of
    // three users leaving gets 3 and returns.
    if (users.fetch_sub(leaving, std::memory_order_acq_rel) != leaving) return;
    for (uint32_t i = 0; i < count; ++i) (*this)[i].~basic_string();
    operator delete(this);
}

AmfSlab* AmfSlab::create(size_t room, uint32_t users) {
    auto* slab = static_cast<AmfSlab*>(operator new(sizeof(AmfSlab) + room));
    new (&slab->_users) std::atomic<uint32_t>(users);
    slab->_left = room;
    slab->_free = reinterpret_cast<char*>(slab + 1);
    slab->_kept = nullptr;
    return slab;
}

void AmfSlab::release(uint32_t leaving) {
    if (_users.fetch_sub(leaving, std::memory_order_acq_rel) != leaving) return;
    for (const Kept* kept = _kept; kept; kept = kept->next) kept->names->release();
    operator delete(this);
}

// An entry that is not in the block. It has its own name.
struct AmfArray::Added : AmfEntry {
    // The base binds to name before name is built, which works because nothing reads it until
    // then.
    explicit Added(const std::string& text) : AmfEntry{name, Amf()}, name(text) {}
    std::string name;
};

AmfArray* AmfArray::create(AmfNames* names) {
    static_assert(sizeof(AmfSlab) % alignof(AmfEntry) == 0 && sizeof(AmfSlab::Kept) % alignof(AmfEntry) == 0 &&
                      sizeof(AmfArray) % alignof(AmfEntry) == 0,
                  "what lies in a slab is aligned");
    AmfSlab* slab = AmfSlab::create(room(names), 1);
    if (names) slab->keep(names);
    return create(names, slab);
}

void AmfArray::destroy() {
    // Once there is an _order, erased entries of the block are already destroyed and added ones
    // lie outside it, so only _order tells what is left.
    if (_order) {
        clear();
        delete[] _order;
    } else {
        for (uint32_t i = 0; i < _count; ++i) block()[i].~AmfEntry();
    }
    // Read first, as the destructor ends the members and the release may free the memory they lie
    // in.
    AmfSlab* slab = _slab;
    this->~AmfArray();
    slab->release();
}

AmfArray* AmfArray::copy() const {
    AmfNames* names = nullptr;
    if (!_order) {
        names = _names;
        // The use that the copy will hold. Relaxed suffices, since this array holds one meanwhile.
        if (names) names->users.fetch_add(1, std::memory_order_relaxed);
    } else if (_count > 0) {
        names = AmfNames::create(_count, 1);
        for (uint32_t i = 0; i < _count; ++i) (*names)[i] = entry(i).first;
    }
    AmfArray* result = create(names);
    for (uint32_t i = 0; i < _count; ++i) result->place(i) = entry(i).second;
    result->vec = vec;
    return result;
}

// The first index whose name is not less: among b, d, f it is 2 for "e" and 3, the count, for "z".
uint32_t AmfArray::lowerBound(const std::string& name) const {
    uint32_t from = 0;
    uint32_t to = _count;
    while (from < to) {
        const uint32_t middle = from + (to - from) / 2;
        if (entry(middle).first < name) {
            from = middle + 1;
        } else {
            to = middle;
        }
    }
    return from;
}

AmfEntry* AmfArray::find(const std::string& name) const {
    const uint32_t index = lowerBound(name);
    return index < _count && entry(index).first == name ? &entry(index) : nullptr;
}

Amf& AmfArray::insert(const std::string& name) {
    const uint32_t index = lowerBound(name);
    if (index < _count && entry(index).first == name) return entry(index).second;
    reserveOrder(_count + 1);
    auto* added = new Added(name);
    std::copy_backward(_order + index, _order + _count, _order + _count + 1);
    _order[index] = added;
    ++_count;
    return added->second;
}

void AmfArray::erase(const std::string& name) {
    const uint32_t index = lowerBound(name);
    if (index == _count || entry(index).first != name) return;
    reserveOrder(_count);
    AmfEntry* erased = _order[index];
    std::copy(_order + index + 1, _order + _count, _order + index);
    --_count;
    drop(erased);
}

void AmfArray::clear() {
    reserveOrder(_count);
    while (_count > 0) drop(_order[--_count]);
}

AmfEntry* AmfArray::next(const AmfEntry* last, uint32_t& index) const {
    // The index is only a hint. After an insertion in front, entry 2 is found again at 3 by its
    // name, so last must still exist.
    if (index >= _count || &entry(index) != last) index = lowerBound(last->first);
    ++index;
    return index < _count ? &entry(index) : nullptr;
}

void AmfArray::reserveOrder(uint32_t count) {
    if (_order && count <= _capacity) return;
    const uint32_t capacity = std::max({count, _capacity * 2, uint32_t(4)});
    auto** order = new AmfEntry*[capacity];
    for (uint32_t i = 0; i < _count; ++i) order[i] = &entry(i);
    delete[] _order;
    _order = order;
    _capacity = capacity;
}

void AmfArray::drop(AmfEntry* entry) {
    const uint32_t inBlock = _names ? _names->count : 0;
    // The address tells the kinds apart: memory in the block belongs to the slab, an added entry
    // has its own.
    if (entry >= block() && entry < block() + inBlock) {
        entry->~AmfEntry();  // its place stays unused
    } else {
        delete static_cast<Added*>(entry);
    }
}
