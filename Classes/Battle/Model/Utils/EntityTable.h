#pragma once

#include <algorithm>
#include <utility>
#include <vector>

// Entities by id, in ascending order, which is that of their creation. Copy it to walk over what the walk itself
// removes.
template <class T>
class EntityTable {
public:
    using Entry = std::pair<int, T*>;
    using const_iterator = typename std::vector<Entry>::const_iterator;

    T* find(int id) const {  // null when it isn't there
        // Asked at every turn of every bullet: halves the rest without a branch that the processor would have to guess.
        const Entry* first = entries.data();
        size_t count = entries.size();
        if (count == 0) return nullptr;
        while (count > 1) {
            const size_t half = count / 2;
            first = first[half].first <= id ? first + half : first;
            count -= half;
        }
        return first->first == id ? first->second : nullptr;
    }
    bool insert(int id, T* entity) {  // false when the id is there already
        const auto entry = place(id);
        if (entry != entries.end() && entry->first == id) return false;
        entries.insert(entry, {id, entity});
        return true;
    }
    void erase(int id) {
        const auto entry = place(id);
        if (entry != entries.end() && entry->first == id) entries.erase(entry);
    }

    const_iterator begin() const { return entries.begin(); }
    const_iterator end() const { return entries.end(); }
    size_t size() const { return entries.size(); }
    bool empty() const { return entries.empty(); }

private:
    const_iterator place(int id) const {
        if (entries.empty() || entries.back().first < id) return entries.end();  // a new entity
        return std::lower_bound(entries.begin(), entries.end(), id,
                                [](const Entry& entry, int id) { return entry.first < id; });
    }

    std::vector<Entry> entries;
};
