#pragma once

#include <string>

#include "engine/Geometry.h"

class Amf;
class Window;
namespace engine {
class Node;
}

// What all nodes of a layout have in common: the "base" of their records.
struct NodeBaseParams {
    engine::Vec2 position;  // points of this device, like the size
    float rotation = 0;
    float scaleX = 0, scaleY = 0;  // both 0: as the node was made
    engine::Vec2 anchor;
    engine::Size size;  // 0 by 0: as the node was made
    int zOrder = 0;
    std::string name;
    bool visible = false;
    int opacity = 255;  // only the low 8 bits count
    int nodeId = -1;    // by which timelines find the node
};

// Makes the nodes of one type from their records; this class itself makes plain nodes. NodesFactory owns one reader of
// each kind. A reader remembers the node that it is making, so it must not be entered again before that is done.
class NodeReader {
public:
    virtual ~NodeReader() = default;

    // Autoreleased and without its children; null when it can't be made. The window may be null.
    engine::Node* createNodeFromAmf(const Amf& record, Window* window);
    virtual engine::Node* createNode(const Amf& record, Window* window);  // from the keys beside "base"

    static NodeBaseParams readBaseParams(const Amf& base);
    void setBaseParams(engine::Node* node) const;

protected:
    // Layouts are measured for a small device. In double: as a float, 90 times 1.3 falls short of 117.
    static double forThisDevice(double length);
    static engine::Size sizeForThisDevice(const Amf& width, const Amf& height);  // fractions of either are dropped

    NodeBaseParams baseParams;  // of the record read last
};
