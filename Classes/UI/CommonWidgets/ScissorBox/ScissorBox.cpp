/*
 * Clips a node's subtree by queuing a scissor command before it and another after it, with the
 * rectangle worked out anew at each clipped visit.
 */
#include "UI/CommonWidgets/ScissorBox/ScissorBox.h"

#include "QK/Screen/QKDefine.h"

using namespace engine;

ScissorBox* ScissorBox::create() {
    return createAutoreleased<ScissorBox>([](ScissorBox* box) {
        box->setCascadeColorEnabled(true);
        box->setCascadeOpacityEnabled(true);
        return box->init();
    });
}

Vec2 ScissorBox::getWorldCoord(const Node* node) {
    return node->getParent() ? node->convertToWorldSpace({}) : Vec2(-1, -1);
}

Rect ScissorBox::getViewRect() const {
    // The content size is scaled to world units before half of it is taken off: 100 x 50 at scale
    // 2 about (300, 200) gives a corner at (200, 150).
    const Size size = getContentSize() * QKDefine::getWorldScale(this);
    return {getWorldCoord(this) - Vec2(size.width, size.height) * 0.5f, size};
}

void ScissorBox::visit(Renderer* renderer, const Mat4& parentTransform, uint32_t parentFlags) {
    if (!clippingEnabled) return Node::visit(renderer, parentTransform, parentFlags);
    scissor.beforeDraw(renderer, getGlobalZOrder(), getViewRect());
    Node::visit(renderer, parentTransform, parentFlags);
    scissor.afterDraw(renderer);
}
