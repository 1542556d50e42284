/*
 * Gathers the sprites of one atlas group into batch nodes, one for each texture. placeSprite() and
 * addLazySprite() look up the record for a texture and create it on first use. With batching off,
 * sprites go to this node's parent instead, and switchBatching() moves them across. Many calls
 * therefore depend on having a parent. The atlas is retained from initialisation to destruction
 * with this object as its holder.
 */
#include "UIExtensions/QKBatch/QKBatch.h"

#include <algorithm>

#include "QK/Debug/QKLog.h"
#include "UIExtensions/QKBatch/SpriteBatchNodeWithCustomTextureAtlas.h"
#include "UIExtensions/SpriteFactory/SpriteFactory.h"
#include "UIExtensions/SpriteFactory/SpritePrograms.h"
#include "UIExtensions/SpriteSeparateAlpha/SpriteSeparateAlpha.h"
#include "UIExtensions/SpriteSeparateAlpha/UiTextureAtlasSeparateAlpha.h"

using namespace engine;

namespace {

constexpr char noParent[] = "Batching disabled, but batchNode->getParent() is null! Sprite don't addeded";

// From the last to the first, and held, so that they may be moved elsewhere.
RefVector<Sprite> spritesOf(const Node* node) {
    RefVector<Sprite> sprites;
    for (size_t i = node->getChildren().size(); i-- > 0;) {
        if (auto* sprite = dynamic_cast<Sprite*>(node->getChildren().at(i))) sprites.pushBack(sprite);
    }
    return sprites;
}

}  // namespace

QKBatch* QKBatch::create(Node* parent, const std::string& groupName, int capacity) {
    return createAutoreleased<QKBatch>(
        [&](QKBatch* batch) { return batch->initWithGroupName(parent, groupName, capacity); });
}

QKBatch::~QKBatch() {
    for (SpriteBatchNode* node : existingBatchNodes()) node->removeFromParent();
    // Lazy sprites may have a record as their parent, so they go before the records. The list of
    // nodes above is a copy, which removal can't disturb.
    lazySprites.clear();
    batchNodes.clear();
    SpriteFactory::instance()->releaseAtlas(groupName, this);
}

bool QKBatch::initWithGroupName(Node* newParent, const std::string& newGroupName, int capacity) {
    groupName = newGroupName;
    batchCapacity = capacity;
    setCascadeOpacityEnabled(true);
    setCascadeColorEnabled(true);
    SpriteFactory::instance()->retainAtlas(groupName, this);
    // A batch that already has a parent stays there. Without one it must be attached before
    // batching is switched off, or its sprites have nowhere to go.
    if (newParent && !getParent()) newParent->addChild(this);
    return true;
}

// Sprites.

SpriteFrame* QKBatch::batchSpriteFrameByName(const std::string& frameName) const {
    return SpriteFactory::instance()->getSpriteFrame(groupName, frameName);
}

Sprite* QKBatch::getSprite(const std::string& frameName) { return SpriteFactory::crSprite(groupName, frameName); }

Sprite* QKBatch::addSprite(const std::string& frameName, int z) {
    return placeSprite(getSprite(frameName), frameName, z);
}

Sprite* QKBatch::placeSprite(Sprite* sprite, const std::string& frameName, int z) {
    QK_ASSERT(sprite, "Can't add null sprite to batch!");
    if (!sprite) return nullptr;
    // A sprite can have one parent only, and its texture is the key by which a batch node is
    // chosen, so neither fault can be passed over.
    if (sprite->getParent() || !sprite->getTexture()) {
        const char* fault = sprite->getParent() ? " is already added on some parent" : " has no texture";
        QKLog::logError(__FILE__, __func__, __LINE__, "Sprite " + frameName + " at batch " + groupName + fault);
        return nullptr;
    }

    // Without batching there is no record, and the parent takes the sprite. The same happens when
    // batching is on but no valid record can be had.
    QKLazySpriteBatchNode* record = batchingEnabled ? getOrCreateBatchNodeForSprite(sprite) : nullptr;
    Node* place = record ? record->getBatchNode() : getParent();
    QK_ASSERT(place,
              "Batching disabled or batch have not parent or batch was created with wrong name!!! Adding sprite at "
              "BaseGameNode");
    // The last resort, if it is set. When it gives nothing either, the sprite is still returned,
    // but without a parent, so a result that is not null does not prove that it was placed.
    if (!place && guiNode) place = guiNode();
    if (place) place->addChild(sprite, z);
    return sprite;
}

QKLazySprite* QKBatch::addLazySprite(const std::string& frameName, int z) {
    SpriteFrame* frame = batchSpriteFrameByName(frameName);
    QK_ASSERT(frame, "spriteFrame for " << frameName << " not found");
    if (!frame) return nullptr;

    // The texture comes from the frame, as no sprite exists yet. With no alpha texture passed, a
    // record made here is a plain one.
    QKLazySpriteBatchNode* record = batchingEnabled ? getOrCreateBatchNode(frame->getTexture(), nullptr) : nullptr;
    QK_ASSERT(record || !batchingEnabled, "Can't find batch node for " << frameName);
    if (!record && !getParent()) {
        QKLog::logError(__FILE__, __func__, __LINE__, noParent);
        return nullptr;
    }

    // Kept in the list so that later changes of the destroy setting and of the parent reach it.
    QKLazySprite* sprite = lazySprites.emplace_back(QKLazySprite::create()).get();
    sprite->setDestroyWhenHidden(allowToDestroyLazySprites);
    if (record) {
        sprite->setSpriteParent(record);
    } else {
        sprite->setSpriteParent(getParent());
    }
    sprite->setZOrder(z);
    sprite->setSpriteFrame(frame);
    return sprite;
}

void QKBatch::setAllowToDestroyLazySpites(bool allow) {
    allowToDestroyLazySprites = allow;
    for (const auto& sprite : lazySprites) sprite->setDestroyWhenHidden(allow);
}

// Batch nodes.

void QKBatch::switchBatching(bool enabled) {
    if (batchingEnabled == enabled) return;
    // Set before the parent is checked: without a parent nothing moves, but later additions follow
    // the new mode.
    batchingEnabled = enabled;
    QK_ASSERT(getParent(), "Batch " << groupName << " has no parent to exchange sprites with");
    if (!getParent()) return;

    if (enabled) {
        // Walks a held copy, because the loop removes from the children it was taken from. It
        // covers each direct child that is a Sprite, also those that were not added through this
        // batch. One without a texture gets no record and stays where it is.
        for (Sprite* sprite : spritesOf(getParent())) {
            QKLazySpriteBatchNode* record = getOrCreateBatchNodeForSprite(sprite);
            QK_ASSERT(record, "Can't find batch node for sprite");
            if (!record) continue;
            sprite->removeFromParentAndCleanup(true);
            record->getBatchNode()->addChild(sprite);
        }
    } else {
        // The records remain after their sprites leave, so switching back on finds them again.
        for (const auto& [texture, record] : batchNodes) {
            for (Sprite* sprite : spritesOf(record->getBatchNode())) {
                sprite->removeFromParentAndCleanup(false);
                getParent()->addChild(sprite);
            }
        }
    }
}

QKLazySpriteBatchNode* QKBatch::getOrCreateBatchNodeForSprite(Sprite* sprite) {
    const auto* separate = dynamic_cast<SpriteSeparateAlpha*>(sprite);
    return getOrCreateBatchNode(sprite->getTexture(), separate ? separate->getAlphaTexture() : nullptr);
}

QKLazySpriteBatchNode* QKBatch::getOrCreateBatchNode(Texture* texture, Texture* alphaTexture) {
    // The colour texture alone is the key. The alpha texture matters only when the record is
    // created; later calls get the existing record whatever they pass.
    const auto found = batchNodes.find(texture);
    if (found == batchNodes.end()) return createBatchNode(texture, alphaTexture);
    const SpriteBatchNode* node = found->second->getBatchNode();
    const bool valid = node && node->getTexture() == texture;
    QK_ASSERT(valid, "Logic error: invalid batch node");
    // A node that has come to use another texture is refused, since its sprites would be drawn
    // from the wrong image.
    return valid ? found->second.get() : nullptr;
}

QKLazySpriteBatchNode* QKBatch::createBatchNode(Texture* texture, Texture* alphaTexture) {
    // Must come before the lookup below, which would insert an empty record under null.
    if (!texture) return nullptr;
    std::unique_ptr<QKLazySpriteBatchNode>& record = batchNodes[texture];
    QK_ASSERT(!record, "batch node already exists");
    if (record) return record.get();

    if (alphaTexture) {
        const auto node =
            RefPtr<SpriteBatchNodeWithCustomTextureAtlas>::adopt(new SpriteBatchNodeWithCustomTextureAtlas);
        node->initWithTexture<UiTextureAtlasSeparateAlpha>(texture, batchCapacity);
        // The atlas has this type because the line above names it, so the two must change
        // together.
        static_cast<UiTextureAtlasSeparateAlpha*>(node->getTextureAtlas())->setAlphaTexture(alphaTexture);
        record = QKLazySpriteBatchNode::create(this, node);
        // This walks all records, including the new one, so the record has to be filled first. The
        // earlier batch nodes get the program too.
        setShaderProgram(GLProgramCache::getInstance()->getGLProgram(SpritePrograms::separateAlpha));
    } else {
        record = QKLazySpriteBatchNode::create(this, texture, batchCapacity);
        record->getBatchNode();  // now, so that it takes its place among the others
    }
    return record.get();
}

void QKBatch::setShaderProgram(GLProgram* program) {
    // With no batch nodes the program is dropped, not remembered, so this has an effect only after
    // a first sprite has made one.
    if (batchNodes.empty()) return;
    for (const auto& [texture, record] : batchNodes) record->getBatchNode()->setGLProgram(program);
    setGLProgram(program);
    // With batching off the sprites sit in the parent, among others. Those whose texture has a
    // record here are taken as belonging to the batch.
    if (batchingEnabled || !getParent()) return;
    for (Sprite* sprite : spritesOf(getParent())) {
        if (batchNodes.count(sprite->getTexture())) sprite->setGLProgram(program);
    }
}

std::vector<SpriteBatchNode*> QKBatch::existingBatchNodes() const {
    std::vector<SpriteBatchNode*> nodes;
    for (const auto& [texture, record] : batchNodes) {
        // Asks for existing nodes only, so that looking through them creates none.
        if (SpriteBatchNode* node = record->getExistingBatchNode()) nodes.push_back(node);
    }
    return nodes;
}

std::string QKBatch::realSpriteNameForSprite(const Sprite* sprite) {
    if (!sprite) return "nullptr";
    const std::string path = sprite->getTexture() ? sprite->getTexture()->getPath() : "";
    const auto* node = dynamic_cast<const SpriteBatchNode*>(sprite->getParent());
    const auto* batch = node ? dynamic_cast<const QKBatch*>(node->getParent()) : nullptr;
    // Inside a batch the result reads "name; batch = path", elsewhere it is the path alone, which
    // is empty for a sprite without a texture.
    return batch ? batch->batchSpriteNameBySprite(sprite) + "; batch = " + path : path;
}

// The node.

void QKBatch::addChild(Node* child) {
    if (child) addChild(child, child->getLocalZOrder(), child->getTag());
}

void QKBatch::addChild(Node* child, int z) {
    if (child) addChild(child, z, child->getTag());
}

void QKBatch::addChild(Node* child, int z, int tag) {
    if (!child) return;
    if (batchingEnabled) {
        QK_ASSERT(!batchNodes.empty(), "QKBatch data is empty! Sprite hasn't been added");
        // The child's texture is not consulted: the first record's node takes it. So a sprite must
        // have been placed before, or the child is not added.
        if (!batchNodes.empty()) batchNodes.begin()->second->getBatchNode()->addChild(child, z, tag);
    } else if (getParent()) {
        getParent()->addChild(child, z, tag);
    } else {
        QKLog::logError(__FILE__, __func__, __LINE__, noParent);
    }
}

Node* QKBatch::getChildByTag(int tag) const {
    // With batching off the search covers all children of the parent, so it can return a node that
    // this batch did not add.
    if (!batchingEnabled) return getParent() ? getParent()->getChildByTag(tag) : nullptr;
    for (const SpriteBatchNode* node : existingBatchNodes()) {
        if (Node* child = node->getChildByTag(tag)) return child;
    }
    return nullptr;
}

void QKBatch::removeAllChildrenWithCleanup(bool) {
    if (!batchingEnabled) return QKLog::logError(__FILE__, __func__, __LINE__, "Not implemented!");
    // Cleanup is done whatever the argument says. The emptied batch nodes stay for further
    // sprites.
    for (SpriteBatchNode* node : existingBatchNodes()) node->removeAllChildrenWithCleanup(true);
}

void QKBatch::setOpacity(uint8_t value) {
    Node::setOpacity(value);
    // The value is written to each sprite in the batch nodes, replacing its own. Sprites that sit
    // in the parent, with batching off, are not reached.
    for (const SpriteBatchNode* node : existingBatchNodes()) {
        for (Node* sprite : node->getChildren()) sprite->setOpacity(value);
    }
}

void QKBatch::setColor(const Color3& value) {
    Node::setColor(value);
    // Reaches the same sprites as setOpacity(), and likewise overwrites their own colours.
    for (const SpriteBatchNode* node : existingBatchNodes()) {
        for (Node* sprite : node->getChildren()) sprite->setColor(value);
    }
}

// An animation may hold this batch longer than its parent lives. So lazy sprites never keep a parent that we have left.
void QKBatch::setParent(Node* value) {
    // Runs before the base call, while getParent() still gives the old parent to compare with.
    // Lazy sprites placed elsewhere, as in a batch node, keep their place.
    for (const auto& sprite : lazySprites) {
        if (sprite->isPlacedIn(getParent())) sprite->setSpriteParent(value);
    }
    Node::setParent(value);
}
