#pragma once

#include <array>
#include <vector>

#include "Mixer/Midi/InstrumentBanks.h"
#include "Mixer/Midi/SynthSetup.h"
#include "Mixer/Midi/SynthSong.h"
#include "Mixer/Midi/SynthVoice.h"

// Plays a song: walks its events, keeps the channels' controllers and gives each note a voice.
class SynthPlayer {
public:
    SynthPlayer(const SynthOutput& output, const InstrumentBanks& banks, SynthSetup& setup)
        : output(output), banks(banks), setup(setup) {}

    void start(const SynthSong& song);  // which must live until it ends or is stopped
    void stop() { song = nullptr; }
    const SynthSong* getSong() const { return song; }  // null unless it plays
    void setAmplification(int percent);

    // The buffer in which the song ends is left as it is.
    void play(uint8_t* buffer, int frames);

private:
    bool renderBuffer(int frames);  // false at the end of the song
    void handle(const SynthEvent& event);
    void noteOn(int channel, int note, int velocity);
    void release(SynthVoice& voice) const;
    SynthVoice* stealVoice();
    const PatchInstrument* findInstrument(const SynthChannel& channel, int note) const;  // or null
    void startVoice(SynthVoice& voice, int channel, int note, int velocity);
    void updatePitch(SynthVoice& voice) const;
    void updateLevel(SynthVoice& voice) const;
    template <class Act>
    void forVoicesOf(int channel, Act act);  // that are not free

    const SynthOutput& output;
    const InstrumentBanks& banks;
    SynthSetup& setup;

    const SynthSong* song = nullptr;
    size_t nextEvent = 0;
    int64_t currentFrame = 0;
    int amplification = 30;  // percent
    double masterVolume = 0;
    int cutNotes = 0, lostNotes = 0;  // for want of a voice: taken from a note that rang out, or not played
    std::array<SynthVoice, 256> voices;
    std::vector<int16_t> resample_buffer;
    std::vector<int32_t> common_buffer;  // the mix
};
