/*
 * Keeps a real sprite only while it is wanted on screen. setVisible drives everything: makeSprite
 * builds the sprite from the frame and the saved values, and dropSprite writes those values back
 * before letting it go. The setters for position, anchor point and z write to the real sprite if
 * there is one and to the saved fields otherwise, so the saved fields are current only while there
 * is none.
 */
#include "UIExtensions/QKBatch/QKLazySprite.h"

#include "UIExtensions/QKBatch/QKLazySpriteBatchNode.h"

using namespace engine;

void QKLazySprite::setSpriteParent(Node* node) {
    // With no node, or with a real sprite that is in no parent, only the pointer changes; it then
    // counts when the next real sprite is made.
    if (node && liveSprite && liveSprite->getParent()) {
        liveSprite->removeFromParentAndCleanup(false);
        node->addChild(liveSprite, savedZOrder);
    }
    spriteParentNode = node;
}

void QKLazySprite::setVisible(bool visible) {
    if (liveSprite) {
        // Others may have removed it, or the batch node that it is in.
        const Node* holder = liveSprite->getBatchNode();
        // A sprite in a batch node still has that node as its parent after the node itself was
        // taken out, so the node's parent is what counts. A detached sprite is dropped here, which
        // saves its state, and a showing makes a new one below.
        if (!(holder ? holder : liveSprite.get())->getParent()) dropSprite();
    }
    if (visible && !liveSprite) makeSprite();
    if (!liveSprite) return;
    liveSprite->setVisible(visible);
    if (visible || !destroyWhenHidden) return;

    dropSprite();
    // getBatchNode would make a node just to find it empty, so only an existing one is asked for.
    // It goes when its last sprite has gone.
    const Node* batchNode = spriteParentBatch ? spriteParentBatch->getExistingBatchNode() : nullptr;
    if (batchNode && batchNode->getChildren().empty()) spriteParentBatch->destroyBatchNode();
}

void QKLazySprite::makeSprite() {
    // Without a frame or a parent no sprite is made, and setVisible then leaves things as they
    // are.
    if (!spriteFrame) return;
    Node* batchNode = spriteParentBatch ? spriteParentBatch->getBatchNode() : nullptr;
    Node* parent = spriteParentNode ? spriteParentNode : batchNode;
    if (!parent) return;
    liveSprite = Sprite::createWithSpriteFrame(spriteFrame);
    if (!liveSprite) return;
    liveSprite->setCascadeColorEnabled(true);
    liveSprite->setCascadeOpacityEnabled(true);
    parent->addChild(liveSprite, savedZOrder);
    liveSprite->setAnchorPoint(savedAnchorPoint);
    liveSprite->setPosition(savedPosition);
}

// Needs a real sprite; both calls in setVisible come after a check for one. The values are read
// before the pointer is cleared.
void QKLazySprite::dropSprite() {
    savedPosition = liveSprite->getPosition();
    savedAnchorPoint = liveSprite->getAnchorPoint();
    savedZOrder = liveSprite->getLocalZOrder();
    liveSprite->removeFromParent();
    liveSprite = nullptr;
}

void QKLazySprite::setPosition(const Vec2& position) {
    if (liveSprite) return liveSprite->setPosition(position);
    savedPosition = position;
}

void QKLazySprite::setAnchorPoint(const Vec2& anchorPoint) {
    if (liveSprite) return liveSprite->setAnchorPoint(anchorPoint);
    savedAnchorPoint = anchorPoint;
}

void QKLazySprite::setZOrder(int z) {
    if (liveSprite) return liveSprite->setLocalZOrder(z);
    savedZOrder = z;
}

void QKLazySprite::setScaleX(float scale) {
    if (liveSprite) liveSprite->setScaleX(scale);
}

void QKLazySprite::setScaleY(float scale) {
    if (liveSprite) liveSprite->setScaleY(scale);
}

void QKLazySprite::setRotationX(float degrees) {
    if (liveSprite) liveSprite->setRotationSkewX(degrees);
}

void QKLazySprite::setRotationY(float degrees) {
    if (liveSprite) liveSprite->setRotationSkewY(degrees);
}

void QKLazySprite::setOpacity(uint8_t opacity) {
    if (liveSprite) liveSprite->setOpacity(opacity);
}
