#include "engine/Shapes.h"

namespace engine {

DrawNode* DrawNode::create() {
    return createAutoreleased<DrawNode>([](DrawNode* node) { return node->init(); });
}
void DrawNode::drawLine(const Vec2&, const Vec2&, const Color4F&) {}
void DrawNode::drawPoint(const Vec2&, float, const Color4F&) {}
void DrawNode::drawPolygon(const Vec2*, int, const Color4F&) {}
void DrawNode::drawSolidPolygon(const Vec2*, int, const Color4F&) {}
void DrawNode::drawCircle(const Vec2&, float, float, int, bool, const Color4F&) {}
void DrawNode::drawSolidCircle(const Vec2&, float, float, int, const Color4F&) {}
void DrawNode::drawSolidRect(const Vec2&, const Vec2&, const Color4F&) {}
void DrawNode::clear() {}
void DrawNode::draw(Renderer*, const Mat4&, uint32_t) {}

ProgressTimer* ProgressTimer::create(Sprite*) { return nullptr; }
void ProgressTimer::draw(Renderer*, const Mat4&, uint32_t) {}

}  // namespace engine
