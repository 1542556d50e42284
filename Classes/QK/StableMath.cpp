/*
 * Computes roots, logarithms and trigonometry with fixed sequences of basic arithmetic, helped by
 * a few calls such as fmod and sqrt. Sine and cosine first fold any angle into 0 to pi/4 and then
 * add a short Taylor series; the inverse functions use fitted polynomials. The order of operations
 * and the places where double is rounded to float decide the last bits of each result, so
 * regrouping an expression or changing a literal's type changes what callers get.
 */
#include "QK/StableMath.h"

#include <cmath>
#include <cstdint>
#include <cstring>

namespace {

constexpr double twoPi = 6.283185307179586;
constexpr double pi = 3.141592653589793;
constexpr double halfPi = 1.5707963267948966;
constexpr double quarterPi = 0.7853981633974483;

double positiveRemainder(double x) {
    const double rest = std::fmod(x, twoPi);
    // fmod keeps the sign of x, so -1 becomes 5.283. A tiny negative x may round up to 2 pi
    // itself, which both reductions still fold to 0.
    return rest < 0 ? rest + twoPi : rest;
}

// cos 2y from cos y: the series converges better at half the angle.
double doubledAngle(double c) { return c * (c + c) + -1.0; }

// Each term is made from the one before, up to v^9. For v up to pi/4 the first term left out is
// below 2e-9.
double sine10(double v) {
    const double square = v * v;
    const double v3 = v * (square / -6.0);
    const double v5 = v3 * (square / -20.0);
    const double v7 = v5 * (square / -42.0);
    const double v9 = v7 * (square / -72.0);
    return ((((v + 0.0) + v3) + v5) + v7) + v9;
}

// Sums the series up to y^10 at half the angle, then goes back to the full angle with cos 2y =
// 2c^2 - 1.
double cosine10(double angle) {
    const double y = angle * 0.5;
    const double square = y * y;
    const double y2 = y * (y * -0.5);
    const double y4 = y2 * (square / -12.0);
    const double y6 = y4 * (square / -30.0);
    const double y8 = y6 * (square / -56.0);
    const double y10 = y8 * (square / -90.0);
    return doubledAngle(((((y2 + 1.0) + y4) + y6) + y8) + y10);
}

// Adds the terms of a Taylor series, beginning with the given one of x^power: always one, and all up to the power n.
double sumOfSeries(double sum, double term, double power, double x, int n) {
    const double negativeSquare = -(x * x);
    do {
        // The power moves on before the test: starting from x with n = 5 it becomes 3, 5 and 7,
        // while the terms of x, x^3 and x^5 are added.
        power = power + 2.0;
        const double next = term * (negativeSquare / (power * (power - 1.0)));
        sum = sum + term;
        term = next;
    } while (power <= n);
    return sum;
}

// Both reductions end in one of two series: near 0 of their own kind, near pi/2 of the other.
template <class Sine, class Cosine>
double reducedSine(double x, Sine sineOf, Cosine cosineOf) {
    double angle = positiveRemainder(x);
    double sign = 1.0;
    if (!(angle < pi)) {
        sign = -1.0;
        angle = angle - pi;
    }
    // For x = 4 the angle is now 0.858 with sign -1. That is above pi/4, so the result is
    // -cos(0.712), or -0.757.
    if (angle > halfPi) angle = pi - angle;
    return sign * (angle <= quarterPi ? sineOf(angle) : cosineOf(halfPi - angle));
}

template <class Sine, class Cosine>
double reducedCosine(double x, Sine sineOf, Cosine cosineOf) {
    double angle = positiveRemainder(x);
    // Cosine is symmetric about pi, so this fold needs no change of sign, unlike the one in
    // reducedSine().
    if (!(angle < pi)) angle = twoPi - angle;
    double sign = 1.0;
    if (angle > halfPi) {
        sign = -1.0;
        angle = pi - angle;
    }
    return sign * (angle <= quarterPi ? cosineOf(angle) : sineOf(halfPi - angle));
}

// acos(a) / sqrt(1 - a) for 0 <= a <= 1. The sums are rounded from double, the products are not.
float arcPolynomial(float a) {
    float p = a * -0.0187293f;
    p = static_cast<float>(p + 0.074261);
    p = a * p;
    p = static_cast<float>(p + -0.2121144);
    p = a * p;
    return static_cast<float>(p + 1.5707288);
}

}  // namespace

double stable_fact(int n) {
    double result = 1.0;
    double factor = 1.0;
    for (int i = 0; i < n; ++i) {
        result = result * factor;
        factor = factor + 1.0;
    }
    return result;
}

// Meant for n of 0 or more: the loop does not run for anything lower, and the result is 1.
double stable_pow(double x, int n) {
    double result = 1.0;
    for (int i = 0; i < n; ++i) result = result * x;
    return result;
}

// The series takes x as it is, without folding, so a large x needs a large n. sine() and cose()
// pass at most pi/4.
double sin0___pi_x_0_5(double x, int n) { return sumOfSeries(0.0, x, 1.0, x, n); }

// Starts from 1 with the x^2 term in hand, so even n = 0 gives 1 - x^2/2.
double cos0___pi_x_0_5(double x, int n) { return sumOfSeries(1.0, (x * -0.5) * x, 2.0, x, n); }

// n is the highest power of the series; 10 gives the same terms as sine10() and cosine10().
double sine(double x, int n) {
    return reducedSine(
        x, [n](double v) { return sin0___pi_x_0_5(v, n); },
        [n](double v) { return doubledAngle(cos0___pi_x_0_5(v * 0.5, n)); });
}

double cose(double x, int n) {
    return reducedCosine(
        x, [n](double v) { return sin0___pi_x_0_5(v, n); },
        [n](double v) { return doubledAngle(cos0___pi_x_0_5(v * 0.5, n)); });
}

double stable_sin(double x) { return reducedSine(x, sine10, cosine10); }

double stable_cos(double x) { return reducedCosine(x, sine10, cosine10); }

float stable_sinf(float x) { return static_cast<float>(stable_sin(x)); }

float stable_cosf(float x) { return static_cast<float>(stable_cos(x)); }

float stable_tan(float x) { return static_cast<float>(stable_sinf(x) / stable_cos(x)); }

// The root is taken in float, so the result has only float precision although its type is double.
double stable_sqrt(double x) { return std::sqrt(static_cast<float>(x)); }

float stable_sqrtf(float x) {
    if (x <= 0) return 0.0f;
    const bool small = x < 1;
    // Numbers below 1 are handled through their reciprocal, and the root is inverted at the end.
    float a = small ? 1.0f / x : x;
    // Also the reciprocal of the smallest numbers is infinite: dividing it by 16 would never end.
    if (std::isinf(a)) return static_cast<float>(stable_sqrt(x));
    int divisions = 0;
    // Every division by 16 is made good by a factor of 4 on the root. 100 becomes 6.25, whose root
    // 2.5 gives 10.
    for (; a > 16; ++divisions) a = a * 0.0625f;
    // The first guess, a/4 + 1, is close enough between 1 and 16 for three Newton steps to reach
    // about float precision.
    float root = ((a * 0.5f) + 2.0f) * 0.5f;
    for (int i = 0; i < 3; ++i) root = (root + a / root) * 0.5f;
    for (; divisions > 0; --divisions) root = root * 4.0f;
    return small ? 1.0f / root : root;
}

// Expects a positive, normal x: the exponent bits give the whole part, and a parabola approximates
// the rest. It is exact at powers of two, up to rounding, and off by at most about 0.01 between
// them.
float fast_log2(float x) {
    uint32_t bits;
    std::memcpy(&bits, &x, sizeof bits);
    // The bias is 127, but the parabola runs from 1 to 2 instead of from 0 to 1, so one more is
    // taken off here. For 8 this gives 130 - 128 = 2, the parabola adds 1, and the result is 3.
    const int exponent = static_cast<int>((bits >> 23) & 0xFF) - 128;
    bits = (bits & 0x807FFFFFu) | 0x3F800000u;
    float mantissa;
    std::memcpy(&mantissa, &bits, sizeof mantissa);
    return ((((mantissa * -0.33333334f) + 2.0f) * mantissa) + -0.6666667f) + static_cast<float>(exponent);
}

double stable_log(double x) { return fast_log2(static_cast<float>(x)) * 0.6931472f; }

float stable_acos(float x) {
    const float a = std::fabs(x);
    const float negative = x < 0 ? 1.0f : 0.0f;
    float angle = std::sqrt(1.0f - a) * arcPolynomial(a);
    // Turns the angle negative for a negative x without a branch; the next line adds pi. For -0.5,
    // 1.047 becomes 2.094. Beyond 1 in size the root above gives NaN.
    angle = angle + (negative * -2.0f) * angle;
    return static_cast<float>(negative * 3.14159265358979 + angle);
}

float stable_asin(float x) {
    const float a = std::fabs(x);
    const float negative = x < 0 ? 1.0f : 0.0f;
    const double product = static_cast<double>(arcPolynomial(a)) * std::sqrt(1.0f - a);
    // asin(a) = pi/2 - acos(a); the sign of x is put back below.
    const float angle = static_cast<float>(1.570796326794895 - product);
    return angle + (negative * -2.0f) * angle;
}

float stable_atan2(float y, float x) {
    // Without this the division by high would give NaN.
    if (y == 0 && x == 0) return 0.0f;
    const float ax = std::fabs(x);
    const float ay = std::fabs(y);
    const float high = ax < ay ? ay : ax;
    const float low = ay < ax ? ay : ax;
    // Smaller over larger keeps t between 0 and 1, where the polynomial fits.
    const float t = low * (1.0f / high);
    const float z = t * t;
    float angle =
        t * (((((z * -0.01348047f + 0.057477314f) * z + -0.12123907f) * z + 0.19563593f) * z + -0.3329946f) * z +
             0.99999565f);
    // These steps undo the folding, and their order matters. For y = -2 and x = -1 the angle goes
    // from 0.464 to 1.107, then to 2.034 and at last to -2.034.
    if (ax < ay) angle = 1.5707964f - angle;
    if (x < 0) angle = 3.1415927f - angle;
    if (y < 0) angle = -angle;
    return angle;
}
