/*
 * Converts between bytes and Base64 text in groups of three bytes and four characters. Both
 * directions work out the exact size first, allocate once and then fill the buffer, and the caller
 * must test for null before using it.
 */
#include "QK/QKBase64.h"

#include <array>
#include <climits>
#include <cstdint>
#include <cstdlib>

namespace {

const char alphabet[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

std::array<unsigned char, 256> makeValues() {
    std::array<unsigned char, 256> values{};  // what is not in the alphabet counts as 0
    for (unsigned char i = 0; i < 64; ++i) values[static_cast<unsigned char>(alphabet[i])] = i;
    return values;
}

}  // namespace

char* QKBase64::encode(const unsigned char* data, unsigned length, unsigned* outSize) {
    // Rounds up to whole groups: 4 bytes give (4 + 2) / 3 * 4 = 8 characters. It is done in 64
    // bits because the result can exceed an unsigned.
    const uint64_t size = (uint64_t{length} + 2) / 3 * 4;
    *outSize = 0;
    if (size > UINT_MAX) return nullptr;
    *outSize = static_cast<unsigned>(size);
    char* text = static_cast<char*>(std::malloc(size + 1));  // never an allocation of nothing, which may give null
    if (!text) return nullptr;
    char* out = text;
    for (unsigned i = 0; i < length; i += 3) {
        const unsigned left = length - i;
        const unsigned b0 = data[i], b1 = left > 1 ? data[i + 1] : 0, b2 = left > 2 ? data[i + 2] : 0;
        *out++ = alphabet[b0 >> 2];
        *out++ = alphabet[((b0 & 3) << 4) | (b1 >> 4)];
        *out++ = left > 1 ? alphabet[((b1 & 15) << 2) | (b2 >> 6)] : '=';
        *out++ = left > 2 ? alphabet[b2 & 63] : '=';
        if (left < 3) break;
    }
    return text;
}

unsigned char* QKBase64::decode(const char* text, unsigned length, unsigned* outSize) {
    static const std::array<unsigned char, 256> values = makeValues();
    // Refused before outSize is written, so the size means nothing after this null.
    if (length % 4 != 0) return nullptr;
    unsigned size = length / 4 * 3;
    // Each "=" stands for one byte less: "TQ==" has 4 / 4 * 3 - 2 = 1 byte.
    if (length > 0 && text[length - 1] == '=') size -= text[length - 2] == '=' ? 2 : 1;
    *outSize = size;
    unsigned char* bytes = static_cast<unsigned char*>(std::malloc(uint64_t{size} + 1));
    if (!bytes) return nullptr;
    for (unsigned i = 0, written = 0; i < length; i += 4) {
        unsigned group = 0;
        for (unsigned k = 0; k < 4; ++k) group = (group << 6) + values[static_cast<unsigned char>(text[i + k])];
        // Padding went into the group as zeros; the limit on written keeps those bytes out of the
        // result.
        for (int shift = 16; shift >= 0 && written < size; shift -= 8) {
            bytes[written++] = static_cast<unsigned char>(group >> shift);
        }
    }
    return bytes;
}
