#pragma once

#include <cstdint>
#include <iosfwd>

// Signed 16.16 fixed-point arithmetic on raw values: 65536 is one. Every quantity of the battle is computed with it, so
// that two devices get the same battle to the last bit. What does not fit becomes 0x80000000, which is also -32768.0.

constexpr int32_t FIX16_ONE = 65536;
constexpr int32_t FIX16_PI = 205887;
constexpr int32_t FIX16_OVERFLOW = INT32_MIN;

int32_t fix16_add(int32_t a, int32_t b);
int32_t fix16_sub(int32_t a, int32_t b);
int32_t fix16_sadd(int32_t a, int32_t b);  // the s forms stop at the largest and smallest value
int32_t fix16_ssub(int32_t a, int32_t b);
int32_t fix16_smul(int32_t a, int32_t b);
int32_t fix16_sdiv(int32_t a, int32_t b);

// a + (b - a) * fraction, the fraction counting 256ths, 65536ths or 2^32ths.
int32_t fix16_lerp8(int32_t a, int32_t b, uint8_t fraction);
int32_t fix16_lerp16(int32_t a, int32_t b, uint16_t fraction);
int32_t fix16_lerp32(int32_t a, int32_t b, uint32_t fraction);

int32_t fix16_exp(int32_t a);
int32_t fix16_sin(int32_t radians);
int32_t fix16_cos(int32_t radians);
int32_t fix16_tan(int32_t radians);
int32_t fix16_sin_parabola(int32_t radians);  // quick and rough, for -pi..pi
int32_t fix16_asin(int32_t a);
int32_t fix16_acos(int32_t a);
int32_t fix16_atan(int32_t a);
int32_t fix16_atan2(int32_t y, int32_t x);

// Unsigned fractions of one: 0xFFFFFFFF stands for one.
uint32_t fract32_create(uint32_t numerator, uint32_t denominator);
uint32_t fract32_invert(uint32_t fraction);
uint32_t fract32_usmul(uint32_t value, uint32_t fraction);
int32_t fract32_smul(int32_t value, uint32_t fraction);
uint32_t uint32_log2(uint32_t value);

// The product, halves rounded away from zero.
constexpr int32_t fix16_mul(int32_t a, int32_t b) {
    const int64_t product = int64_t{a} * b;
    const int64_t rounded = (product + 0x8000 + (product >> 63)) >> 16;
    return rounded == static_cast<int32_t>(rounded) ? static_cast<int32_t>(rounded) : FIX16_OVERFLOW;
}

constexpr uint32_t fix16_magnitude(int32_t a) {
    return a < 0 ? 0u - static_cast<uint32_t>(a) : static_cast<uint32_t>(a);
}

// The quotient, halves rounded away from zero.
constexpr int32_t fix16_div(int32_t a, int32_t b) {
    if (b == 0) return FIX16_OVERFLOW;
    const uint32_t divisor = fix16_magnitude(b);
    const uint64_t quotient = ((uint64_t{fix16_magnitude(a)} << 16) + divisor / 2) / divisor;
    if (quotient > INT32_MAX) return FIX16_OVERFLOW;
    const int32_t magnitude = static_cast<int32_t>(quotient);
    return (a ^ b) < 0 ? -magnitude : magnitude;
}

// The square root, rounded; of a negative number it is minus the root of the magnitude.
int32_t fix16_sqrt(int32_t a);

// One battle number. Sums wrap round like the processor's own; products and quotients are those above.
class Fix16 {
public:
    Fix16() = default;  // uninitialised, like an int
    constexpr Fix16(int whole) : value(static_cast<int32_t>(static_cast<uint32_t>(whole) << 16)) {}
    constexpr Fix16(double decimal) : value(rawOf(decimal)) {}
    constexpr Fix16(float decimal) : value(rawOf(decimal)) {}

    static constexpr Fix16 fromRaw(int32_t raw) {
        Fix16 number{0};
        number.value = raw;
        return number;
    }
    // A setting in thousandths, cut towards zero.
    static constexpr Fix16 fromPerMille(int setting) { return Fix16(setting) / 1000; }

    constexpr int32_t raw() const { return value; }
    // To the nearest whole number, halves away from zero.
    constexpr int toInt() const {
        const uint32_t bits = static_cast<uint32_t>(value);
        return static_cast<int32_t>(value >= 0 ? bits + 0x8000 : bits - 0x8000) / 65536;
    }
    constexpr float toFloat() const {
        return static_cast<float>(value) * (1.0f / 65536.0f);
    }  // to show, never to compute

    constexpr Fix16 operator-() const { return fromRaw(static_cast<int32_t>(0u - static_cast<uint32_t>(value))); }
    constexpr Fix16& operator+=(Fix16 b) { return *this = *this + b; }
    constexpr Fix16& operator-=(Fix16 b) { return *this = *this - b; }
    constexpr Fix16& operator*=(Fix16 b) { return *this = *this * b; }
    constexpr Fix16& operator/=(Fix16 b) { return *this = *this / b; }

    friend constexpr Fix16 operator+(Fix16 a, Fix16 b) {
        return fromRaw(static_cast<int32_t>(static_cast<uint32_t>(a.value) + static_cast<uint32_t>(b.value)));
    }
    friend constexpr Fix16 operator-(Fix16 a, Fix16 b) {
        return fromRaw(static_cast<int32_t>(static_cast<uint32_t>(a.value) - static_cast<uint32_t>(b.value)));
    }
    friend constexpr Fix16 operator*(Fix16 a, Fix16 b) { return fromRaw(fix16_mul(a.value, b.value)); }
    friend constexpr Fix16 operator/(Fix16 a, Fix16 b) { return fromRaw(fix16_div(a.value, b.value)); }
    // By a whole number the raw value is divided and cut towards zero, not rounded.
    friend constexpr Fix16 operator/(Fix16 a, int b) {
        return fromRaw(b == -1 ? (-a).value : a.value / b);  // the smallest value has no positive twin
    }
    friend constexpr Fix16 operator/(Fix16 a, float b) { return a / Fix16(b); }
    friend constexpr Fix16 operator/(Fix16 a, double b) { return a / Fix16(b); }

    friend constexpr bool operator==(Fix16 a, Fix16 b) { return a.value == b.value; }
    friend constexpr bool operator!=(Fix16 a, Fix16 b) { return a.value != b.value; }
    friend constexpr bool operator<(Fix16 a, Fix16 b) { return a.value < b.value; }
    friend constexpr bool operator>(Fix16 a, Fix16 b) { return a.value > b.value; }
    friend constexpr bool operator<=(Fix16 a, Fix16 b) { return a.value <= b.value; }
    friend constexpr bool operator>=(Fix16 a, Fix16 b) { return a.value >= b.value; }

    // As a float in the stream's own notation: raw 6554 is 0.100006.
    friend std::ostream& operator<<(std::ostream& out, Fix16 number);

private:
    static constexpr int32_t rawOf(double decimal) {
        const double scaled = decimal * 65536.0;
        if (!(scaled > -2147483648.0)) return scaled != scaled ? 0 : INT32_MIN;
        if (scaled >= 2147483647.0) return INT32_MAX;
        return static_cast<int32_t>(scaled + (scaled >= 0 ? 0.5 : -0.5));
    }

    int32_t value;
};

constexpr Fix16 abs(Fix16 a) { return a.raw() < 0 ? -a : a; }
inline Fix16 sqrt(Fix16 a) { return Fix16::fromRaw(fix16_sqrt(a.raw())); }
inline Fix16 sin(Fix16 radians) { return Fix16::fromRaw(fix16_sin(radians.raw())); }
inline Fix16 cos(Fix16 radians) { return Fix16::fromRaw(fix16_cos(radians.raw())); }
inline Fix16 atan2(Fix16 y, Fix16 x) { return Fix16::fromRaw(fix16_atan2(y.raw(), x.raw())); }

// The side of one cell of the grid, in the units of positions and lengths.
constexpr Fix16 BATTLE_CELL_SIZE{1};
