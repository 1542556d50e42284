/*
 * Works out, before the first note, the tables that turn 7-bit values and pitch bends into
 * factors, so that playing needs look-ups instead of powers.
 */
#include "Mixer/Midi/SynthTables.h"

#include <cmath>

namespace {

template <class T, int size, class Formula>
std::array<T, size> tabulate(Formula formula) {
    std::array<T, size> table;
    for (int i = 0; i < size; ++i) table[i] = static_cast<T>(formula(i));
    return table;
}

const auto bend_coarse = tabulate<double, midiValues>([](int i) { return std::exp2(i / 12.0); });
const auto bend_fine = tabulate<double, 256>([](int i) { return std::exp2(i / 3072.0); });

}  // namespace

const std::array<double, midiValues> vol_table =
    tabulate<double, midiValues>([](int i) { return std::exp2(6 * (i / 127.0 - 1)); });
const std::array<int, midiValues> velocityCurve =
    tabulate<int, midiValues>([](int i) { return i == 0 ? 0 : std::lround(127 * std::log(i) / std::log(127)); });
const std::array<int, midiValues> freq_table =
    tabulate<int, midiValues>([](int note) { return 440'000 * std::exp2((note - 69) / 12.0); });

// 12,288 is a semitone and a half: bend_coarse[1] times bend_fine[128]. The amount must not be
// negative, and its lowest 5 bits are dropped.
double bendFactor(int amount) { return bend_fine[amount / 32 % 256] * bend_coarse[amount / 8192]; }
