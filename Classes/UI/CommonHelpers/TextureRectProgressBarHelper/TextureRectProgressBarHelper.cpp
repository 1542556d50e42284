/*
 * Shows progress by giving a sprite a smaller part of its picture. Each call cuts from the full
 * rectangle saved at construction, not from the present one, so the bar can grow again.
 */
#include "UI/CommonHelpers/TextureRectProgressBarHelper/TextureRectProgressBarHelper.h"

#include <algorithm>
#include <cmath>

using namespace engine;

TextureRectProgressBarHelper::TextureRectProgressBarHelper(Sprite* sprite, Orientation orientation)
    : fullRect(sprite ? sprite->getTextureRect() : Rect()), sprite(sprite), orientation(orientation) {}

void TextureRectProgressBarHelper::setProgress(float fraction) {
    if (!sprite) return;
    const float part = fraction > 0 ? std::min(fraction, 1.f) : 0;
    const bool rotated = sprite->isTextureRectRotated();

    Rect rect = fullRect;
    if (orientation == Orientation::Horizontal) {
        // Rounded up, so a small fraction still shows something: 0.01 of 50 gives 1.
        rect.size.width = std::ceil(part * fullRect.size.width);
    } else if (orientation == Orientation::Vertical) {
        const float height = part * fullRect.size.height;
        // A picture that lies turned in its atlas has its bottom edge at the origin already.
        if (!rotated) rect.origin.y += fullRect.size.height - height;
        // For a picture 100 high and a fraction of 0.25, the unturned cut starts 75 further down
        // and is 25 high.
        rect.size.height = std::ceil(height);
    } else {
        return;
    }
    sprite->setTextureRect(rect, rotated, rect.size);
}
