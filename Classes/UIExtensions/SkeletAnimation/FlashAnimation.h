#pragma once

#include <cstdint>
#include <vector>

#include "engine/Geometry.h"

// The records of a frame-animation file. Their pointers lead into the bytes that a SkeletAnimationData holds.

struct FlashGraphic {
    static constexpr int none = 9999;  // as an id

    const char* name = "";  // of its sprite frame, without ".png"
    engine::Vec2 anchor;
};

// How a layer's picture stands at one step.
struct FlashFrame {
    static constexpr int recordSize = 20;  // bytes

    int graphicId = FlashGraphic::none;
    engine::Vec2 position;
    engine::Vec2 scale;
    engine::Vec2 skew;  // degrees
    uint8_t opacity = 0;
    bool visible = false;
};

struct FlashLayer {
    FlashFrame frameAt(int index) const;  // from 0 to below frameCount

    int frameCount = 0;
    const uint8_t* frames = nullptr;  // their records, back to back
};

struct FlashAnimation {
    const char* name = "";
    std::vector<FlashLayer> layers;  // from the lowest up
    float x = 0, y = 0, width = 0, height = 0;
};
