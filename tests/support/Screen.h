#pragma once

#include "engine/Director.h"
#include "host/SdlView.h"

// A picture of 96 x 64 points that the engine draws to without a window. It becomes the director's view.
host::SdlView* openScreen();

// Draws the running scene; the picture is there until the next frame.
void drawFrame();

// What is at this point, y up.
engine::Color4 colorAt(int x, int y);
inline engine::Color3 rgbAt(int x, int y) {
    const engine::Color4 color = colorAt(x, y);
    return {color.r, color.g, color.b};
}

// A texture of these pixels, rows from the top down. The caller keeps it.
engine::RefPtr<engine::Texture> makeTexture(int width, const std::vector<engine::Color4>& pixels,
                                            bool premultiplied = false);
