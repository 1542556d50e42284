#include <cstring>

#include "Mixer/MixerState.h"

int Mix_SetSoundFonts(const char* paths) {
    mixer.soundFonts = paths ? std::optional<std::string>(paths) : std::nullopt;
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
    std::string copy = paths;
    char* rest = nullptr;
    for (char* path = strtok_r(copy.data(), ":;", &rest); path; path = strtok_r(nullptr, ":;", &rest)) {
        if (!visit(path, userData)) return 0;
    }
    return 1;
}
