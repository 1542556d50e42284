#pragma once

#include "Files.h"

class Amf;

namespace demo {

// The "lib.bin" of a frame animation, whose graphics are the frames of the atlas "lib" beside it. Every layer shows
// one graphic and goes evenly "from" one state "to" another: [x, y, scale, opacity from 0 to 1].
void writeFrameAnimations(const Amf& animations, const Path& file);

}  // namespace demo
