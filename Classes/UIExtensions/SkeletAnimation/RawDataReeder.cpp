/*
 * Decodes numbers, blocks and names one after another from a byte buffer. All reads go through
 * advance, which alone moves the position and checks the end, so fields must be read in the order
 * they are stored.
 */
#include "UIExtensions/SkeletAnimation/RawDataReeder.h"

#include <algorithm>
#include <cstring>
#include <iostream>

const uint8_t* RawDataReeder::advance(int length) {
    position += length;
    return position <= size ? data + (position - length) : nullptr;
}

int RawDataReeder::readInt16() {
    // The low byte comes first: 0x2C, 0x01 is 300, and the cast turns 0xFF, 0xFF into -1.
    if (const uint8_t* bytes = advance(2)) return static_cast<int16_t>(bytes[0] | bytes[1] << 8);
    std::cout << "ERROR: our of border";
    return 0;
}

int RawDataReeder::readInt32() {
    // Without the cast to 16 bits, a negative low half would fill the upper half with ones.
    const uint32_t low = static_cast<uint16_t>(readInt16());
    const uint32_t high = static_cast<uint16_t>(readInt16());
    return static_cast<int>(high << 16 | low);
}

float RawDataReeder::readFloat() {
    const int bits = readInt32();
    float value = 0;
    std::memcpy(&value, &bits, sizeof value);
    return value;
}

int RawDataReeder::readCount() { return std::max(readInt16(), 0); }

const uint8_t* RawDataReeder::readBlock(int length) {
    const uint8_t* block = advance(length);
    if (position > size) std::cout << "our of border";
    return block;
}

const char* RawDataReeder::readName(int length) {
    const uint8_t* field = readBlock(length);
    const bool terminated = field && std::memchr(field, 0, static_cast<size_t>(length));
    return terminated ? reinterpret_cast<const char*>(field) : "";
}
