/*
 * Keeps the list of SoundFont paths, lets the environment replace it, and walks it path by path
 * for a visitor.
 */
#include <cstring>

#include "Mixer/MixerState.h"
#include "Mixer/OutOfMemory.h"

int Mix_SetSoundFonts(const char* paths) {
    if (paths) return hasMemoryFor([&] { mixer.soundFonts = paths; }, "Insufficient memory to set SoundFonts");
    // With no list of its own, the mixer falls back to the environment's.
    mixer.soundFonts.reset();
    return 1;
}

const char* Mix_GetSoundFonts() {
    const char* force = SDL_getenv("SDL_FORCE_SOUNDFONTS");
    return !mixer.soundFonts || (force && force[0] == '1') ? SDL_getenv("SDL_SOUNDFONTS") : mixer.soundFonts->c_str();
}

int Mix_EachSoundFont(int (*visit)(const char*, void*), void* userData) {
    const char* paths = Mix_GetSoundFonts();
    if (!paths) {
        SDL_SetError("No SoundFonts have been requested");
        return 0;
    }
    // strtok_r writes into the text it splits, so it gets a copy. Empty pieces are skipped: "a;;b"
    // makes two visits.
    std::string copy;
    if (!hasMemoryFor([&] { copy = paths; }, "Insufficient memory to iterate over SoundFonts")) return 0;
    char* rest = nullptr;
    for (char* path = strtok_r(copy.data(), ":;", &rest); path; path = strtok_r(nullptr, ":;", &rest)) {
        if (!visit(path, userData)) return 0;
    }
    return 1;
}
