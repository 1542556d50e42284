#pragma once

#include "engine/Sprite.h"

// Shows a fill level by cutting a sprite's picture instead of scaling it. A screen keeps it by value beside the sprite.
class TextureRectProgressBarHelper {
public:
    enum class Orientation : int {
        Horizontal = 1,  // the left part stays
        Vertical = 2,    // the bottom part stays
    };

    TextureRectProgressBarHelper() = default;                                       // without a sprite it does nothing
    TextureRectProgressBarHelper(engine::Sprite* sprite, Orientation orientation);  // what it shows now is "full"

    void setProgress(float fraction);  // 0 to 1; NaN is empty

private:
    engine::Rect fullRect;
    engine::Sprite* sprite = nullptr;  // the screen's, and must outlive us
    Orientation orientation = Orientation::Horizontal;
};
