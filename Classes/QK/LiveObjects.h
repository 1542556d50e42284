#pragma once

#include <cstdint>
#include <set>
#include <vector>

// The live objects of one thread by their id: a flat hash table, because every deferred call and every notification
// asks it first. Held in a thread_local; ids are above 0.
template <class T>
class LiveObjects {
public:
    T* find(int id) const {  // null when the id is not live here
        if (!slots) return nullptr;
        uint32_t at = home(id);
        while (slots[at].id != id && slots[at].id != 0) at = next(at);
        return slots[at].object;
    }

    bool insert(int id, T* object) {  // false when the id is there already
        if (closed) return true;
        if (find(id)) return false;
        if (2 * (count + 1) > size) grow();
        put(id, object);
        ++count;
        return true;
    }

    bool erase(int id) {  // false when the id is not there
        if (closed) return true;
        if (!find(id)) return false;
        uint32_t hole = home(id);
        while (slots[hole].id != id) hole = next(hole);
        // Whatever follows in the run and may lie in the hole moves there, so that a search never meets a gap.
        for (uint32_t at = next(hole); slots[at].id != 0; at = next(at)) {
            if (((at - home(slots[at].id)) & (size - 1)) >= ((at - hole) & (size - 1))) {
                slots[hole] = slots[at];
                hole = at;
            }
        }
        slots[hole] = Slot();
        --count;
        return true;
    }

    void eraseAll(const std::set<T*>& objects) {  // of which some may be dead, or live elsewhere
        std::vector<int> ids;
        forEach([&](int id, T* object) {
            if (objects.count(object)) ids.push_back(id);
        });
        for (int id : ids) erase(id);
    }

    template <class Visit>
    void forEach(Visit visit) const {  // visit(id, object), in no order; it must not change the table
        for (uint32_t at = 0; at < size; ++at) {
            if (slots[at].id != 0) visit(slots[at].id, slots[at].object);
        }
    }

private:
    struct Slot {
        int id = 0;  // 0: free
        T* object = nullptr;
    };

    // The table itself needs no destructor, which keeps the access to the thread_local a plain read. This one frees it
    // when the thread ends. Static objects die after the main thread's thread_locals: what they then ask is ignored.
    struct Closer {
        LiveObjects& table;
        ~Closer() {
            delete[] table.slots;
            table = LiveObjects();
            table.closed = true;
        }
    };

    uint32_t home(int id) const {
        uint32_t hash = uint32_t(id) * 0x9E3779B1u;
        return (hash ^ (hash >> 15)) & (size - 1);
    }
    uint32_t next(uint32_t at) const { return (at + 1) & (size - 1); }

    void put(int id, T* object) {
        uint32_t at = home(id);
        while (slots[at].id != 0) at = next(at);
        slots[at].id = id;
        slots[at].object = object;
    }

    void grow() {
        static thread_local Closer closer{*this};
        (void)closer;
        Slot* old = slots;
        const uint32_t oldSize = size;
        size = oldSize ? 2 * oldSize : 32;
        slots = new Slot[size];
        for (uint32_t at = 0; at < oldSize; ++at) {
            if (old[at].id != 0) put(old[at].id, old[at].object);
        }
        delete[] old;
    }

    Slot* slots = nullptr;  // ours
    uint32_t size = 0;      // a power of two, at least twice the count
    uint32_t count = 0;
    bool closed = false;  // the thread is ending
};
