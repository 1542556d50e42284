#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "UIExtensions/QKBatch/QKLazySprite.h"
#include "UIExtensions/QKBatch/QKLazySpriteBatchNode.h"
#include "engine/Sprite.h"

// Draws the sprites of one atlas with one call for each texture, and holds that atlas while it lives. Its own children
// are the batch nodes, in the order of their making: a sprite's z counts only among those of its texture.
//
// With batching off it holds no sprites: they are children of its parent.
class QKBatch : public engine::Node {
public:
    // The node below all screens. The application sets this once it has one.
    inline static engine::Node* (*guiNode)() = nullptr;

    // groupName: the atlas. capacity: how many quads a batch node has room for at first.
    static QKBatch* create(engine::Node* parent, const std::string& groupName, int capacity);
    ~QKBatch() override;
    bool initWithGroupName(engine::Node* parent, const std::string& groupName, int capacity);

    engine::SpriteFrame* batchSpriteFrameByName(const std::string& frameName) const;
    engine::Sprite* getSprite(const std::string& frameName);  // a new one, placed nowhere
    // These three give null when they refuse.
    engine::Sprite* addSprite(const std::string& frameName, int z);
    engine::Sprite* placeSprite(engine::Sprite* sprite, const std::string& frameName, int z);  // the name: for reports
    QKLazySprite* addLazySprite(const std::string& frameName, int z);                          // hidden; stays ours
    void setAllowToDestroyLazySpites(bool allow);

    // Off hands the sprites to the parent. On takes every sprite of the parent, whatever its atlas, and stops its
    // actions.
    void switchBatching(bool enabled);
    QKLazySpriteBatchNode* getOrCreateBatchNodeForSprite(engine::Sprite* sprite);
    QKLazySpriteBatchNode* createBatchNode(engine::Texture* texture, engine::Texture* alphaTexture);
    virtual void setShaderProgram(engine::GLProgram* program);

    // For diagnostics.
    std::string batchSpriteNameBySprite(const engine::Sprite*) const { return "-"; }
    static std::string realSpriteNameForSprite(const engine::Sprite* sprite);

    // These mean the sprites, not the batch nodes. addChild takes any one batch node, whatever the child's texture.
    void addChild(engine::Node* child) override;
    void addChild(engine::Node* child, int z) override;
    void addChild(engine::Node* child, int z, int tag) override;
    engine::Node* getChildByTag(int tag) const override;
    void removeAllChildrenWithCleanup(bool cleanup) override;
    void setOpacity(uint8_t value) override;
    void setColor(const engine::Color3& value) override;

    void setParent(engine::Node* value) override;

private:
    QKLazySpriteBatchNode* getOrCreateBatchNode(engine::Texture* texture, engine::Texture* alphaTexture);
    std::vector<engine::SpriteBatchNode*> existingBatchNodes() const;

    std::string groupName;
    bool batchingEnabled = true;
    int batchCapacity = 50;
    bool allowToDestroyLazySprites = true;
    std::map<const engine::Texture*, std::unique_ptr<QKLazySpriteBatchNode>> batchNodes;  // each holds its texture
    std::vector<std::unique_ptr<QKLazySprite>> lazySprites;
};
