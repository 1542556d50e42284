/*
 * Formats the synthesiser's messages into one shared buffer, each over the last, and refuses
 * allocations above 2 MiB.
 */
#include "Mixer/Midi/SynthMessages.h"

#include <algorithm>
#include <climits>
#include <cstdarg>
#include <cstdio>

char midisynth_error[1024];

void synthMessage(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    // Cuts a longer message at 1023 characters and terminates it.
    std::vsnprintf(midisynth_error, sizeof midisynth_error, format, arguments);
    va_end(arguments);
}

bool isSafeAllocation(int64_t bytes) {
    if (bytes <= 2 * 1024 * 1024) return true;
    synthMessage("Strange, I feel like allocating %d bytes. This must be a bug.",
                 static_cast<int>(std::min<int64_t>(bytes, INT_MAX)));
    return false;
}
