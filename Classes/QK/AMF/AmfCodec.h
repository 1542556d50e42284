#pragma once

#include <list>
#include <string>
#include <string_view>
#include <vector>

#include "QK/AMF/Amf.h"

class AmfSlab;
struct AmfNames;

// Finds records by hash: the numbers 0, 1, 2... of records that the owner keeps and compares.
class HashIndex {
public:
    // The number of the record that is the same, or -1.
    template <class Same>
    int find(uint32_t hash, Same same) const {
        if (_slots.empty()) return -1;
        for (uint32_t at = hash; at != hash + kMaxTries; ++at) {
            const Slot& slot = _slots[at & (_slots.size() - 1)];
            if (slot.number < 0) return -1;
            if (slot.hash == hash && same(slot.number)) return slot.number;
        }
        return -1;
    }
    void add(uint32_t hash);  // the next record

    static uint32_t hash(const void* bytes, size_t length);

private:
    struct Slot {
        uint32_t hash;
        int number;
    };

    // Only a message made to that end gets there. A record that finds no place is treated as new next time, at no harm.
    static constexpr uint32_t kMaxTries = 256;

    void put(Slot slot);

    std::vector<Slot> _slots;  // a power of two, at most half of them taken
    int _count = 0;
};

// The strings that one encoding has written. Each is written once, then named by its number.
class Amf::EncodeEnv {
public:
    // -1 for "" and for a string seen for the first time, which now gets the next number.
    int getStrIdx(const std::string& text) { return indexOf(text.data(), text.size()); }

private:
    friend class Amf;

    struct Text {
        uint32_t begin;  // in _bytes
        uint32_t length;
    };

    int indexOf(const char* text, size_t length);

    std::string _bytes;  // of all the texts
    std::vector<Text> _texts;
    HashIndex _index;
};

// What one decoding has read, for references to it. The buffer that it reads and the values that it made must stay
// unchanged as long as it is used.
class Amf::DecodeEnv {
public:
    DecodeEnv() = default;
    DecodeEnv(const DecodeEnv&) = delete;
    DecodeEnv& operator=(const DecodeEnv&) = delete;
    ~DecodeEnv();

    void putStr(const std::string& text);
    bool getStr(std::string& text, int index) const;
    void putObj(const Amf& value);
    bool getObj(Amf& target, int index) const;  // a deep copy

private:
    friend class Amf;

    static constexpr uint32_t kRepeated = UINT32_MAX;
    static constexpr uint32_t kManyUses = 1u << 31;  // more than the arrays of any buffer

    struct Text {
        Text(const uint8_t* begin, uint32_t length) : begin(begin), length(length) {}
        std::string_view view() const { return {reinterpret_cast<const char*>(begin), length}; }

        const uint8_t* begin;
        uint32_t length;
    };

    // A list of names that some array had, in the order of the message. Uses are counted here, for all threads only
    // when the decoding is over.
    struct Names {
        std::vector<uint32_t> strings;  // their numbers
        std::vector<uint32_t> places;   // where each belongs in the order of names, or kRepeated; empty: as they are
        AmfNames* names;
        uint32_t usesLeft = kManyUses;
        uint32_t slab = 0;  // the last one that keeps them
    };

    // An element by name of an array that is being read
    struct Pending {
        Slot value;
        uint32_t string;
    };

    // What a hostile message could blow up beyond its own size.
    struct Limits {
        int depth = 0;              // of nested arrays
        uint32_t elements = 0;      // promised by all arrays; each takes a byte at least
        uint32_t copiedValues = 0;  // by references
        uint32_t copiedBytes = 0;
    };

    const Amf* object(int index) const;

    std::vector<Text> _strings;
    std::list<std::string> _ownStrings;  // those of putStr()
    std::vector<Slot> _objects;  // borrowed copies of the values: content on the heap stays where it is when they move
    std::vector<Amf> _dropped;   // values of repeated names; references may point into them
    std::vector<Names> _names;
    HashIndex _namesIndex;
    Limits _limits;

    std::vector<Pending> _pending;  // those of the outermost array first

    AmfSlab* _slab = nullptr;  // the arrays go here
    uint32_t _slabNumber = 0;  // 1, 2...
    uint32_t _slabUsesLeft = 0;
};
