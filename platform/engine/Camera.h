#pragma once

#include "engine/Geometry.h"

namespace engine {

struct Ray {
    Vec3 origin, direction;
};

// How a 3D world is seen through the window. Whoever shows one owns its camera.
struct Camera {
    Mat4 viewProjection;  // from the world to -1..1 in each direction, once divided by w

    // The place in the world behind a place in the window: points from the lower-left corner, and the depth from -1
    // (near) to 1 (far). NaN when the camera flattens the world.
    Vec3 unproject(const Size& window, const Vec3& point) const {
        Mat4 back;
        viewProjection.inverse(&back);
        const Vec4 place = back * Vec4(point.x / window.width * 2 - 1, point.y / window.height * 2 - 1, point.z, 1);
        return {place.x / place.w, place.y / place.w, place.z / place.w};
    }
};

}  // namespace engine
