#pragma once

#include "Mixer/Midi/InstrumentBanks.h"
#include "Mixer/Midi/SynthSetup.h"
#include "Mixer/Midi/SynthSong.h"

// Makes one song of a file's events: times them in output frames, drops the selections that change nothing or can't be
// followed, and asks the banks for each instrument that a note will need.
class SongBuilder {
public:
    SongBuilder(int outputRate, int division, SynthSetup& setup, InstrumentBanks& banks);

    SynthSong build(const std::vector<SynthEvent>& eventsInTicks);

private:
    struct Selection {
        int kit, program;
        int bank = 0, drumSet = 0;
        bool playsEffects = false;
    };

    void setTempo(int64_t microsecondsPerQuarter);
    void advance(int64_t ticks);
    // Whether the event stays. They may change its value to what is used in its place.
    bool take(SynthEvent& event);
    bool selectProgram(SynthEvent& event);
    bool selectBank(SynthEvent& event);
    bool selectKit(const SynthEvent& event);
    void requestInstrument(const SynthEvent& noteOn);
    int availableEffectsBank() const;  // or -1

    const int outputRate;
    const int division;  // ticks a quarter note
    SynthSetup& setup;
    InstrumentBanks& banks;
    std::array<Selection, midiChannels> selections{};
    int64_t framesPerTick = 0;  // with 16 bits of fraction
    int64_t frame = 0;
    int64_t frameFraction = 0;
};
