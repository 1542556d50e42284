/*
 * Checks fixed-point arithmetic with 16 fractional bits, where the raw value 65536 stands for 1,
 * and the vectors and rectangles built on it. A table pins single results, and a million seeded
 * random pairs are then compared with slow division and root routines written out here. The other
 * tests cover conversion, printing, normalizing, angles and scaling. Comparisons are exact to the
 * last bit, so even inexact results such as 508 for the sine of pi belong to what must not change.
 */
#include "Battle/Model/Utils/Fix16.h"

#include <gtest/gtest.h>

#include <random>
#include <sstream>

#include "Battle/Model/Utils/QKRect2.h"

namespace {

constexpr int32_t MAX = INT32_MAX;
constexpr int32_t MIN = INT32_MIN;

// The numbers at which roundings, signs and overflows change, with whatever lies between.
int32_t anyNumber(std::mt19937& random) {
    // 11863283 is the raw root of the largest number, as the table below expects, so around it
    // squares begin to overflow.
    static const int32_t corners[] = {0,     1,      2,        3,   32767,   32768, 65535,  65536,
                                      65537, 131072, 11863283, MAX, MAX - 1, MIN,   MIN + 1};
    // One draw supplies several choices: its low three bits send one number in eight to the
    // corners, the bits from the eighth up pick the corner or the shift, and bit 7 decides the
    // sign.
    const uint32_t bits = random();
    if (bits % 8 == 0) return corners[(bits >> 8) % std::size(corners)];
    // A shift by 0 to 31 bits makes small numbers as frequent as large ones; unshifted, nearly all
    // would be huge. Negation goes through fix16_sub because a plain minus overflows for MIN.
    const int32_t number = static_cast<int32_t>(random()) >> (bits >> 8) % 32;
    return bits & 0x80 ? number : fix16_sub(0, number);
}

// Restoring division as a processor without a divider does it.
int32_t divideBitByBit(int32_t a, int32_t b) {
    if (b == 0) return MIN;
    uint32_t rest = fix16_magnitude(a), divider = fix16_magnitude(b), quotient = 0, bit = 0x10000;
    // Raises the divider to the size of the rest, and the quotient's bit with it. If the bit runs
    // out at the top, the quotient does not fit: for 30000 / 0.5 the divider 32768 has to be
    // doubled 16 times to pass 1966080000, which pushes 0x10000 out of 32 bits.
    while (divider < rest) {
        divider <<= 1;
        bit <<= 1;
        if (!bit) return MIN;
    }
    // A divider with its top bit set is halved once here, where the loop below would double the
    // rest. From then on the doublings stay within 32 bits.
    if (divider & 0x80000000) {
        if (rest >= divider) {
            quotient |= bit;
            rest -= divider;
        }
        divider >>= 1;
        bit >>= 1;
    }
    while (bit && rest) {
        if (rest >= divider) {
            quotient |= bit;
            rest -= divider;
        }
        rest <<= 1;
        bit >>= 1;
    }
    // The rest was doubled after the last bit, so reaching the divider now means a remainder of at
    // least a half. 2/3 is 43690.67 in raw units and becomes 43691, while 1/3 is 21845.33 and
    // stays 21845.
    if (rest >= divider) ++quotient;
    if ((a ^ b) >= 0) return static_cast<int32_t>(quotient);
    // A quotient of 0x80000000 is already MIN when cast, and negating that would overflow.
    return quotient == 0x80000000 ? MIN : -static_cast<int32_t>(quotient);
}

// The root digit by digit in 32 bits, in two passes.
int32_t rootBitByBit(int32_t a) {
    // Works on the magnitude and puts the sign back at the end, so the root of -4 is -2.
    uint32_t rest = fix16_magnitude(a), root = 0;
    uint32_t bit = rest & 0xFFF00000 ? 1u << 30 : 1u << 18;
    while (bit > rest) bit >>= 2;
    // The first pass finds the whole root of the raw number and the second adds eight more binary
    // digits, since the raw root is 256 times the root of the raw value. For 131072 the first
    // gives 362, and the end result is 92682, about 362.04 * 256.
    for (int pass = 0; pass < 2; ++pass) {
        for (; bit; bit >>= 2) {
            if (rest >= root + bit) {
                rest -= root + bit;
                root = (root >> 1) + bit;
            } else {
                root >>= 1;
            }
        }
        if (pass == 1) break;
        // A rest above 65535 would lose bits when shifted by 16. It is at most twice the root, so
        // it fits once the root is taken off, and the 32768 on both sides accounts for the half
        // that this adds to the root.
        if (rest > 65535) {
            rest = ((rest - root) << 16) - 32768;
            root = (root << 16) + 32768;
        } else {
            rest <<= 16;
            root <<= 16;
        }
        bit = 1u << 14;
    }
    // A rest greater than the root means that the true root lies more than half a unit higher.
    if (rest > root) ++root;
    return a < 0 ? -static_cast<int32_t>(root) : static_cast<int32_t>(root);
}

}  // namespace

// Plain routines give MIN when the result does not fit, whatever its sign, and the saturated ones
// stop at the limit on the proper side: 200 * 200 is 40000, above the largest whole number 32767.
// Products round halves away from zero, so raw -1 times 32768, which is -0.5 in raw units, becomes
// -1.
TEST(Fix16, Routines) {
    const struct {
        const char* what;
        int32_t result;
        int32_t expected;
    } cases[] = {
        {"add over", fix16_add(MAX, 1), MIN},
        {"add saturated", fix16_sadd(MAX, 1), MAX},
        {"sub over", fix16_sub(-2, MAX), MIN},
        {"sub saturated", fix16_ssub(-2, MAX), MIN},
        {"1.5 * 2", fix16_mul(98304, 131072), 196608},
        {"half away from zero", fix16_mul(-1, 32768), -1},
        {"less than half", fix16_mul(1, 32767), 0},
        {"200 * 200", fix16_mul(200 << 16, 200 << 16), MIN},
        {"256 * 256", fix16_mul(256 << 16, 256 << 16), MIN},
        {"just too much", fix16_mul(0x2F99D42, 0x560CC3), MIN},
        {"200 * 200 saturated", fix16_smul(200 << 16, 200 << 16), MAX},
        {"200 * -200 saturated", fix16_smul(200 << 16, -(200 << 16)), MIN},
        {"1/3", fix16_div(65536, 3 << 16), 21845},
        {"2/3", fix16_div(2 << 16, 3 << 16), 43691},
        {"-1/3", fix16_div(-65536, 3 << 16), -21845},
        {"1/0", fix16_div(65536, 0), MIN},
        {"1/0 saturated", fix16_sdiv(65536, 0), MAX},
        {"-1/0 saturated", fix16_sdiv(-65536, 0), MIN},
        {"30000 / 0.5", fix16_div(30000 << 16, 32768), MIN},
        {"30000 / 0.5 saturated", fix16_sdiv(30000 << 16, 32768), MAX},
        {"lerp8 at 0", fix16_lerp8(-300 * 65536, 300 << 16, 0), -300 * 65536},
        {"lerp8 half", fix16_lerp8(200 << 16, (300 << 16) + 1, 128), 250 << 16},
        {"lerp8 half below zero", fix16_lerp8(-1, 0, 128), -1},
        {"lerp16", fix16_lerp16(0, 65536, 16384), 16384},
        {"lerp32 at 0", fix16_lerp32(MIN, MAX, 0), MIN},
        {"lerp32", fix16_lerp32(0, 65536, 0x80000000), 32768},
        {"root of 2", fix16_sqrt(131072), 92682},
        {"root of -4", fix16_sqrt(-262144), -131072},
        {"root of the largest", fix16_sqrt(MAX), 11863283},
        {"e", fix16_exp(65536), 178145},
        {"e^-1", fix16_exp(-65536), 24109},
        {"e^0.5", fix16_exp(32768), 108049},
        {"e^2", fix16_exp(131072), 484245},
        {"e^-5", fix16_exp(-327680), -23541},
        {"e^ too much", fix16_exp(681392), MAX},
        {"e^ too little", fix16_exp(-726818), 0},
        {"sin 0.5", fix16_sin(32768), 31420},
        {"sin pi/2", fix16_sin(102943), 65536},
        {"sin -pi/2", fix16_sin(-102943), -65536},
        {"sin 3pi/4", fix16_sin(154415), 46341},
        {"sin pi overflows inside", fix16_sin(205887), 508},
        {"sin 2pi", fix16_sin(411774), 0},
        {"cos 0", fix16_cos(0), 65536},
        {"cos of the other half pi", fix16_cos(102944), 508},
        {"tan pi/2", fix16_tan(102943), 8454660},
        {"parabola", fix16_sin_parabola(102943), 65538},
        {"atan2 1 1", fix16_atan2(65536, 65536), 51471},
        {"atan2 1 0", fix16_atan2(65536, 0), 102943},
        {"atan2 0 -1", fix16_atan2(0, -65536), 205887},
        {"atan2 -1 -1", fix16_atan2(-65536, -65536), -154415},
        {"atan2 0 0", fix16_atan2(0, 0), 1686685967},
        {"atan2 0 1", fix16_atan2(0, 65536), -1},
        {"atan 1", fix16_atan(65536), 51471},
        {"asin outside", fix16_asin(65537), 0},
        {"acos outside", fix16_acos(-65537), 102943},
    };
    for (const auto& one : cases) EXPECT_EQ(one.result, one.expected) << one.what;
}

TEST(Fix16, Fractions) {
    EXPECT_EQ(fract32_create(1, 2), 0xFFFFFFFF);
    EXPECT_EQ(fract32_create(5, 5), 0xFFFFFFFF);
    EXPECT_EQ(fract32_create(0, 1), 0u);
    EXPECT_EQ(fract32_create(1, 3), 0x7FFFFFFFu);
    EXPECT_EQ(fract32_invert(1), 0xFFFFFFFE);
    // A fraction counts in parts of 2^32, so 0x80000000 is a half and turns 100 into 50.
    EXPECT_EQ(fract32_usmul(100, 0x80000000), 50u);
    EXPECT_EQ(fract32_smul(-100, 0x80000000), -50);
    EXPECT_EQ(uint32_log2(0), 0u);
    EXPECT_EQ(uint32_log2(1), 0u);
    EXPECT_EQ(uint32_log2(65536), 16u);
    EXPECT_EQ(uint32_log2(0x80000000), 31u);
}

TEST(Fix16, MatchesTheDigitByDigitRoutines) {
    // The fixed seed makes a failure repeatable, and the message names the operands so that they
    // can be moved to the table.
    std::mt19937 random(1);
    for (int i = 0; i < 1'000'000; ++i) {
        const int32_t a = anyNumber(random);
        const int32_t b = anyNumber(random);
        ASSERT_EQ(fix16_div(a, b), divideBitByBit(a, b)) << a << " / " << b;
        ASSERT_EQ(fix16_sqrt(a), rootBitByBit(a)) << a;

        // Magnitudes are multiplied in 64 bits, where even MIN times MIN fits. Adding 32768 before
        // the shift rounds halves up, and since the sign returns only afterwards, that means away
        // from zero for negative products too.
        const uint64_t product = (uint64_t{fix16_magnitude(a)} * fix16_magnitude(b) + 32768) >> 16;
        const int64_t signedProduct = (a ^ b) < 0 ? -static_cast<int64_t>(product) : static_cast<int64_t>(product);
        ASSERT_EQ(fix16_mul(a, b), product > MAX ? MIN : signedProduct) << a << " * " << b;
    }
}

TEST(Fix16, ConvertsAndWraps) {
    // 0.1 * 65536 is 6553.6 and is rounded, not cut, with the same size on both sides of zero. A
    // whole number that is too large wraps instead: 40000 loses 2^32 from its raw value.
    EXPECT_EQ(Fix16(0.1).raw(), 6554);
    EXPECT_EQ(Fix16(-0.1f).raw(), -6554);
    EXPECT_EQ(Fix16(40000).raw(), 40000 * 65536LL - (1LL << 32));
    EXPECT_EQ(Fix16::fromPerMille(-1500).raw(), -98304);
    EXPECT_EQ(Fix16::fromPerMille(333).raw(), 21823);

    EXPECT_EQ(Fix16(2.5).toInt(), 3);
    EXPECT_EQ(Fix16(-2.5).toInt(), -3);
    // 163839 is one raw unit below 2.5, so it is the last value that still rounds down to 2.
    EXPECT_EQ(Fix16::fromRaw(163839).toInt(), 2);
    EXPECT_EQ(Fix16::fromRaw(MIN).toInt(), 32767);  // what an overflow is worth

    EXPECT_EQ((Fix16::fromRaw(MAX) + Fix16::fromRaw(1)).raw(), MIN);
    EXPECT_EQ((Fix16::fromRaw(-7) / 2).raw(), -3);         // the raw value, cut
    EXPECT_EQ((Fix16::fromRaw(-7) / Fix16(2)).raw(), -4);  // the number, rounded
    // As plain ints this division would overflow, so it needs an answer of its own.
    EXPECT_EQ((Fix16::fromRaw(MIN) / -1).raw(), MIN);
    EXPECT_EQ((Fix16::fromRaw(7) * 3).raw(), 21);
}

TEST(Fix16, IsWrittenWithSixDigits) {
    std::ostringstream out;
    // The stream's usual six significant digits apply: 1 / 65536 is written as 1.52588e-05 and
    // 6554 / 65536 as 0.100006.
    out << Fix16::fromRaw(1) << ' ' << Fix16::fromRaw(6554) << ' ' << QKVec2<Fix16>{3, 2.5} << ' ' << QKVec2<int>{3, 8};
    EXPECT_EQ(out.str(), "1.52588e-05 0.100006 (3, 2.5) (3, 8)");
}

TEST(QKVec2, NormalizesWithARoundedReciprocal) {
    // The vector is multiplied by a rounded 1/length, not divided by the length. For (3, 4) the
    // reciprocal of 5 is 13107 raw, which gives 3 * 13107 = 39321, where a direct division would
    // give 39322. The zero vector stays zero, and one whose squared length overflows is left as it
    // is.
    const struct {
        QKVec2<Fix16> vector;
        int32_t x, y;
    } cases[] = {
        {{3, 4}, 39321, 52428},
        {{0, 0}, 0, 0},
        {{0, -1}, 0, -65536},
        {{200, 1}, 200 << 16, 1 << 16},  // too long for its square
    };
    for (auto one : cases) {
        one.vector.normalize();
        EXPECT_EQ(one.vector.x.raw(), one.x);
        EXPECT_EQ(one.vector.y.raw(), one.y);
    }
}

// Directions are nearly of length one already, which is a shorter way to the same result.
TEST(QKVec2, NormalizesDirectionsAsItDoesAllOthers) {
    // The raw lengths run close around 65536, and the y values shift the squared length a little:
    // 300 adds 1 raw unit and -2000 adds 61. The expected vector is worked out the long way
    // through root and reciprocal, and both must agree to the last bit.
    for (int32_t x = 65536 - 300; x <= 65536 + 300; ++x) {
        for (int32_t y : {0, 300, -2000}) {
            QKVec2<Fix16> vector{Fix16::fromRaw(x), Fix16::fromRaw(y)};
            const Fix16 squaredLength = vector.x * vector.x + vector.y * vector.y;
            const Fix16 inverse = Fix16(1) / sqrt(squaredLength);
            const QKVec2<Fix16> expected = squaredLength == Fix16(1) ? vector : vector * inverse;
            vector.normalize();
            EXPECT_EQ(vector, expected) << x << ", " << y;
        }
    }
}

TEST(QKVec2, MeasuresSignedAngles) {
    const QKVec2<Fix16> right{1, 0};
    const QKVec2<Fix16> up{0, 1};
    // The angle is positive from right to up and negative the other way. Equal directions give -1
    // raw and not 0, and a zero vector gives 1686685967, the same as atan2 for these arguments in
    // the table above.
    EXPECT_EQ(right.getAngle(up).raw(), 102943);
    EXPECT_EQ(up.getAngle(right).raw(), -102943);
    EXPECT_EQ(up.getAngle(up).raw(), -1);
    EXPECT_EQ((QKVec2<Fix16>{0, 0}.getAngle(up).raw()), 1686685967);
}

TEST(QKRect2, ScalesAboutItsCentre) {
    // The numbers are the corner and then the size, so the centre is (3, 3). Half the size, 2 by
    // 1, puts the corner at (2, 2.5). A factor of -2 doubles the size without turning it negative,
    // which leads back to the first rectangle.
    QKRect2<Fix16> rect{1, 2, 4, 2};
    rect *= Fix16(0.5);
    EXPECT_EQ(rect, (QKRect2<Fix16>{2, 2.5, 2, 1}));
    rect *= Fix16(-2);
    EXPECT_EQ(rect, (QKRect2<Fix16>{1, 2, 4, 2}));
}
