#pragma once

#include <string>

#include "engine/Node.h"

class Window;

// A tree of nodes that several layouts share: a layout file of its own, in "UIWindows/". Its root becomes this node's
// child. Its window parameters and timelines are not used, and prefabs inside it are left out.
class NodePrefab : public engine::Node {
public:
    // Null, without a report, when there is no such file. The window may be null.
    static NodePrefab* create(const std::string& fileName, Window* window);
    bool loadFromFile(const std::string& name, Window* window);

private:
    std::string fileName;  // without the folder
};
