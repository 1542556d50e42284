#pragma once

#include <optional>

#include "Mixer/Midi/InstrumentBanks.h"
#include "Mixer/Midi/SynthSetup.h"
#include "Mixer/Midi/SynthSong.h"

struct SDL_RWops;

// Reads a Standard MIDI File, replaces the setup by the file's and asks the banks for its instruments. A failure leaves
// a message and changes neither.
std::optional<SynthSong> read_midi_file(SDL_RWops* source, int outputRate, SynthSetup& setup, InstrumentBanks& banks);
