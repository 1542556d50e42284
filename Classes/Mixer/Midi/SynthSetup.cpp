/*
 * Holds the channel and drum settings that a song starts from, and merges newly read settings into
 * channels that may be playing.
 */
#include "Mixer/Midi/SynthSetup.h"

void SynthChannel::resetControllers() {
    // Takes the defaults from a new channel; program, bank, kit and panning stay.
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
    // The assignment above keeps only the three fields it names and returns the rest to their
    // defaults, so the program must be set after it.
    program = defaultProgram;
}

void SynthChannel::takeSetupOf(const SynthChannel& read) {
    kit = read.kit;
    variationBank = read.variationBank;
    transpose = read.transpose;
    reverberation = read.reverberation;
    chorusDepth = read.chorusDepth;
    harmonicContent = read.harmonicContent;
    brightness = read.brightness;
}

SynthSetup::SynthSetup() {
    for (int channel = 0; channel < midiChannels; ++channel) {
        if (drumchannels & 1u << channel) channels[channel].kit = drumKit;
        // -1 marks a drum without a value of its own.
        for (DrumTable* table : {&drumvolume, &drumpanpot, &drumreverberation, &drumchorusdepth}) {
            (*table)[channel].fill(-1);
        }
    }
}

void SynthSetup::replaceBy(const SynthSetup& read) {
    // Copied first, since assigning the whole setup overwrites the channels too, with their
    // current program and volume.
    std::array<SynthChannel, midiChannels> playing = channels;
    for (int channel = 0; channel < midiChannels; ++channel) playing[channel].takeSetupOf(read.channels[channel]);
    *this = read;
    channels = playing;
}
