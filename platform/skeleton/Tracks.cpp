/*
 * Lets time pass for queued animations and turns the ones that play into a single pose. An update
 * takes the tracks in the order of their numbers, so higher ones write last, and computes the
 * bones once after all of them. Passed events are collected and returned instead of being called
 * out, so no listener can change the queues while they are walked.
 */
#include "skeleton/Tracks.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace skeleton {

std::shared_ptr<Tracks::Entry> Tracks::makeEntry(const Animation& animation, bool loop) {
    const auto entry = std::make_shared<Entry>();
    entry->name = animation.name;
    entry->loop = loop;
    entry->duration = animation.duration;
    entry->animation = &animation;
    return entry;
}

TrackEntry* Tracks::set(int track, const Animation& animation, bool loop) {
    auto& entries = tracks[track];
    entries.assign(1, makeEntry(animation, loop));
    return entries.front().get();
}

TrackEntry* Tracks::add(int track, const Animation& animation, bool loop, float delay) {
    auto& entries = tracks[track];
    const auto entry = makeEntry(animation, loop);
    // In an empty queue the delay stays 0 and is never read: only the second entry's delay counts.
    if (!entries.empty()) entry->delay = delay > 0 ? delay : entries.back()->duration;
    entries.push_back(entry);
    return entry.get();
}

TrackEntry* Tracks::getCurrent(int track) const {
    const auto found = tracks.find(track);
    return found == tracks.end() ? nullptr : found->second.front().get();
}

void Tracks::Entry::apply(Pose& pose) const {
    const bool wraps = loop && duration > 0;
    // Without the check of the duration, fmod by 0 would give NaN. At 2.5 s a loop of 1 s shows
    // 0.5.
    pose.apply(*animation, wraps ? static_cast<float>(std::fmod(now(), duration)) : trackTime);
}

void Tracks::apply(Pose& pose) const {
    for (const auto& track : tracks) track.second.front()->apply(pose);
    pose.computeBones();
}

std::vector<Tracks::Fired> Tracks::update(float dt, Pose& pose) {
    std::vector<Fired> fired;
    for (auto& track : tracks) {
        auto& entries = track.second;
        // One step may run through several entries. With 0.5 s to pass, 0.8 s played and the next
        // due at 1, this one stops at 1 and the next gets the remaining 0.3.
        for (double left = dt;;) {
            const std::shared_ptr<Entry> entry = entries.front();
            const double from = entry->now();
            double to = from + left * entry->timeScale;
            const bool followed = entries.size() > 1 && to >= entries[1]->delay;
            if (followed) {
                const double over = to - entries[1]->delay;
                // A delay that already lies behind must not turn the time back.
                to = std::max<double>(from, entries[1]->delay);
                // For the same case the rest is capped: at 3 s, with a delay of 1 and a step of
                // 0.1, 2.1 would be left over, but the next gets 0.1.
                if (entry->timeScale > 0) left = std::min(left, over / entry->timeScale);
            }
            entry->exactTime = to;
            entry->trackTime = static_cast<float>(to);
            passEvents(entry, from, to, fired);
            entry->apply(pose);
            if (!followed) break;
            entries.pop_front();
        }
    }
    pose.computeBones();
    return fired;
}

void Tracks::passEvents(const std::shared_ptr<Entry>& entry, double from, double to, std::vector<Fired>& fired) {
    const bool first = std::exchange(entry->untouched, false);
    const double duration = entry->duration;
    std::vector<std::pair<double, const EventKey*>> passed;
    for (const EventKey& key : entry->animation->events) {
        double moment = key.time;  // the last time that the key was due
        if (entry->loop && duration > 0 && to > moment) {
            // For a key at 0.2 in a loop of 1 s, 3.5 gives 3.2. Only this last moment is compared,
            // so a step over several loops fires the key once.
            moment += std::floor((to - moment) / duration) * duration;
            if (moment + duration <= to) moment += duration;  // the division was rounded down
        }
        if (moment <= to && (moment > from || (first && moment == from))) passed.emplace_back(moment, &key);
    }
    std::stable_sort(passed.begin(), passed.end(), [](const auto& a, const auto& b) {
        // At the turn of a loop its end comes before its start.
        return a.first != b.first ? a.first < b.first : a.second->time > b.second->time;
    });
    for (const auto& [moment, key] : passed) fired.push_back({entry, key->name});
}

}  // namespace skeleton
