/*
 * Does arithmetic on fixed-point numbers, integers that count 65536ths, without floats, so that
 * devices agree to the last bit. The plain operations return FIX16_OVERFLOW when a result doesn't
 * fit, and the saturating ones turn that mark into the nearest limit. Sine also serves cosine and
 * tangent, and atan2 serves the other inverse functions. The approximation errors are part of the
 * results: a more exact formula would change them.
 */
#include "Battle/Model/Utils/Fix16.h"

#include <ostream>

namespace {

// Raw values, cut off and not rounded: 411774 / 65536 is about 6.28317.
constexpr int32_t TWO_PI = 411774;
constexpr int32_t HALF_PI = 102943;
constexpr int32_t QUARTER_PI = 51471;
constexpr int32_t E = 178145;

// Goes through unsigned because signed overflow is undefined in C++, while a wrapped result is
// wanted here.
constexpr int32_t wrapAdd(int32_t a, int32_t b) {
    return static_cast<int32_t>(static_cast<uint32_t>(a) + static_cast<uint32_t>(b));
}

constexpr int32_t wrapSub(int32_t a, int32_t b) {
    return static_cast<int32_t>(static_cast<uint32_t>(a) - static_cast<uint32_t>(b));
}

constexpr int32_t wrapAbs(int32_t a) { return static_cast<int32_t>(fix16_magnitude(a)); }

// The root of a raw value as the agreed routine finds it, bit by bit.
constexpr uint32_t rootDigitByDigit(uint32_t number) {
    // The root of a raw value n is sqrt(n * 65536), hence the shift: 131072, which is 2.0, gives
    // 92682, about 1.41422.
    uint64_t rest = uint64_t{number} << 16;
    uint64_t root = 0;
    for (uint64_t bit = uint64_t{1} << 46; bit; bit >>= 2) {
        // It works in 32 bits. For large numbers it loses a little half-way, and so must we.
        if (bit == uint64_t{1} << 14 && rest >> 32) rest -= 16384;
        if (rest >= root + bit) {
            rest -= root + bit;
            root = (root >> 1) + bit;
        } else {
            root >>= 1;
        }
    }
    // Rounds to the nearest: a rest above root means that the number lies beyond root + 1/2.
    return static_cast<uint32_t>(rest > root ? root + 1 : root);
}

// 32768 / sqrt(m) for m = 64/256 to 256/256.
struct InverseRoots {
    constexpr InverseRoots() : values() {
        for (uint32_t i = 0; i < 193; ++i) {
            const uint32_t value = rootDigitByDigit((1u << 30) / (i + 64)) / 16;
            // The first entry would be 65536, one too many for 16 bits.
            values[i] = static_cast<uint16_t>(value < 65535 ? value : 65535);
        }
    }
    uint16_t values[193];
};
constexpr InverseRoots inverseRoots;

// The same result in a few multiplications, below 2^30: a first guess, one step of Newton's, and the last bit put
// right.
inline uint32_t rootOf(uint32_t number) {
    if (number == 0) return 0;
    // An even shift, because the root is shifted by half of it. The top byte of scaled then lies
    // between 64 and 255, which picks the table entry; the 193rd entry is there for guess[1].
    const int shift = __builtin_clz(number) & ~1;
    const uint32_t scaled = number << shift;  // as a fraction of 2^32, from 1/4 on
    const uint16_t* guess = &inverseRoots.values[(scaled >> 24) - 64];
    // Interpolates between two neighbouring entries with the 16 bits below the top byte.
    const uint64_t inverse =
        (uint64_t{guess[0]} << 16) - uint64_t(guess[0] - guess[1]) * (scaled >> 8 & 0xFFFF);  // * 2^31
    const uint64_t near = scaled * inverse >> 31;                                             // the scaled root * 2^32
    const int64_t error = static_cast<int64_t>((uint64_t{scaled} << 32) - near * near) >> 32;
    // Newton's step adds error / (2 * root); the factor 2 is already in inverse, which is scaled
    // by 2^31 and not 2^32.
    const uint64_t exact = near + (error * static_cast<int64_t>(inverse) >> 32);

    // Undoes the scaling: for 65536 the shift is 14, exact is about 2^31, and 15 places fewer give
    // 65536 again.
    const int places = 8 + shift / 2;
    uint64_t root = (exact + (uint64_t{1} << (places - 1))) >> places;
    const uint64_t square = uint64_t{number} << 16;
    // The nearest root r satisfies r * r - r < square <= r * r + r; the guess is moved by one if
    // it doesn't.
    if (square > root * root + root) {
        ++root;
    } else if (square + root <= root * root) {
        --root;
    }
    return static_cast<uint32_t>(root);
}

}  // namespace

int32_t fix16_add(int32_t a, int32_t b) {
    const int32_t sum = wrapAdd(a, b);
    // Only operands of the same sign can overflow, and then the sum has the other sign.
    return (a ^ b) >= 0 && (a ^ sum) < 0 ? FIX16_OVERFLOW : sum;
}

int32_t fix16_sub(int32_t a, int32_t b) {
    const int32_t difference = wrapSub(a, b);
    return (a ^ b) < 0 && (a ^ difference) < 0 ? FIX16_OVERFLOW : difference;
}

int32_t fix16_sadd(int32_t a, int32_t b) {
    const int32_t sum = fix16_add(a, b);
    if (sum != FIX16_OVERFLOW) return sum;
    // Both operands had this sign, or there would have been no overflow.
    return a > 0 ? INT32_MAX : INT32_MIN;
}

int32_t fix16_ssub(int32_t a, int32_t b) {
    const int32_t difference = fix16_sub(a, b);
    if (difference != FIX16_OVERFLOW) return difference;
    return a > 0 ? INT32_MAX : INT32_MIN;
}

int32_t fix16_smul(int32_t a, int32_t b) {
    const int32_t product = fix16_mul(a, b);
    if (product != FIX16_OVERFLOW) return product;
    return (a ^ b) >= 0 ? INT32_MAX : INT32_MIN;
}

int32_t fix16_sdiv(int32_t a, int32_t b) {
    // Zero divided by zero counts as positive and gives INT32_MAX.
    if (b == 0) return a < 0 ? INT32_MIN : INT32_MAX;
    const int32_t quotient = fix16_div(a, b);
    if (quotient != FIX16_OVERFLOW) return quotient;
    return (a ^ b) >= 0 ? INT32_MAX : INT32_MIN;
}

int32_t fix16_lerp8(int32_t a, int32_t b, uint8_t fraction) {
    // The fraction is in 256ths, so b is never quite reached: from 0 to 65536, 255 gives 65280.
    return static_cast<int32_t>((int64_t{a} * (256 - fraction) + int64_t{b} * fraction) >> 8);
}

int32_t fix16_lerp16(int32_t a, int32_t b, uint16_t fraction) {
    return static_cast<int32_t>((int64_t{a} * (65536 - fraction) + int64_t{b} * fraction) >> 16);
}

int32_t fix16_lerp32(int32_t a, int32_t b, uint32_t fraction) {
    const int64_t rest = (int64_t{1} << 32) - fraction;
    // The weights add up to 2^32, which keeps the sum within 64 bits.
    return static_cast<int32_t>((a * rest + b * int64_t{fraction}) >> 32);
}

int32_t fix16_sqrt(int32_t a) {
    const uint32_t magnitude = fix16_magnitude(a);
    // From 2^30 on the slow routine has to do it, since only that one repeats the agreed loss. A
    // negative number gives the negative root of its magnitude: -4 gives -2.
    const uint32_t root = magnitude < 1u << 30 ? rootOf(magnitude) : rootDigitByDigit(magnitude);
    return static_cast<int32_t>(a < 0 ? 0u - root : root);
}

int32_t fix16_exp(int32_t a) {
    if (a == 0) return FIX16_ONE;
    if (a == FIX16_ONE) return E;
    // Above about 10.397 the result would pass 32768, and below about -11.09 it is less than
    // 1/65536.
    if (a > 681391) return INT32_MAX;
    if (a < -726817) return 0;

    // The same series for negative numbers, though it goes below zero there: results are a matter of agreement.
    constexpr int64_t FACTORIALS[] = {6, 24, 120, 720, 5040, 40320, 362880, 3628800, 39916800};
    int64_t power = a;
    const auto raisePower = [&] {
        // Far from zero the high powers leave 64 bits and wrap.
        const uint64_t product = static_cast<uint64_t>(power) * static_cast<uint64_t>(int64_t{a}) + 32768;
        power = static_cast<int64_t>(product) >> 16;
    };
    // Starts with 1 + a and adds a^2/2! to a^11/11!. For 0.5, raw 32768, it comes to 108049, about
    // 1.6487.
    uint32_t sum = static_cast<uint32_t>(FIX16_ONE) + static_cast<uint32_t>(a);
    raisePower();
    sum += static_cast<uint32_t>(power >> 1);
    for (int64_t factorial : FACTORIALS) {
        raisePower();
        sum += static_cast<uint32_t>(power / factorial);
    }
    return static_cast<int32_t>(sum);
}

int32_t fix16_sin(int32_t radians) {
    // The remainder keeps the sign of the angle, so both ends need folding into -pi to pi: 308831,
    // three quarters of a turn, becomes -102943.
    int32_t angle = radians % TWO_PI;
    if (angle > FIX16_PI) {
        angle -= TWO_PI;
    } else if (angle < -FIX16_PI) {
        angle += TWO_PI;
    }

    // Near pi the eleventh power overflows, and the mark of that counts as a number.
    const int32_t square = fix16_mul(angle, angle);
    int32_t power = angle;
    int32_t sum = angle;
    for (int32_t divisor : {-6, 120, -5040, 362880, -39916800}) {
        power = fix16_mul(power, square);
        sum = wrapAdd(sum, power / divisor);
    }
    return sum;
}

int32_t fix16_cos(int32_t radians) { return fix16_sin(wrapAdd(radians, HALF_PI)); }

int32_t fix16_tan(int32_t radians) { return fix16_sdiv(fix16_sin(radians), fix16_cos(radians)); }

int32_t fix16_sin_parabola(int32_t radians) {
    // A parabola through 0 and pi with its top of 1 at half pi; the next line bends it closer to
    // the sine. The angle isn't folded here, so it must lie between -pi and pi.
    int32_t result = wrapAdd(fix16_mul(83443, radians), fix16_mul(fix16_mul(-26560, radians), wrapAbs(radians)));
    return wrapAdd(result, fix16_mul(14746, wrapSub(fix16_mul(result, wrapAbs(result)), result)));
}

int32_t fix16_asin(int32_t a) {
    if (a > FIX16_ONE || a < -FIX16_ONE) return 0;
    // Uses asin(a) = atan(a / sqrt(1 - a * a)).
    return fix16_atan2(fix16_div(a, fix16_sqrt(FIX16_ONE - fix16_mul(a, a))), FIX16_ONE);
}

// Outside -1 to 1 fix16_asin gives 0, so this gives half pi.
int32_t fix16_acos(int32_t a) { return wrapSub(HALF_PI, fix16_asin(a)); }

int32_t fix16_atan(int32_t a) { return fix16_atan2(a, FIX16_ONE); }

int32_t fix16_atan2(int32_t y, int32_t x) {
    const int32_t height = wrapAbs(y);
    int32_t ratio;
    int32_t base;
    if (x >= 0) {
        // The ratio runs from 1 on the x axis through 0 on the diagonal to -1 on the y axis, so a
        // cubic around base is enough.
        ratio = fix16_div(wrapSub(x, height), wrapAdd(x, height));
        base = QUARTER_PI;
    } else {
        ratio = fix16_div(wrapAdd(x, height), wrapSub(height, x));
        base = QUARTER_PI + 102944;  // half pi rounded the other way
    }
    const int32_t cube = fix16_mul(fix16_mul(ratio, ratio), ratio);
    // An approximation: for y = 0 and x = 1 it gives 12864 - 64336 + 51471 = -1, not 0.
    const int32_t angle = wrapAdd(wrapSub(fix16_mul(12864, cube), fix16_mul(64336, ratio)), base);
    return y < 0 ? wrapSub(0, angle) : angle;
}

uint32_t fract32_create(uint32_t numerator, uint32_t denominator) {
    if (denominator <= numerator) return UINT32_MAX;
    if (denominator == 1) return 0;
    // The numerator counts from 0 to denominator - 1, which is nearly the whole: 1 of 3 gives
    // 2147483647, about a half.
    return numerator * (UINT32_MAX / (denominator - 1));
}

uint32_t fract32_invert(uint32_t fraction) { return UINT32_MAX - fraction; }

uint32_t fract32_usmul(uint32_t value, uint32_t fraction) {
    // The whole would be 2^32, so even UINT32_MAX falls short: 100 becomes 99.
    return static_cast<uint32_t>((uint64_t{value} * fraction) >> 32);
}

int32_t fract32_smul(int32_t value, uint32_t fraction) {
    // Multiplies the magnitude, so that negative values round towards zero too: half of -3 is -1.
    const uint32_t magnitude = fract32_usmul(fix16_magnitude(value), fraction);
    return static_cast<int32_t>(value < 0 ? 0u - magnitude : magnitude);
}

uint32_t uint32_log2(uint32_t value) {
    uint32_t position = 0;
    // Halves the search for the highest set bit: 40 passes at 4 and at 1, which gives 5. Zero
    // gives 0, as 1 does.
    for (uint32_t step : {16, 8, 4, 2, 1}) {
        if (value >> step) {
            value >>= step;
            position += step;
        }
    }
    return position;
}

std::ostream& operator<<(std::ostream& out, Fix16 number) { return out << number.toFloat(); }
