#include "engine/Scheduler.h"

#include <algorithm>

namespace engine {

struct Scheduler::Entry {
    Call call;
    const void* target = nullptr;
    bool paused = false;
    bool removed = false;

    int priority = 0;  // of an update

    bool timer = false;
    std::string key;
    double interval = 0, elapsed = 0;  // seconds; elapsed since the last call
    double wait = 0;                   // of the next call; the first one waits for the delay too
    unsigned repeat = 0;               // calls left after the next one
};

Scheduler::Scheduler() = default;
Scheduler::~Scheduler() = default;

void Scheduler::scheduleUpdate(Call call, const void* target, int priority, bool paused) {
    unscheduleUpdate(target);
    auto entry = std::make_unique<Entry>();
    entry->call = std::move(call);
    entry->target = target;
    entry->priority = priority;
    entry->paused = paused;
    add(std::move(entry));
}

void Scheduler::schedule(Call call, const void* target, const std::string& key, float interval, unsigned repeat,
                         float delay, bool paused) {
    auto entry = std::make_unique<Entry>();
    entry->call = std::move(call);
    entry->target = target;
    entry->paused = paused;
    entry->timer = true;
    entry->key = key;
    entry->interval = interval;
    entry->wait = static_cast<double>(delay) + interval;
    entry->repeat = repeat;
    unschedule(key, target);
    add(std::move(entry));
}

void Scheduler::unscheduleUpdate(const void* target) { remove(target, nullptr, false); }
void Scheduler::unschedule(const std::string& key, const void* target) { remove(target, &key, false); }
void Scheduler::unscheduleAllForTarget(const void* target) { remove(target, nullptr, true); }

void Scheduler::pauseTarget(const void* target) {
    const auto found = targets.find(target);
    if (found == targets.end()) return;
    for (Entry* entry : found->second) entry->paused = true;
}

void Scheduler::resumeTarget(const void* target) {
    const auto found = targets.find(target);
    if (found == targets.end()) return;
    for (Entry* entry : found->second) entry->paused = false;
}

void Scheduler::add(std::unique_ptr<Entry> entry) {
    targets[entry->target].push_back(entry.get());
    arrived.push_back(std::move(entry));
}

void Scheduler::remove(const void* target, const std::string* key, bool all) {
    const auto found = targets.find(target);
    if (found == targets.end()) return;
    std::vector<Call> dropped;  // they may own what unschedules more when it goes: nothing is touched after them
    std::vector<Entry*>& entries = found->second;
    const auto leaves = [&](Entry* entry) {
        if (!all && (entry->timer != (key != nullptr) || (key && entry->key != *key))) return false;
        entry->removed = dirty = true;
        if (!updating) dropped.push_back(std::move(entry->call));
        return true;
    };
    entries.erase(std::remove_if(entries.begin(), entries.end(), leaves), entries.end());
    if (entries.empty()) targets.erase(found);
}

void Scheduler::settle() {
    if (!dirty) return;
    dirty = false;
    std::vector<std::unique_ptr<Entry>> gone;  // destroyed last, as above
    for (auto* list : {&updates, &timers, &arrived}) {
        const auto end = std::stable_partition(list->begin(), list->end(), [](const auto& e) { return !e->removed; });
        std::move(end, list->end(), std::back_inserter(gone));
        list->erase(end, list->end());
    }
}

void Scheduler::update(float dt) {
    settle();
    for (auto& entry : arrived) {
        if (entry->timer) {
            timers.push_back(std::move(entry));
        } else {
            const auto place = std::upper_bound(updates.begin(), updates.end(), entry->priority,
                                                [](int priority, const auto& e) { return priority < e->priority; });
            updates.insert(place, std::move(entry));
        }
    }
    arrived.clear();

    updating = true;
    for (const auto& entry : updates) {
        if (!entry->removed && !entry->paused) entry->call(dt);
    }
    for (const auto& entry : timers) {
        if (entry->removed || entry->paused) continue;
        entry->elapsed += dt;
        if (entry->elapsed < entry->wait) continue;
        const auto sinceLast = static_cast<float>(entry->elapsed);
        entry->elapsed = 0;
        entry->wait = entry->interval;
        if (entry->repeat == 0) {
            remove(entry->target, &entry->key, false);
        } else if (entry->repeat != forever) {
            --entry->repeat;
        }
        entry->call(sinceLast);
    }
    updating = false;
    settle();
}

}  // namespace engine
