#pragma once

#include <SDL_rwops.h>

#include <cstdint>
#include <memory>
#include <string>

// A source that is closed with its holder, if its giver has asked for that.
struct SourceCloser {
    void operator()(SDL_RWops* source) const {
        if (closes) SDL_RWclose(source);
    }
    bool closes = false;
};
using HeldSource = std::unique_ptr<SDL_RWops, SourceCloser>;

// Reads a file that anybody may have written. Once a read or a move has gone beyond the end the reader is bad for good,
// and all reads give zeros: a parser may read a whole record and ask once.
class BoundedReader {
public:
    explicit BoundedReader(SDL_RWops* source);  // from where the source stands; it stays the caller's

    bool good() const { return isGood; }
    int64_t position() const { return at; }
    int64_t left() const { return end - at; }  // never allocate more than this for what is to be read

    bool seek(int64_t position);
    bool skip(int64_t bytes) { return seek(at + bytes); }
    bool read(void* buffer, size_t bytes);

    std::string text(size_t bytes);  // a tag or a magic text; empty when it isn't there whole
    uint8_t byte() { return static_cast<uint8_t>(littleEndian(1)); }
    uint32_t littleEndian(int bytes);  // 1 to 4
    uint32_t bigEndian(int bytes);

private:
    SDL_RWops* const source;
    int64_t at, end;
    bool isGood = true;
};
