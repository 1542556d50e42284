#pragma once

#include <cstdint>
#include <vector>

struct SynthEvent {
    // Where nothing else is said, a is the value.
    enum Type : uint8_t {
        empty = 0,
        noteOn = 1,  // a: the note, b: the velocity
        noteOff = 2,
        keyPressure = 3,  // a: the note, b: the pressure
        volume = 4,
        pan = 5,
        sustain = 6,
        expression = 7,
        pitchWheel = 8,  // a: the low 7 bits, b: the high ones
        program = 9,
        tempo = 10,  // a, b, channel: microseconds a quarter note, from the high byte down. Never in a song
        pitchSensitivity = 11,
        allSoundsOff = 12,
        resetControllers = 13,
        allNotesOff = 14,
        toneBank = 15,
        toneKit = 17,
        masterVolume = 18,  // as the pitch wheel
        harmonicContent = 71,
        releaseTime = 72,
        attackTime = 73,
        brightness = 74,
        reverberation = 91,
        chorusDepth = 93,
        endOfSong = 99,
    };

    int32_t time = 0;  // output frames since the first note; ticks while the file is being read
    uint8_t channel = 0;
    Type type = empty;
    uint8_t a = 0, b = 0;  // 7 bits each, but for a tempo and for the drum sets of sound effects
};

struct SynthSong {
    int32_t length = 0;  // output frames
    int32_t durationMs = 0;
    std::vector<SynthEvent> events;  // by time; the last one is the end of the song
};
