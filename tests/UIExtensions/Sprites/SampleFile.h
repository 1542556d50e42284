#pragma once

#include <cstdint>
#include <iterator>
#include <string>

// A "lib.bin" with the graphic "a" and the animation "img": one layer, a frame that shows and one that doesn't.
inline std::string sampleFile() {
    // clang-format off
    static const uint8_t bytes[] = {
        12, 0, 0, 0, 68, 0, 0, 0,
        4, 0, 1, 0, 'a', 0, 0, 0, 50, 0, 25, 0,
        1, 0, 4, 0, 'i', 'm', 'g', 0, 0, 0, 0x80, 0x40, 0, 0, 0xa0, 0x40, 0, 0, 0xa0, 0x41, 0, 0, 0x20, 0x42, 1, 0, 2, 0,
        0, 0, 0, 0, 0x20, 0x41, 0, 0, 0x20, 0xc0, 100, 0, 50, 0, 0xb8, 0x0b, 0xb8, 0x0b, 255, 1,
        0x0f, 0x27, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0};
    // clang-format on
    return {std::begin(bytes), std::end(bytes)};
}
