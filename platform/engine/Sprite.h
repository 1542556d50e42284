#pragma once

#include <cstddef>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/Node.h"
#include "engine/Render.h"
#include "engine/Texture.h"

namespace engine {

class SpriteBatchNode;

// A piece of a texture. Made in pixels, read in points, y down. A rotated piece lies in the texture turned a quarter
// clockwise: it keeps its upright width and height here.
class SpriteFrame : public RefCounted {
public:
    // offset: from the centre of the untrimmed image to that of the piece, y up.
    static SpriteFrame* create(Texture* texture, const Rect& pixels, bool rotated, const Vec2& offset,
                               const Size& untrimmedPixels);

    Texture* getTexture() const { return texture; }
    const Rect& getRect() const { return rect; }
    bool isRotated() const { return rotated; }
    const Vec2& getOffset() const { return offset; }
    const Size& getOriginalSize() const { return originalSize; }  // untrimmed

    void setPolygon(const PolygonInfo& value) { polygon = value; }
    const PolygonInfo& getPolygon() const { return polygon; }  // no vertices: a plain rectangle
    void setAnchorPoint(const Vec2& value);
    bool hasAnchorPoint() const { return anchored; }
    const Vec2& getAnchorPoint() const { return anchorPoint; }

private:
    RefPtr<Texture> texture;
    Rect rect;
    bool rotated = false, anchored = false;
    Vec2 offset, anchorPoint;
    Size originalSize;
    PolygonInfo polygon;
};

class SpriteFrameCache {
public:
    static SpriteFrameCache* getInstance();
    SpriteFrame* getSpriteFrameByName(const std::string& name) const;  // null when unknown
    void addSpriteFrame(SpriteFrame* frame, const std::string& name);

private:
    SpriteFrameCache() = default;
    std::unordered_map<std::string, RefPtr<SpriteFrame>> frames;
};

// Shows a texture or a piece of one. Its content size is that of the untrimmed image, at once after every setter.
class Sprite : public Node {
public:
    static Sprite* create();
    static Sprite* create(const std::string& file);  // null when missing
    // Resolved by the game; a missing picture is reported and shown as a placeholder.
    static Sprite* create(const std::string& file, const std::string& folder);
    static Sprite* createWithSpriteFrame(SpriteFrame* frame);
    static Sprite* createWithTexture(Texture* texture);
    static Sprite* createWithTexture(Texture* texture, const Rect& rect, bool rotated = false);
    Sprite();
    ~Sprite() override;
    bool init() override;
    virtual bool initWithTexture(Texture* texture, const Rect& rect, bool rotated);

    virtual void setTexture(Texture* value);
    virtual Texture* getTexture() const { return texture; }
    virtual void setSpriteFrame(SpriteFrame* frame);  // null is refused
    virtual SpriteFrame* getSpriteFrame() const;      // also of a sprite made from a file
    bool isFrameDisplayed(SpriteFrame* frame) const;
    virtual void setTextureRect(const Rect& rect);  // not rotated, untrimmed
    virtual void setTextureRect(const Rect& rect, bool rotated, const Size& untrimmed);
    virtual const Rect& getTextureRect() const { return rect; }
    bool isTextureRectRotated() const { return rectRotated; }

    void setFlippedX(bool value);
    bool isFlippedX() const { return flippedX; }
    void setFlippedY(bool value);
    bool isFlippedY() const { return flippedY; }
    void setBlendFunc(const BlendFunc& value) { picture.command.blend = value; }
    const BlendFunc& getBlendFunc() const { return picture.command.blend; }

    const Quad& getQuad() const { return quad; }                 // in the sprite's own space
    SpriteBatchNode* getBatchNode() const { return batchNode; }  // null when it draws itself

    void setOpacityModifyRGB(bool value) override;
    void updateDisplayedOpacity(uint8_t parentOpacity) override;
    void updateDisplayedColor(const Color3& parentColor) override;
    void visit(Renderer* renderer, const Mat4& parentTransform, uint32_t parentFlags) override;
    void draw(Renderer* renderer, const Mat4& transform, uint32_t flags) override;

protected:
    void childAttached(Node* child) override;
    void childDetached(Node* child) override;

private:
    friend class SpriteBatchNode;

    void showTexture(Texture* value);
    void showRect(const Rect& rect, bool rotated, const Size& untrimmed);
    void updateQuad();
    void updateColor();
    void flipPolygon(bool x, bool y);

    Stamp picture;  // its command is always ready: for the quad, or for the polygon if there is one
    Quad quad;
    RefPtr<Texture> texture;
    RefPtr<SpriteFrame> spriteFrame;       // null when the sprite shows something else than a whole frame
    std::unique_ptr<PolygonInfo> polygon;  // with this sprite's colour
    SpriteBatchNode* batchNode = nullptr;  // not retained: an ancestor
    Rect rect;
    Size untrimmedSize;
    Vec2 offset;  // of the piece from the centre of the untrimmed image
    bool rectRotated = false, flippedX = false, flippedY = false;
};

// Quads of one texture in buffers of the graphics card.
class TextureAtlas : public RefCounted {
public:
    ~TextureAtlas() override;
    virtual bool initWithTexture(Texture* texture, int capacity);

    Texture* getTexture() const { return texture; }
    int getTotalQuads() const { return static_cast<int>(quads.size()); }
    void setQuads(const Quad* quads, int count);  // 16,384 at most
    virtual void drawNumberOfQuads(unsigned count, unsigned start);

protected:
    Texture* texture = nullptr;  // retained
    std::vector<Quad> quads;
    unsigned vertexBuffer = 0, indexBuffer = 0;  // with room for all quads; 0 without GL
    bool dirty = false;                          // the quads changed since the last upload

private:
    void reserve(int capacity);

    int room = 0;      // quads
    int uploaded = 0;  // the room of the buffers
};

// Draws all sprites below it in one call, in its own space. Takes sprites only; their own draw is never called.
class SpriteBatchNode : public Node {
public:
    static SpriteBatchNode* create(const std::string& file, int capacity);
    static SpriteBatchNode* createWithTexture(Texture* texture, int capacity);
    SpriteBatchNode();
    ~SpriteBatchNode() override;
    virtual bool initWithTexture(Texture* texture, int capacity);

    Texture* getTexture() const { return textureAtlas ? textureAtlas->getTexture() : nullptr; }
    TextureAtlas* getTextureAtlas() const { return textureAtlas; }

    void addChild(Node* child) override;
    void addChild(Node* child, int z) override;
    void addChild(Node* child, int z, int tag) override;
    void visit(Renderer* renderer, const Mat4& parentTransform, uint32_t parentFlags) override;
    void draw(Renderer* renderer, const Mat4& transform, uint32_t flags) override;

protected:
    void childAttached(Node* child) override;
    void childDetached(Node* child) override;

    void updateBlendFunc();  // after the texture
    void reserve(size_t children, size_t descendants);

    TextureAtlas* textureAtlas = nullptr;  // retained
    BlendFunc blendFunc;

private:
    friend class Sprite;

    static void adopt(Node* node, SpriteBatchNode* batch);  // with all below it
    void collect(Node* node, const Mat4& parentTransform);

    std::vector<Quad> quads;  // of this visit
    CallbackCommand command;
};

}  // namespace engine
