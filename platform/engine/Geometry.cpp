/*
 * Computes the parts of the geometry types that need roots, trigonometry or longer formulas. Those
 * functions are reached through hooks().math, so results follow whatever is installed there. Both
 * transform types share one template for rectangles, which asks them for the four moved corners.
 * An axis rotation becomes a Quaternion first and then a Mat4, and each matrix step is multiplied
 * on the right. Zero lengths are tested before dividing.
 */
#include "engine/Geometry.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/Hooks.h"

namespace engine {

namespace {

// The tolerance is absolute, not relative to the size of the numbers. A NaN difference, also from
// two equal infinities, gives false.
bool near(float a, float b, float eps) { return std::abs(a - b) <= eps; }

float root(float value) { return static_cast<float>(hooks().math.sqrt(value)); }

// Between vectors given their product and their lengths.
float angleOf(float dot, float lengths) {
    // Rounding can lift the quotient of parallel vectors slightly above 1, where acos is NaN, so
    // it is clamped first. A zero length counts as an angle of 0.
    return lengths == 0 ? 0 : hooks().math.acos(std::max(-1.f, std::min(1.f, dot / lengths)));
}

// A rotation can make any corner the extreme one, so all four are moved. A quarter turn of a 2 x 1
// box at (0,0) gives x from -1 to 0 and y from 0 to 2.
template <class Transform>
Rect boundingBox(const Transform& transform, const Rect& r) {
    const Vec2 a = transform.apply(r.origin);
    const Vec2 b = transform.apply(Vec2(r.getMaxX(), r.getMinY()));
    const Vec2 c = transform.apply(Vec2(r.getMinX(), r.getMaxY()));
    const Vec2 d = transform.apply(Vec2(r.getMaxX(), r.getMaxY()));
    const float left = std::min({a.x, b.x, c.x, d.x});
    const float bottom = std::min({a.y, b.y, c.y, d.y});
    return {left, bottom, std::max({a.x, b.x, c.x, d.x}) - left, std::max({a.y, b.y, c.y, d.y}) - bottom};
}

}  // namespace

bool Vec2::fuzzyEquals(const Vec2& v, float eps) const { return near(x, v.x, eps) && near(y, v.y, eps); }
float Vec2::length() const { return root(lengthSquared()); }
void Vec2::normalize() { *this = getNormalized(); }
Vec2 Vec2::getNormalized() const {
    const float size = length();
    return size == 0 ? *this : *this / size;
}
float Vec2::getAngle() const { return hooks().math.atan2(y, x); }
void Vec2::rotate(const Vec2& pivot, float radians) {
    const float sine = hooks().math.sinf(radians), cosine = hooks().math.cosf(radians);
    // The arm is kept because both new coordinates need the old ones. (2,1) turned a quarter about
    // (1,1) has the arm (1,0), which becomes (0,1), and ends at (1,2).
    const Vec2 arm = *this - pivot;
    *this = pivot + Vec2(arm.x * cosine - arm.y * sine, arm.x * sine + arm.y * cosine);
}
// Signed, from a to b: (1,0) to (0,1) has cross 1 and dot 0, a positive quarter turn, and the
// swapped pair gives the negative. The lengths need not be 1.
float Vec2::angle(const Vec2& a, const Vec2& b) { return hooks().math.atan2(a.cross(b), a.dot(b)); }

bool Vec3::fuzzyEquals(const Vec3& v, float eps) const {
    return near(x, v.x, eps) && near(y, v.y, eps) && near(z, v.z, eps);
}
// The braces build the whole result before the assignment, so no component is read after it has
// changed.
void Vec3::cross(const Vec3& v) { *this = {y * v.z - z * v.y, z * v.x - x * v.z, x * v.y - y * v.x}; }
float Vec3::length() const { return root(lengthSquared()); }
void Vec3::normalize() { *this = getNormalized(); }
Vec3 Vec3::getNormalized() const {
    const float size = length();
    return size == 0 ? *this : *this * (1 / size);
}
float Vec3::angle(const Vec3& a, const Vec3& b) { return angleOf(a.dot(b), a.length() * b.length()); }

float Vec4::length() const { return root(dot(*this)); }
float Vec4::distance(const Vec4& v) const { return Vec4(v.x - x, v.y - y, v.z - z, v.w - w).length(); }
void Vec4::normalize() {
    const float size = length();
    if (size != 0) *this = {x / size, y / size, z / size, w / size};
}
float Vec4::angle(const Vec4& a, const Vec4& b) { return angleOf(a.dot(b), a.length() * b.length()); }

bool Size::fuzzyEquals(const Size& s, float eps) const {
    return near(width, s.width, eps) && near(height, s.height, eps);
}

bool Rect::fuzzyEquals(const Rect& r, float eps) const {
    return origin.fuzzyEquals(r.origin, eps) && size.fuzzyEquals(r.size, eps);
}
bool Rect::containsPoint(const Vec2& p) const {
    return p.x >= getMinX() && p.x <= getMaxX() && p.y >= getMinY() && p.y <= getMaxY();
}
bool Rect::intersectsRect(const Rect& r) const {
    // Boxes are apart if one ends before the other starts on either axis. For x from 0 to 10 and
    // from 10 to 20, 10 < 10 fails, so they touch.
    return !(getMaxX() < r.getMinX() || r.getMaxX() < getMinX() || getMaxY() < r.getMinY() || r.getMaxY() < getMinY());
}

AffineTransform AffineTransform::translate(float x, float y) const {
    // The step goes through the axes as they stand: after scale(2, 2), translate(3, 0) adds 2 * 3
    // = 6 to tx.
    return {a, b, c, d, tx + a * x + c * y, ty + b * x + d * y};
}
AffineTransform AffineTransform::scale(float x, float y) const { return {a * x, b * x, c * y, d * y, tx, ty}; }
AffineTransform AffineTransform::rotate(float radians) const {
    const float sine = hooks().math.sinf(radians), cosine = hooks().math.cosf(radians);
    return {a * cosine + c * sine, b * cosine + d * sine, c * cosine - a * sine, d * cosine - b * sine, tx, ty};
}
Rect AffineTransform::apply(const Rect& r) const { return boundingBox(*this, r); }

// Holds the sine and cosine of half the angle: a quarter turn about z gives z = w = 0.7071, from
// which Mat4::rotate gets m[1] = 1. A zero axis leaves x, y and z at 0, which Mat4::rotate turns
// into no rotation.
Quaternion::Quaternion(const Vec3& axis, float radians) {
    const Vec3 unit = axis.getNormalized();
    const float sine = hooks().math.sinf(radians * 0.5f);
    *this = {unit.x * sine, unit.y * sine, unit.z * sine, hooks().math.cosf(radians * 0.5f)};
}
void Quaternion::normalize() {
    const float size = root(x * x + y * y + z * z + w * w);
    if (size != 0) *this = {x / size, y / size, z / size, w / size};
}
Quaternion Quaternion::lerp(const Quaternion& a, const Quaternion& b, float t) {
    const float s = 1 - t;
    return {a.x * s + b.x * t, a.y * s + b.y * t, a.z * s + b.z * t, a.w * s + b.w * t};
}
Quaternion Quaternion::slerp(const Quaternion& a, const Quaternion& b, float t) {
    // q and -q are the same rotation: take the shorter way.
    const float cosine = a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
    const Quaternion to = cosine < 0 ? Quaternion(-b.x, -b.y, -b.z, -b.w) : b;
    // The absolute value matches the flipped b, so the angle is at most a quarter turn. The limit
    // of 1 keeps rounding from giving acos a NaN.
    const float angle = hooks().math.acos(std::min(1.f, std::abs(cosine)));
    const float sine = hooks().math.sinf(angle);
    // Written as a negation so that a NaN sine also lands here.
    if (!(sine > 1e-4f)) {  // almost equal: the division would lose all digits
        Quaternion result = lerp(a, to, t);
        result.normalize();
        return result;
    }
    // For unit quaternions 60 degrees apart and t = 0.5, both weights are 0.5 / 0.866 = 0.577,
    // which keeps the length at 1 where a plain average would shorten it.
    const float ka = hooks().math.sinf((1 - t) * angle) / sine, kb = hooks().math.sinf(t * angle) / sine;
    return {a.x * ka + to.x * kb, a.y * ka + to.y * kb, a.z * ka + to.z * kb, a.w * ka + to.w * kb};
}

Mat4 Mat4::zero() {
    Mat4 result;
    std::fill_n(result.m, 16, 0.f);
    return result;
}

Mat4 Mat4::orthographic(float left, float right, float bottom, float top, float zNear, float zFar) {
    Mat4 result;
    // With left 0 and right 800, m[0] is 0.0025 and m[12] is -1, so x = 0 maps to -1 and 800 to 1.
    // Opposite bounds must differ, or this divides by zero.
    result.m[0] = 2 / (right - left);
    result.m[5] = 2 / (top - bottom);
    result.m[10] = 2 / (zNear - zFar);
    result.m[12] = (left + right) / (left - right);
    result.m[13] = (top + bottom) / (bottom - top);
    result.m[14] = (zNear + zFar) / (zNear - zFar);
    return result;
}

Mat4 Mat4::perspective(float fieldOfViewDegrees, float aspectRatio, float zNear, float zFar) {
    const float factor = 1 / hooks().math.tan(fieldOfViewDegrees * 0.5f * 0.017453292f);
    // Starts from zero, not the identity, because m[15] has to be 0: together with m[11] = -1 that
    // makes the resulting w equal to -z. A field of 90 degrees gives the factor 1 / tan(45
    // degrees) = 1.
    Mat4 result = zero();
    result.m[0] = factor / aspectRatio;
    result.m[5] = factor;
    result.m[10] = (zFar + zNear) / (zNear - zFar);
    result.m[11] = -1;
    result.m[14] = 2 * zFar * zNear / (zNear - zFar);
    return result;
}

void Mat4::translate(const Vec3& v) {
    // Reads columns 0 to 2 and writes column 3, so it can work in place. Row 3 is included, which
    // a projection needs.
    for (int i = 0; i < 4; ++i) m[12 + i] += m[i] * v.x + m[4 + i] * v.y + m[8 + i] * v.z;
}

void Mat4::scale(const Vec3& v) {
    for (int i = 0; i < 4; ++i) {
        m[i] *= v.x;
        m[4 + i] *= v.y;
        m[8 + i] *= v.z;
    }
}

void Mat4::rotate(const Quaternion& q) {
    // The formulas expect a quaternion of length 1. Entries not set below keep their identity
    // values, so r has no translation.
    Mat4 r;
    r.m[0] = 1 - 2 * (q.y * q.y + q.z * q.z);
    r.m[1] = 2 * (q.x * q.y + q.w * q.z);
    r.m[2] = 2 * (q.x * q.z - q.w * q.y);
    r.m[4] = 2 * (q.x * q.y - q.w * q.z);
    r.m[5] = 1 - 2 * (q.x * q.x + q.z * q.z);
    r.m[6] = 2 * (q.y * q.z + q.w * q.x);
    r.m[8] = 2 * (q.x * q.z + q.w * q.y);
    r.m[9] = 2 * (q.y * q.z - q.w * q.x);
    r.m[10] = 1 - 2 * (q.x * q.x + q.y * q.y);
    *this = *this * r;
}

void Mat4::rotate(const Vec3& axis, float radians) { rotate(Quaternion(axis, radians)); }

Mat4 Mat4::operator*(const Mat4& right) const {
    Mat4 result;
    for (int column = 0; column < 16; column += 4) {
        const float* r = right.m + column;
        for (int i = 0; i < 4; ++i) {
            // Row i of this matrix times one column of right. The separate result lets rotate()
            // assign the product back to *this.
            result.m[column + i] = m[i] * r[0] + m[4 + i] * r[1] + m[8 + i] * r[2] + m[12 + i] * r[3];
        }
    }
    return result;
}

Vec4 Mat4::operator*(const Vec4& v) const {
    float out[4];
    for (int i = 0; i < 4; ++i) out[i] = m[i] * v.x + m[4 + i] * v.y + m[8 + i] * v.z + m[12 + i] * v.w;
    return {out[0], out[1], out[2], out[3]};
}

Rect Mat4::apply(const Rect& r) const { return boundingBox(*this, r); }

bool Mat4::inverse(Mat4* out) const {
    // The 2 x 2 minors of the left and of the right half, in doubles: small scales must not count as singular.
    const auto minor = [this](int columnA, int columnB, int rowA, int rowB) {
        return static_cast<double>(m[columnA * 4 + rowA]) * m[columnB * 4 + rowB] -
               static_cast<double>(m[columnA * 4 + rowB]) * m[columnB * 4 + rowA];
    };
    const double a0 = minor(0, 1, 0, 1), a1 = minor(0, 1, 0, 2), a2 = minor(0, 1, 0, 3);
    const double a3 = minor(0, 1, 1, 2), a4 = minor(0, 1, 1, 3), a5 = minor(0, 1, 2, 3);
    const double b0 = minor(2, 3, 0, 1), b1 = minor(2, 3, 0, 2), b2 = minor(2, 3, 0, 3);
    const double b3 = minor(2, 3, 1, 2), b4 = minor(2, 3, 1, 3), b5 = minor(2, 3, 2, 3);
    // A scale of 1e-16 on three axes gives 1e-48 here, which a float would round to 0 and a double
    // still holds.
    const double determinant = a0 * b5 - a1 * b4 + a2 * b3 + a3 * b2 - a4 * b1 + a5 * b0;
    // There is no threshold: an exact zero is singular, and so is a NaN or infinite determinant.
    if (determinant == 0 || !std::isfinite(determinant)) {
        std::fill_n(out->m, 16, std::numeric_limits<float>::quiet_NaN());
        return false;
    }
    // Worked out in full before out is written, so out may point to this matrix.
    const double adjugate[16] = {m[5] * b5 - m[6] * b4 + m[7] * b3,     -m[1] * b5 + m[2] * b4 - m[3] * b3,
                                 m[13] * a5 - m[14] * a4 + m[15] * a3,  -m[9] * a5 + m[10] * a4 - m[11] * a3,
                                 -m[4] * b5 + m[6] * b2 - m[7] * b1,    m[0] * b5 - m[2] * b2 + m[3] * b1,
                                 -m[12] * a5 + m[14] * a2 - m[15] * a1, m[8] * a5 - m[10] * a2 + m[11] * a1,
                                 m[4] * b4 - m[5] * b2 + m[7] * b0,     -m[0] * b4 + m[1] * b2 - m[3] * b0,
                                 m[12] * a4 - m[13] * a2 + m[15] * a0,  -m[8] * a4 + m[9] * a2 - m[11] * a0,
                                 -m[4] * b3 + m[5] * b1 - m[6] * b0,    m[0] * b3 - m[1] * b1 + m[2] * b0,
                                 -m[12] * a3 + m[13] * a1 - m[14] * a0, m[8] * a3 - m[9] * a1 + m[10] * a0};
    for (int i = 0; i < 16; ++i) out->m[i] = static_cast<float>(adjugate[i] / determinant);
    return true;
}

// Each pointer may be null. For a flat matrix scale and translation are still written, while the
// rotation keeps its old value.
void Mat4::decompose(Vec3* scale, Quaternion* rotation, Vec3* translation) const {
    if (translation) *translation = {m[12], m[13], m[14]};
    Vec3 x(m[0], m[1], m[2]), y(m[4], m[5], m[6]), z(m[8], m[9], m[10]);
    Vec3 sizes(x.length(), y.length(), z.length());
    Vec3 normal = x;
    normal.cross(y);
    // The z size takes the sign whichever axis was mirrored: a scale of (-1,1,1) comes back as
    // (1,1,-1) with a half turn about y.
    if (normal.dot(z) < 0) sizes.z = -sizes.z;  // mirrored
    if (scale) *scale = sizes;
    if (!rotation || sizes.x == 0 || sizes.y == 0 || sizes.z == 0) return;  // flat: no rotation to tell

    x = x * (1 / sizes.x);
    y = y * (1 / sizes.y);
    z = z * (1 / sizes.z);
    // From the largest of the four, so that the root is never of a small number.
    const float trace = x.x + y.y + z.z;
    if (trace > 0) {
        // In each branch s is four times the largest component. The identity has the trace 3, so s
        // is root(4) * 2 = 4 and w is 1.
        const float s = root(trace + 1) * 2;
        *rotation = {(y.z - z.y) / s, (z.x - x.z) / s, (x.y - y.x) / s, s / 4};
    } else if (x.x > y.y && x.x > z.z) {
        const float s = root(1 + x.x - y.y - z.z) * 2;
        *rotation = {s / 4, (y.x + x.y) / s, (z.x + x.z) / s, (y.z - z.y) / s};
    } else if (y.y > z.z) {
        const float s = root(1 + y.y - x.x - z.z) * 2;
        *rotation = {(y.x + x.y) / s, s / 4, (z.y + y.z) / s, (z.x - x.z) / s};
    } else {
        const float s = root(1 + z.z - x.x - y.y) * 2;
        *rotation = {(z.x + x.z) / s, (z.y + y.z) / s, s / 4, (x.y - y.x) / s};
    }
}

bool Mat4::operator==(const Mat4& o) const { return std::equal(m, m + 16, o.m); }

Vec2 PointArray::at(int index) const {
    if (points.empty()) return {};
    // With three points, index -1 reads the first and index 7 the last.
    return points[static_cast<size_t>(std::max(0, std::min(index, size() - 1)))];
}

}  // namespace engine
