/*
 * Makes the batch node of one texture on demand and puts it into the owning QKBatch. A record made
 * from a texture starts without a node; getBatchNode builds one, and destroyBatchNode takes it
 * away until the next request. A null ownerBatch marks a record made from a given node, and both
 * methods then leave that node alone.
 */
#include "UIExtensions/QKBatch/QKLazySpriteBatchNode.h"

#include "UIExtensions/QKBatch/QKBatch.h"

using namespace engine;

namespace {

void attach(SpriteBatchNode* node, QKBatch* owner) {
    node->setCascadeColorEnabled(true);
    node->setCascadeOpacityEnabled(true);
    owner->Node::addChild(node, 0, 0);  // the batch's own addChild would pass it on to a batch node
}

}  // namespace

std::unique_ptr<QKLazySpriteBatchNode> QKLazySpriteBatchNode::create(QKBatch* owner, Texture* texture, int capacity) {
    auto record = std::make_unique<QKLazySpriteBatchNode>();
    record->init(owner, texture, capacity);
    return record;
}

std::unique_ptr<QKLazySpriteBatchNode> QKLazySpriteBatchNode::create(QKBatch* owner, SpriteBatchNode* node) {
    auto record = std::make_unique<QKLazySpriteBatchNode>();
    record->init(owner, node);
    return record;
}

void QKLazySpriteBatchNode::init(QKBatch* owner, Texture* texture, int capacity) {
    ownerBatch = owner;
    batchTexture = texture;
    batchCapacity = capacity;
}

// ownerBatch stays null on purpose: the owner is used only to attach the node.
void QKLazySpriteBatchNode::init(QKBatch* owner, SpriteBatchNode* node) {
    batchNode = node;
    attach(node, owner);
}

SpriteBatchNode* QKLazySpriteBatchNode::getBatchNode() {
    const bool inTree = batchNode && batchNode->getParent();  // others may have removed it
    if (inTree || !ownerBatch) return batchNode;
    // The new node starts empty: sprites in a node that was removed from outside don't move over.
    batchNode = SpriteBatchNode::createWithTexture(batchTexture, batchCapacity);
    if (batchNode) attach(batchNode, ownerBatch);
    return batchNode;
}

// Sprites still in the node go out of the tree with it, so QKLazySprite calls this only once the
// node has no children.
void QKLazySpriteBatchNode::destroyBatchNode() {
    if (!batchNode || !ownerBatch) return;
    batchNode->removeFromParent();
    batchNode = nullptr;
}
