#pragma once

#include <cstdint>

#include "Mixer/Midi/SynthSong.h"

// A wavetable synthesiser for Standard MIDI Files. Its configuration and its instrument patches are files of the
// machine, no part of the game; without them there is no MIDI. It plays one song at a time and has no lock: the mixer
// calls it with the device locked.

struct SDL_RWops;

int MidiSynth_Init(int rate, uint16_t format, int channels, int bufferFrames);  // 0 or -1
void MidiSynth_Close();
const char* MidiSynth_Error();  // the last message

SynthSong* MidiSynth_LoadSong_RW(SDL_RWops* source, bool freeSource);  // a failure leaves the source open
void MidiSynth_FreeSong(SynthSong* song);

void MidiSynth_Start(const SynthSong* song);  // loads the instruments that songs have asked for
void MidiSynth_Stop();
bool MidiSynth_Active();
void MidiSynth_SetVolume(int percent);  // 0 to 800
void MidiSynth_PlaySome(void* buffer, int frames);
