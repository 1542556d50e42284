/*
 * Computes MD5 digests in one call or in pieces. A computation runs through init(), any number of
 * update() calls and final(): update() collects input in a 64-byte buffer and has transform() mix
 * each full block into the state, and final() pads the message and stores the state as the digest.
 * The constructors from text or memory, the assignments from text and unique() end in data(),
 * which runs all three steps. Since init() leaves the digest alone, the previous one stays
 * readable until final().
 */
#include "QK/QKMD5.h"

#include <sys/time.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <fstream>

// A single 1 bit and then zeros, as MD5 pads. The longest padding that final() asks for is these
// 64 bytes.
const char QKMD5::PADDING[64] = {'\x80'};

namespace {

// 2^32 |sin(i + 1)|
const uint32_t sines[64] = {
    0xd76aa478, 0xe8c7b756, 0x242070db, 0xc1bdceee, 0xf57c0faf, 0x4787c62a, 0xa8304613, 0xfd469501,
    0x698098d8, 0x8b44f7af, 0xffff5bb1, 0x895cd7be, 0x6b901122, 0xfd987193, 0xa679438e, 0x49b40821,
    0xf61e2562, 0xc040b340, 0x265e5a51, 0xe9b6c7aa, 0xd62f105d, 0x02441453, 0xd8a1e681, 0xe7d3fbc8,
    0x21e1cde6, 0xc33707d6, 0xf4d50d87, 0x455a14ed, 0xa9e3e905, 0xfcefa3f8, 0x676f02d9, 0x8d2a4c8a,
    0xfffa3942, 0x8771f681, 0x6d9d6122, 0xfde5380c, 0xa4beea44, 0x4bdecfa9, 0xf6bb4b60, 0xbebfbc70,
    0x289b7ec6, 0xeaa127fa, 0xd4ef3085, 0x04881d05, 0xd9d4d039, 0xe6db99e5, 0x1fa27cf8, 0xc4ac5665,
    0xf4292244, 0x432aff97, 0xab9423a7, 0xfc93a039, 0x655b59c3, 0x8f0ccc92, 0xffeff47d, 0x85845dd1,
    0x6fa87e4f, 0xfe2ce6e0, 0xa3014314, 0x4e0811a1, 0xf7537e82, 0xbd3af235, 0x2ad7d2bb, 0xeb86d391,
};

// A row for each round of 16 steps, whose four shifts repeat. They lie between 4 and 23, so
// neither shift of the rotation in transform() reaches 32, which would be undefined.
const int shifts[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};

std::string hexadecimal(const unsigned char* bytes, const char* digits) {
    std::string text;
    for (int i = 0; i < 16; ++i) {
        // The high half goes first: 0x3a gives digit 3 and then digit 10.
        text += digits[bytes[i] >> 4];
        text += digits[bytes[i] & 15];
    }
    return text;
}

}  // namespace

QKMD5::QKMD5(const char* bytes, int length) { data(bytes, length); }

QKMD5::QKMD5(const std::string& text) { *this = text; }

QKMD5::QKMD5(const char* text) { *this = text; }

QKMD5::QKMD5(const QKMD5& other) { *this = other; }

QKMD5& QKMD5::operator=(const QKMD5& other) {
    std::copy(other.finished, other.finished + 16, finished);
    return *this;
}

QKMD5& QKMD5::operator=(const std::string& text) { return data(text.data(), static_cast<int>(text.size())); }

// The conversion selects the overload for std::string; assigning the pointer itself would call
// this operator again without end.
QKMD5& QKMD5::operator=(const char* text) { return *this = std::string(text); }

QKMD5& QKMD5::data(const char* bytes, int length) {
    init();
    update(bytes, length);
    final();
    return *this;
}

bool QKMD5::file(const std::string& path) {
    std::ifstream stream(path, std::ios::binary);
    if (!stream) return false;
    init();
    char chunk[1024];
    while (stream) {
        stream.read(chunk, sizeof chunk);
        // The last read usually comes up short and ends the loop, so the count is what was really
        // read. It can be 0, which update() ignores.
        update(chunk, static_cast<int>(stream.gcount()));
    }
    final();
    return true;
}

QKMD5& QKMD5::unique() {
    const int64_t time = getmtime();
    const int32_t random = static_cast<int32_t>(lrand48());
    // Packed by hand into 12 bytes: a struct could add padding bytes of undefined content to the
    // hash.
    char seed[sizeof time + sizeof random];
    std::memcpy(seed, &time, sizeof time);
    std::memcpy(seed + sizeof time, &random, sizeof random);
    return data(seed, sizeof seed);
}

void QKMD5::init() {
    count[0] = count[1] = 0;
    state[0] = 0x67452301;
    state[1] = 0xefcdab89;
    state[2] = 0x98badcfe;
    state[3] = 0x10325476;
}

void QKMD5::update(const char* input, int length) {
    if (length <= 0) return;
    int position = (count[0] >> 3) & 63;
    const uint32_t bits = static_cast<uint32_t>(length) << 3;
    count[0] += bits;
    // Carries into the high word. The sum wrapped if it is now below what was added, and the top
    // three bits of the length were lost in the shift: 2^29 bytes give 0 in the low word and 1
    // here.
    count[1] += (count[0] < bits) + (static_cast<uint32_t>(length) >> 29);
    while (length > 0) {
        const int part = std::min(64 - position, length);
        std::memcpy(buffer + position, input, part);
        input += part;
        length -= part;
        position += part;
        if (position == 64) {
            uint32_t block[16];
            std::memcpy(block, buffer, sizeof block);
            transform(state, block);
            position = 0;
        }
    }
}

void QKMD5::final() {
    // Taken before the padding, because update() counts the padding too and the message length
    // must not include it.
    char bits[8];
    std::memcpy(bits, count, sizeof bits);
    const int position = (count[0] >> 3) & 63;
    // Fills up to byte 56 of a block, leaving 8 for the length. At position 3 that takes 53 bytes;
    // at position 60 it takes 60, which run on into another block. At least one byte is added,
    // even at 55.
    update(PADDING, position < 56 ? 56 - position : 120 - position);
    update(bits, sizeof bits);
    std::memcpy(finished, state, sizeof finished);
}

void QKMD5::transform(uint32_t* state, const uint32_t* block) {
    uint32_t a = state[0], b = state[1], c = state[2], d = state[3];
    for (int i = 0; i < 64; ++i) {
        uint32_t mixed;
        int word;
        switch (i / 16) {
            case 0:
                mixed = (b & c) | (~b & d);
                word = i;
                break;
            case 1:
                mixed = (d & b) | (~d & c);
                // The later rounds read the words in another order: steps 16, 17 and 18 take words
                // 1, 6 and 11.
                word = (5 * i + 1) % 16;
                break;
            case 2:
                mixed = b ^ c ^ d;
                word = (3 * i + 5) % 16;
                break;
            default:
                mixed = c ^ (b | ~d);
                word = 7 * i % 16;
        }
        // Must be computed before the variables move on, since it needs the old a. The unsigned
        // additions wrap modulo 2^32, as the algorithm requires.
        const uint32_t sum = a + mixed + sines[i] + block[word];
        const int shift = shifts[i / 16][i % 4];
        a = d;
        d = c;
        c = b;
        b += (sum << shift) | (sum >> (32 - shift));
    }
    state[0] += a;
    state[1] += b;
    state[2] += c;
    state[3] += d;
}

QKMD5& QKMD5::operator<<(const std::string& text) {
    update(text.data(), static_cast<int>(text.size()));
    return *this;
}

QKMD5& QKMD5::operator<<(const char* text) { return *this << std::string(text); }

QKMD5& QKMD5::operator<<(Manipulator step) {
    if (step == RESET) init();
    if (step == FINISH) final();
    return *this;
}

std::string QKMD5::str() const { return hexadecimal(finished, "0123456789ABCDEF"); }

bool QKMD5::str(const std::string& hex) {
    if (hex.size() != 32) return false;
    for (int i = 0; i < 16; ++i) {
        finished[i] = static_cast<unsigned char>(std::strtol(hex.substr(2 * i, 2).c_str(), nullptr, 16));
    }
    return true;
}

bool QKMD5::operator==(const QKMD5& other) const { return std::equal(finished, finished + 16, other.finished); }

std::string md5(const std::string& text) { return hexadecimal(QKMD5(text).digest(), "0123456789abcdef"); }

std::string md5(const char* data, int length) { return hexadecimal(QKMD5(data, length).digest(), "0123456789abcdef"); }

int64_t getmtime() {
    timeval now;
    gettimeofday(&now, nullptr);
    return now.tv_sec * int64_t{1000000} + now.tv_usec;
}

// The 64-bit factor matters: in int the product would overflow from 2148 seconds on.
int64_t getmtime(int seconds, int microseconds) { return seconds * int64_t{1000000} + microseconds; }
