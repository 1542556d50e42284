#include "Mixer/Midi/SynthSetup.h"

void SynthChannel::resetControllers() {
    const SynthChannel fresh;
    volume = fresh.volume;
    expression = fresh.expression;
    sustain = fresh.sustain;
    pitchBend = fresh.pitchBend;
    reverberation = fresh.reverberation;
    chorusDepth = fresh.chorusDepth;
}

void SynthChannel::reset(int defaultProgram) {
    *this = {kit, variationBank, transpose};
    program = defaultProgram;
}

SynthSetup::SynthSetup() {
    for (int channel = 0; channel < midiChannels; ++channel) {
        if (drumchannels & 1u << channel) channels[channel].kit = drumKit;
        for (DrumTable* table : {&drumvolume, &drumpanpot, &drumreverberation, &drumchorusdepth}) {
            (*table)[channel].fill(-1);
        }
    }
}
