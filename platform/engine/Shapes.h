#pragma once

#include <deque>
#include <vector>

#include "engine/Node.h"
#include "engine/Render.h"
#include "engine/Sprite.h"

namespace engine {

// Lines and areas of plain colour, in points of the node. They stay until clear(). Lines are a point wide and drawn
// points keep their size however the node is scaled; the node's colour and opacity do not tint them.
class DrawNode : public Node {
public:
    static DrawNode* create();

    void drawLine(const Vec2& from, const Vec2& to, const Color4F& color);
    void drawPoint(const Vec2& point, float size, const Color4F& color);
    void drawPolygon(const Vec2* points, int count, const Color4F& color);       // its closed outline
    void drawSolidPolygon(const Vec2* points, int count, const Color4F& color);  // convex
    void drawCircle(const Vec2& centre, float radius, float angle, int segments, bool lineToCentre,
                    const Color4F& color);  // begins at the angle, in radians
    void drawSolidCircle(const Vec2& centre, float radius, float angle, int segments, const Color4F& color);
    void drawSolidRect(const Vec2& from, const Vec2& to, const Color4F& color);
    void clear();  // the shapes; children stay
    size_t getVertexCount() const;

    void draw(Renderer* renderer, const Mat4& transform, uint32_t flags) override;

private:
    struct Corner {
        Vec2 place;
        Vec2 shift;  // from there, in points of the screen
        Vec2 along;  // the direction of the shift's x axis; (0,0): that of the screen
        Color4F color;
    };
    struct Part {  // as much as one command takes
        std::vector<Corner> corners;
        std::vector<Vertex> verts;  // of the last transform
        std::vector<uint16_t> indices;
        TrianglesCommand command;
    };
    void addFan(const std::vector<Corner>& corners);

    std::deque<Part> parts;
    bool changed = false;  // since it was last drawn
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
    void addSector(float from, float to);  // parts of a turn, half a turn at most

    RefPtr<Sprite> sprite;
    float percentage = 0;
    std::vector<Vertex> verts;
    std::vector<uint16_t> indices;
    TrianglesCommand command;
};

}  // namespace engine
