/*
 * Turns the record of one node into a node: the shared "base" part is read first, then the virtual
 * createNode makes the node from the type's own keys, and last the shared part is laid over it.
 * The parameters pass between these steps in the member baseParams, where overrides of createNode
 * can read them. Lengths are scaled to the device on reading; angles, scales and anchors are not.
 */
#include "UI/UIEditor/NodeReader.h"

#include "QK/AMF/Amf.h"
#include "QK/Screen/QKDefine.h"
#include "UIExtensions/UiHtmlLabel/UiHtmlLabel.h"

using namespace engine;

Node* NodeReader::createNodeFromAmf(const Amf& record, Window* window) {
    baseParams = readBaseParams(record.at("base"));
    Node* node = createNode(record, window);
    if (node) setBaseParams(node);
    return node;
}

Node* NodeReader::createNode(const Amf&, Window*) { return Node::create(); }

NodeBaseParams NodeReader::readBaseParams(const Amf& base) {
    const auto number = [&](const char* key) { return static_cast<float>(base.at(key).doubleValue()); };
    const auto length = [&](const char* key) { return static_cast<float>(forThisDevice(base.at(key).doubleValue())); };

    NodeBaseParams params;
    params.position = {length("posX"), length("posY")};
    params.rotation = number("angle");
    params.scaleX = number("scaleX");
    params.scaleY = number("scaleY");
    params.anchor = {number("anchorX"), number("anchorY")};
    params.size = sizeForThisDevice(base.at("sizeX"), base.at("sizeY"));
    params.zOrder = base.at("zorder").intValue();
    params.name = base.at("name").stringValue();
    params.visible = base.getInt("visible", 1) > 0;
    params.opacity = base.getInt("opacity", params.opacity);
    params.nodeId = base.getInt("nodeId", params.nodeId);
    return params;
}

void NodeReader::setBaseParams(Node* node) const {
    node->setAnchorPoint(baseParams.anchor);
    node->setPosition(baseParams.position);  // only in this form does a scroll view take it for its centre
    // One scale other than 0 is enough to apply both, so 2 and 0 leave the node without height.
    if (baseParams.scaleX != 0 || baseParams.scaleY != 0) {
        node->setScaleX(baseParams.scaleX);
        node->setScaleY(baseParams.scaleY);
    }
    node->setRotation(baseParams.rotation);
    if (baseParams.zOrder != 0) node->setLocalZOrder(baseParams.zOrder);
    // Applied after createNode, so it replaces the size the node was made with, except for an HTML
    // label, which keeps its own.
    if (baseParams.size != Size() && !dynamic_cast<UiHtmlLabel*>(node)) node->setContentSize(baseParams.size);
    node->setName(baseParams.name);
    node->setVisible(baseParams.visible);
    node->setNodeId(baseParams.nodeId);
    // The cast keeps the low 8 bits: 256 turns into 0, which is invisible.
    node->setOpacity(static_cast<uint8_t>(baseParams.opacity));
}

double NodeReader::forThisDevice(double length) { return length * QKDefine::forDevice(1.0, 1.3, 2.0); }

// The fraction goes before the scaling: 10.7 counts as 10 and becomes 13 where the factor is 1.3.
Size NodeReader::sizeForThisDevice(const Amf& width, const Amf& height) {
    return {static_cast<float>(forThisDevice(width.intValue())), static_cast<float>(forThisDevice(height.intValue()))};
}
