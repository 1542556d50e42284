#pragma once

#include <cstdint>
#include <vector>

#include "Score.h"

constexpr int sampleRate = 44100;

// Mono. It begins and ends in silence, so that it loops without a click, with or without a gap.
std::vector<int16_t> synthesise(const Sound& sound);
