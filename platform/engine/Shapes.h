#pragma once

#include <vector>

#include "engine/Node.h"
#include "engine/Render.h"
#include "engine/Sprite.h"

namespace engine {

// Lines and areas of plain colour, in points of the node. They stay until clear().
class DrawNode : public Node {
public:
    static DrawNode* create();

    void drawLine(const Vec2& from, const Vec2& to, const Color4F& color);
    void drawPoint(const Vec2& point, float size, const Color4F& color);
    void drawPolygon(const Vec2* points, int count, const Color4F& color);
    void drawSolidPolygon(const Vec2* points, int count, const Color4F& color);
    void drawCircle(const Vec2& centre, float radius, float angle, int segments, bool lineToCentre,
                    const Color4F& color);
    void drawSolidCircle(const Vec2& centre, float radius, float angle, int segments, const Color4F& color);
    void drawSolidRect(const Vec2& from, const Vec2& to, const Color4F& color);
    void clear();  // the shapes; children stay

    void draw(Renderer* renderer, const Mat4& transform, uint32_t flags) override;

private:
    std::vector<Vertex> verts;
    std::vector<uint16_t> indices;
    TrianglesCommand command;
};

// Shows a part of a sprite's picture: from the top, clockwise.
class ProgressTimer : public Node {
public:
    static ProgressTimer* create(Sprite* sprite);

    void setPercentage(float value) { percentage = value; }  // any value is kept; drawing clamps
    float getPercentage() const { return percentage; }
    Sprite* getSprite() const { return sprite; }

    void draw(Renderer* renderer, const Mat4& transform, uint32_t flags) override;

private:
    RefPtr<Sprite> sprite;
    float percentage = 0;
    std::vector<Vertex> verts;
    std::vector<uint16_t> indices;
    TrianglesCommand command;
};

}  // namespace engine
