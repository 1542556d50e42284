/*
 * Keeps the one synthesiser behind these plain functions and passes their calls to its parts.
 * Initialising reads the first usable configuration, opens the output and only then sets the
 * shared pointer. Loading a song asks the banks for its instruments, and starting it loads those
 * before the player takes over. Except for closing, freeing a song and asking for the last
 * message, the calls below need a successful start-up first.
 */
#include "Mixer/Midi/MidiSynth.h"

#include <SDL_rwops.h>

#include <algorithm>
#include <cstdlib>

#include "Mixer/Midi/MidiFileReader.h"
#include "Mixer/Midi/SynthConfig.h"
#include "Mixer/Midi/SynthMessages.h"
#include "Mixer/Midi/SynthPlayer.h"

namespace {

struct Synth {
    SynthOutput output;
    PathList paths;
    InstrumentBanks banks;
    SynthSetup setup;
    // Built from references to the three members above, so it stands last: it is constructed after
    // them and destroyed before them.
    SynthPlayer player{output, banks, setup};
};

Synth* synth = nullptr;  // between a successful start-up and the close

bool readFirstConfiguration(SynthConfig& config) {
    const char* chosen = std::getenv("MIDISYNTH_CFG");
    for (const char* name : {chosen, "midisynth.cfg", "/etc/midisynth.cfg", "/etc/midisynth/freepats.cfg"}) {
        if (name && config.parse_config(name) == 0) return true;
    }
    return false;
}

}  // namespace

int MidiSynth_Init(int rate, uint16_t format, int channels, int bufferFrames) {
    MidiSynth_Close();
    // Owned here until all has succeeded, so a failed start-up frees everything and leaves no
    // synthesiser, not even the earlier one.
    auto fresh = std::make_unique<Synth>();
    SynthConfig config(fresh->paths, fresh->banks);
    if (!readFirstConfiguration(config) || !fresh->output.open(rate, format, channels, bufferFrames)) return -1;
    // This waits for the open output, because a patch is made ready for the output's rate as it is
    // read.
    if (!config.defaultInstrumentName.empty()) {
        fresh->banks.set_default_instrument(config.defaultInstrumentName, fresh->paths, fresh->output);
    }
    synth = fresh.release();
    return 0;
}

void MidiSynth_Close() {
    delete synth;
    synth = nullptr;
}

const char* MidiSynth_Error() { return midisynth_error; }

SynthSong* MidiSynth_LoadSong_RW(SDL_RWops* source, bool freeSource) {
    std::optional<SynthSong> song = read_midi_file(source, synth->output.rate, synth->setup, synth->banks);
    if (!song) return nullptr;
    auto* loaded = new SynthSong(std::move(*song));
    if (freeSource) SDL_RWclose(source);
    return loaded;
}

void MidiSynth_FreeSong(SynthSong* song) {
    // The player must let go of the song before it is deleted. After a close there is no player
    // left to ask.
    if (synth && synth->player.getSong() == song) synth->player.stop();
    delete song;
}

void MidiSynth_Start(const SynthSong* song) {
    synth->banks.load_missing_instruments(synth->paths, synth->output);
    synth->player.start(*song);  // at once: its voices may play what has just been unloaded
}

void MidiSynth_Stop() { synth->player.stop(); }
bool MidiSynth_Active() { return synth->player.getSong() != nullptr; }
void MidiSynth_SetVolume(int percent) { synth->player.setAmplification(percent); }
void MidiSynth_PlaySome(void* buffer, int frames) { synth->player.play(static_cast<uint8_t*>(buffer), frames); }
