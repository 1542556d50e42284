#pragma once

#include <array>
#include <cstdint>

#include "Mixer/Midi/PatchInstrument.h"
#include "Mixer/Midi/SynthOutput.h"

// One sounding note: it reads its sample at the note's pitch and adds it to the mix.
class SynthVoice {
public:
    enum State {
        free,
        on,
        sustained,  // the key is up, the pedal holds it
        off,        // it rings out
        dying,      // it is cut, within a few frames
    };

    // Silent until it has its pitch and its level. The sample and the output must outlive the note.
    void start(const PatchSample& sample, int baseFrequency, const SynthOutput& output);
    void setPitchBend(int amount);  // 8,192 to a semitone
    void setLevel(double level);    // with the panning as it is now
    void finish();

    bool isHeld() const { return state == on || state == sustained; }
    const PatchSample& getSample() const { return *sample; }
    int getLoudness() const;

    void mixInto(int32_t* mix, int frames, int16_t* resampleBuffer);

    State state = free;
    int channel = 0, note = 0, velocity = 0;
    int panning = 0;  // 0 to 127

private:
    // The depth of a tremolo or a vibrato while it sets in.
    struct Sweep {
        int step(int depth);
        int increment = 0;  // 0: it is over
        int position = 0;
    };

    bool hasEnvelope() const { return sample->modes & PatchSample::envelope; }
    void beginNextStage();
    void stepControls();
    void applyAmplitudes();
    int64_t incrementAt(double factor) const;
    void stepVibrato();
    int resample(int16_t* out, int frames);  // gives fewer when the data ends
    void wrapIntoLoop();
    void addRun(int32_t* mix, const int16_t* values, int frames) const;
    void rampOut(int32_t* mix, const int16_t* values, int frames);

    const PatchSample* sample = nullptr;
    const SynthOutput* output = nullptr;
    int startDelay = 0;  // frames

    int baseFrequency = 0;  // milli-Hz
    double frequency = 0;   // bent
    int64_t position = 0;
    int64_t increment = 0;   // of the position, a frame
    bool backwards = false;  // in a bidirectional loop

    int envelopeStage = 0;  // the next one
    int64_t envelopeVolume = 0, envelopeTarget = 0, envelopeIncrement = 0;
    Sweep tremoloSweep, vibratoSweep;
    uint32_t tremoloPhase = 0;
    double tremoloVolume = 1;
    int controlCounter = 0;  // frames until envelope and tremolo move on
    int vibratoPhase = 0, vibratoCounter = 0;
    std::array<int64_t, 32> vibratoIncrements{};  // 0: not known yet

    std::array<double, SynthOutput::maxChannels> factors{};  // by output channel
    std::array<int, SynthOutput::maxChannels> amplitudes{};  // the same with envelope and tremolo, times 4,096
};
