/*
 * Paints small pictures in memory and registers them as sprite frames. A Shape gives a point's
 * signed distance to an edge, below zero inside, so shapes combine by minimum and maximum. begin()
 * opens a piece, fill() and draw() paint into the latest one, and finish() makes a texture of all;
 * painting needs a begin() first.
 */
#include "gallery/Painter.h"

#include <algorithm>
#include <cmath>

using namespace engine;

Shape circle(const Vec2& centre, float radius) {
    return [=](const Vec2& p) { return p.distance(centre) - radius; };
}

// The box is shrunk by the roundness and the distance then lowered by it, which rounds the
// corners. For a 20 x 10 box with roundness 2 the middle gives -3 - 2 = -5, the way to the nearest
// side.
Shape box(const Rect& area, float roundness) {
    return [=](const Vec2& p) {
        const float x = std::abs(p.x - area.getMidX()) - area.size.width / 2 + roundness;
        const float y = std::abs(p.y - area.getMidY()) - area.size.height / 2 + roundness;
        return std::min(std::max(x, y), 0.f) + Vec2(std::max(x, 0.f), std::max(y, 0.f)).length() - roundness;
    };
}

// The ends must differ, since their squared distance is a divisor. Clamping the part makes the
// ends round.
Shape line(const Vec2& from, const Vec2& to, float width) {
    return [=](const Vec2& p) {
        const Vec2 way = to - from;
        const float part = std::clamp((p - from).dot(way) / way.lengthSquared(), 0.f, 1.f);
        return p.distance(from + way * part) - width / 2;
    };
}

Shape star(const Vec2& centre, float radius, float innerRadius) {
    return [=](const Vec2& p) {
        constexpr float sector = 3.14159265f / 5;  // between a point and the notch beside it
        const Vec2 v = p - centre;
        // Folds all ten half points onto one, between 0 and 36 degrees, measured from straight up
        // as y goes down.
        const float angle = std::abs(std::remainder(std::atan2(v.x, -v.y), 2 * sector));
        const Vec2 place = Vec2(std::cos(angle), std::sin(angle)) * v.length();
        const Vec2 point(radius, 0), notch = Vec2(std::cos(sector), std::sin(sector)) * innerRadius;
        // Distance to the line from point to notch; the sign is turned so that the inside is
        // negative.
        return (notch - point).getNormalized().cross(place - point) * -1;
    };
}

Shape operator|(const Shape& a, const Shape& b) {
    return [=](const Vec2& p) { return std::min(a(p), b(p)); };
}

Shape operator-(const Shape& a, const Shape& b) {
    return [=](const Vec2& p) { return std::max(a(p), -b(p)); };
}

Painter::Painter(int width, int height)
    : width(width), height(height), pixels(static_cast<size_t>(width) * static_cast<size_t>(height) * 4) {}

void Painter::begin(const std::string& name, const Rect& piece, bool lying) { pieces.push_back({name, piece, lying}); }

void Painter::fill(const Shape& shape, const Color4& color) {
    const auto& [name, area, lying] = pieces.back();
    const int left = static_cast<int>(area.origin.x), top = static_cast<int>(area.origin.y);
    const int across = static_cast<int>(area.size.width), down = static_cast<int>(area.size.height);
    for (int y = 0; y < down; ++y) {
        for (int x = 0; x < across; ++x) {
            const float distance = shape({static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f});
            // Softens the edge over one pixel: a centre right on it is half covered, one 0.25
            // outside a quarter.
            const float alpha = std::clamp(0.5f - distance, 0.f, 1.f) * static_cast<float>(color.a) / 255;
            if (alpha == 0) continue;
            // Lying pieces are turned clockwise, their top to the right: in the candle, (10, 4)
            // lands in column 159, row 10.
            const int column = lying ? left + down - 1 - y : left + x, row = lying ? top + x : top + y;
            uint8_t* pixel = &pixels[static_cast<size_t>(row * width + column) * 4];
            // Alpha is blended like a colour of 255, so the pixels hold premultiplied values:
            // half-covered white on an empty pixel gives 128 four times.
            for (const uint8_t part : {color.r, color.g, color.b, uint8_t{255}}) {
                *pixel = static_cast<uint8_t>(std::lround(part * alpha + *pixel * (1 - alpha)));
                ++pixel;
            }
        }
    }
}

void Painter::draw(const Shape& shape, const Color4& color) {
    // Subtracting 2 widens the shape by two pixels all round. This goes first, so the colour
    // leaves just the rim dark; shapes need that much room inside their piece.
    fill([&](const Vec2& p) { return shape(p) - 2; }, {38, 32, 48, 255});
    fill(shape, color);
}

void Painter::finish() {
    const auto texture = RefPtr<Texture>::adopt(new Texture);
    texture->initWithPixels(pixels.data(), width, height, true);
    for (const Piece& piece : pieces) {
        SpriteFrame* frame = SpriteFrame::create(texture, piece.area, piece.lying, {}, piece.area.size);
        SpriteFrameCache::getInstance()->addSpriteFrame(frame, piece.name);
    }
}
