/*
 * Checks the maths between world, screen and camera, and the names of the device's formats.
 * showWindow gives the shared Director a view of known size and cameraInFront a camera with round
 * numbers, so that the expected points follow by hand. The same place is projected to three screen
 * origins and back again.
 */
#include "Utils/Screen/ScreenUtils.h"

#include <gtest/gtest.h>

#include <cmath>

#include "engine/Director.h"

using engine::Camera;
using engine::Director;
using engine::GLView;
using engine::Mat4;
using engine::Vec2;
using engine::Vec3;

namespace {

void showWindow(float width, float height) {
    GLView* const view = GLView::create("");
    view->setDesignResolutionSize(width, height, 2);
    Director::getInstance()->setGLView(view);
}

// Ten units in front of the plane z = 0, which it sees upright.
Camera cameraInFront() {
    Camera camera;
    // At 90 degrees and distance 10 the camera sees 10 units up and down of the plane z = 0, and
    // 15 to either side.
    camera.viewProjection = Mat4::perspective(90, 1.5f, 1, 100);
    camera.viewProjection.translate({0, 0, -10});
    return camera;
}

void expectNear(const Vec2& a, const Vec2& b) {
    EXPECT_NEAR(a.x, b.x, 0.01);
    EXPECT_NEAR(a.y, b.y, 0.01);
}

}  // namespace

TEST(ScreenUtils, ProjectsTheWorldOntoTheScreen) {
    showWindow(960, 640);
    const Camera camera = cameraInFront();
    const Vec3 place(7.5f, 5, 0);  // half-way to the upper right corner
    // Half of the half screen, 480 by 320, gives (240, 160) from the centre, (720, 480) from the
    // bottom left and 640 - 480 = 160 down from the top.
    expectNear(GameUtils::getWorldToScreenCenter(place, camera), {240, 160});
    expectNear(GameUtils::getWorldToBottomLeft(place, camera), {720, 480});
    expectNear(GameUtils::getWorldToScreenLeftTop(place, camera), {720, 160});
    EXPECT_FALSE(GameUtils::isPointProjectionOutOfScreen({14.9f, -9.9f, 0}, camera));
    EXPECT_TRUE(GameUtils::isPointProjectionOutOfScreen({15.1f, 0, 0}, camera));
    EXPECT_TRUE(GameUtils::isPointProjectionOutOfScreen({0, -10.1f, 0}, camera));
    EXPECT_FALSE(GameUtils::isPointProjectionOutOfScreen({1, 1, 0}, Camera())) << "the border itself is inside";

    const Vec3 back = GameUtils::screenXyToWorldXY0({720, 480}, camera);
    EXPECT_TRUE(back.fuzzyEquals(place, 0.01f)) << back.x << " " << back.y << " " << back.z;
    engine::Ray ray;
    GameUtils::getRayToScreenXy(ray, {480, 320}, camera);
    // The camera stands at z = 10, so the ray starts on the near plane at 9 and its direction
    // reaches to the far one at -90; it isn't normalised.
    EXPECT_TRUE(ray.origin.fuzzyEquals({0, 0, 9}, 0.01f));
    EXPECT_TRUE(ray.direction.fuzzyEquals({0, 0, -99}, 0.1f));

    Camera along;
    along.viewProjection.rotate({1, 0, 0}, 1.5707964f);
    EXPECT_EQ(GameUtils::screenXyToWorldXY0({480, 320}, along), Vec3()) << "it looks along the plane";
}

TEST(ScreenUtils, MeasuresTheDistanceOfACamera) {
    const float rightAngle = 1.5707964f;
    showWindow(960, 640);
    EXPECT_NEAR(GameUtils::getPerspMul(rightAngle), 480, 0.01);
    showWindow(1920, 1080);
    // 1080 * 1.5 / 2 = 810, while half the real width would be 960.
    EXPECT_NEAR(GameUtils::getPerspMul(rightAngle), 810, 0.01);  // of a screen of 3:2 with this height
}

TEST(ScreenUtils, NamesTheFormatsOfTheDevice) {
    EXPECT_EQ(GameUtils::getCompressedBinaryDirName(), "data-etc1");
    EXPECT_EQ(GameUtils::getPlatformConfigSuffix(), "etc1");
    EXPECT_EQ(GameUtils::getCompressedSFXDirName(), "OGG");
    EXPECT_EQ(GameUtils::getCompressedSFXFileExt(), ".ogg");
    EXPECT_EQ(GameUtils::getCompressedMusicFileExt(), ".ogg");
    EXPECT_EQ(GameUtils::getAllPossibleCompressedFormats(), (std::vector<std::string>{"data-gles1", "data-pvrtc"}));
    GameUtils::enableMaxFps(false);
    EXPECT_EQ(Director::getInstance()->getAnimationInterval(), 1.0 / 30);
    GameUtils::enableMaxFps(true);
    EXPECT_EQ(Director::getInstance()->getAnimationInterval(), 1.0 / 60);
}
