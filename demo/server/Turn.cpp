/*
 * Loads a record from the store when it is first asked for, lets callers change it in memory, and
 * has save() write back those whose serialized bytes differ.
 */
#include "server/Turn.h"

#include "server/Store.h"

namespace demo {

Turn::Turn(Store& store, double now, std::vector<int> onlineUsers)
    : now(now), onlineUsers(std::move(onlineUsers)), store(store) {}

Amf& Turn::user(int id) {
    auto found = records.find(id);
    if (found == records.end()) {
        const Amf value = store.record(id);
        // Map nodes do not move, so references handed out earlier survive this insertion.
        found = records.emplace(id, Record{value, value.serializeAmf()}).first;
    }
    return found->second.value;
}

Amf& Turn::world() { return user(Store::world); }

void Turn::push(int userId, const Amf& event) { events[userId].add(event); }

void Turn::save() {
    for (const auto& [id, record] : records) {
        if (record.value.serializeAmf() != record.stored) store.setRecord(id, record.value);
    }
}

}  // namespace demo
