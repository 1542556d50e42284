#pragma once

#include <algorithm>
#include <cmath>
#include <complex>
#include <cstdint>
#include <vector>

// What has left the mixer: 44,100 Hz, left and right in turn.
struct Recording {
    int frames() const { return static_cast<int>(samples.size() / 2); }
    int at(int frame, int side = 0) const { return samples.at(2 * frame + side); }
    Recording part(int from, int count) const {
        return {{&samples.at(2 * from), &samples.at(2 * (from + count) - 1) + 1}};
    }
    void append(const Recording& more) { samples.insert(samples.end(), more.samples.begin(), more.samples.end()); }

    double level(double hertz, int side = 0) const {  // the amplitude of that tone
        std::complex<double> sum;
        for (int i = 0; i < frames(); ++i) {
            const double window = 1 - std::cos(2 * M_PI * (i + 0.5) / frames());
            sum += at(i, side) * window * std::polar(1.0, 2 * M_PI * hertz * i / 44100);
        }
        return 2 * std::abs(sum) / frames();
    }
    int largestStep() const {  // on the left
        int largest = 0;
        for (int i = 1; i < frames(); ++i) largest = std::max(largest, std::abs(at(i) - at(i - 1)));
        return largest;
    }
    int length() const {  // in frames, without the silence at the end
        int count = frames();
        while (count > 0 && at(count - 1, 0) == 0 && at(count - 1, 1) == 0) --count;
        return count;
    }

    std::vector<int16_t> samples;
};
