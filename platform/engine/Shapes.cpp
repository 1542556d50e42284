#include "engine/Shapes.h"

#include <algorithm>

namespace engine {

namespace {

constexpr float turn = 6.2831855f;  // radians

std::vector<Vec2> circle(const Vec2& centre, float radius, float angle, int segments) {
    std::vector<Vec2> points;
    for (int i = 0; i < segments; ++i) {
        const float at = angle + turn * static_cast<float>(i) / static_cast<float>(segments);
        points.push_back(centre + Vec2(hooks().math.cosf(at), hooks().math.sinf(at)) * radius);
    }
    return points;
}

uint8_t toByte(float part) { return static_cast<uint8_t>(std::min(std::max(part, 0.f), 1.f) * 255 + 0.5f); }

// Cuts off what lies to the left of a ray from the centre.
void cut(std::vector<Vec2>& area, const Vec2& ray) {
    std::vector<Vec2> rest;
    for (size_t i = 0; i < area.size(); ++i) {
        const Vec2 &from = area[i], &to = area[(i + 1) % area.size()];
        const float fromSide = from.cross(ray), toSide = to.cross(ray);  // above 0: to the right
        if (fromSide >= 0) rest.push_back(from);
        if ((fromSide < 0) != (toSide < 0)) rest.push_back(from + (to - from) * (fromSide / (fromSide - toSide)));
    }
    area = rest;
}

}  // namespace

DrawNode* DrawNode::create() {
    return createAutoreleased<DrawNode>([](DrawNode* node) { return node->init(); });
}

void DrawNode::addFan(const std::vector<Corner>& corners) {
    constexpr size_t most = 65535;
    ENGINE_ASSERT(corners.size() <= most, "a shape of too many points");
    if (corners.size() < 3 || corners.size() > most) return;
    if (parts.empty() || parts.back().corners.size() + corners.size() > most) parts.emplace_back();
    Part& part = parts.back();
    const size_t first = part.corners.size();
    part.corners.insert(part.corners.end(), corners.begin(), corners.end());
    for (size_t i = first + 2; i < part.corners.size(); ++i) {
        for (const size_t corner : {first, i - 1, i}) part.indices.push_back(static_cast<uint16_t>(corner));
    }
    changed = true;
}

void DrawNode::drawLine(const Vec2& from, const Vec2& to, const Color4F& color) {
    const Vec2 along = to - from, side(0, 0.5f);
    addFan(
        {{from, side, along, color}, {from, -side, along, color}, {to, -side, along, color}, {to, side, along, color}});
}

void DrawNode::drawPoint(const Vec2& point, float size, const Color4F& color) {
    const float half = size / 2;
    addFan({{point, {-half, -half}, {}, color},
            {point, {half, -half}, {}, color},
            {point, {half, half}, {}, color},
            {point, {-half, half}, {}, color}});
}

void DrawNode::drawPolygon(const Vec2* points, int count, const Color4F& color) {
    for (int i = 0; i < count; ++i) drawLine(points[i], points[(i + 1) % count], color);
}

void DrawNode::drawSolidPolygon(const Vec2* points, int count, const Color4F& color) {
    std::vector<Corner> corners;
    for (int i = 0; i < count; ++i) corners.push_back({points[i], {}, {}, color});
    addFan(corners);
}

void DrawNode::drawCircle(const Vec2& centre, float radius, float angle, int segments, bool lineToCentre,
                          const Color4F& color) {
    const std::vector<Vec2> points = circle(centre, radius, angle, segments);
    drawPolygon(points.data(), static_cast<int>(points.size()), color);
    if (lineToCentre && !points.empty()) drawLine(centre, points[0], color);
}

void DrawNode::drawSolidCircle(const Vec2& centre, float radius, float angle, int segments, const Color4F& color) {
    const std::vector<Vec2> points = circle(centre, radius, angle, segments);
    drawSolidPolygon(points.data(), static_cast<int>(points.size()), color);
}

void DrawNode::drawSolidRect(const Vec2& from, const Vec2& to, const Color4F& color) {
    const Vec2 corners[] = {from, {to.x, from.y}, to, {from.x, to.y}};
    drawSolidPolygon(corners, 4, color);
}

void DrawNode::clear() { parts.clear(); }

size_t DrawNode::getVertexCount() const {
    size_t count = 0;
    for (const Part& part : parts) count += part.corners.size();
    return count;
}

void DrawNode::draw(Renderer* renderer, const Mat4& transform, uint32_t flags) {
    static const Mat4 identity;
    for (Part& part : parts) {
        if (changed || (flags & flagTransform)) {
            part.verts.clear();
            for (const Corner& corner : part.corners) {
                Vec2 place = transform.apply(corner.place);
                if (corner.shift != Vec2()) {
                    const Vec2 along = (transform.apply(corner.along) - transform.apply(Vec2())).getNormalized();
                    const Vec2 x = corner.along == Vec2() ? Vec2(1, 0) : along;
                    place += x * corner.shift.x + Vec2(-x.y, x.x) * corner.shift.y;
                }
                const Color4F& color = corner.color;
                part.verts.push_back(
                    {place.x, place.y, 0, toByte(color.r), toByte(color.g), toByte(color.b), toByte(color.a), 0, 0});
            }
        }
        const Triangles triangles{part.verts.data(), part.indices.data(), static_cast<int>(part.verts.size()),
                                  static_cast<int>(part.indices.size())};
        part.command.init(getGlobalZOrder(), 0, Node::getGLProgramState(), BlendFunc::plain(), triangles, identity, 0);
        renderer->addCommand(&part.command);
    }
    changed = false;
}

ProgressTimer* ProgressTimer::create(Sprite* sprite) {
    if (!sprite) return nullptr;
    return createAutoreleased<ProgressTimer>([&](ProgressTimer* timer) {
        timer->sprite = sprite;
        timer->setAnchorPoint({0.5f, 0.5f});
        timer->setContentSize(sprite->getContentSize());
        return timer->init();
    });
}

void ProgressTimer::addSector(float from, float to) {
    const Quad& quad = sprite->getQuad();
    const Vec2 corner(quad.bl.x, quad.bl.y), size(quad.tr.x - quad.bl.x, quad.tr.y - quad.bl.y);
    if (size.x == 0 || size.y == 0) return;
    const Size whole = sprite->Node::getContentSize();
    const Vec2 centre(whole.width / 2, whole.height / 2);

    std::vector<Vec2> area = {corner, {corner.x, corner.y + size.y}, corner + size, {corner.x + size.x, corner.y}};
    for (Vec2& point : area) point -= centre;
    const auto ray = [](float part) { return Vec2(hooks().math.sinf(part * turn), hooks().math.cosf(part * turn)); };
    cut(area, ray(from));
    cut(area, -ray(to));

    const size_t first = verts.size();
    for (const Vec2& point : area) {
        const Vec2 place = point + centre;
        const float x = (place.x - corner.x) / size.x, y = (place.y - corner.y) / size.y;
        Vertex vertex = quad.bl;  // its colour
        vertex.x = place.x;
        vertex.y = place.y;
        vertex.u += (quad.br.u - quad.bl.u) * x + (quad.tl.u - quad.bl.u) * y;
        vertex.v += (quad.br.v - quad.bl.v) * x + (quad.tl.v - quad.bl.v) * y;
        verts.push_back(vertex);
    }
    for (size_t i = first + 2; i < verts.size(); ++i) {
        for (const size_t index : {first, i - 1, i}) indices.push_back(static_cast<uint16_t>(index));
    }
}

void ProgressTimer::draw(Renderer* renderer, const Mat4& transform, uint32_t flags) {
    const float part = percentage > 0 ? std::min(percentage / 100, 1.f) : 0;  // NaN is nothing
    verts.clear();
    indices.clear();
    if (part > 0) addSector(0, std::min(part, 0.5f));
    if (part > 0.5f) addSector(0.5f, part);
    if (indices.empty()) return;

    const int alpha = getDisplayedOpacity(), factor = sprite->isOpacityModifyRGB() ? alpha : 255;
    const Color3& color = getDisplayedColor();
    for (Vertex& vertex : verts) {
        vertex.r = static_cast<uint8_t>(vertex.r * color.r * factor / (255 * 255));
        vertex.g = static_cast<uint8_t>(vertex.g * color.g * factor / (255 * 255));
        vertex.b = static_cast<uint8_t>(vertex.b * color.b * factor / (255 * 255));
        vertex.a = static_cast<uint8_t>(vertex.a * alpha / 255);
    }
    const Texture* texture = sprite->getTexture();
    const Triangles triangles{verts.data(), indices.data(), static_cast<int>(verts.size()),
                              static_cast<int>(indices.size())};
    command.init(getGlobalZOrder(), texture ? texture->getName() : 0, sprite->Node::getGLProgramState(),
                 sprite->getBlendFunc(), triangles, transform, flags);
    renderer->addCommand(&command);
}

}  // namespace engine
