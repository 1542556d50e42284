/*
 * Checks the exact numbers QKRandom draws. Each draw seeds an engine of its own with the seed plus
 * the counter and then moves the counter on by one, so a draw depends on nothing else. setSeed
 * also puts the counter back to zero, which lets one object serve several cases.
 */
#include <gtest/gtest.h>

#include <climits>
#include <cstring>
#include <random>
#include <vector>

#include "QK/QKRandom.h"

namespace {

uint32_t bitsOf(float value) {
    uint32_t bits;
    std::memcpy(&bits, &value, sizeof bits);
    return bits;
}

}  // namespace

TEST(QKRandom, DrawsTheSameNumbersEverywhere) {
    struct {
        int seed, a, b;
        std::vector<int> expected;
    } const cases[] = {
        {0, 0, 9, {5, 5, 8, 8, 7}},
        {12345, 1, 6, {3, 5, 1, 4, 4, 3, 6, 6}},
    };
    QKRandom random;
    for (const auto& c : cases) {
        random.setSeed(c.seed);
        for (int expected : c.expected) EXPECT_EQ(random.randomInt(c.a, c.b), expected) << "seed " << c.seed;
        EXPECT_EQ(random.counter, static_cast<int>(c.expected.size())) << "rejected outputs don't count";
    }

    random.setSeed(12345);
    for (uint32_t expected : {0x3F5BF6A4u, 0x3F5BA586u, 0x3ED00630u}) EXPECT_EQ(bitsOf(random.random(-1, 1)), expected);
    random.setSeed(0);
    EXPECT_FLOAT_EQ(random.random(0, 1), 0.5488135f);
}

TEST(QKRandom, EachDrawDependsOnSeedAndCounterAlone) {
    QKRandom random;
    random.setSeed(0);
    EXPECT_EQ(random.randomInt(3, 3), 3);
    // The copy takes the counter along, now 1, so both objects draw the same next number.
    QKRandom copy = random;
    EXPECT_EQ(random.randomInt(0, 9), 5) << "an empty range is a draw too";
    EXPECT_EQ(copy.randomInt(0, 9), 5);
}

TEST(QKRandom, CoversTheWholeRangeOfInt) {
    QKRandom random;
    random.setSeed(INT_MAX);  // the counter carries the engine's seed past the largest int
    for (uint32_t engineSeed : {0x7FFFFFFFu, 0x80000000u, 0x80000001u}) {
        std::mt19937 engine(engineSeed);
        EXPECT_EQ(static_cast<uint32_t>(random.randomInt(INT_MIN, INT_MAX)), engine());
    }
    // Nearly half of all outputs are rejected here: later outputs of the engine count as well.
    random.setSeed(1);
    for (uint32_t i = 0; i < 2000; ++i) {
        // Draw i takes the first output not above 0x80000000 from an engine seeded with 1 + i. The
        // range INT_MIN to 0 has 0x80000001 values, so an accepted output is the offset from
        // INT_MIN, added below in unsigned arithmetic because that may not overflow.
        std::mt19937 engine(1 + i);
        uint32_t expected = engine();
        while (expected > 0x80000000u) expected = engine();
        ASSERT_EQ(static_cast<uint32_t>(random.randomInt(INT_MIN, 0)), 0x80000000u + expected) << "draw " << i;
    }
}
