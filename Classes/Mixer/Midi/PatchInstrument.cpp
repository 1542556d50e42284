/*
 * Picks the recording for a note by smallest distance, first a layer by velocity, then its left
 * sample with the closest root frequency.
 */
#include "Mixer/Midi/PatchInstrument.h"

#include <algorithm>
#include <cstdlib>

namespace {

// The first wins a tie.
template <class T, class Distance>
const T& nearest(const std::vector<T>& all, Distance distance) {
    return *std::min_element(all.begin(), all.end(), [&](const T& a, const T& b) { return distance(a) < distance(b); });
}

}  // namespace

const VelocityLayer& PatchInstrument::layerFor(int velocity) const {
    return nearest(layers, [&](const VelocityLayer& layer) {
        // With layers 0 to 63 and 64 to 127, velocity 100 gives 200 and |100 - 95| = 5, so the
        // second wins. If no layer fits, all tie at 200 and the first is taken.
        const int middle = (layer.lowVelocity + layer.highVelocity) / 2;
        if (middle == 0) return 127;
        return velocity >= layer.lowVelocity && velocity <= layer.highVelocity ? std::abs(velocity - middle) : 200;
    });
}

const PatchSample* PatchInstrument::sampleFor(int velocity, int frequency) const {
    const std::vector<PatchSample>& samples = layerFor(velocity).left;
    if (samples.empty()) return nullptr;
    return &nearest(samples, [&](const PatchSample& sample) { return std::abs(sample.rootFrequency - frequency); });
}
