#pragma once

#include <memory>

#include "engine/Sprite.h"

class QKLazySpriteBatchNode;

// Stands for a sprite that is hidden most of the time: the real one exists only while it is shown. Its QKBatch makes
// and owns it.
//
// Position, anchor point and z outlast the real sprite. Scale, skews and opacity don't, and are lost when they are set
// while there is none: show it first.
class QKLazySprite {
public:
    static std::unique_ptr<QKLazySprite> create() { return std::make_unique<QKLazySprite>(); }  // hidden
    virtual ~QKLazySprite() = default;  // leaves the real sprite in its parent

    void setSpriteFrame(engine::SpriteFrame* frame) { spriteFrame = frame; }  // for the next real sprite
    void setSpriteParent(QKLazySpriteBatchNode* batch) { spriteParentBatch = batch; }
    void setSpriteParent(engine::Node* node);  // comes before the batch; the real sprite moves there
    bool isPlacedIn(const engine::Node* node) const { return !spriteParentBatch && spriteParentNode == node; }
    void setDestroyWhenHidden(bool value) { destroyWhenHidden = value; }  // from the next hiding on

    void setVisible(bool visible);
    void setPosition(float x, float y) { setPosition({x, y}); }
    void setPosition(const engine::Vec2& position);
    void setAnchorPoint(const engine::Vec2& anchorPoint);
    void setZOrder(int z);
    void setScaleX(float scale);
    void setScaleY(float scale);
    void setRotationX(float degrees);  // the skews
    void setRotationY(float degrees);
    void setOpacity(uint8_t opacity);

    void setIgnoreThisInInterfaceServer(bool value) { ignoreThisInInterfaceServer = value; }

private:
    void makeSprite();
    void dropSprite();

    engine::RefPtr<engine::SpriteFrame> spriteFrame;
    engine::RefPtr<engine::Sprite> liveSprite;           // held, because anyone may remove it from its parent
    engine::Node* spriteParentNode = nullptr;            // not retained: it holds our batch
    QKLazySpriteBatchNode* spriteParentBatch = nullptr;  // our batch's
    bool destroyWhenHidden = true;
    bool ignoreThisInInterfaceServer = false;  // for the developer's inspection of the screen

    // While there is no real sprite.
    engine::Vec2 savedAnchorPoint;
    engine::Vec2 savedPosition;
    int savedZOrder = 0;
};
