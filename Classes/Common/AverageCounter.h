#pragma once

#include <cstdint>
#include <vector>

#include "QK/Debug/QKLog.h"

// The mean of the latest whole numbers.
template <class T>
class AverageCounter {
public:
    explicit AverageCounter(int maxSize) : maxSize(maxSize) { QK_ASSERT(maxSize >= 1, "wrong max size " << maxSize); }

    void add(T value) {  // once all places are taken, in that of the oldest
        lastIndex = lastIndex + 1 < maxSize ? lastIndex + 1 : 0;
        const size_t index = lastIndex;
        if (index >= samples.size()) samples.resize(index + 1);
        samples[index] = value;
    }

    T getAverage() const {  // towards zero; 0 without samples
        if (samples.empty()) return 0;
        int64_t sum = 0;
        for (T sample : samples) sum += sample;
        return static_cast<T>(sum / static_cast<int64_t>(samples.size()));
    }

private:
    int lastIndex = -1;  // of the newest sample
    const int maxSize;
    std::vector<T> samples;
};
