/*
 * Sends the drawing of each child to the controller's render queue for that child's z. visit walks
 * the sorted children, those below zero before the node's own drawing and the others after it, and
 * visitChild puts a push and a pop of the queue around each one.
 */
#include "UIExtensions/RenderGrouppable/RenderGrouppableNode.h"

#include "UIExtensions/RenderGrouppable/RenderGrouppableController.h"
#include "engine/Director.h"

using namespace engine;

bool RenderGrouppableNode::init(RenderGrouppableController* newController) {
    controller = newController;
    return Node::init();
}

// Asking for a z that the controller doesn't know yet adds a group for it.
int RenderGrouppableNode::getRenderQueueIDForZ(int z) {
    return controller ? controller->getGroupComandForZ(z).getRenderQueueID() : 0;
}

void RenderGrouppableNode::visit(Renderer* renderer, const Mat4& parentTransform, uint32_t parentFlags) {
    if (!Node::isVisible()) return;
    const uint32_t flags = isSeenByCamera() ? updateModelView(parentTransform, parentFlags) : 0;
    const Mat4* outer = Director::exchangeMatrix(&modelView);
    sortAllChildren();
    const RefVector<Node>& all = getChildren();
    size_t i = 0;  // drawing may change the list
    // The index runs on into the second loop: with z of -1, 0 and 2 this one stops at 1, the node
    // draws itself, and the other two follow.
    for (; i < all.size() && all.at(i)->getLocalZOrder() < 0; ++i) visitChild(all.at(i), renderer, modelView, flags);
    if (isSeenByCamera()) draw(renderer, modelView, flags);
    for (; i < all.size(); ++i) visitChild(all.at(i), renderer, modelView, flags);
    // Puts back the matrix that was current before this node. The early return above comes before
    // the exchange, so the two calls stay paired.
    Director::exchangeMatrix(outer);
    finishVisit();
}

void RenderGrouppableNode::visitChild(Node* child, Renderer* renderer, const Mat4& transform, uint32_t flags) {
    const int queue = getRenderQueueIDForZ(child->getLocalZOrder());
    if (queue > 0) renderer->pushGroup(queue);
    child->visit(renderer, transform, flags);
    if (queue > 0) renderer->popGroup();
}
