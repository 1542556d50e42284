/*
 * Renders one note into the mix. After start() come setPitchBend() and setLevel(), which fix the
 * step through the sample and the loudness on each speaker; then mixInto() is called for buffer
 * after buffer until the state is free. In it resample() fetches the values at the note's pitch
 * and vibrato, and addRun() adds them in runs, between which stepControls() moves the envelope and
 * the tremolo. The counters carry over from one buffer to the next.
 */
#include "Mixer/Midi/SynthVoice.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "Mixer/Midi/SynthTables.h"

namespace {

constexpr int rampOutFrames = 20;
// A 16-bit value times this stays below 2^28, so eight voices at full amplitude still fit into the
// 32-bit sum.
constexpr double maxAmplitude = 8191;

using Factors = std::array<double, SynthOutput::maxChannels>;

double sine(int phase) { return std::sin(phase * 2 * M_PI / 1024); }

// How much each speaker gets, in 128ths.
Factors speakerShares(int panning, int channels) {
    if (channels == 1) return {64};
    const bool isLeft = panning <= 4, isRight = panning >= 124, isCentre = panning >= 61 && panning <= 67;
    if (channels == 2) {
        if (isLeft) return {128, 0};
        if (isRight) return {0, 128};
        if (isCentre) return {64, 64};
        return {128.0 - panning, 1.0 * panning};
    }
    if (isLeft) return {64, 0, 128, 0, 0, 128};
    if (isRight) return {0, 64, 0, 128, 0, 128};
    if (isCentre) return channels == 4 ? Factors{64, 64} : Factors{0, 0, 0, 0, 128, 128};
    const int width = channels == 4 ? 95 : 64;
    // Falls off evenly on both sides of the place. With 4 channels and a panning of 32, the places
    // 32, 95, 0 and 128 get 127, 43, 85 and 0.
    const auto at = [&](int place) { return std::max(0, 127 - std::abs(panning - place) * 127 / width) * 1.0; };
    return {at(32), at(95), at(0), at(128), at(64), 64};
}

// Enough loud voices overflow the sum; it wraps.
void addTo(int32_t& sum, int value) { sum = static_cast<int32_t>(static_cast<uint32_t>(sum) + value); }

}  // namespace

// The depth grows with the position until sweepEnd. The increment is then set to 0, which from
// there on, or from the start if the sample has no sweep, means the full depth.
int SynthVoice::Sweep::step(int depth) {
    position += increment;
    if (position >= Modulation::sweepEnd) increment = 0;
    return increment == 0 ? depth : static_cast<int>(int64_t{depth} * position / Modulation::sweepEnd);
}

// The whole voice is overwritten, with its channel, note, velocity and panning, so these must be
// set after the call.
void SynthVoice::start(const PatchSample& toPlay, int milliHz, const SynthOutput& to) {
    *this = SynthVoice();
    state = on;
    sample = &toPlay;
    output = &to;
    baseFrequency = milliHz;
    startDelay = sample->startDelay;
    tremoloSweep.increment = sample->tremolo.sweepIncrement;
    vibratoSweep.increment = sample->vibrato.sweepIncrement;
    if (hasEnvelope()) beginNextStage();
}

void SynthVoice::finish() {
    state = off;  // without an envelope that lets it leave its loop
    if (!hasEnvelope()) return;
    // The release starts from whatever volume the envelope has reached, even if earlier stages
    // were not finished.
    envelopeStage = releaseStage;
    beginNextStage();
    applyAmplitudes();
}

// --- loudness

void SynthVoice::setLevel(double level) {
    factors = speakerShares(panning, output->num_ochannels);
    // Together with the 4,096 in applyAmplitudes() this sets the scale: a share of 64 and a level
    // of 2^20 give 0.5 here and an amplitude of 2,048 there.
    for (double& factor : factors) factor *= std::ldexp(level, -27);
    applyAmplitudes();
}

int SynthVoice::getLoudness() const {
    return *std::max_element(amplitudes.begin(), amplitudes.begin() + output->num_ochannels);
}

void SynthVoice::applyAmplitudes() {
    // The top 7 bits of a 30-bit envelope volume pick the entry, so the volume must stay from 0 to
    // below 2^30.
    const double shape = tremoloVolume * (hasEnvelope() ? vol_table[envelopeVolume >> 23] : 1);
    for (int i = 0; i < output->num_ochannels; ++i) {
        amplitudes[i] = static_cast<int>(std::min(factors[i] * shape * 4096, maxAmplitude));
    }
}

// Stages whose target is already reached are skipped, as they would have no direction to move in.
// A held note stops before the release stage with an increment of 0 and so keeps its volume until
// finish() calls again. After the last stage the voice is free.
void SynthVoice::beginNextStage() {
    envelopeIncrement = 0;
    for (; envelopeStage < envelopeStages; ++envelopeStage) {
        if (isHeld() && envelopeStage >= releaseStage) return;
        envelopeTarget = sample->envelopeOffsets[envelopeStage];
        if (envelopeTarget == envelopeVolume) continue;
        envelopeIncrement = sample->envelopeRates[envelopeStage++] * (envelopeTarget < envelopeVolume ? -1 : 1);
        return;
    }
    state = free;
}

void SynthVoice::stepControls() {
    if (envelopeIncrement != 0) {
        envelopeVolume += envelopeIncrement;
        if (envelopeIncrement > 0 ? envelopeVolume >= envelopeTarget : envelopeVolume <= envelopeTarget) {
            // A step may overshoot, so the volume is set to the target exactly before the next
            // stage compares with it.
            envelopeVolume = envelopeTarget;
            beginNextStage();
        }
    }
    if (sample->tremoloPhaseIncrement != 0) {
        const int depth = tremoloSweep.step(sample->tremolo.depth * 128);
        tremoloPhase += sample->tremoloPhaseIncrement;
        // Swings between 1 and a lower bound: a tremolo depth of 128 makes 16,384 here, and at the
        // crest of the sine the volume is 1 - 2 * 16,384 / 131,072 = 0.75.
        tremoloVolume = 1 - (sine(static_cast<int>(tremoloPhase / 32 % 1024)) + 1) * depth / 131'072;
    }
    applyAmplitudes();
}

// --- pitch

void SynthVoice::setPitchBend(int amount) {
    // bendFactor() takes no negative amounts, so a bend downwards divides by the factor of the
    // same bend upwards.
    frequency = amount >= 0 ? baseFrequency * bendFactor(amount) : baseFrequency / bendFactor(-amount);
    increment = incrementAt(1);
    // The remembered increments were worked out from the old frequency.
    vibratoIncrements = {};
}

int64_t SynthVoice::incrementAt(double factor) const {
    if (sample->sampleRate == 0) return oneSample;
    // A sample of 22,050 Hz with a root of 440 Hz, played at 880 Hz on a 44,100 Hz output, has a
    // ratio of 1: twice the pitch makes up for half the rate.
    const double ratio = frequency * sample->sampleRate / (static_cast<double>(sample->rootFrequency) * output->rate);
    return static_cast<int64_t>(std::min(ratio * factor * oneSample, double{INT32_MAX}));
}

void SynthVoice::stepVibrato() {
    vibratoPhase = (vibratoPhase + 1) % 64;
    const int phase = vibratoPhase;  // both flanks of the wave share their slots
    // Phases 10 and 21 both lead to slot 5, so 32 slots serve the 64 phases.
    int64_t& known = vibratoIncrements[phase < 16 ? 15 - phase : phase < 48 ? phase - 16 : 79 - phase];
    if (known != 0) {
        increment = known;
        return;
    }
    const int bend = static_cast<int>(vibratoSweep.step(sample->vibrato.depth * 128) * sine(phase * 16));
    increment = incrementAt(bend >= 0 ? bendFactor(bend) : 1 / bendFactor(-bend));
    // While the vibrato sets in, its depth differs from step to step, and an increment kept now
    // would be wrong in the next wave.
    if (vibratoSweep.increment == 0) known = increment;
}

// --- rendering

int SynthVoice::resample(int16_t* out, int frames) {
    const bool isCopied = sample->sampleRate == 0;
    // A released note without an envelope leaves the loop and plays to the end of its data; with
    // one it keeps looping while the envelope fades it.
    const bool loops = !isCopied && sample->modes & PatchSample::looping && (isHeld() || hasEnvelope());
    if (!loops) backwards = false;

    for (int i = 0; i < frames; ++i) {
        if (sample->vibratoControlRatio != 0 && vibratoCounter-- == 0) {
            vibratoCounter = sample->vibratoControlRatio - 1;
            stepVibrato();
        }
        if (!loops && position >= sample->length) {
            // A note that lands exactly on the end gets one more value, from one sample earlier;
            // position++ then puts it past the end, so the next frame stops. Data shorter than one
            // sample has no such value.
            if (isCopied || position > sample->length || position < oneSample) return i;
            out[i] = static_cast<int16_t>(sample->valueAt(position++ - oneSample));
            continue;
        }
        out[i] = static_cast<int16_t>(sample->valueAt(position));
        position += backwards ? -increment : increment;
        // At once: by the next call the note may have been released, and must then lie inside its data.
        if (loops && (backwards ? position < sample->loopStart : position >= sample->loopEnd)) wrapIntoLoop();
    }
    return frames;
}

// One step may be longer than the whole loop.
void SynthVoice::wrapIntoLoop() {
    const int64_t length = sample->loopEnd - sample->loopStart;
    const int64_t fromStart = std::abs(position - sample->loopStart);
    if (sample->modes & PatchSample::bidirectional) {
        // In a loop from 100 to 200, position 230 is 130 into a round trip of 200, so it comes
        // back to 170, going backwards. Overshooting the start to 90 gives 110, going forwards.
        // The loop must not be empty, since its length divides.
        const int64_t inRoundTrip = fromStart % (2 * length);
        backwards = inRoundTrip >= length;
        position = sample->loopStart + (backwards ? 2 * length - inRoundTrip : inRoundTrip);
    } else {
        position = sample->loopStart + fromStart % length;
    }
}

void SynthVoice::mixInto(int32_t* mix, int frames, int16_t* values) {
    const int channels = output->num_ochannels;
    const int waited = std::min(startDelay, frames);
    startDelay -= waited;
    frames -= waited;
    mix += waited * channels;
    if (frames == 0) return;

    if (state == dying) {
        // What is left of the buffer after these few frames stays untouched.
        rampOut(mix, values, resample(values, std::min(frames, rampOutFrames)));
        state = free;
        return;
    }
    const int count = resample(values, frames);
    for (int done = 0; done < count;) {
        int run = count - done;
        if (envelopeIncrement != 0 || sample->tremoloPhaseIncrement != 0) {
            if (controlCounter == 0) {
                // What remains of the count is kept for the next call: with a ratio of 44, 100
                // frames make runs of 44, 44 and 12, and 32 frames are left over. The ratio must
                // be above 0 or the loop would not advance.
                controlCounter = output->control_ratio;
                stepControls();
                if (state == free) return;
            }
            run = std::min(run, controlCounter);
            controlCounter -= run;
        }
        addRun(mix + done * channels, values + done, run);
        done += run;
    }
    // resample() came up short, so the data has ended.
    if (count < frames) state = free;
}

void SynthVoice::addRun(int32_t* mix, const int16_t* values, int frames) const {
    const int channels = output->num_ochannels;
    for (int speaker = 0; speaker < channels; ++speaker) {
        const int amplitude = amplitudes[speaker];
        if (amplitude == 0) continue;
        for (int i = 0; i < frames; ++i) addTo(mix[i * channels + speaker], values[i] * amplitude);
    }
}

void SynthVoice::rampOut(int32_t* mix, const int16_t* values, int frames) {
    if (frames == 0) return;
    const auto from = amplitudes;
    for (int i = 0; i < frames; ++i) {
        for (size_t speaker = 0; speaker < from.size(); ++speaker) {
            // Falls by at least 1 a frame, so that an amplitude below the number of frames also
            // sinks; the first frame is already one step quieter.
            amplitudes[speaker] = std::max(amplitudes[speaker] - std::max(from[speaker] / frames, 1), 0);
        }
        addRun(mix + i * output->num_ochannels, values + i, 1);
    }
}
