#pragma once

#include <array>

constexpr int midiValues = 128;  // notes, programs, volumes: what 7 bits hold

extern const std::array<double, midiValues> vol_table;  // from 1/64 to 1, evenly to the ear
extern const std::array<int, midiValues> velocityCurve;
extern const std::array<int, midiValues> freq_table;  // of the notes, in milli-Hz

double bendFactor(int amount);  // of the frequency; 8,192 to a semitone, up to 127 semitones
