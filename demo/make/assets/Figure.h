#pragma once

#include "Drawings.h"

class Amf;

namespace demo {

// Writes NAME.json, NAME.txt.atlas and NAME.png into the folder for every figure of the list. demo/data/README.md tells
// how a figure is described.
void writeFigures(const Amf& figures, const Drawings& drawings, const Path& folder);

}  // namespace demo
