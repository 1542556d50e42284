#pragma once

#include "Mixer/Decoders/PcmFormat.h"

// WAV and AIFF files, read while they play.

struct SDL_RWops;
struct WavStream;

int WAVStream_Init(const PcmFormat& device);
void WAVStream_SetVolume(int volume);  // of all of them

WavStream* WAVStream_LoadSong_RW(SDL_RWops* source, bool freeSource);  // a failure leaves the source open
void WAVStream_FreeSong(WavStream* stream);
int WAVStream_Duration(const WavStream* stream);  // milliseconds

void WAVStream_Start(WavStream* stream);  // from the beginning
void WAVStream_Stop(WavStream* stream);
bool WAVStream_Active(const WavStream* stream);
// Gives the bytes that stayed unfilled; 0 when it is not active.
int WAVStream_PlaySome(WavStream* stream, uint8_t* silence, int length);
