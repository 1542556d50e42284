/*
 * Wraps an SDL source with a known end and one lasting failure flag, which seek(), read() and
 * text() all update. The position is tracked here, so nobody else may move the source meanwhile.
 */
#include "Mixer/Decoders/BoundedReader.h"

#include <SDL_endian.h>

#include <algorithm>

BoundedReader::BoundedReader(SDL_RWops* source)
    : source(source), at(SDL_RWtell(source)), end(std::max<int64_t>(SDL_RWsize(source), at)) {}

bool BoundedReader::seek(int64_t position) {
    isGood = isGood && position >= 0 && position <= end && SDL_RWseek(source, position, RW_SEEK_SET) == position;
    if (isGood) at = position;
    return isGood;
}

bool BoundedReader::read(void* buffer, size_t bytes) {
    isGood = isGood && (bytes == 0 || SDL_RWread(source, buffer, 1, bytes) == bytes);
    if (isGood) {
        at += static_cast<int64_t>(bytes);
    } else {
        // The number readers don't look at the result, so their digits have to be set even on
        // failure.
        std::fill_n(static_cast<uint8_t*>(buffer), bytes, 0);
    }
    return isGood;
}

std::string BoundedReader::text(size_t bytes) {
    isGood = isGood && static_cast<int64_t>(bytes) <= left();
    std::string text(isGood ? bytes : 0, '\0');
    return read(text.data(), text.size()) ? text : "";
}

uint32_t BoundedReader::littleEndian(int bytes) {
    uint8_t digits[4];
    read(digits, bytes);
    uint32_t value = 0;
    for (int i = bytes - 1; i >= 0; --i) value = value << 8 | digits[i];
    return value;
}

// Bytes 12 34 are read as 0x3412, swapped to 0x12340000 and shifted down 16 bits to 0x1234.
uint32_t BoundedReader::bigEndian(int bytes) { return SDL_Swap32(littleEndian(bytes)) >> (32 - 8 * bytes); }
