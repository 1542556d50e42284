/*
 * Clips through the stencil buffer. A visit queues three callbacks with this node's global Z
 * order: one before the stencil's commands, which makes drawing leave marks instead of colour, one
 * before the children's, which lets only marked pixels through, and one after them, which ends the
 * test.
 */
#include "engine/ClippingNode.h"

#include <GLES2/gl2.h>

namespace engine {

ClippingNode* ClippingNode::create() {
    return createAutoreleased<ClippingNode>([](ClippingNode* node) { return node->init(); });
}

ClippingNode::ClippingNode() {
    beforeStencil.func = [] {
        if (!GLState::available()) return;
        glClear(GL_STENCIL_BUFFER_BIT);
        glEnable(GL_STENCIL_TEST);
        glStencilFunc(GL_NEVER, 1, 0xFF);  // no pixel passes, and each one that fails leaves a 1
        glStencilOp(GL_REPLACE, GL_KEEP, GL_KEEP);
    };
    beforeChildren.func = [] {
        if (!GLState::available()) return;
        // The marks are only compared from here on, never changed, so every child is clipped by
        // the same shape.
        glStencilFunc(GL_EQUAL, 1, 0xFF);
        glStencilOp(GL_KEEP, GL_KEEP, GL_KEEP);
    };
    afterChildren.func = [] {
        if (GLState::available()) glDisable(GL_STENCIL_TEST);
    };
}

void ClippingNode::visit(Renderer* renderer, const Mat4& parentTransform, uint32_t parentFlags) {
    if (!stencil || !isVisible()) return Node::visit(renderer, parentTransform, parentFlags);
    const auto add = [&](CallbackCommand& command) {
        command.init(getGlobalZOrder());
        // The renderer is given an address, so the commands are members, which still exist after
        // visit returns.
        renderer->addCommand(&command);
    };
    const uint32_t flags = updateModelView(parentTransform, parentFlags);
    add(beforeStencil);
    stencil->visit(renderer, modelView, flags);
    add(beforeChildren);
    sortAllChildren();
    for (Node* child : getChildren()) child->visit(renderer, modelView, flags);
    add(afterChildren);
}

}  // namespace engine
