/*
 * Opens the mixer on SDL's dummy driver, stops its callback and calls that callback directly, so
 * that tests get whole buffers when they ask; the helpers after it own what is loaded and supply
 * sound files from memory.
 */
#pragma once

#include <SDL.h>

#include <fstream>
#include <iterator>
#include <string>

#include "Mixer/MixerState.h"
#include "support/Tones.h"

// The mixer as the game opens it, with its device standing still: buffers are made when they are asked for.
class MixerByHand {
public:
    MixerByHand() {
        SDL_setenv("SDL_AUDIODRIVER", "dummy", 1);
        if (Mix_OpenAudio(44100, AUDIO_S16LSB, 2, 512) != 0) std::abort();
        SDL_PauseAudio(1);
    }
    ~MixerByHand() { Mix_CloseAudio(); }

    // Static, yet the mixer has to be open. A buffer is 512 frames * 2 channels * 2 bytes = 2048
    // bytes, or 1024 values.
    static Recording mix(int buffers) {
        Recording out{std::vector<int16_t>(1024 * buffers)};
        for (int i = 0; i < buffers; ++i)
            mixer_callback(nullptr, reinterpret_cast<uint8_t*>(&out.samples[1024 * i]), 2048);
        return out;
    }
};

struct MixFree {
    // Halted first, as Mix_FreeMusic may wait for a fade-out, and here no device moves it on.
    void operator()(_Mix_Music* music) const {
        Mix_HaltMusicCh(music);
        Mix_FreeMusic(music);
    }
    void operator()(MixSample* sample) const { Mix_FreeChunk(sample); }
};
using Music = std::unique_ptr<_Mix_Music, MixFree>;
using Sample = std::unique_ptr<MixSample, MixFree>;

// Nothing is copied: the bytes have to outlive the source and whatever still reads from it.
inline SDL_RWops* sourceOf(const std::string& bytes) {
    return SDL_RWFromConstMem(bytes.data(), static_cast<int>(bytes.size()));
}

inline std::string toneFile(const std::string& name) {
    std::ifstream file(TONES + name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Lowest byte first: little(1000, 2) is E8 03. The size is at most 4, as a uint32_t cannot be
// shifted by 32 bits.
inline std::string little(uint32_t value, int size) {
    std::string bytes;
    for (int i = 0; i < size; ++i) bytes += static_cast<char>(value >> 8 * i);
    return bytes;
}
