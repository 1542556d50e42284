/*
 * Holds the stable math functions to exact results, since their worth lies in giving the same bits
 * on every machine. A table fixes the edge cases bit by bit, and a sweep compares the functions
 * with the standard library within tolerances. The sweep also folds its results into one hash, so
 * that a change in a single bit shows.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <limits>

#include "QK/StableMath.h"

namespace {

constexpr double pi = 3.141592653589793;
constexpr float infinity = std::numeric_limits<float>::infinity();

// Equality of doubles takes 0.0 and -0.0 for the same and NaN for different from itself; comparing
// the bits avoids both.
uint64_t bitsOf(double value) {
    uint64_t bits;
    std::memcpy(&bits, &value, sizeof bits);
    return bits;
}

}  // namespace

TEST(StableMath, GivesExactBitsAtTheEdges) {
    struct {
        const char* call;
        // Float results are widened to double without loss, so one table can hold both kinds and
        // still compare exactly.
        double result, expected;
    } const cases[] = {
        {"sin 0", stable_sin(0.0), 0.0},
        {"sin -0", stable_sin(-0.0), 0.0},
        {"sin pi", stable_sin(pi), -0.0},
        {"cos 0", stable_cos(0.0), 1.0},
        {"cos pi/2", stable_cos(pi / 2), 0.0},
        {"acos 0", stable_acos(0.0f), 1.5707288f},
        {"acos 1", stable_acos(1.0f), 0.0f},
        {"acos -1", stable_acos(-1.0f), 3.1415927f},
        {"asin 0", stable_asin(0.0f), 6.754795e-05f},
        {"atan2 0 0", stable_atan2(0.0f, 0.0f), 0.0f},
        {"atan2 -0 -0", stable_atan2(-0.0f, -0.0f), 0.0f},
        {"atan2 -0 -1", stable_atan2(-0.0f, -1.0f), 3.1415927f},
        {"atan2 1 0", stable_atan2(1.0f, 0.0f), 1.5707964f},
        {"atan2 1 1", stable_atan2(1.0f, 1.0f), 0.7853947f},
        {"sqrtf 0", stable_sqrtf(0.0f), 0.0f},
        {"sqrtf -4", stable_sqrtf(-4.0f), 0.0f},
        {"sqrtf 16", stable_sqrtf(16.0f), 4.0f},
        {"log2 0", fast_log2(0.0f), -127.0f},
        {"log2 1", fast_log2(1.0f), -5.9604645e-08f},
        {"log2 2", fast_log2(2.0f), 0.99999994f},
        {"log2 8", fast_log2(8.0f), 3.0f},
        {"fact 0", stable_fact(0), 1.0},
        {"fact 5", stable_fact(5), 120.0},
        {"pow 0", stable_pow(7.0, 0), 1.0},
        {"pow 3", stable_pow(7.0, 3), 343.0},
    };
    // Some edges differ from the standard library: the sine of -0.0 loses its sign, stable_sqrtf
    // gives 0 for -4, and fast_log2 gives -127 for 0 instead of minus infinity.
    for (const auto& c : cases) EXPECT_EQ(bitsOf(c.result), bitsOf(c.expected)) << c.call << " = " << c.result;

    // Unlike stable_sqrtf, stable_sqrt answers a negative number with NaN.
    for (double result : {stable_sin(infinity), stable_cos(-infinity), double(stable_tan(infinity)), stable_sqrt(-1.0),
                          double(stable_acos(1.5f)), double(stable_asin(-1.5f))}) {
        EXPECT_TRUE(std::isnan(result)) << result;
    }
}

TEST(StableMath, SquareRootEndsForEveryNumber) {
    // The reciprocal of the smaller of these is infinite.
    for (float x : {2.938736e-39f, 1e-45f, std::numeric_limits<float>::min(), 0.3f, 3e38f}) {
        // The quotient measures the relative error, so one tolerance fits 1e-45 as well as 3e38.
        EXPECT_NEAR(stable_sqrtf(x) / std::sqrt(x), 1.0, 2e-7) << x;
    }
    EXPECT_EQ(stable_sqrtf(infinity), infinity);
}

TEST(StableMath, StaysCloseToTheTrueValuesAndTheSameEverywhere) {
    uint64_t hash = 14695981039346656037u;
    // The multiplication after each step makes the hash depend on the order of the values, not
    // only on their set.
    const auto add = [&hash](double value) { hash = (hash ^ bitsOf(value)) * 1099511628211u; };
    for (int i = -20000; i <= 20000; ++i) {
        // The angles run from -14 to 14, a little over two full turns each way, while x below
        // covers -1 to 1, the whole domain of acos and asin.
        const double angle = i * 0.0007;
        ASSERT_NEAR(stable_sin(angle), std::sin(angle), 1.8e-9);
        ASSERT_NEAR(stable_cos(angle), std::cos(angle), 1.8e-9);
        // stable_sin and stable_cos must equal sine and cose called with 10, to the last bit.
        ASSERT_EQ(bitsOf(stable_sin(angle)), bitsOf(sine(angle, 10)));
        ASSERT_EQ(bitsOf(stable_cos(angle)), bitsOf(cose(angle, 10)));
        const float x = static_cast<float>(i) / 20000;
        ASSERT_NEAR(stable_acos(x), std::acos(x), 7e-5);
        ASSERT_NEAR(stable_asin(x), std::asin(x), 7e-5);
        ASSERT_NEAR(stable_atan2(x, 0.3f), std::atan2(x, 0.3f), 3.6e-6);
        ASSERT_NEAR(stable_atan2(0.3f, x), std::atan2(0.3f, x), 3.6e-6);
        for (double value : {stable_sin(angle), stable_cos(angle), double(stable_tan(x)), double(stable_acos(x)),
                             double(stable_asin(x)), double(stable_atan2(x, 0.3f)), double(stable_sqrtf(x)),
                             stable_log(std::fabs(x))}) {
            add(value);
        }
    }
    // Any compiler, optimisation level or processor that computes something else would part two players' battles.
    EXPECT_EQ(hash, 16881948623666380196u);
}
