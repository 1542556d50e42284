#pragma once

#include <cstdint>

// Mixes length bytes of sound into the buffer at a volume of 0 to 128. It gives what SDL_MixAudioFormat gives, several
// times as fast in the game's format: each stream passes through here once or twice for every buffer.
void addSound(uint8_t* buffer, const uint8_t* sound, uint16_t format, int length, int volume);
