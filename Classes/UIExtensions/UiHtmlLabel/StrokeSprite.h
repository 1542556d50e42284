#pragma once

#include "engine/Sprite.h"

// Which of the eight copies behind each glyph show.
enum class StrokeDirection {
    Outline,     // all
    DropShadow,  // the one down and to the right
    Unset        // new ones, until the next layout
};

// A copy of a glyph that lies behind it, a little to one side, in the colour of the stroke.
class StrokeSprite : public engine::Sprite {
public:
    static StrokeSprite* createWithTexture(engine::Texture* texture, const engine::Rect& rect, bool rotated) {
        return engine::createAutoreleased<StrokeSprite>(
            [&](StrokeSprite* sprite) { return sprite->initWithTexture(texture, rect, rotated); });
    }
};
