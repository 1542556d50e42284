#pragma once

#include <string>

#include "engine/Node.h"

// For a developer who wonders why a node is where it is.
namespace GameUtils {

std::string getNodeHierarchyStr(const engine::Node* node);  // a line for it and for each ancestor, with its transform
std::string mat4ToStr(const engine::Mat4& matrix);          // as scale, rotation and translation

}  // namespace GameUtils
