/*
 * Answers questions about the screen from the Director's window size in pixels and its content
 * scale, which turns pixels into points. Two classes of size are kept apart: one chooses graphics
 * and is decided once, the other is worked out anew from the pixel count at each
 * getResolutionDeviceType(). The world functions climb from a node through its parents and stop
 * below the scene.
 */
#include "QK/Screen/QKDefine.h"

#include "QK/Debug/QKLog.h"
#include "engine/Director.h"
#include "engine/Node.h"

using engine::Director;
using engine::Node;
using engine::Vec2;

DeviceType QKDefine::deviceType = DeviceType::Undecided;
// Until getResolutionDeviceType() has run, this is Undecided and isSmallResolution() and its two
// siblings all answer false.
DeviceType QKDefine::resolutionDeviceType = DeviceType::Undecided;

namespace {

// The node above, unless it is the top-most one: the scene places nothing.
const Node* placingParent(const Node* node) {
    const Node* parent = node->getParent();
    return parent && parent->getParent() ? parent : nullptr;
}

}  // namespace

DeviceType QKDefine::getDeviceType() {
    static bool decided = false;
    if (!decided) {
        const engine::Size pixels = Director::getInstance()->getWinSizeInPixels();
        QK_LOG("UNKNOWN", "content scale = " << getContentScale());
        QK_LOG("UNKNOWN", "width = " << pixels.width);
        QK_LOG("UNKNOWN", "height = " << pixels.height);
        // The first call overwrites whatever setDeviceType() stored before it.
        deviceType = DeviceType::Medium;
        QK_LOG("UNKNOWN", "Device type med");
        decided = true;
    }
    return deviceType;
}

void QKDefine::setDeviceType(DeviceType type) { deviceType = type; }

std::string QKDefine::getResPrefix() {
    switch (getDeviceType()) {
        case DeviceType::Small:
            return "sml";
        case DeviceType::Medium:
            return "med";
        case DeviceType::Big:
            return "big";
        default:
            return "";
    }
}

DeviceType QKDefine::getResolutionDeviceType() {
    const double scale = getContentScale();
    const float points = getScreenHeight() * getScreenWidth();
    // Points times the scale squared are pixels again: 640 x 360 points at scale 2 make 921600,
    // which lies between the limits 727040 and 2073600 and so is Medium. Only the product counts,
    // not the shape or orientation.
    const int pixels = static_cast<int>(scale * scale * points);
    if (pixels < 1136 * 640) {
        resolutionDeviceType = DeviceType::Small;
    } else if (pixels < 1920 * 1080) {
        resolutionDeviceType = DeviceType::Medium;
    } else {
        resolutionDeviceType = DeviceType::Big;
    }
    return resolutionDeviceType;
}

float QKDefine::getScreenWidth() { return Director::getInstance()->getWinSizeInPixels().width / getContentScale(); }

float QKDefine::getScreenHeight() { return Director::getInstance()->getWinSizeInPixels().height / getContentScale(); }

Vec2 QKDefine::getScreenCenter() { return {getScreenWidth() * 0.5f, getScreenHeight() * 0.5f}; }

float QKDefine::getContentScale() { return Director::getInstance()->getContentScaleFactor(); }

float QKDefine::getResScale() { return Director::getInstance()->getWinSizeInPixels().width * (1.0f / 1024); }

float QKDefine::getWorldScale(const Node* node) {
    if (!node) return 0;
    // Only the horizontal scales are multiplied: a node at 0.5 in a layer at 2 directly under the
    // scene gives 1, and the scene's own scale is left out.
    float scale = node->getScaleX();
    while ((node = placingParent(node))) scale *= node->getScaleX();
    return scale;
}

Vec2 QKDefine::getWorldCoord(const Node* node) {
    if (!node) return {0, 0};
    if (!node->getParent()) return {-1, -1};
    Vec2 coord = node->getPosition() * getWorldScale(node);
    while ((node = placingParent(node))) coord += node->getPosition();
    return coord;
}
