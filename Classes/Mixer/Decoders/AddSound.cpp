#include "Mixer/Decoders/AddSound.h"

#include <SDL_audio.h>

#include <algorithm>
#include <cstring>

void addSound(uint8_t* buffer, const uint8_t* sound, uint16_t format, int length, int volume) {
    // Copies of a fixed size overlap nothing and need no alignment, so compilers turn the loop into vector
    // instructions.
    constexpr int blockSamples = 8, blockSize = blockSamples * sizeof(int16_t);
    const auto gain = static_cast<int16_t>(volume);
    int done = 0;
    for (; format == AUDIO_S16SYS && done + blockSize <= length; done += blockSize) {
        int16_t sums[blockSamples], added[blockSamples];
        std::memcpy(sums, buffer + done, blockSize);
        std::memcpy(added, sound + done, blockSize);
        if (gain != SDL_MIX_MAXVOLUME) {
            for (int16_t& sample : added) sample = static_cast<int16_t>(sample * gain / SDL_MIX_MAXVOLUME);
        }
        for (int i = 0; i < blockSamples; ++i) {
            // Limited to the room that is left, so that the sum never needs more than 16 bits.
            const auto lowest = static_cast<int16_t>(INT16_MIN - std::min<int16_t>(sums[i], 0));
            const auto highest = static_cast<int16_t>(INT16_MAX - std::max<int16_t>(sums[i], 0));
            sums[i] = static_cast<int16_t>(sums[i] + std::min(std::max(added[i], lowest), highest));
        }
        std::memcpy(buffer + done, sums, blockSize);
    }
    if (done < length) SDL_MixAudioFormat(buffer + done, sound + done, format, length - done, volume);
}
