/*
 * Turns the 32-bit mix into the samples of the output format, and records that format for the
 * renderer. SynthOutput::open picks the conversion that fits the format and the machine's byte
 * order and stores it in s32tobuf; a conversion narrows with clamping first, then adapts sign,
 * byte order or coding.
 */
#include "Mixer/Midi/SynthOutput.h"

#include <SDL_audio.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "Mixer/Midi/SynthMessages.h"

namespace {

// The mix has three bits of room above full level.
template <int bits>
int narrow(int32_t value) {
    // For 16 bits the shift is 13, so 1 << 28 becomes 32768 and is clamped to 32767. Louder sums
    // are clipped instead of wrapping round.
    return std::clamp(value >> (29 - bits), -(1 << (bits - 1)), (1 << (bits - 1)) - 1);
}

// A flip of the top bit turns signed into unsigned: -128 becomes 0 and 0 becomes 128.
void to8(uint8_t* out, const int32_t* mix, int count, int flip) {
    for (int i = 0; i < count; ++i) out[i] = static_cast<uint8_t>(narrow<8>(mix[i]) ^ flip);
}

void to16(uint8_t* out, const int32_t* mix, int count, int flip, bool swap) {
    for (int i = 0; i < count; ++i) {
        auto sample = static_cast<uint16_t>(narrow<16>(mix[i]) ^ flip);
        // Swaps after the flip, which must hit the top bit in the machine's own order.
        if (swap) sample = SDL_Swap16(sample);
        std::memcpy(out + i * sizeof sample, &sample, sizeof sample);
    }
}

uint8_t muLaw(int value) {
    // The bias puts the highest set bit at bit 5 or above; the segment counts how far above, and
    // the four bits below it are kept. For 200: 233, segment 2, bits 13, so 0x2D, inverted 0xD2.
    const int biased = std::abs(value) + 33;
    int segment = 0;
    while (biased >> (segment + 6)) ++segment;
    return static_cast<uint8_t>(~((value < 0 ? 0x80 : 0) | segment << 4 | (biased >> (segment + 1) & 0x0F)));
}

}  // namespace

void s32tos8(uint8_t* out, const int32_t* mix, int count) { to8(out, mix, count, 0); }
void s32tou8(uint8_t* out, const int32_t* mix, int count) { to8(out, mix, count, 0x80); }
void s32tos16(uint8_t* out, const int32_t* mix, int count) { to16(out, mix, count, 0, false); }
void s32tou16(uint8_t* out, const int32_t* mix, int count) { to16(out, mix, count, 0x8000, false); }
void s32tos16x(uint8_t* out, const int32_t* mix, int count) { to16(out, mix, count, 0, true); }
void s32tou16x(uint8_t* out, const int32_t* mix, int count) { to16(out, mix, count, 0x8000, true); }

void s32toulaw(uint8_t* out, const int32_t* mix, int count) {
    for (int i = 0; i < count; ++i) out[i] = muLaw(narrow<13>(mix[i]));
}

bool SynthOutput::open(int outputRate, uint16_t format, int channels, int bufferFrames) {
    // Both refusals come before the first assignment, so a failed call changes no field.
    if (channels != 1 && channels != 2 && channels != 4 && channels != 6) return false;
    switch (format) {
        case AUDIO_S8:
            s32tobuf = s32tos8;
            break;
        case AUDIO_U8:
            s32tobuf = s32tou8;
            break;
        case AUDIO_S16LSB:
        case AUDIO_S16MSB:
            s32tobuf = format == AUDIO_S16SYS ? s32tos16 : s32tos16x;
            break;
        case AUDIO_U16LSB:
        case AUDIO_U16MSB:
            s32tobuf = format == AUDIO_U16SYS ? s32tou16 : s32tou16x;
            break;
        default:
            synthMessage("Unsupported audio format");
            return false;
    }
    rate = outputRate;
    num_ochannels = channels;
    bytesPerSample = SDL_AUDIO_BITSIZE(format) / 8;
    AUDIO_BUFFER_SIZE = bufferFrames;
    // About a millisecond: 44100 gives 44 frames. At least 1, even for rates below 1000.
    control_ratio = std::clamp(rate / 1000, 1, 255);
    return true;
}
