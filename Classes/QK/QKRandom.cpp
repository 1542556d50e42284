#include "QK/QKRandom.h"

#include <algorithm>

namespace {

// The Mersenne Twister MT19937, but each state word is initialised and twisted only when an output needs it: a draw
// takes one or two outputs, and the first needs 398 of the 624 words and one twist.
class LazyTwister {
public:
    explicit LazyTwister(uint32_t seed) { words[0] = seed; }

    uint32_t next() {
        const int following = (index + 1) % size;
        const int partner = (index + shift) % size;
        initialiseUpTo(std::min(index + shift, size - 1));
        const uint32_t joined = (words[index] & 0x80000000u) | (words[following] & 0x7fffffffu);
        uint32_t y = words[partner] ^ (joined >> 1) ^ (joined & 1 ? 2567483615u : 0u);
        words[index] = y;
        index = following;
        y ^= y >> 11;
        y ^= (y << 7) & 2636928640u;
        y ^= (y << 15) & 4022730752u;
        return y ^ (y >> 18);
    }

private:
    static constexpr int size = 624;
    static constexpr int shift = 397;

    void initialiseUpTo(int last) {
        for (; initialised <= last; ++initialised) {
            const uint32_t previous = words[initialised - 1];
            words[initialised] = 1812433253u * (previous ^ (previous >> 30)) + static_cast<uint32_t>(initialised);
        }
    }

    uint32_t words[size];
    int initialised = 1;  // words before this one hold their value
    int index = 0;        // of the word that gives the next output
};

}  // namespace

void QKRandom::setSeed(int newSeed) {
    seed = newSeed;
    counter = 0;
}

uint32_t QKRandom::nextEngineSeed() {
    const uint32_t engineSeed = static_cast<uint32_t>(seed) + static_cast<uint32_t>(counter);
    counter = static_cast<int32_t>(static_cast<uint32_t>(counter) + 1);
    return engineSeed;
}

float QKRandom::random(float a, float b) {
    const float part = static_cast<float>(LazyTwister(nextEngineSeed()).next()) / 4294967296.0f;
    return (b - a) * part + a;
}

int QKRandom::randomInt(int a, int b) {
    const uint32_t engineSeed = nextEngineSeed();
    if (a == b) return a;
    LazyTwister engine(engineSeed);
    const uint32_t range = static_cast<uint32_t>(b) - static_cast<uint32_t>(a) + 1;
    if (range == 0) return static_cast<int>(engine.next());  // every int
    // The standard library's distributions differ from one library to the next. This takes the lowest bits that can
    // hold the range, until they lie in it.
    uint32_t mask = range - 1;
    for (int bits = 1; bits < 32; bits *= 2) mask |= mask >> bits;
    uint32_t offset = engine.next() & mask;
    while (offset >= range) offset = engine.next() & mask;
    return static_cast<int>(static_cast<uint32_t>(a) + offset);
}
