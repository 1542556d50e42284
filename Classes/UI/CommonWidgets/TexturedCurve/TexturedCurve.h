#pragma once

#include <string>
#include <vector>

#include "UI/CommonWidgets/TexturedCurve/CurveMesh.h"
#include "engine/Sprite.h"

// Draws a picture along a polyline, as a band as wide as the picture; the battle's aim line is one. The node's colour
// and opacity don't tint it.
//
// A curve "by four points" runs from b to c and continues the straight pieces a-b and c-d.
class TexturedCurve : public engine::Node {
public:
    using Vec2 = engine::Vec2;
    using Polyline = std::vector<Vec2>;  // in this node's space

    // All null, with a report, without the picture or with fewer than two points.
    static TexturedCurve* create(engine::SpriteFrame* frame, const Polyline& points);  // mirrored at every repetition
    static TexturedCurve* create(const std::string& file, const Polyline& points);     // repeated
    static TexturedCurve* createQuadBezier(const std::string& file, Vec2 origin, Vec2 control, Vec2 destination,
                                           unsigned segments);
    static TexturedCurve* createCubicBezier(const std::string& file, Vec2 origin, Vec2 control1, Vec2 control2,
                                            Vec2 destination, unsigned segments);
    static TexturedCurve* createQuadBezierByFourPoints(const std::string& file, Vec2 a, Vec2 b, Vec2 c, Vec2 d,
                                                       unsigned segments);
    static TexturedCurve* createCubicBezierByFourPoints(const std::string& file, Vec2 a, Vec2 b, Vec2 c, Vec2 d,
                                                        unsigned segments);
    static TexturedCurve* createCardinalSpline(const std::string& file, const engine::PointArray& controls,
                                               unsigned segments);
    static TexturedCurve* createCardinalSplineByFourPoints(const std::string& file, Vec2 a, Vec2 b, Vec2 c, Vec2 d,
                                                           unsigned segments);
    static TexturedCurve* createCardinalSplineByControlAndPoints(const std::string& file, Vec2 leading,
                                                                 const Polyline& through, Vec2 trailing,
                                                                 unsigned segments, float tension);
    using Node::init;
    bool init(engine::SpriteFrame* frame, const Polyline& points);
    bool init(const std::string& file, const Polyline& points);

    // Another shape. False for fewer than two points or too many: then nothing is drawn.
    bool reinit(const Polyline& points);
    bool reinit();
    bool reinitQuadBezier(Vec2 origin, Vec2 control, Vec2 destination, unsigned segments);
    bool reinitCubicBezier(Vec2 origin, Vec2 control1, Vec2 control2, Vec2 destination, unsigned segments);
    bool reinitQuadBezierByFourPoints(Vec2 a, Vec2 b, Vec2 c, Vec2 d, unsigned segments);
    bool reinitCubicBezierByFourPoints(Vec2 a, Vec2 b, Vec2 c, Vec2 d, unsigned segments);
    bool reinitCardinalSpline(const engine::PointArray& controls, unsigned segments);
    bool reinitCardinalSplineByFourPoints(Vec2 a, Vec2 b, Vec2 c, Vec2 d, unsigned segments);
    bool reinitCardinalSplineByControlAndPoints(Vec2 leading, const Polyline& through, Vec2 trailing, unsigned segments,
                                                float tension);

    const CurveMesh& getMesh() const { return mesh; }
    void draw(engine::Renderer* renderer, const engine::Mat4& transform, uint32_t flags) override;

    // Polylines.
    // Its first and last piece are short ones along the tangents: segments + 3 points.
    static Polyline getLineQuadBezier(Vec2 origin, Vec2 control, Vec2 destination, unsigned segments);
    static Polyline getLineCubicBezier(Vec2 origin, Vec2 control1, Vec2 control2, Vec2 destination, unsigned segments);
    static Vec2 getQuadControlByFourPoints(Vec2 a, Vec2 b, Vec2 c, Vec2 d);
    static void getCubicControlByFourPoints(Vec2& control1, Vec2& control2, Vec2 a, Vec2 b, Vec2 c, Vec2 d);
    // It swings a little past the last point before it ends there.
    static Polyline getLineCardinalSpline(const engine::PointArray& controls, float tension, unsigned segments);
    static Polyline getLineCardinalSplineByFourPoints(Vec2 a, Vec2 b, Vec2 c, Vec2 d, unsigned segments);
    static Polyline getLineCardinalSplineByControlAndPoints(Vec2 leading, const Polyline& through, Vec2 trailing,
                                                            unsigned segments, float tension);
    // Leaves the stretch between the vertices nearest to the two points, and moves its ends onto them.
    static void cropVertListByTwoPoints(Polyline& line, Vec2 from, Vec2 to);
    static int getNearestPointIdx(const Polyline& line, Vec2 point);  // the first of equals; -1: none
    // With a vertex wherever one pass over the picture ends.
    Polyline splitFotNotRepeat(const Polyline& line) const;

private:
    static constexpr float standardTension = -0.75f;

    static Polyline quadBezierBetween(Vec2 a, Vec2 b, Vec2 c, Vec2 d, unsigned segments);
    static Polyline cubicBezierBetween(Vec2 a, Vec2 b, Vec2 c, Vec2 d, unsigned segments);

    engine::RefPtr<engine::SpriteFrame> spriteFrame;  // taken as upright and untrimmed
    bool textureRepeats = false;                      // it is a whole file
    Polyline points;                                  // of the mesh
    CurveMesh mesh;
    engine::TrianglesCommand trianglesCommand;
    bool insideBounds = false;  // when it last moved or changed its size
};
