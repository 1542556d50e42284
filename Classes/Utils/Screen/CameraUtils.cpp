/*
 * Converts between places in the world and points on the screen, using the camera and the current
 * window size. One way sends a ray through a screen point and cuts it with the plane z = 0. The
 * other projects to an origin at the centre, and the versions for the corners only shift or flip
 * that result.
 */
#include <cmath>

#include "Utils/Screen/ScreenUtils.h"
#include "engine/Director.h"

using engine::Camera;
using engine::Ray;
using engine::Size;
using engine::Vec2;
using engine::Vec3;
using engine::Vec4;

namespace {

Size window() { return engine::Director::getInstance()->getWinSize(); }

}  // namespace

void GameUtils::getRayToScreenXy(Ray& ray, const Vec2& point, const Camera& camera) {
    ray.origin = camera.unproject(window(), {point.x, point.y, -1});
    // Spans the whole way between the two depths, so its length isn't 1.
    ray.direction = camera.unproject(window(), {point.x, point.y, 1}) - ray.origin;
}

Vec3 GameUtils::screenXyToWorldXY0(const Vec2& point, const Camera& camera) {
    Ray ray;
    getRayToScreenXy(ray, point, camera);
    if (std::fabs(ray.direction.z) <= 0.01f) return {};  // along the plane
    // From z = 10 with a direction of z = -20 the factor is 0.5.
    return ray.origin + ray.direction * (-ray.origin.z / ray.direction.z);
}

Vec2 GameUtils::getWorldToScreenCenter(const Vec3& place, const Camera& camera) {
    const Vec4 seen = camera.viewProjection * Vec4(place.x, place.y, place.z, 1);
    // After the division by w the visible range is -1..1: 0.5 in a window 960 wide gives 240.
    return {window().width * 0.5f * seen.x / seen.w, window().height * 0.5f * seen.y / seen.w};
}

Vec2 GameUtils::getWorldToBottomLeft(const Vec3& place, const Camera& camera) {
    return getWorldToScreenCenter(place, camera) + Vec2(window().width * 0.5f, window().height * 0.5f);
}

Vec2 GameUtils::getWorldToScreenLeftTop(const Vec3& place, const Camera& camera) {
    const Vec2 seen = getWorldToBottomLeft(place, camera);
    return {seen.x, window().height - seen.y};
}

bool GameUtils::isPointProjectionOutOfScreen(const Vec3& place, const Camera& camera) {
    const Vec2 seen = getWorldToScreenCenter(place, camera);
    // A point exactly on the border still counts as on the screen.
    return std::fabs(seen.x) > window().width * 0.5f || std::fabs(seen.y) > window().height * 0.5f;
}

float GameUtils::getPerspMul(float fieldOfView) {
    const float half = std::tan(fieldOfView * 0.5f);
    // The angle, in radians, spans the width up to a shape of 3:2. Wider windows count as 3:2 of
    // the same height: with half = 0.5, both 960x640 and 1200x640 give 960.
    if (window().height / window().width >= 0.6666667f) return window().width / (2 * half);
    const float verticalHalf = std::atan2(320.0f, 480 / half);
    return window().height / (2 * std::tan(verticalHalf));
}
