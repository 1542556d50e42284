#pragma once

#include <string>

#include "UIExtensions/Scale9Sprite/NineSlices.h"
#include "engine/Sprite.h"

class QKBatch;

// A picture at any size from its own upwards: the corners keep their size, the edges and the centre stretch.
//
// Cap insets are the centre piece, in points from the image's top-left corner, y down; the zero rectangle cuts in
// thirds. Without an image the node is empty: it draws nothing and ignores colour and opacity, also its parent's.
class Scale9Sprite : public engine::Node {
public:
    // From an atlas; a missing frame is reported and shown as the placeholder.
    static Scale9Sprite* create(const std::string& atlasName, const std::string& frameName, float width);
    static Scale9Sprite* create(const std::string& atlasName, const std::string& frameName, const engine::Size& size);
    // From the atlas of a batch. The pieces don't go into the batch.
    static Scale9Sprite* create(QKBatch* batch, const std::string& frameName);
    static Scale9Sprite* create(QKBatch* batch, const std::string& frameName, float width);
    static Scale9Sprite* create(QKBatch* batch, const std::string& frameName, const engine::Size& size);
    // From a file, or a rectangle of it; a missing file gives an empty node, without a report.
    static Scale9Sprite* create(const std::string& file, const engine::Rect& rect = {},
                                const engine::Rect& capInsets = {});
    static Scale9Sprite* create(const engine::Rect& capInsets, const std::string& file);
    // From a frame, or one of the engine's cache; null without it.
    static Scale9Sprite* createWithSpriteFrame(engine::SpriteFrame* frame, const engine::Rect& capInsets = {});
    static Scale9Sprite* createWithSpriteFrameName(const std::string& frameName, const engine::Rect& capInsets);
    static Scale9Sprite* createWithSpriteFrameName(const std::string& frameName);
    static Scale9Sprite* create();                                              // empty
    Scale9Sprite* resizableSpriteWithCapInsets(const engine::Rect& capInsets);  // the same image, taken as upright

    bool init() override;
    virtual bool initWithFile(const std::string& file, const engine::Rect& rect = {},
                              const engine::Rect& capInsets = {});
    virtual bool initWithFile(const engine::Rect& capInsets, const std::string& file);
    virtual bool initWithSpriteFrame(engine::SpriteFrame* frame, const engine::Rect& capInsets = {});
    virtual bool initWithSpriteFrameName(const std::string& frameName, const engine::Rect& capInsets = {});
    virtual bool initWithBatchNode(engine::SpriteBatchNode* node, engine::Rect rect, bool rotated,
                                   engine::Rect capInsets);
    virtual bool initWithBatchNode(engine::SpriteBatchNode* node, engine::Rect rect, engine::Rect capInsets);

    // Both cut anew, and the node takes the image's size. The zero rectangle is the whole texture.
    virtual bool updateWithBatchNode(engine::SpriteBatchNode* node, engine::Rect rect, bool rotated,
                                     engine::Rect capInsets);
    virtual void setSpriteFrame(engine::SpriteFrame* frame);

    void setContentSize(const engine::Size& size) override;  // never less than the image
    virtual void setWidth(float width);
    virtual void setHeight(float height);
    virtual engine::Size getOriginalSize() const { return spriteRect.size; }
    virtual engine::Size getPreferredSize() const { return preferredSize; }
    virtual void setPreferredSize(engine::Size size);
    void updatePositions();  // the next visit does it after every change

    virtual engine::Rect getCapInsets() const { return capInsets; }
    virtual void setCapInsets(engine::Rect value);  // keeps the size
    virtual float getInsetLeft() const { return insets.left; }
    virtual void setInsetLeft(float value);
    virtual float getInsetTop() const { return insets.top; }
    virtual void setInsetTop(float value);
    virtual float getInsetRight() const { return insets.right; }
    virtual void setInsetRight(float value);
    virtual float getInsetBottom() const { return insets.bottom; }
    virtual void setInsetBottom(float value);
    void updateCapInset();  // from the four insets

    void setOpacity(uint8_t value) override;
    void updateDisplayedOpacity(uint8_t parentOpacity) override;
    void setColor(const engine::Color3& value) override;
    void updateDisplayedColor(const engine::Color3& parentColor) override;
    void setOpacityModifyRGB(bool value) override;  // the pieces keep their own

    void visit(engine::Renderer* renderer, const engine::Mat4& parentTransform, uint32_t parentFlags) override;

private:
    struct Insets {
        float left = 0, top = 0, right = 0, bottom = 0;
    };

    engine::RefPtr<engine::SpriteBatchNode> batchNode;        // only holds the texture; null when the node is empty
    NineSlices::Each<engine::RefPtr<engine::Sprite>> pieces;  // our children, not the batch node's
    engine::Rect spriteRect;                                  // the image in its texture, with its upright size
    bool frameRotated = false;
    bool spritesGenerated = false;  // at least once
    bool positionsDirty = false;
    engine::Size preferredSize;
    engine::Rect capInsets;  // as they were given
    Insets insets;           // only their setters change them, and setSpriteFrame
};
