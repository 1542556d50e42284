#pragma once

#include <memory>

#include "engine/Sprite.h"

class QKBatch;

// Stands for the batch node of one texture in a QKBatch, which owns it. The node is made when a sprite needs it.
class QKLazySpriteBatchNode {
public:
    static std::unique_ptr<QKLazySpriteBatchNode> create(QKBatch* owner, engine::Texture* texture, int capacity);
    // For a node that can't be made again: it is attached at once and never destroyed.
    static std::unique_ptr<QKLazySpriteBatchNode> create(QKBatch* owner, engine::SpriteBatchNode* node);
    virtual ~QKLazySpriteBatchNode() = default;  // leaves the node where it is
    void init(QKBatch* owner, engine::Texture* texture, int capacity);
    void init(QKBatch* owner, engine::SpriteBatchNode* node);

    engine::SpriteBatchNode* getBatchNode();  // a new one draws above the batch's others
    engine::SpriteBatchNode* getExistingBatchNode() const { return batchNode; }
    void destroyBatchNode();

private:
    engine::RefPtr<engine::SpriteBatchNode> batchNode;

    // What a new node is made of; none of it for a given node.
    int batchCapacity = 0;  // quads
    engine::RefPtr<engine::Texture> batchTexture;
    QKBatch* ownerBatch = nullptr;
};
