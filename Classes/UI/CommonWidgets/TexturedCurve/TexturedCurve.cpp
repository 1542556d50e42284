/*
 * Computes polylines from control points, has a mesh built along them and queues that mesh for
 * drawing. The create functions and their reinit counterparts use the same curve helpers, and both
 * ways end in reinit(line), which stores the points and rebuilds the mesh. The sprite frame and
 * the flag for repetition must be set before that, since they decide whether the line is split and
 * how the texture runs along it. The mesh then serves every draw() until the next reinit.
 */
#include "UI/CommonWidgets/TexturedCurve/TexturedCurve.h"

#include <algorithm>
#include <cmath>

#include "QK/Debug/QKLog.h"
#include "engine/Director.h"

using namespace engine;
using Polyline = TexturedCurve::Polyline;

namespace {

// Curves come and go; their texture is loaded once.
void keepForEver(Texture* texture) {
    // The list itself is never deleted, so it doesn't release textures while static objects are
    // destroyed at exit.
    static auto* kept = new RefVector<Texture>;
    if (kept->getIndex(texture) < 0) kept->pushBack(texture);
}

Size pixelsOf(const Texture* texture) {
    return {static_cast<float>(texture->getPixelsWide()), static_cast<float>(texture->getPixelsHigh())};
}

Vec2 direction(Vec2 from, Vec2 to) { return (to - from).getNormalized(); }

}  // namespace

// Creation.

TexturedCurve* TexturedCurve::create(SpriteFrame* frame, const Polyline& points) {
    return createAutoreleased<TexturedCurve>([&](TexturedCurve* curve) { return curve->init(frame, points); });
}

TexturedCurve* TexturedCurve::create(const std::string& file, const Polyline& points) {
    return createAutoreleased<TexturedCurve>([&](TexturedCurve* curve) { return curve->init(file, points); });
}

TexturedCurve* TexturedCurve::createQuadBezier(const std::string& file, Vec2 origin, Vec2 control, Vec2 destination,
                                               unsigned segments) {
    return create(file, getLineQuadBezier(origin, control, destination, segments));
}

TexturedCurve* TexturedCurve::createCubicBezier(const std::string& file, Vec2 origin, Vec2 control1, Vec2 control2,
                                                Vec2 destination, unsigned segments) {
    return create(file, getLineCubicBezier(origin, control1, control2, destination, segments));
}

TexturedCurve* TexturedCurve::createQuadBezierByFourPoints(const std::string& file, Vec2 a, Vec2 b, Vec2 c, Vec2 d,
                                                           unsigned segments) {
    return create(file, quadBezierBetween(a, b, c, d, segments));
}

TexturedCurve* TexturedCurve::createCubicBezierByFourPoints(const std::string& file, Vec2 a, Vec2 b, Vec2 c, Vec2 d,
                                                            unsigned segments) {
    return create(file, cubicBezierBetween(a, b, c, d, segments));
}

TexturedCurve* TexturedCurve::createCardinalSpline(const std::string& file, const PointArray& controls,
                                                   unsigned segments) {
    return create(file, getLineCardinalSpline(controls, standardTension, segments));
}

TexturedCurve* TexturedCurve::createCardinalSplineByFourPoints(const std::string& file, Vec2 a, Vec2 b, Vec2 c, Vec2 d,
                                                               unsigned segments) {
    return create(file, getLineCardinalSplineByFourPoints(a, b, c, d, segments));
}

TexturedCurve* TexturedCurve::createCardinalSplineByControlAndPoints(const std::string& file, Vec2 leading,
                                                                     const Polyline& through, Vec2 trailing,
                                                                     unsigned segments, float tension) {
    return create(file, getLineCardinalSplineByControlAndPoints(leading, through, trailing, segments, tension));
}

bool TexturedCurve::init(SpriteFrame* frame, const Polyline& line) {
    QK_ASSERT(frame, "SpriteFrame is null");
    if (!frame) return false;
    QK_ASSERT(line.size() >= 2, "not enough vertexes");
    if (line.size() < 2) return false;
    // Must precede reinit(), which reads the frame's height to split the line and its texture to
    // build the mesh.
    spriteFrame = frame;
    setGLProgramState(GLProgramState::forName("SpriteTransformed"));
    return reinit(line);
}

bool TexturedCurve::init(const std::string& file, const Polyline& line) {
    Texture* texture = Director::getInstance()->getTextureCache()->addImage(file);
    QK_ASSERT(texture, "fail to create texture");
    if (!texture) return false;
    // The mesh of a repeating texture lets its coordinate run on past 1, which shows the picture
    // again only if the texture wraps.
    texture->setWrap(true, true);
    keepForEver(texture);
    // Has to be set before the other init(), which already builds the mesh; otherwise the line
    // would be split and the picture mirrored.
    textureRepeats = true;
    const Size size = pixelsOf(texture);
    return init(SpriteFrame::create(texture, {Vec2(), size}, false, Vec2(), size), line);
}

// Shapes.

bool TexturedCurve::reinit(const Polyline& line) {
    // A mirrored picture turns round at the end of each pass. Coordinates are interpolated
    // linearly between ribs, so a turn inside a long piece would be lost; the split puts ribs
    // close to the turns.
    points = textureRepeats ? line : splitFotNotRepeat(line);
    return reinit();
}

// Rebuilds from the stored points without splitting them again. On failure the mesh is empty, so
// draw() does nothing, while the content size keeps its former value.
bool TexturedCurve::reinit() {
    const Texture* texture = spriteFrame ? spriteFrame->getTexture() : nullptr;
    mesh = texture ? CurveMesh::build(points, spriteFrame->getRect(), pixelsOf(texture), textureRepeats) : CurveMesh();
    if (mesh.vertices.empty()) return false;
    setContentSize(mesh.extent);
    return true;
}

bool TexturedCurve::reinitQuadBezier(Vec2 origin, Vec2 control, Vec2 destination, unsigned segments) {
    return reinit(getLineQuadBezier(origin, control, destination, segments));
}

bool TexturedCurve::reinitCubicBezier(Vec2 origin, Vec2 control1, Vec2 control2, Vec2 destination, unsigned segments) {
    return reinit(getLineCubicBezier(origin, control1, control2, destination, segments));
}

bool TexturedCurve::reinitQuadBezierByFourPoints(Vec2 a, Vec2 b, Vec2 c, Vec2 d, unsigned segments) {
    return reinit(quadBezierBetween(a, b, c, d, segments));
}

bool TexturedCurve::reinitCubicBezierByFourPoints(Vec2 a, Vec2 b, Vec2 c, Vec2 d, unsigned segments) {
    return reinit(cubicBezierBetween(a, b, c, d, segments));
}

bool TexturedCurve::reinitCardinalSpline(const PointArray& controls, unsigned segments) {
    return reinit(getLineCardinalSpline(controls, standardTension, segments));
}

bool TexturedCurve::reinitCardinalSplineByFourPoints(Vec2 a, Vec2 b, Vec2 c, Vec2 d, unsigned segments) {
    return reinit(getLineCardinalSplineByFourPoints(a, b, c, d, segments));
}

bool TexturedCurve::reinitCardinalSplineByControlAndPoints(Vec2 leading, const Polyline& through, Vec2 trailing,
                                                           unsigned segments, float tension) {
    return reinit(getLineCardinalSplineByControlAndPoints(leading, through, trailing, segments, tension));
}

void TexturedCurve::draw(Renderer* renderer, const Mat4& transform, uint32_t flags) {
    // Visibility is tested only when the transform flag is set; in other frames the last answer
    // holds.
    if (flags & flagTransform) insideBounds = renderer->checkVisibility(transform, getContentSize());
    if (!insideBounds || mesh.vertices.empty()) return;
    // Refers to the mesh's arrays by address, so they must stay unchanged for as long as the
    // command may read them.
    const Triangles triangles{mesh.vertices.data(), mesh.indices.data(), static_cast<int>(mesh.vertices.size()),
                              static_cast<int>(mesh.indices.size())};
    trianglesCommand.init(getGlobalZOrder(), spriteFrame->getTexture()->getName(), getGLProgramState(),
                          BlendFunc::plain(), triangles, transform, 0);
    renderer->addCommand(&trianglesCommand);
}

// Bezier curves.

Polyline TexturedCurve::getLineQuadBezier(Vec2 origin, Vec2 control, Vec2 destination, unsigned segments) {
    // Moves an end 1% of the way to the control point: from (0, 0) towards (100, 0) that is (1,
    // 0). The short piece from the true end to there lies on the tangent, so the band starts and
    // ends square to it.
    const auto pulledIn = [&](Vec2 end) { return end + direction(end, control) * end.distance(control) * 0.01f; };
    const Vec2 from = pulledIn(origin), to = pulledIn(destination);
    Polyline line{origin};
    float t = 0;
    for (unsigned i = 0; i < segments; ++i, t += 1 / static_cast<float>(segments)) {
        line.push_back(from * ((1 - t) * (1 - t)) + control * (2 * t * (1 - t)) + to * (t * t));
    }
    // The loop stops short of t = 1, and the end is added as it is, free of the error that the
    // summed steps gather.
    line.insert(line.end(), {to, destination});
    return line;
}

Polyline TexturedCurve::getLineCubicBezier(Vec2 origin, Vec2 control1, Vec2 control2, Vec2 destination,
                                           unsigned segments) {
    // Gives segments + 1 points. With no segments only the destination is left, too few for a
    // mesh.
    Polyline line;
    float t = 0;
    for (unsigned i = 0; i < segments; ++i, t += 1 / static_cast<float>(segments)) {
        line.push_back(origin * std::pow(1 - t, 3.f) + control1 * (3 * t * (1 - t) * (1 - t)) +
                       control2 * (3 * t * t * (1 - t)) + destination * (t * t * t));
    }
    line.push_back(destination);
    return line;
}

Vec2 TexturedCurve::getQuadControlByFourPoints(Vec2 a, Vec2 b, Vec2 c, Vec2 d) {
    // Zero means that the two straight pieces are parallel and have no single crossing. Otherwise,
    // a (0, 0), b (1, 0), c (4, 3) and d (4, 5) give a turn of 2 and a factor of 8 / 2 = 4, so the
    // control point is (4, 0).
    const float turn = (b - a).cross(d - c);
    if (turn != 0) return a + (b - a) * ((d - c).cross(a - c) / turn);  // where the two lines cross
    return (b + c) / 2 + direction(b, a) * ((a.distance(b) + d.distance(c)) * 0.25f);
}

void TexturedCurve::getCubicControlByFourPoints(Vec2& control1, Vec2& control2, Vec2 a, Vec2 b, Vec2 c, Vec2 d) {
    constexpr float reach = 100;  // points
    // Each control point starts out on the extension of its straight piece, beyond b or c: with a
    // (0, 0) and b (10, 0) the first is at (110, 0) before the two are drawn together.
    control1 = b + direction(a, b) * reach;
    control2 = c + direction(d, c) * reach;
    control1 = control1.lerp(control2, 0.25f);
    control2 = control1.lerp(control2, 0.75f);
}

Polyline TexturedCurve::quadBezierBetween(Vec2 a, Vec2 b, Vec2 c, Vec2 d, unsigned segments) {
    return getLineQuadBezier(b, getQuadControlByFourPoints(a, b, c, d), c, segments);
}

Polyline TexturedCurve::cubicBezierBetween(Vec2 a, Vec2 b, Vec2 c, Vec2 d, unsigned segments) {
    Vec2 control1, control2;
    getCubicControlByFourPoints(control1, control2, a, b, c, d);
    return getLineCubicBezier(b, control1, control2, c, segments);
}

// Splines.

Polyline TexturedCurve::getLineCardinalSpline(const PointArray& controls, float tension, unsigned segments) {
    if (controls.size() == 0) return {};
    if (segments == 0) return {controls.at(0)};
    // As many pieces as points: the last one runs from the last point back to itself.
    const float step = 1 / static_cast<float>(controls.size());
    const float s = (1 - tension) / 2;
    Polyline line;
    // The counter is wider than segments, so that it can pass even the largest unsigned value and
    // end the loop.
    for (uint64_t i = 0; i <= segments; ++i) {
        const float u = static_cast<float>(i) / static_cast<float>(segments);
        // With 4 controls and 8 segments a step is 0.25; i = 3 gives u = 0.375, so piece 1 at t =
        // 0.5. The end is set apart because u = 1 would select a piece past the last.
        const int piece = u == 1 ? controls.size() - 1 : static_cast<int>(u / step);
        const float t = u == 1 ? 1 : (u - step * static_cast<float>(piece)) / step;
        const float t2 = t * t, t3 = t2 * t;
        // The four weights add up to 1. At t = 0 only the control at piece counts, at t = 1 only
        // the next one. The indices run from -1 to size + 1, so at() has to accept places just
        // outside the array.
        line.push_back(controls.at(piece - 1) * (s * (-t3 + 2 * t2 - t)) +
                       controls.at(piece) * (s * (-t3 + t2) + 2 * t3 - 3 * t2 + 1) +
                       controls.at(piece + 1) * (s * (t3 - 2 * t2 + t) - 2 * t3 + 3 * t2) +
                       controls.at(piece + 2) * (s * (t3 - t2)));
    }
    return line;
}

Polyline TexturedCurve::getLineCardinalSplineByFourPoints(Vec2 a, Vec2 b, Vec2 c, Vec2 d, unsigned segments) {
    PointArray controls;
    // An outer point equal to its neighbour is left out, as it would only add a piece between two
    // equal points.
    if (a != b) controls.add(a);
    controls.add(b);
    controls.add(c);
    if (d != c) controls.add(d);
    Polyline line = getLineCardinalSpline(controls, standardTension, segments);
    // The segments cover the outer pieces too, and those are cut off here. With four controls and
    // 8 segments, b is vertex 2 and c vertex 4, so three vertices remain.
    cropVertListByTwoPoints(line, b, c);
    return line;
}

Polyline TexturedCurve::getLineCardinalSplineByControlAndPoints(Vec2 leading, const Polyline& through, Vec2 trailing,
                                                                unsigned segments, float tension) {
    QK_ASSERT(through.size() >= 2, "not enough pionts");
    if (through.size() < 2) return {};
    PointArray controls;
    // An outer point that occurs exactly once among the others is not added again.
    if (std::count(through.begin(), through.end(), leading) != 1) controls.add(leading);
    for (const Vec2& point : through) controls.add(point);
    if (std::count(through.begin(), through.end(), trailing) != 1) controls.add(trailing);
    Polyline line = getLineCardinalSpline(controls, tension, segments);
    // Takes off the stretches that lead to the first point and away from the last, including the
    // swing past the end.
    cropVertListByTwoPoints(line, through.front(), through.back());
    return line;
}

// Editing polylines.

void TexturedCurve::cropVertListByTwoPoints(Polyline& line, Vec2 from, Vec2 to) {
    const int atFrom = getNearestPointIdx(line, from), atTo = getNearestPointIdx(line, to);
    // The points may lie on the line in either order, and the line keeps its own direction. minmax
    // returns references, so it needs these named variables and not the calls themselves.
    const auto [first, last] = std::minmax(atFrom, atTo);
    // Fails for an empty line and when one vertex is nearest to both points; the line then stays
    // as it was.
    const bool found = first >= 0 && first != last;
    QK_ASSERT(found, "fail to cropVertListByTwoPoints");
    if (!found) return;
    line[static_cast<size_t>(atFrom)] = from;
    line[static_cast<size_t>(atTo)] = to;
    // Both ends are kept: with nearest vertices 6 and 2, vertices 2 to 6 remain, five in all.
    line = Polyline(line.begin() + first, line.begin() + last + 1);
}

int TexturedCurve::getNearestPointIdx(const Polyline& line, Vec2 point) {
    int nearest = -1;
    // Also a limit: a vertex at this distance or farther is never chosen, nor is one whose
    // distance is not a number.
    float least = 2147483648.f;
    for (size_t i = 0; i < line.size(); ++i) {
        const float distance = line[i].distance(point);
        if (distance < least) {
            nearest = static_cast<int>(i);
            least = distance;
        }
    }
    return nearest;
}

Polyline TexturedCurve::splitFotNotRepeat(const Polyline& line) const {
    const float step = spriteFrame ? spriteFrame->getRect().size.height : 0;
    // Without a positive height there are no passes to mark, and the steps below would not
    // advance.
    if (line.empty() || !(step > 0)) return line;
    Polyline split{line.front()};
    float walked = 0;
    // Passes are counted over the whole line, across corners. With a height of 64 and two pieces
    // of 100, the first is split at 64; the second starts 36 into a pass, so it is split at 28 and
    // 92. The limit lets one point too many through, so that build() refuses the line instead of
    // getting a shortened one.
    for (size_t k = 1; k < line.size(); ++k) {
        const float length = line[k].distance(line[k - 1]);
        // Far enough out a step no longer adds anything to t. No mesh takes that many points anyway.
        for (float t = step - std::fmod(walked, step); t < length && split.size() <= CurveMesh::mostPoints;) {
            const float part = t / length;
            split.push_back(line[k - 1].lerp(line[k], part));
            t = ((walked + length * part) - walked) + step;
        }
        // The original vertices stay, so the shape does not change. A pass that ends right on one
        // adds no second vertex there, since a split must lie before the end of its piece and
        // after its start.
        split.push_back(line[k]);
        walked += length;
    }
    return split;
}
