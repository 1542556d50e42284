#pragma once

#include "Files.h"

namespace demo {

// A layout in the game's format, from the short form that demo/data/README.md describes. NAME.json becomes NAME.amf in
// the folder, unless it lists the "files" that the game knows it by.
void writeLayout(const Path& source, const Path& art, const Path& folder);

}  // namespace demo
