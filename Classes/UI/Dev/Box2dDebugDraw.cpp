/*
 * Lets Box2D draw on a scene node. The physics calls the Draw methods with fixed-point vectors and
 * opaque colours; these are turned into floats and end up in the node's own drawing calls, partly
 * through circle, disc and segment, which other code uses directly. Nothing is scaled here, as the
 * node's transform does that. Colours pass through faded, which works in the node's opacity at the
 * moment of drawing.
 */
#include "UI/Dev/Box2dDebugDraw.h"

#include "QK/Debug/QKLog.h"

using namespace engine;

namespace {

constexpr int circleSegments = 100;

Vec2 pointOf(const b2Vec2& point) { return {point.x.toFloat(), point.y.toFloat()}; }

std::vector<Vec2> pointsOf(const b2Vec2* vertices, int count) {
    std::vector<Vec2> points;
    for (int i = 0; i < count; ++i) points.push_back(pointOf(vertices[i]));
    return points;
}

// Brightness touches the colour but not the alpha: a red of 0.8 at 0.75 becomes 0.6, still opaque.
Color4F colorOf(const b2Color& color, float brightness = 1) {
    return {color.r.toFloat() * brightness, color.g.toFloat() * brightness, color.b.toFloat() * brightness, 1};
}

}  // namespace

Box2dDebugDraw* Box2dDebugDraw::create() {
    return createAutoreleased<Box2dDebugDraw>([](Box2dDebugDraw* node) { return node->init(); });
}

Box2dDebugDraw::Box2dDebugDraw() {
    SetFlags(e_shapeBit);
    // Polygons stay off until the node's user sets this flag.
    drawingEnabled = false;
}

void Box2dDebugDraw::DrawPolygon(const b2Vec2* vertices, int32 count, const b2Color& color) {
    // The temporary vector lives until the end of the whole statement, so its data holds through
    // the call.
    if (drawingEnabled) drawPolygon(pointsOf(vertices, count).data(), count, faded(colorOf(color)));
}

void Box2dDebugDraw::DrawSolidPolygon(const b2Vec2* vertices, int32 count, const b2Color& color) {
    if (!drawingEnabled) return;
    const std::vector<Vec2> points = pointsOf(vertices, count);
    drawSolidPolygon(points.data(), count, faded(colorOf(color)));
    // The darker outline comes after the fill, which would otherwise cover it.
    drawPolygon(points.data(), count, faded(colorOf(color, 0.75f)));
}

void Box2dDebugDraw::DrawCircle(const b2Vec2& center, Fix16 radius, const b2Color& color) {
    circle(pointOf(center), radius.toFloat(), colorOf(color));
}

// The axis is left out, so the rotation of a circle can't be seen.
void Box2dDebugDraw::DrawSolidCircle(const b2Vec2& center, Fix16 radius, const b2Vec2& /*axis*/, const b2Color& color) {
    disc(pointOf(center), radius.toFloat(), colorOf(color));
}

void Box2dDebugDraw::DrawSegment(const b2Vec2& from, const b2Vec2& to, const b2Color& color) {
    segment(pointOf(from), pointOf(to), colorOf(color));
}

void Box2dDebugDraw::DrawTransform(const b2Transform& /*transform*/) { QK_ASSERT(false, ""); }

void Box2dDebugDraw::DrawPoint(const b2Vec2& point, Fix16 size, const b2Color& color) {
    drawPoint(pointOf(point), size.toFloat(), faded(colorOf(color)));
}

void Box2dDebugDraw::circle(Vec2 center, float radius, Color4F color) {
    drawCircle(center, radius, 0, circleSegments, false, faded(color));
}

void Box2dDebugDraw::disc(Vec2 center, float radius, Color4F color) {
    drawSolidCircle(center, radius, 0, circleSegments, faded(color));
}

void Box2dDebugDraw::segment(Vec2 from, Vec2 to, Color4F color) { drawLine(from, to, faded(color)); }

Color4F Box2dDebugDraw::faded(Color4F color) const {
    // The colour's own alpha is multiplied, not replaced: 0.5 at an opacity of 51 becomes 0.1.
    color.a *= static_cast<float>(getDisplayedOpacity()) / 255;
    return color;
}
