/*
 * Opens a Vorbis stream over an SDL source and releases the decoder again, leaving the source open
 * because no close callback is set. Callers check isOpen() before they hand get() to Tremor.
 */
#pragma once

#include <SDL_rwops.h>
#include <tremor/ivorbisfile.h>

// The Vorbis decoder's state over a source, which stays the caller's.
class VorbisFile {
public:
    explicit VorbisFile(SDL_RWops* source) {
        ov_callbacks callbacks{};
        callbacks.read_func = [](void* buffer, size_t size, size_t count, void* from) {
            return SDL_RWread(static_cast<SDL_RWops*>(from), buffer, size, count);
        };
        callbacks.seek_func = [](void* from, ogg_int64_t offset, int whence) {
            // SDL gives the new offset, but the decoder expects 0 for success.
            return SDL_RWseek(static_cast<SDL_RWops*>(from), offset, whence) < 0 ? -1 : 0;
        };
        callbacks.tell_func = [](void* from) { return static_cast<long>(SDL_RWtell(static_cast<SDL_RWops*>(from))); };
        // A failed open leaves nothing to clear, which is why the destructor looks at this flag.
        opened = ov_open_callbacks(source, &file, nullptr, 0, callbacks) >= 0;
    }
    ~VorbisFile() {
        if (opened) ov_clear(&file);
    }
    VorbisFile(const VorbisFile&) = delete;
    VorbisFile& operator=(const VorbisFile&) = delete;

    bool isOpen() const { return opened; }
    OggVorbis_File* get() { return &file; }

private:
    OggVorbis_File file{};
    bool opened = false;
};
