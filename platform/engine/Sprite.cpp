#include "engine/Sprite.h"

namespace engine {

SpriteFrame* SpriteFrame::create(Texture*, const Rect&, bool, const Vec2&, const Size&) { return nullptr; }
void SpriteFrame::setAnchorPoint(const Vec2&) {}

SpriteFrameCache* SpriteFrameCache::getInstance() {
    static auto* instance = new SpriteFrameCache;
    return instance;
}
SpriteFrame* SpriteFrameCache::getSpriteFrameByName(const std::string&) const { return nullptr; }
void SpriteFrameCache::addSpriteFrame(SpriteFrame*, const std::string&) {}

Sprite* Sprite::create() {
    return createAutoreleased<Sprite>([](Sprite* sprite) { return sprite->init(); });
}
Sprite* Sprite::create(const std::string&) { return nullptr; }
Sprite* Sprite::create(const std::string&, const std::string&) { return nullptr; }
Sprite* Sprite::createWithSpriteFrame(SpriteFrame*) { return nullptr; }
Sprite* Sprite::createWithTexture(Texture*) { return nullptr; }
Sprite* Sprite::createWithTexture(Texture*, const Rect&, bool) { return nullptr; }
Sprite::Sprite() = default;
Sprite::~Sprite() = default;
bool Sprite::init() { return true; }
bool Sprite::initWithTexture(Texture*, const Rect&, bool) { return false; }
void Sprite::setTexture(Texture*) {}
void Sprite::setSpriteFrame(SpriteFrame*) {}
SpriteFrame* Sprite::getSpriteFrame() const { return spriteFrame; }
bool Sprite::isFrameDisplayed(SpriteFrame*) const { return false; }
void Sprite::setTextureRect(const Rect&) {}
void Sprite::setTextureRect(const Rect&, bool, const Size&) {}
void Sprite::setFlippedX(bool) {}
void Sprite::setFlippedY(bool) {}
void Sprite::setOpacityModifyRGB(bool value) { Node::setOpacityModifyRGB(value); }
void Sprite::updateDisplayedOpacity(uint8_t parentOpacity) { Node::updateDisplayedOpacity(parentOpacity); }
void Sprite::updateDisplayedColor(const Color3& parentColor) { Node::updateDisplayedColor(parentColor); }
void Sprite::draw(Renderer*, const Mat4&, uint32_t) {}

TextureAtlas::~TextureAtlas() = default;
bool TextureAtlas::initWithTexture(Texture*, int) { return false; }
void TextureAtlas::setQuads(const Quad*, int) {}
void TextureAtlas::drawNumberOfQuads(unsigned, unsigned) {}

SpriteBatchNode* SpriteBatchNode::create(const std::string&, int) { return nullptr; }
SpriteBatchNode* SpriteBatchNode::createWithTexture(Texture*, int) { return nullptr; }
SpriteBatchNode::~SpriteBatchNode() = default;
bool SpriteBatchNode::initWithTexture(Texture*, int) { return false; }
void SpriteBatchNode::addChild(Node* child, int z, int tag) { Node::addChild(child, z, tag); }
void SpriteBatchNode::visit(Renderer*, const Mat4&, uint32_t) {}
void SpriteBatchNode::draw(Renderer*, const Mat4&, uint32_t) {}
void SpriteBatchNode::childAttached(Node*) {}
void SpriteBatchNode::childDetached(Node*) {}
void SpriteBatchNode::updateBlendFunc() {}
void SpriteBatchNode::reserve(size_t, size_t) {}

}  // namespace engine
