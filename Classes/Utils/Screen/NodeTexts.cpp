/*
 * Writes out, for debugging, where a node stands: it climbs from the node through its parents and
 * gives each one a line with its type, its name and its transform to the parent, taken apart into
 * scale, rotation and translation.
 */
#include "Utils/Screen/NodeTexts.h"

#include <sstream>
#include <typeinfo>

std::string GameUtils::getNodeHierarchyStr(const engine::Node* node) {
    std::ostringstream text;
    // A null node gives an empty text.
    for (; node; node = node->getParent()) {
        text << "node " << typeid(*node).name() << "." << node->getName() << ", transform "
             << mat4ToStr(node->getNodeToParentTransform()) << "\n";
    }
    return text.str();
}

std::string GameUtils::mat4ToStr(const engine::Mat4& matrix) {
    engine::Vec3 scale, translation;
    engine::Quaternion rotation;
    matrix.decompose(&scale, &rotation, &translation);
    std::ostringstream text;
    text << "[scale:{" << scale.x << "," << scale.y << "," << scale.z << "},"
         << " rotation:{" << rotation.x << "," << rotation.y << "," << rotation.z << "," << rotation.w << "},"
         << " trans:{" << translation.x << "," << translation.y << "," << translation.z << "}]";
    return text.str();
}
