#pragma once

#include "Files.h"

namespace demo {

// STEM.fnt and STEM.png: the Latin letters and signs of a TrueType font in white, on one page.
void writeBitmapFont(const Path& trueType, int size, const Path& stem);

}  // namespace demo
