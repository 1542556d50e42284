#pragma once

#include <deque>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "skeleton/Pose.h"

namespace skeleton {

// One playing of an animation. Whoever started it may write the time and its scale, from the next update on.
struct TrackEntry {
    std::string name;
    bool loop = false;
    float duration = 0;   // seconds, of the animation
    float trackTime = 0;  // seconds since the start; never wraps, and runs on after an animation without loop has ended
    float timeScale = 1;  // 0 stands still
};

// What a figure plays. Higher tracks override lower ones in what they move. An entry lives until it is replaced,
// cleared, or followed by the next one in its queue; one that has ended stays and holds its last pose.
class Tracks {
public:
    TrackEntry* set(int track, const Animation& animation, bool loop);  // replaces the entry and its queue
    // Queues it. The delay counts in track time from the start of the entry before; 0: that one's duration.
    TrackEntry* add(int track, const Animation& animation, bool loop, float delay);
    void clear(int track) { tracks.erase(track); }
    void clear() { tracks.clear(); }
    TrackEntry* getCurrent(int track) const;  // null when nothing plays

    struct Fired {
        std::shared_ptr<TrackEntry> entry;
        const std::string& event;  // the animation's
    };
    // Lets the time pass and puts the figure into the pose of the new moment. Returns the events that were passed, each
    // at most once; a time that was written jumps over them.
    std::vector<Fired> update(float dt, Pose& pose);
    void apply(Pose& pose) const;  // the pose of this moment, without letting any time pass

private:
    struct Entry : TrackEntry {
        const Animation* animation = nullptr;
        float delay = 0;        // when it follows the entry before
        double exactTime = 0;   // trackTime, unless that was written: a float stands still after some days
        bool untouched = true;  // until its first update, which also fires events at its very start

        double now() const { return trackTime == static_cast<float>(exactTime) ? exactTime : trackTime; }
        void apply(Pose& pose) const;
    };
    static std::shared_ptr<Entry> makeEntry(const Animation& animation, bool loop);
    static void passEvents(const std::shared_ptr<Entry>& entry, double from, double to, std::vector<Fired>& fired);

    std::map<int, std::deque<std::shared_ptr<Entry>>> tracks;  // none empty; the first entry plays
};

}  // namespace skeleton
