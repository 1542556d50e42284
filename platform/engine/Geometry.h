/*
 * Defines the value types that geometry and colour code passes around, with short operators inline
 * and the longer calculations only declared. The vector types build on dot: lengthSquared uses it
 * on the vector itself, and length takes the root. A flat AffineTransform can be widened to a
 * Mat4, and a Quaternion enters a Mat4 through rotate and comes out through decompose. Mind the
 * two styles: AffineTransform steps return a new value, while Mat4 steps change the matrix they
 * are called on.
 */
#pragma once

#include <cfloat>
#include <cstdint>
#include <vector>

namespace engine {

// Plain values for places, sizes, transforms and colours: 32-bit floats in points, y up, colours in bytes. == compares
// exactly; NaN is legal everywhere. All roots and trigonometry go through hooks().math.

struct Vec2 {
    float x = 0, y = 0;

    constexpr Vec2() = default;
    constexpr Vec2(float x, float y) : x(x), y(y) {}

    constexpr Vec2 operator+(const Vec2& v) const { return {x + v.x, y + v.y}; }
    constexpr Vec2 operator-(const Vec2& v) const { return {x - v.x, y - v.y}; }
    constexpr Vec2 operator-() const { return {-x, -y}; }
    constexpr Vec2 operator*(float s) const { return {x * s, y * s}; }
    // There is no test for zero, which gives infinities or NaN, so getNormalized checks the length
    // before it divides.
    constexpr Vec2 operator/(float s) const { return {x / s, y / s}; }
    // The sum is complete before it is assigned, so v may be this vector.
    Vec2& operator+=(const Vec2& v) { return *this = *this + v; }
    Vec2& operator-=(const Vec2& v) { return *this = *this - v; }
    Vec2& operator*=(float s) { return *this = *this * s; }
    constexpr bool operator==(const Vec2& v) const { return x == v.x && y == v.y; }
    constexpr bool operator!=(const Vec2& v) const { return !(*this == v); }
    // The default tolerance suits values around 1. From 2 upwards neighbouring floats lie further
    // apart than FLT_EPSILON, so there it accepts exact equality alone; pass a larger eps for
    // positions in points.
    bool fuzzyEquals(const Vec2& v, float eps = FLT_EPSILON) const;

    constexpr float dot(const Vec2& v) const { return x * v.x + y * v.y; }
    // Positive when v lies counter-clockwise of this vector, as for (1,0) and (0,1), which give 1;
    // zero when both are parallel.
    constexpr float cross(const Vec2& v) const { return x * v.y - y * v.x; }
    // Enough for comparing lengths without a root. Squares overflow early: a component of 1e20
    // gives 1e40, which is infinity in a float, and so is the length.
    constexpr float lengthSquared() const { return dot(*this); }
    float length() const;
    float distance(const Vec2& v) const { return (v - *this).length(); }
    void normalize();  // zero stays zero
    Vec2 getNormalized() const;
    // t is not limited to 0..1: from 10 to 20 with t = 1.5 gives -5 + 30 = 25.
    Vec2 lerp(const Vec2& to, float t) const { return *this * (1.f - t) + to * t; }
    float getAngle() const;                         // radians from the x axis, counter-clockwise
    void rotate(const Vec2& pivot, float radians);  // counter-clockwise
    static float angle(const Vec2& a, const Vec2& b);
};

struct Vec3 {
    float x = 0, y = 0, z = 0;

    constexpr Vec3() = default;
    constexpr Vec3(float x, float y, float z) : x(x), y(y), z(z) {}

    constexpr Vec3 operator+(const Vec3& v) const { return {x + v.x, y + v.y, z + v.z}; }
    constexpr Vec3 operator-(const Vec3& v) const { return {x - v.x, y - v.y, z - v.z}; }
    constexpr Vec3 operator-() const { return {-x, -y, -z}; }
    constexpr Vec3 operator*(float s) const { return {x * s, y * s, z * s}; }
    constexpr bool operator==(const Vec3& v) const { return x == v.x && y == v.y && z == v.z; }
    constexpr bool operator!=(const Vec3& v) const { return !(*this == v); }
    bool fuzzyEquals(const Vec3& v, float eps = FLT_EPSILON) const;

    constexpr float dot(const Vec3& v) const { return x * v.x + y * v.y + z * v.z; }
    // Returns nothing and overwrites this vector, unlike Vec2::cross. Swapping the operands flips
    // the sign of the result.
    void cross(const Vec3& v);  // in place: this x v, right-handed
    constexpr float lengthSquared() const { return dot(*this); }
    float length() const;
    float distance(const Vec3& v) const { return (v - *this).length(); }
    void normalize();  // zero stays zero
    Vec3 getNormalized() const;
    // Without a sign, from 0 to pi, so the order of a and b does not matter; Vec2::angle does have
    // one.
    static float angle(const Vec3& a, const Vec3& b);
};

// w counts like the other three in dot, length and distance, and nothing here divides by it.
struct Vec4 {
    float x = 0, y = 0, z = 0, w = 0;

    constexpr Vec4() = default;
    constexpr Vec4(float x, float y, float z, float w) : x(x), y(y), z(z), w(w) {}

    constexpr bool operator==(const Vec4& v) const { return x == v.x && y == v.y && z == v.z && w == v.w; }
    constexpr bool operator!=(const Vec4& v) const { return !(*this == v); }
    constexpr float dot(const Vec4& v) const { return x * v.x + y * v.y + z * v.z + w * v.w; }
    float length() const;
    float distance(const Vec4& v) const;
    void normalize();  // zero stays zero
    static float angle(const Vec4& a, const Vec4& b);
};

struct Size {
    float width = 0, height = 0;

    constexpr Size() = default;
    constexpr Size(float width, float height) : width(width), height(height) {}

    constexpr Size operator*(float s) const { return {width * s, height * s}; }
    constexpr Size operator/(float s) const { return {width / s, height / s}; }
    constexpr bool operator==(const Size& s) const { return width == s.width && height == s.height; }
    constexpr bool operator!=(const Size& s) const { return !(*this == s); }
    bool fuzzyEquals(const Size& s, float eps = FLT_EPSILON) const;
};

// Edges are derived from origin and size on each call. A negative size is kept as it is: x = 10
// with width -5 has getMaxX() = 5, and containsPoint then finds no point inside.
struct Rect {
    Vec2 origin;
    Size size;

    constexpr Rect() = default;
    constexpr Rect(const Vec2& origin, const Size& size) : origin(origin), size(size) {}
    constexpr Rect(float x, float y, float width, float height) : origin(x, y), size(width, height) {}

    constexpr float getMinX() const { return origin.x; }
    constexpr float getMidX() const { return origin.x + size.width / 2; }
    constexpr float getMaxX() const { return origin.x + size.width; }
    constexpr float getMinY() const { return origin.y; }
    constexpr float getMidY() const { return origin.y + size.height / 2; }
    constexpr float getMaxY() const { return origin.y + size.height; }
    constexpr bool operator==(const Rect& r) const { return origin == r.origin && size == r.size; }
    constexpr bool operator!=(const Rect& r) const { return !(*this == r); }
    bool fuzzyEquals(const Rect& r, float eps = FLT_EPSILON) const;

    bool containsPoint(const Vec2& p) const;   // edges included; false for NaN
    bool intersectsRect(const Rect& r) const;  // touching counts
};

// (x, y) becomes (a x + c y + tx, b x + d y + ty).
struct AffineTransform {
    // The default is the identity. (a, b) is where the x axis goes, (c, d) where the y axis goes,
    // and (tx, ty) where the origin goes.
    float a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;

    // Each of these happens before what the transform did so far.
    AffineTransform translate(float x, float y) const;
    AffineTransform scale(float x, float y) const;
    AffineTransform rotate(float radians) const;

    Vec2 apply(const Vec2& p) const { return {a * p.x + c * p.y + tx, b * p.x + d * p.y + ty}; }
    Rect apply(const Rect& r) const;  // the bounding box of the result
    bool operator==(const AffineTransform& t) const {
        return a == t.a && b == t.b && c == t.c && d == t.d && tx == t.tx && ty == t.ty;
    }
    bool operator!=(const AffineTransform& t) const { return !(*this == t); }
};

// A rotation needs length 1, which the default (0, 0, 0, 1), no rotation, has. The four-number
// constructor does not normalise, so call normalize() after filling in values of another length.
struct Quaternion {
    float x = 0, y = 0, z = 0, w = 1;

    constexpr Quaternion() = default;
    constexpr Quaternion(float x, float y, float z, float w) : x(x), y(y), z(z), w(w) {}
    Quaternion(const Vec3& axis, float radians);

    // Compares numbers, not rotations: q and -q turn things alike but are unequal.
    bool operator==(const Quaternion& q) const { return x == q.x && y == q.y && z == q.z && w == q.w; }
    bool operator!=(const Quaternion& q) const { return !(*this == q); }
    void normalize();                                                           // zero stays zero
    static Quaternion lerp(const Quaternion& a, const Quaternion& b, float t);  // not normalised
    static Quaternion slerp(const Quaternion& a, const Quaternion& b, float t);
};

// Column-major: m[12], m[13], m[14] are the translation.
struct Mat4 {
    // Row r of column c is m[c * 4 + r]. The default is the identity, so a function that sets a
    // few entries inherits ones on the diagonal.
    alignas(16) float m[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

    Mat4() = default;
    // The flat axes fill columns 0 and 1 and the shift fills column 3, while z passes through
    // unchanged. Both types then move a Vec2 alike.
    explicit Mat4(const AffineTransform& t) : m{t.a, t.b, 0, 0, t.c, t.d, 0, 0, 0, 0, 1, 0, t.tx, t.ty, 0, 1} {}

    static Mat4 zero();
    static Mat4 orthographic(float left, float right, float bottom, float top, float zNear, float zFar);
    static Mat4 perspective(float fieldOfViewDegrees, float aspectRatio, float zNear, float zFar);

    // These multiply this matrix on the right: the new step happens first.
    void translate(const Vec3& v);
    void scale(const Vec3& v);
    void rotate(const Quaternion& q);
    void rotate(const Vec3& axis, float radians);

    Mat4 operator*(const Mat4& right) const;
    Vec4 operator*(const Vec4& v) const;
    // Leaves out m[3], m[7] and m[15], so there is no division by w and a perspective matrix does
    // not foreshorten here.
    Vec2 apply(const Vec2& p) const {  // of the plane z = 0
        return {m[0] * p.x + m[4] * p.y + m[12], m[1] * p.x + m[5] * p.y + m[13]};
    }
    Rect apply(const Rect& r) const;  // the bounding box of the result

    bool inverse(Mat4* out) const;  // singular: false, and all of out is NaN
    void decompose(Vec3* scale, Quaternion* rotation, Vec3* translation) const;

    bool operator==(const Mat4& o) const;
    bool operator!=(const Mat4& o) const { return !(*this == o); }
};

struct Color3 {
    uint8_t r = 0, g = 0, b = 0;

    constexpr Color3() = default;
    constexpr Color3(uint8_t r, uint8_t g, uint8_t b) : r(r), g(g), b(b) {}
    constexpr bool operator==(const Color3& c) const { return r == c.r && g == c.g && b == c.b; }
    constexpr bool operator!=(const Color3& c) const { return !(*this == c); }
};

// The default is black and fully transparent, while a colour made from a Color3 is opaque unless
// told otherwise.
struct Color4 {
    uint8_t r = 0, g = 0, b = 0, a = 0;

    constexpr Color4() = default;
    constexpr Color4(uint8_t r, uint8_t g, uint8_t b, uint8_t a) : r(r), g(g), b(b), a(a) {}
    constexpr explicit Color4(const Color3& c, uint8_t a = 255) : r(c.r), g(c.g), b(c.b), a(a) {}
    constexpr bool operator==(const Color4& c) const { return r == c.r && g == c.g && b == c.b && a == c.a; }
    constexpr bool operator!=(const Color4& c) const { return !(*this == c); }
};

struct Color4F {
    float r = 0, g = 0, b = 0, a = 0;  // 0 to 1

    constexpr Color4F() = default;
    constexpr Color4F(float r, float g, float b, float a) : r(r), g(g), b(b), a(a) {}
    // Dividing by 255.f keeps the fraction that whole-number division would drop: 128 becomes
    // about 0.502 and 255 exactly 1.
    constexpr explicit Color4F(const Color4& c) : r(c.r / 255.f), g(c.g / 255.f), b(c.b / 255.f), a(c.a / 255.f) {}
};

// The control points of a curve. An index beyond an end reads the point at that end.
class PointArray {
public:
    PointArray() = default;
    PointArray(std::initializer_list<Vec2> points) : points(points) {}

    void add(const Vec2& point) { points.push_back(point); }
    // Signed on purpose of the arithmetic in at(): size() - 1 is -1 for no points, where an
    // unsigned size would wrap to a huge number.
    int size() const { return static_cast<int>(points.size()); }
    Vec2 at(int index) const;  // (0,0) when there are no points

private:
    std::vector<Vec2> points;
};

}  // namespace engine
