#pragma once

#include <cstdint>

// Reads one section of a frame-animation file: little-endian, unaligned. A read that would pass the section's end is
// reported on the standard output and yields nothing; the position moves on all the same.
class RawDataReeder {
public:
    RawDataReeder(const uint8_t* data, int size) : data(data), size(size) {}  // the bytes stay the caller's

    int readInt16();  // signed; 0 past the end, like the next two
    int readInt32();
    float readFloat();
    int readCount();                       // 16 bits; a negative one is 0
    const uint8_t* readBlock(int length);  // in place; null past the end
    const char* readName(int length);      // in place; "" unless its terminator lies within the length

private:
    const uint8_t* advance(int length);  // gives what was passed, or null

    const uint8_t* const data;
    const int size;
    int64_t position = 0;  // a broken file may take it far beyond the size
};
