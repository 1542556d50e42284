#pragma once

#include <cstdint>
#include <string>

#include "engine/Geometry.h"

namespace engine {
class Node;
}

enum class DeviceType : int32_t { Small, Medium, Big, Undecided };

// What the game runs on and how big its screen is, in points unless pixels are said. Main thread only.
class QKDefine {
public:
    // The size class chooses which graphics are loaded. On this platform it is always medium.
    static DeviceType getDeviceType();
    static void setDeviceType(DeviceType type);  // counts only after the first getDeviceType()
    static bool isSmallDevice() { return getDeviceType() == DeviceType::Small; }
    static bool isMediumDevice() { return getDeviceType() == DeviceType::Medium; }
    static bool isBigDevice() { return getDeviceType() == DeviceType::Big; }
    static std::string getResPrefix();  // "sml", "med" or "big"
    template <class T>
    static T forDevice(T small, T medium, T big) {  // the one for the size class
        return isBigDevice() ? big : isMediumDevice() ? medium : small;
    }

    // The class of the window's size in pixels. The three questions answer what getResolutionDeviceType() found last.
    static DeviceType getResolutionDeviceType();
    static bool isSmallResolution() { return resolutionDeviceType == DeviceType::Small; }
    static bool isMedResolution() { return resolutionDeviceType == DeviceType::Medium; }
    static bool isBigResolution() { return resolutionDeviceType == DeviceType::Big; }

    static float getScreenWidth();
    static float getScreenHeight();
    static float width() { return getScreenWidth(); }
    static float height() { return getScreenHeight(); }
    static engine::Vec2 getScreenCenter();
    static engine::Vec2 center() { return getScreenCenter(); }
    static float getContentScale();  // pixels per point
    static float getResScale();      // 1 for a window of 1024 pixels

    // Scale and place of a node on the screen, for trees without rotation whose ancestors scale only their content.
    static float getWorldScale(const engine::Node* node);
    static engine::Vec2 getWorldCoord(const engine::Node* node);  // (-1, -1) for a node without a parent

    QKDefine() = delete;

private:
    static DeviceType deviceType;
    static DeviceType resolutionDeviceType;
};
