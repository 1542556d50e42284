#pragma once

#include "Drawings.h"

class Amf;

namespace demo {

// Writes lib.bin and the atlas "lib" into the folder. demo/data/README.md tells how frame animations are described.
void writeFrameAnimations(const Amf& animations, const Drawings& drawings, const Path& folder);

}  // namespace demo
