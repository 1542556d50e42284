#pragma once

#include "engine/Node.h"
#include "engine/Render.h"

namespace engine {

// Shows its children only where its stencil would draw. Clipping nodes can't lie inside each other.
class ClippingNode : public Node {
public:
    static ClippingNode* create();
    ClippingNode();

    // The stencil is placed like a child, but is none and is never seen. Without one nothing is clipped.
    void setStencil(Node* node) { stencil = node; }
    Node* getStencil() const { return stencil; }

    void visit(Renderer* renderer, const Mat4& parentTransform, uint32_t parentFlags) override;

private:
    RefPtr<Node> stencil;
    CallbackCommand beforeStencil, beforeChildren, afterChildren;
};

}  // namespace engine
