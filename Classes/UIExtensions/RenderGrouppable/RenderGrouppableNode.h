#pragma once

#include "engine/Node.h"

class RenderGrouppableController;

// A node whose children are drawn in the groups of a controller, each by its z. What the node draws itself stays at its
// own place. Without a controller it is a plain node.
class RenderGrouppableNode : public engine::Node {
public:
    using Node::init;
    bool init(RenderGrouppableController* controller);  // it must be there whenever this node is visited

    int getRenderQueueIDForZ(int z);  // 0 without a controller
    void visit(engine::Renderer* renderer, const engine::Mat4& parentTransform, uint32_t parentFlags) override;
    void visitChild(engine::Node* child, engine::Renderer* renderer, const engine::Mat4& transform, uint32_t flags);

private:
    RenderGrouppableController* controller = nullptr;  // its node's
};
