/*
 * Builds in memory the MIDI files and the instrument patch that the mixer's tests play, so that
 * pitch, length and loudness are known beforehand. Tracks are lists of byte values, times
 * included.
 */
#pragma once

#include "Mixer/MixerByHand.h"

inline std::string bytes(const std::vector<int>& values) { return {values.begin(), values.end()}; }

// 480 ticks a quarter note: 48 ticks are 2,205 frames.
inline std::string midiFile(const std::vector<std::vector<int>>& tracks, int format = 1) {
    // Numbers in a MIDI file have their high byte first: 1, 0xE0 is 480. The number of tracks gets
    // a single byte, so it must stay below 256.
    std::string file = "MThd" + bytes({0, 0, 0, 6, 0, format, 0, static_cast<int>(tracks.size()), 1, 0xE0});
    for (const std::vector<int>& track : tracks) {
        // The four extra bytes are the end-of-track event added below.
        const auto size = static_cast<uint32_t>(track.size() + 4);
        file += "MTrk" + little(SDL_Swap32(size), 4) + bytes(track) + bytes({0, 0xFF, 0x2F, 0});
    }
    return file;
}

// A looped A of amplitude 16,384, with an envelope that rises and falls within a few milliseconds.
struct SinePatch {
    std::string file() const {
        std::string header = std::string("GF1PATCH110\0ID#000002\0", 22) + std::string(217, '\0');
        header[198] = 1;
        std::string patch = header + std::string(8, '\0') + little(400, 4) + little(100, 4) + little(300, 4) +
                            little(22000, 2) + little(0, 4) + little(0, 4) + little(root, 4) + bytes({0, 0, 7}) +
                            bytes({20, 20, 20, 10, 10, 10, 255, 255, 255, 0, 0, 0}) + bytes(tremolo) + bytes(vibrato) +
                            bytes({modes}) + std::string(40, '\0');
        // A period is 50 samples, at 22,000 Hz 440 a second. The loop, bytes 100 to 300, is
        // samples 50 to 150, two whole periods, so it joins without a click, and a cosine has its
        // crest there.
        for (int i = 0; i < 200; ++i) patch += little(std::lround(16384 * std::cos(i * 2 * M_PI / 50)), 2);
        return patch;
    }

    int modes = 1 | 4 | 64;
    uint32_t root = 440'000;
    std::vector<int> tremolo{0, 0, 0}, vibrato{0, 0, 0};  // sweep, rate, depth
};
