#pragma once

// Counts a duration down as its owner feeds it elapsed time, in whatever unit the owner uses. It has no clock of its
// own.
class QKTimer {
public:
    QKTimer() = default;  // inactive
    QKTimer(float duration, bool start);
    void init(float duration, bool start);

    void startWithDefaultDuration();
    void startWithCustomDuration(float duration);  // the default stays as it is
    void startFrozenWithDefaultDuration();
    void startFrozenWithCustomDuration(float duration);

    void update(float dt);
    bool updateReturnIsActive(float dt);  // whether time is left after it; a frozen timer keeps its time

    float getTimeLeftNormalized() const;  // 1 at the start of the run, 0 at its end

    // -1 in all three: inactive
    float defaultDuration = -1;
    float timeLeft = -1;         // at or below 0 the timer has run out
    float currentDuration = -1;  // what timeLeft started from
    bool frozen = false;         // updates don't count

private:
    void start(float duration, bool startFrozen);
};
