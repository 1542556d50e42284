#pragma once

#include <cstdint>

// From the 32-bit values of the mix to output samples; "x" is the byte order that is not the machine's.
void s32tos8(uint8_t* out, const int32_t* mix, int count);
void s32tou8(uint8_t* out, const int32_t* mix, int count);
void s32tos16(uint8_t* out, const int32_t* mix, int count);
void s32tou16(uint8_t* out, const int32_t* mix, int count);
void s32tos16x(uint8_t* out, const int32_t* mix, int count);
void s32tou16x(uint8_t* out, const int32_t* mix, int count);
void s32toulaw(uint8_t* out, const int32_t* mix, int count);

// What the synthesiser renders for.
struct SynthOutput {
    static constexpr int maxChannels = 6;

    bool open(int rate, uint16_t format, int channels, int bufferFrames);

    int rate = 0;
    int num_ochannels = 0;  // left, right, rear left, rear right, centre, low frequency
    int bytesPerSample = 0;
    int AUDIO_BUFFER_SIZE = 0;  // frames
    int control_ratio = 0;      // frames between two steps of an envelope or a tremolo
    void (*s32tobuf)(uint8_t* out, const int32_t* mix, int count) = nullptr;
};
