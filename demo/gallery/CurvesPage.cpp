/*
 * A gallery page with three curves that are drawn again whenever one of their handles is dragged.
 * The free functions that build the bands share a signature, so each Curve keeps its own as a
 * plain pointer. onTouchBegan() looks for a handle and stores it in dragged, and onTouchMoved()
 * moves it and has its curve redrawn from the positions of all its handles.
 */
#include <algorithm>

#include "UI/CommonWidgets/TexturedCurve/TexturedCurve.h"
#include "UIExtensions/SpriteFactory/SpriteFactory.h"
#include "Utils/Screen/NodeUtils.h"
#include "gallery/Page.h"

using namespace engine;

namespace {

using Points = TexturedCurve::Polyline;

constexpr char rope[] = "gallery/rope.png";
constexpr unsigned segments = 60;

// Reads three points unchecked, so its node in the layout needs at least three children; cubic()
// needs four.
Node* quadratic(const Points& p) { return TexturedCurve::createQuadBezier(rope, p[0], p[1], p[2], segments); }

Node* cubic(const Points& p) {
    return TexturedCurve::create(SpriteFactory::instance()->getSpriteFrame(Page::atlas, "aim_stroke.png"),
                                 TexturedCurve::getLineCubicBezier(p[0], p[1], p[2], p[3], segments));
}

Node* spline(const Points& p) {
    PointArray controls;
    for (const Vec2& point : p) controls.add(point);
    return TexturedCurve::createCardinalSpline(rope, controls, segments);
}

class CurvesPage : public Page {
public:
    bool init() override {
        if (!load("curves", "Drag the handles.")) return false;
        addCurve("quadratic", quadratic);
        addCurve("cubic", cubic);
        addCurve("spline", spline);
        setTouchEnabled(true);
        return true;
    }

    bool onTouchBegan(Touch* touch, Event*) override {
        for (const Curve& curve : curves) {
            for (Node* handle : curve.handles) {
                // Handles are placed in the coordinates of their area, so the touch is converted
                // for each curve. Where two are within reach, the first one wins.
                if (handle->getPosition().distance(curve.area->convertTouchToNodeSpace(touch)) > 30) continue;
                dragged = {&curve, handle};
                return true;
            }
        }
        return false;
    }

    void onTouchMoved(Touch* touch, Event*) override {
        const auto [curve, handle] = dragged;
        const Vec2 place = curve->area->convertTouchToNodeSpace(touch);
        // A touch at x = 200 leaves the handle at 165.
        handle->setPosition(std::clamp(place.x, -165.f, 165.f), std::clamp(place.y, -310.f, 270.f));  // on its card
        curve->redraw();
    }

private:
    // The nodes are in our tree.
    struct Curve {
        void redraw() const {
            // Holds nothing but lines and the band, so all of it can go; the handles are children
            // of the area.
            drawing->removeAllChildren();
            Points points;
            for (const Node* handle : handles) points.push_back(handle->getPosition());
            // Joins neighbours: four handles give three lines, a single one gives none.
            for (size_t i = 1; i < points.size(); ++i) {
                Sprite* line = GameUtils::lineFromTo(points[i - 1], points[i]);
                line->setOpacity(60);
                drawing->addChild(line);
            }
            if (Node* band = create(points)) drawing->addChild(band);
        }

        Node* area;
        std::vector<Node*> handles;
        Node* drawing;
        Node* (*create)(const Points&);
    };

    void addCurve(const std::string& name, Node* (*createBand)(const Points&)) {
        Node* area = find<Node>(name);
        // Takes every child of the area for a handle. The drawing must therefore be added
        // afterwards, or it would become one itself.
        curves.push_back({area, {area->getChildren().begin(), area->getChildren().end()}, Node::create(), createBand});
        // The order of -1 keeps it behind the handles.
        area->addChild(curves.back().drawing, -1);
        curves.back().redraw();
    }

    // dragged points into this vector, so no curve may be added during a touch: growing would move
    // the elements.
    std::vector<Curve> curves;
    std::pair<const Curve*, Node*> dragged;  // while a touch is ours
};

}  // namespace

void showCurvesPage() { Window::show<CurvesPage>(); }
