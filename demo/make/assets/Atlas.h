#pragma once

#include "Picture.h"

namespace demo {

// STEM.png and STEM.xml for the sprite factory. The frame of picture NAME is "NAME.png", neither trimmed nor turned.
void writeSpriteAtlas(const Page& page, const Path& stem);

// STEM.png and STEM.txt.atlas for a figure.
void writeFigureAtlas(const Page& page, const Path& stem);

}  // namespace demo
