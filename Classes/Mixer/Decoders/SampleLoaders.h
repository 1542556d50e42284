#pragma once

#include <SDL_rwops.h>

#include <cstdint>
#include <memory>
#include <optional>

#include "Mixer/Decoders/PcmFormat.h"

// A whole sound in its file's own format.
struct DecodedSound {
    uint8_t* append(int64_t bytes);  // gives the new bytes, which are not set; null with the error set
    void trimToFrames();

    struct Free {
        void operator()(uint8_t* memory) const { SDL_free(memory); }
    };
    PcmFormat format;
    std::unique_ptr<uint8_t, Free> data;
    int length = 0;  // bytes
};

// None with the error set. Asked to, each closes the source whether it fails or not.
std::optional<DecodedSound> Mix_LoadAIFF_RW(SDL_RWops* source, bool freeSource);  // and 8SVX
std::optional<DecodedSound> Mix_LoadOGG_RW(SDL_RWops* source, bool freeSource);
std::optional<DecodedSound> Mix_LoadVOC_RW(SDL_RWops* source, bool freeSource);

inline std::nullopt_t refuseSound(const char* error) {
    SDL_SetError("%s", error);
    return std::nullopt;
}
