#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

namespace engine {

// Calls functions every frame, or in intervals, on behalf of a target: any address, which is never read. Registering
// the same target (or target and key) again replaces. What a call adds starts in the next frame; what it removes is
// not called any more. The director owns it.
class Scheduler {
public:
    using Call = std::function<void(float dt)>;
    static constexpr unsigned forever = 2147483647;

    Scheduler();
    ~Scheduler();

    // Multiplies all time of the engine, actions included. At 0 the calls still come, with 0.
    void setTimeScale(float value) { timeScale = value; }
    float getTimeScale() const { return timeScale; }

    void scheduleUpdate(Call call, const void* target, int priority, bool paused);  // lower priorities first
    void unscheduleUpdate(const void* target);

    // First after delay and one interval, then whenever at least the interval has passed, at most once a frame. repeat
    // counts the calls after the first.
    void schedule(Call call, const void* target, const std::string& key, float interval, unsigned repeat, float delay,
                  bool paused);
    void unschedule(const std::string& key, const void* target);

    void unscheduleAllForTarget(const void* target);
    void pauseTarget(const void* target);
    void resumeTarget(const void* target);

    void update(float dt);  // dt is scaled already

private:
    struct Entry;

    void add(std::unique_ptr<Entry> entry);
    void remove(const void* target, const std::string* key, bool all);  // key null: the update
    void settle();

    float timeScale = 1;
    bool updating = false;                                         // removed entries stay allocated meanwhile
    bool dirty = false;                                            // some entries are removed
    std::vector<std::unique_ptr<Entry>> updates;                   // by priority, then registration
    std::vector<std::unique_ptr<Entry>> timers;                    // by registration
    std::vector<std::unique_ptr<Entry>> arrived;                   // they join the others when the next frame begins
    std::unordered_map<const void*, std::vector<Entry*>> targets;  // the live entries of each
};

}  // namespace engine
