#pragma once

#include "Mixer/Decoders/PcmFormat.h"

// Ogg Vorbis, decoded while it plays: every sound of the game.

struct SDL_RWops;
struct OggStream;

int Mix_InitOgg();  // takes a reference on the decoder library
int Mix_QuitOgg();  // gives those that are left
int OGG_init(const PcmFormat& device);

OggStream* OGG_new_RW(SDL_RWops* source, bool freeSource);  // a failure leaves the source open
void OGG_delete(OggStream* stream);
int OGG_duration(const OggStream* stream);  // milliseconds; -1: the source can't seek

void OGG_play(OggStream* stream);
void OGG_stop(OggStream* stream);
bool OGG_playing(const OggStream* stream);
void OGG_setvolume(OggStream* stream, int volume);
int OGG_playAudio(OggStream* stream, uint8_t* silence, int length);  // gives the bytes that stayed unfilled
void OGG_jump_to_time(OggStream* stream, double seconds);            // what is decoded already plays first
double OGG_get_time(OggStream* stream);
