#pragma once

#include <SDL_audio.h>

#include <vector>

#include "Mixer/Decoders/PcmFormat.h"

// Brings a stream, block by block, into the device's format.
//
// It changes the rate itself, along straight lines between frames: SDL_ConvertAudio takes each block for a sound of its
// own, which crackles at the edges. And it does so only as the output is asked for, so that no rate in a file's header
// can make a block large.
class StreamConverter {
public:
    static constexpr int blockSize = 4096;  // the most bytes that push() takes

    bool configure(const PcmFormat& from, const PcmFormat& device);  // false with the error set

    bool isDrained() const { return taken == ready.size() && !hasFramesToResample(); }
    void push(const void* frames, int bytes);  // when it is drained
    // Puts what it has, at most length bytes, into a buffer of silence. Gives how many.
    int pull(uint8_t* silence, int length, int volume);
    void discard();  // what has not been pulled

private:
    bool hasFramesToResample() const { return place < static_cast<uint64_t>(frameCount) * device.rate; }
    void resample();

    PcmFormat device;
    int rate = 0;                 // of the stream
    SDL_AudioCVT first{};         // to the device's channels, and to its format if the rate is right already
    bool onlyDoubles = false;     // 16-bit mono to stereo, in place of that
    SDL_AudioCVT last{};          // from resampled 16-bit frames to the device's format
    std::vector<int16_t> frames;  // to resample: the last one of the block before, then this block
    int frameCount = 0;           // of this block
    uint64_t place = 0;           // of the next output among the frames, in frames times the device's rate
    std::vector<uint8_t> ready;   // in the device's format
    size_t taken = 0;             // of these
};
