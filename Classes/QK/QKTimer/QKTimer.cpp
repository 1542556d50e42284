/*
 * Runs the countdown: every way of starting ends in start(), which sets the time left, the length
 * of the run and the frozen flag together, so a restart also thaws a frozen timer.
 */
#include "QK/QKTimer/QKTimer.h"

#include "QK/Debug/QKLog.h"

QKTimer::QKTimer(float duration, bool start) { init(duration, start); }

void QKTimer::init(float duration, bool startNow) {
    defaultDuration = duration;
    // A length of -1 leaves the timer inactive, with the default kept for a later start.
    start(startNow ? duration : -1, false);
}

void QKTimer::start(float duration, bool startFrozen) {
    timeLeft = currentDuration = duration;
    frozen = startFrozen;
}

void QKTimer::startWithDefaultDuration() { start(defaultDuration, false); }

void QKTimer::startWithCustomDuration(float duration) { start(duration, false); }

void QKTimer::startFrozenWithDefaultDuration() { start(defaultDuration, true); }

void QKTimer::startFrozenWithCustomDuration(float duration) { start(duration, true); }

void QKTimer::update(float dt) { updateReturnIsActive(dt); }

bool QKTimer::updateReturnIsActive(float dt) {
    // The last step may take timeLeft below 0.
    if (timeLeft > 0 && !frozen) timeLeft -= dt;
    return timeLeft > 0;
}

float QKTimer::getTimeLeftNormalized() const {
    if (currentDuration > 0) {
        if (timeLeft >= currentDuration) return 1;
        // With 2 left of 5 this gives 0.4.
        return timeLeft <= 0 ? 0 : timeLeft / currentDuration;
    }
    qkAssertFailed(__FILE__, __func__, 53, "Can't calculate QKTimer progress, currentDuration <= 0.0f");
    return -1;
}
