/*
 * Checks the debug shapes by themselves and then the overlay that draws them. A shape hands its
 * segments to a callback, and the first test turns them into text. The overlay is one shared
 * instance, read through its layers after a frame: labels in layer 0, lines in layer 1, the frame
 * in layer 2. It doesn't keep the shapes added to it alive, so a test holds them and drops them to
 * make them vanish. Shapes of the world need the camera that useCamera() provides.
 */
#include "UI/Dev/DebugDrawOverlay.h"

#include <sstream>

#include "UI/Dev/Plane.h"
#include "support/ScreenTest.h"

using namespace engine;

namespace {

std::string segmentsOf(const DebugShape3d& shape) {
    std::ostringstream text;
    const auto write = [&](Vec3 point) {
        // Rounding keeps the expected texts short: a corner at 10 * 0.707 = 7.07 is written as 7.
        text << std::lround(point.x) << ',' << std::lround(point.y) << ',' << std::lround(point.z);
    };
    shape.draw([&](Vec3 from, Vec3 to, Color4F) {
        write(from);
        text << '>';
        write(to);
        text << ' ';
    });
    return text.str();
}

template <class Interface, class Func, class Point>
struct Caption : Interface {
    Caption(Point from, Point to) : from(from), to(to) {}
    // The colour leaves the range from 0 to 1 on purpose, so that the labels show how it is
    // clamped.
    void draw(const Func& label) const override { label(from, to, {2, 0.5f, -1, 1}, "text", 0.5f); }
    const Point from, to;
};

// Gives a fixed box, so no model has to be loaded.
struct Crate : Sprite3D {
    AABB getAABB() const override { return {{0, 0, 0}, {0.5f, 0.5f, 0.5f}}; }
};

class DebugDrawOverlayTest : public ScreenTest, public QKCallableProtocol {
protected:
    DebugDrawOverlayTest() { step(); }

    const Camera* getCamera() { return &camera; }
    void useCamera() { overlay.setCameraGetter(QKFuncCreate<const Camera*>(this, &DebugDrawOverlayTest::getCamera)); }

    // Both after one more frame.
    size_t lines() {
        step();
        // A line takes several vertices. One line drawn apart tells how many, and dividing by that
        // turns the vertices of the layer into a number of lines.
        DrawNode* one = DrawNode::create();
        one->drawLine({0, 0}, {1, 1}, {1, 1, 1, 1});
        return static_cast<DrawNode*>(layer(1))->getVertexCount() / one->getVertexCount();
    }
    const RefVector<Node>& labels() {
        step();
        return layer(0)->getChildren();
    }
    Node* layer(int index) const { return manager->getOverlays().at(0)->getChildren().at(index); }

    DebugDrawOverlay& overlay = *DebugDrawOverlay::instance();
    Camera camera;  // -1 to 1 fills the screen
};

}  // namespace

TEST(DebugShapes, TellTheirSegments) {
    DebugAABB box;
    box.aabb = {{1, 2, 3}, {4, 5, 6}};
    // Twelve edges: the face at z = 6, the face at z = 3, then the four that join them.
    EXPECT_EQ(segmentsOf(box),
              "1,5,6>1,2,6 1,2,6>4,2,6 4,2,6>4,5,6 4,5,6>1,5,6 4,5,3>4,2,3 4,2,3>1,2,3 1,2,3>1,5,3 1,5,3>4,5,3 "
              "1,5,6>1,5,3 1,2,6>1,2,3 4,2,6>4,2,3 4,5,6>4,5,3 ");
    DebugStar star;
    star.center = {0, 0, 10};
    star.size = 4;
    // The size is the reach from the centre. The two diagonals have the same length, so they end
    // at 4 * 0.707 = 2.83, written as 3.
    EXPECT_EQ(segmentsOf(star), "-4,0,10>4,0,10 0,-4,10>0,4,10 0,0,6>0,0,14 -3,-3,10>3,3,10 3,-3,10>-3,3,10 ");
    DebugRound round;
    round.radius = 10;
    EXPECT_EQ(segmentsOf(round),
              "0,10,0>7,7,0 7,7,0>10,0,0 10,0,0>7,-7,0 7,-7,0>0,-10,0 0,-10,0>-7,-7,0 -7,-7,0>-10,0,0 -10,0,0>-7,7,0 "
              "-7,7,0>0,10,0 ");
    DebugPolygon polygon;
    EXPECT_EQ(segmentsOf(polygon), "");
    polygon.points = {{1, 1, 1}, {2, 2, 2}};
    // A polygon is closed, so two points give the line there and back.
    EXPECT_EQ(segmentsOf(polygon), "1,1,1>2,2,2 2,2,2>1,1,1 ");

    // Minus the dot product, -(5 * 2): the vectors are not brought to length 1.
    EXPECT_EQ(jw::Plane({0, 0, 5}, {0, 0, 2}).distance, -10);
}

TEST_F(DebugDrawOverlayTest, DrawsWhatIsAliveAndTheWorldOnlyThroughACamera) {
    auto star = std::make_shared<DebugStar>();
    star->size = 0.5f;
    auto segment = std::make_shared<DebugNodePos>();
    segment->to = {100, 100};
    const auto crate = RefPtr<Crate>::adopt(new Crate);
    overlay.add(star);
    overlay.add(segment);
    overlay.addSpriteForDebugging(crate);
    // Added twice, the crate is drawn twice, and one removal takes away one of the two. That is
    // why one box remains at the end, after the star and the segment are gone.
    overlay.addSpriteForDebugging(crate);
    // Without a camera only the segment, which lies on the screen, is drawn.
    EXPECT_EQ(lines(), 1u);

    useCamera();
    const size_t all = lines();
    overlay.removeSpriteForDebugging(crate);
    const size_t box = all - lines();
    EXPECT_GE(box, 8u);  // and those that point at the camera
    star.reset();
    segment.reset();
    EXPECT_EQ(lines(), box);

    // With this element at zero, w becomes 0 for every point. There is no place on the screen to
    // divide out, so even the box is left out.
    camera.viewProjection.m[15] = 0;  // everything lies in the plane of the eye
    EXPECT_EQ(lines(), 0u);
}

TEST_F(DebugDrawOverlayTest, OnlyLabelsOfTheWorldAreKeptUpright) {
    useCamera();
    const auto inWorld = std::make_shared<Caption<DebugLabel3D, DrawLabel3dFunc, Vec3>>(Vec3(1, 0, 0), Vec3(0, 0, 0));
    const auto onScreen = std::make_shared<Caption<DebugLabel2d, DrawLabel2dFunc, Vec2>>(Vec2(10, 0), Vec2(0, 0));
    overlay.add(inWorld);
    overlay.add(onScreen);
    step();
    const RefVector<Node> shown = labels();
    ASSERT_EQ(shown.size(), 2u);
    // The middle between x = 1 and x = 0 is 0.5 in the world, half of the way from the centre to
    // the edge of the screen. The label on the screen likewise stands at 5, between 10 and 0.
    EXPECT_EQ(shown.at(0)->getPosition(), Vec2(175.5f, 0));
    // Both labels run from right to left. The one in the world is turned round to stay readable,
    // the other keeps its -180.
    EXPECT_EQ(shown.at(0)->getRotation(), 0);
    // 2 is clamped to 255, 0.5 gives 127 and -1 gives 0.
    EXPECT_EQ(shown.at(0)->getColor(), Color3(255, 127, 0));
    EXPECT_EQ(shown.at(1)->getPosition(), Vec2(5, 0));
    EXPECT_FLOAT_EQ(shown.at(1)->getRotation(), -180);
}

TEST_F(DebugDrawOverlayTest, ComesBackWithItsFrameAfterTheOverlaysAreRemoved) {
    overlay.setAutoDebugCamera(false);
    EXPECT_FALSE(layer(2)->isVisible());
    overlay.setAutoDebugCamera(true);
    manager->removeOverlays();
    // The next frame builds the overlay again, and the new one must take over the setting made
    // before.
    step();
    EXPECT_TRUE(layer(2)->isVisible());
}
