#pragma once

#include <stack>

#include "engine/Geometry.h"

// Nodes that clip their children may lie inside each other, so their rectangles stand on one stack. Each entry is what
// is left of its rectangle inside all below it, in points of the world. The scissor test is on, with the top entry as
// its box, exactly while the stack is not empty. Only for the render commands of a frame.
std::stack<engine::Rect>& scissorStack();

namespace GameUtils {

void pushScissor(const engine::Rect& rect);
void pullScissor();                   // one for each push, in the same frame
const engine::Rect& getTopScissor();  // good until the next pull

}  // namespace GameUtils
