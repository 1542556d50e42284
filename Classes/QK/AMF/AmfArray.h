#pragma once

#include <atomic>
#include <string>
#include <vector>

#include "QK/AMF/Amf.h"

// The names of an array's elements, in order. Arrays that were decoded from one message or copied from each other
// share one list.
struct AmfNames {
    static AmfNames* create(uint32_t count, uint32_t users);  // with empty names
    void release(uint32_t leaving = 1);                       // the last user deletes it, on whatever thread

    std::string& operator[](uint32_t index) { return reinterpret_cast<std::string*>(this + 1)[index]; }

    std::atomic<uint32_t> users;
    const uint32_t count;
};

// Memory that arrays share, for a message has thousands of small ones. It goes with the last of them.
class AmfSlab {
public:
    static AmfSlab* create(size_t room, uint32_t users);
    void release(uint32_t leaving = 1);

    size_t left() const { return _left; }
    void* take(size_t size) {
        _left -= size;
        _free += size;
        return _free - size;
    }
    void keep(AmfNames* names) { _kept = new (take(sizeof(Kept))) Kept{names, _kept}; }  // one use of them

    struct Kept {
        AmfNames* names;
        Kept* next;
    };

private:
    std::atomic<uint32_t> _users;
    size_t _left;
    char* _free;
    Kept* _kept;
};

// What an Amf of type Array owns: its elements by index and by name.
//
// Most arrays are decoded or copied, then only read. Their named elements follow the array in one block, in the order
// of a shared list of names. An element added later is allocated by itself, so that no other one moves.
class AmfArray {
public:
    // With an element in the block for each name. The caller makes them with place(), each exactly once.
    static AmfArray* create(AmfNames* names);  // in a slab of its own, which takes over one use of the names, if any
    static AmfArray* create(AmfNames* names, AmfSlab* slab) {
        const size_t size = sizeof(AmfArray) + (names ? names->count : 0) * sizeof(AmfEntry);
        return new (slab->take(size)) AmfArray(names, slab);
    }
    // What it takes in a slab that doesn't keep the names yet
    static size_t room(const AmfNames* names) {
        return sizeof(AmfArray) + (names ? sizeof(AmfSlab::Kept) + names->count * sizeof(AmfEntry) : 0);
    }
    void destroy();
    AmfArray* copy() const;

    Amf& place(uint32_t index) {
        return (new (static_cast<void*>(block() + index)) AmfEntry{(*_names)[index], Amf()})->second;
    }

    uint32_t size() const { return _count; }
    AmfEntry& entry(uint32_t index) const { return _order ? *_order[index] : block()[index]; }  // in order of names
    AmfEntry* find(const std::string& name) const;
    Amf& insert(const std::string& name);  // or the one that is there
    void erase(const std::string& name);
    void clear();  // only the elements by name

    // The entry that follows; the index is where the last one was seen, for speed alone.
    AmfEntry* next(const AmfEntry* entry, uint32_t& index) const;

    std::vector<Amf> vec;

private:
    struct Added;

    AmfArray(AmfNames* names, AmfSlab* slab) : _slab(slab), _names(names), _count(names ? names->count : 0) {}

    AmfEntry* block() const { return reinterpret_cast<AmfEntry*>(const_cast<AmfArray*>(this) + 1); }
    uint32_t lowerBound(const std::string& name) const;
    void reserveOrder(uint32_t count);
    void drop(AmfEntry* entry);

    AmfSlab* const _slab;         // which this array lies in
    AmfNames* const _names;       // of the block; null when there is none
    AmfEntry** _order = nullptr;  // all entries in order; null as long as they are just those of the block
    uint32_t _count;
    uint32_t _capacity = 0;  // of _order
};
