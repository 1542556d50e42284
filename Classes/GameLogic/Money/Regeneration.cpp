#include "GameLogic/Money/Regeneration.h"

#include <algorithm>
#include <cmath>

// Differences of counts and of times are formed as doubles: exact, and beyond the reach of overflow.

Regeneration::State Regeneration::reconstruct(int count, int fullTime, int now) const {
    const double nowTime = now;
    if (now >= fullTime) return {std::max(count, cap), nowTime};
    if (period <= 0 || std::isinf(period)) return {count, nowTime};

    const float step = period < 1 ? period : std::trunc(period);
    const double missing = std::ceil(static_cast<float>(fullTime - nowTime) / step);
    return {static_cast<int>(std::max<double>(count, cap - missing)), fullTime - missing * step};
}

Regeneration::State Regeneration::catchUp(State state, int now) const {
    const double nowTime = now;
    if (state.count >= cap) return {state.count, nowTime};

    const double room = static_cast<double>(cap) - state.count;
    // The clock has whole seconds: a unit is due from the start of the second in which its time falls.
    const double due = period > 0 ? std::ceil((nowTime + 1 - state.last) / period) - 1 : room;
    if (due <= 0) return state;
    if (due >= room) return {cap, nowTime};
    return {static_cast<int>(state.count + due), state.last + due * period};
}
