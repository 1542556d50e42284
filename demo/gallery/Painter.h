#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/Sprite.h"

// Shapes: how far a point lies from the edge, in pixels; below 0 inside. y down.
using Shape = std::function<float(const engine::Vec2&)>;

Shape circle(const engine::Vec2& centre, float radius);
Shape box(const engine::Rect& area, float roundness);
Shape line(const engine::Vec2& from, const engine::Vec2& to, float width);
Shape star(const engine::Vec2& centre, float radius, float innerRadius);  // with five points
Shape operator|(const Shape&, const Shape&);                              // both
Shape operator-(const Shape&, const Shape&);                              // the first without the second

// Paints small pictures side by side into one texture, so that the engine's page needs no atlas.
class Painter {
public:
    Painter(int width, int height);

    // The next shapes go here. Lying: the piece is stored turned a quarter clockwise, as packers do with tall ones.
    void begin(const std::string& name, const engine::Rect& piece, bool lying = false);
    void fill(const Shape& shape, const engine::Color4& color);
    void draw(const Shape& shape, const engine::Color4& color);  // with a dark outline

    void finish();  // the pieces become sprite frames

private:
    struct Piece {
        std::string name;
        engine::Rect area;  // upright size
        bool lying;
    };

    const int width, height;
    std::vector<uint8_t> pixels;  // premultiplied
    std::vector<Piece> pieces;
};
