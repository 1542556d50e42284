#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

// Positions in a sample are fixed-point numbers.
constexpr int fractionBits = 12;
constexpr int64_t oneSample = 1 << fractionBits;

constexpr int envelopeStages = 6;
constexpr int releaseStage = 3;

// A tremolo or a vibrato.
struct Modulation {
    static constexpr int sweepEnd = 1 << 16;

    int depth = 0;
    int sweepIncrement = 0;  // the depth grows from nothing until these add up to sweepEnd; 0: it is there at once
};

// One recording of an instrument, made ready for the output's rate.
struct PatchSample {
    enum Mode {
        sixteenBit = 1,
        isUnsigned = 2,
        looping = 4,
        bidirectional = 8,
        reversed = 16,
        sustain = 32,
        envelope = 64
    };

    // For any position from 0 to the length.
    int valueAt(int64_t position) const {
        const int16_t* before = &data[static_cast<size_t>(position >> fractionBits)];
        const int fraction = static_cast<int>(position & (oneSample - 1));
        return fraction == 0 ? before[0] : before[0] + ((before[1] - before[0]) * fraction >> fractionBits);
    }

    std::vector<int16_t> data;  // with one more at the end, to interpolate towards
    int64_t length = 0;
    int64_t loopStart = 0, loopEnd = 0;  // of a looping sample: start < end <= length
    int modes = 0;

    int sampleRate = 0;                                          // 0: it has its pitch already, and is only copied
    int lowFrequency = 0, highFrequency = 0, rootFrequency = 0;  // milli-Hz; the root is above 0
    int scaleFrequency = 0, scaleFactor = 0;
    int fixedNote = 0;       // 0: none
    int exclusiveClass = 0;  // drums of one class cut each other off; 0: none

    double volume = 1;
    int panning = 0;     // 0 to 127
    int startDelay = 0;  // output frames
    std::array<int64_t, envelopeStages> envelopeRates{}, envelopeOffsets{};
    Modulation tremolo, vibrato;
    int tremoloPhaseIncrement = 0;  // 0: no tremolo
    int vibratoControlRatio = 0;    // frames between two steps; 0: no vibrato
};

struct VelocityLayer {
    int lowVelocity = 0, highVelocity = 127;
    std::vector<PatchSample> left, right;  // only the left ones are played
};

struct PatchInstrument {
    const VelocityLayer& layerFor(int velocity) const;
    const PatchSample* sampleFor(int velocity, int frequency) const;  // null when the layer has none

    std::vector<VelocityLayer> layers;  // at least one
    bool extended = false;              // its file has the extension for layers
    int fixedNote = 0;                  // 0: none
    int64_t size = 0;                   // bytes of memory
};
