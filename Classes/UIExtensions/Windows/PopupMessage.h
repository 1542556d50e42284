#pragma once

#include <string>

namespace engine {
class Node;
}

// Short messages on a plate in the middle of the screen, above all windows. Each floats away by itself, or goes with
// the back key or a touch beside it. Main thread only.
namespace GameUtils {

// For a time that grows with its length. The same text is not shown again until that time, rounded up, is over.
void addPopupMessage(const std::string& text);
void addPopupMessage(engine::Node* content, float seconds);  // a node without a parent

}  // namespace GameUtils
