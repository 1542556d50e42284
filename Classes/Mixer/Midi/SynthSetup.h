#pragma once

#include <array>
#include <cstdint>

#include "Mixer/Midi/SynthTables.h"

constexpr int midiChannels = 16;
constexpr unsigned drumchannels = 1 << 9;

// The kits of XG: what a kit select makes of a channel.
constexpr int melodicKit = 0, effectsBankKit = 64, effectsDrumKit = 126, drumKit = 127;
constexpr int effectsDrumSet = 128, effectsBank = 129;

struct SynthChannel {
    static constexpr int bendCentre = 8192;

    void resetControllers();
    void reset(int defaultProgram);              // all but what the file has set up
    void takeSetupOf(const SynthChannel& read);  // the controllers of a song that is playing stay

    // Set up while the file is read.
    int kit = melodicKit;  // anything else plays drums
    int variationBank = 0;
    int transpose = 0;

    int bank = 0;  // on a drum channel the drum set
    int program = 0;
    int effectsBank = 0;
    int volume = 90, expression = 127, sustain = 0;
    int panning = -1;  // -1: each sample's own
    int pitchBend = bendCentre;
    int pitchSensitivity = 2;  // semitones

    // Kept, but not heard.
    int reverberation = 0, chorusDepth = 0;
    int harmonicContent = 64, releaseTime = 64, attackTime = 64, brightness = 64;
};

// What reading a file leaves for the player, beside the events. It is that of the file read last.
struct SynthSetup {
    using DrumTable = std::array<std::array<int8_t, midiValues>, midiChannels>;  // by channel and note; -1: not set

    SynthSetup();
    void replaceBy(const SynthSetup& read);

    std::array<SynthChannel, midiChannels> channels;
    DrumTable drumvolume, drumpanpot, drumreverberation, drumchorusdepth;
    bool gmMode = false, gsMode = false, xgMode = false;
    int reverbType = 0, chorusType = 0, variationType = 0;  // kept, but not heard
};
