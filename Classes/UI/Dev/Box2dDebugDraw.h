#pragma once

#include <vector>

#include "Box2D.h"
#include "engine/Shapes.h"

// The node that the physics draws itself on, in its own units. What is drawn stays until Clear(), as opaque as the node
// was at that time.
class Box2dDebugDraw final : public engine::DrawNode, public b2Draw {
public:
    static Box2dDebugDraw* create();
    Box2dDebugDraw();

    // Only these two mind drawingEnabled.
    void DrawPolygon(const b2Vec2* vertices, int32 count, const b2Color& color) override;
    void DrawSolidPolygon(const b2Vec2* vertices, int32 count, const b2Color& color) override;
    void DrawCircle(const b2Vec2& center, Fix16 radius, const b2Color& color) override;
    void DrawSolidCircle(const b2Vec2& center, Fix16 radius, const b2Vec2& axis, const b2Color& color) override;
    void DrawSegment(const b2Vec2& from, const b2Vec2& to, const b2Color& color) override;
    void DrawTransform(const b2Transform& transform) override;  // reported: only shapes are asked for
    void DrawPoint(const b2Vec2& point, Fix16 size, const b2Color& color);
    void Clear() override { clear(); }  // children stay

    // The same in colours that may be translucent, which those of the physics can't.
    void circle(engine::Vec2 center, float radius, engine::Color4F color);
    void disc(engine::Vec2 center, float radius, engine::Color4F color);
    void segment(engine::Vec2 from, engine::Vec2 to, engine::Color4F color);

private:
    engine::Color4F faded(engine::Color4F color) const;
};
