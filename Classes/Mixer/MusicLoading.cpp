// From a file to a stream of the right kind.

#include <cstring>
#include <string_view>
#include <utility>

#include "Mixer/MixerState.h"
#include "Mixer/OutOfMemory.h"

namespace {

// Compares what follows the last dot of the path, ignoring case: "song.Mid" gives MUS_MIDI, while
// "song.ogg.bak" or a path without a dot gives MUS_NONE. That is no failure yet, as
// Mix_LoadMUSType_RW then looks at the content.
MixMusicType typeByExtension(const char* path) {
    static constexpr std::pair<const char*, MixMusicType> types[] = {
        {"WAV", MUS_WAV},   {"MID", MUS_MIDI}, {"MIDI", MUS_MIDI}, {"KAR", MUS_MIDI}, {"OGG", MUS_OGG},
        {"FLAC", MUS_FLAC}, {"MPG", MUS_MP3},  {"MPEG", MUS_MP3},  {"MP3", MUS_MP3},  {"MAD", MUS_MP3},
    };
    const char* dot = std::strrchr(path, '.');
    for (const auto& [extension, type] : types) {
        if (dot && MIX_string_equals(dot + 1, extension)) return type;
    }
    return MUS_NONE;
}

bool isMpegFrame(const uint8_t* header) {
    // Masks out the fields of an MPEG audio frame header and rejects the values that can't start a
    // playable frame. The bytes FF FB 90 pass with layer 0x02, bit rate 0x90 and sample rate 0; FF
    // FB F0 fails on its bit rate.
    const int layer = header[1] & 0x06, bitRate = header[2] & 0xF0, sampleRate = header[2] & 0x0C;
    return header[0] == 0xFF && (header[1] & 0xF0) == 0xF0 && layer != 0 && bitRate != 0 && bitRate != 0xF0 &&
           sampleRate != 0x0C;
}

}  // namespace

int MIX_string_equals(const char* a, const char* b) { return SDL_strcasecmp(a, b) == 0; }

MixMusicType detect_music_format(SDL_RWops* source) {
    const int64_t start = SDL_RWtell(source);
    uint8_t header[12];
    // All 12 bytes are needed, as the "WAVE" tag takes up the bytes 8 to 11. After a short read
    // the position stays moved, and Mix_LoadMUSType_RW puts it back or closes the source.
    if (SDL_RWread(source, header, 1, sizeof header) != sizeof header) {
        SDL_SetError("Couldn't read from RWops");
        return MUS_NONE;
    }
    // The decoder must find the stream from its first byte.
    SDL_RWseek(source, start, RW_SEEK_SET);

    const auto has = [&](std::string_view tag, int at = 0) {
        return !std::memcmp(header + at, tag.data(), tag.size());
    };
    if ((has("RIFF") && has("WAVE", 8)) || has("FORM")) return MUS_WAV;
    if (has("OggS")) return MUS_OGG;
    if (has("fLaC")) return MUS_FLAC;
    if (has("MThd")) return MUS_MIDI;
    if (has("ID3") || isMpegFrame(header)) return MUS_MP3;
    // Content without a known signature counts as a module, not as MUS_NONE.
    return MUS_MODULE;
}

_Mix_Music* Mix_LoadMUS(const char* path) {
    SDL_RWops* source = SDL_RWFromFile(path, "rb");
    if (!source) {
        SDL_SetError("Couldn't open '%s'", path);
        return nullptr;
    }
    // Clears older errors, so that the test below sees only what this load has reported.
    SDL_ClearError();
    _Mix_Music* music = Mix_LoadMUSType_RW(source, typeByExtension(path), true);
    if (!music && *SDL_GetError() == '\0') SDL_SetError("Unrecognized music format");
    return music;
}

_Mix_Music* Mix_LoadMUS_RW(SDL_RWops* source, bool freeSource) {
    return Mix_LoadMUSType_RW(source, MUS_NONE, freeSource);
}

_Mix_Music* Mix_LoadMUSType_RW(SDL_RWops* source, MixMusicType type, bool freeSource) {
    if (!source) {
        SDL_SetError("RWops pointer is NULL");
        return nullptr;
    }
    const int64_t start = SDL_RWtell(source);
    if (type == MUS_NONE) type = detect_music_format(source);
    std::unique_ptr<_Mix_Music> music;
    // Both allocations run inside hasMemoryFor, which turns std::bad_alloc into false. A null
    // decoder throws nothing and needs its own test.
    const auto load = [&] {
        music = std::make_unique<_Mix_Music>();
        music->decoder = MusicDecoder::create(type, source, freeSource);
    };
    if (type == MUS_NONE || !hasMemoryFor(load) || !music->decoder) {
        // A failed create() leaves the source with us whatever freeSource says, so it is closed
        // here or rewound for the caller.
        freeSource ? SDL_RWclose(source) : SDL_RWseek(source, start, RW_SEEK_SET);
        return nullptr;
    }
    music->type = type;
    music->durationMs = music->decoder->getDurationMs();
    return music.release();
}

MixMusicType Mix_GetMusicType(const _Mix_Music* music) { return music ? music->type : MUS_NONE; }
int Mix_GetMusicDuration(const _Mix_Music* music) { return music ? music->durationMs : -1; }
