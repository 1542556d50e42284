/*
 * Builds the nodes of a shared layout file below a new node; the file is read before anything is
 * built, so a failed load adds no children.
 */
#include "UIExtensions/NodePrefab/NodePrefab.h"

#include "QK/AMF/Amf.h"
#include "UI/UIEditor/NodesFactory.h"

NodePrefab* NodePrefab::create(const std::string& fileName, Window* window) {
    return engine::createAutoreleased<NodePrefab>(
        [&](NodePrefab* prefab) { return prefab->loadFromFile(fileName, window); });
}

bool NodePrefab::loadFromFile(const std::string& name, Window* window) {
    Amf layout;
    if (!NodesFactory::readFile("UIWindows/" + name, layout)) return false;
    fileName = name;
    // Refusing nested prefabs keeps one that names itself from loading without end.
    NodesFactory::instance()->createNodeFromAmf(layout, this, window, 0, /*allowPrefabs=*/false);
    return true;
}
