#include "engine/Sprite.h"

#include <GLES2/gl2.h>

#include <algorithm>
#include <cstring>
#include <typeinfo>
#include <utility>

#include "engine/Director.h"
#include "engine/Quads.h"

namespace engine {

// Frames.

SpriteFrame* SpriteFrame::create(Texture* texture, const Rect& pixels, bool rotated, const Vec2& offset,
                                 const Size& untrimmedPixels) {
    return createAutoreleased<SpriteFrame>([&](SpriteFrame* frame) {
        const float scale = Director::getInstance()->getContentScaleFactor();
        frame->texture = texture;
        frame->rect = {pixels.origin / scale, pixels.size / scale};
        frame->rotated = rotated;
        frame->offset = offset / scale;
        frame->originalSize = untrimmedPixels / scale;
        return true;
    });
}

void SpriteFrame::setAnchorPoint(const Vec2& value) {
    anchorPoint = value;
    anchored = true;
}

SpriteFrameCache* SpriteFrameCache::getInstance() {
    static auto* instance = new SpriteFrameCache;
    return instance;
}

SpriteFrame* SpriteFrameCache::getSpriteFrameByName(const std::string& name) const {
    const auto found = frames.find(name);
    return found == frames.end() ? nullptr : found->second.get();
}

void SpriteFrameCache::addSpriteFrame(SpriteFrame* frame, const std::string& name) {
    ENGINE_ASSERT(frame, "no sprite frame to keep as " + name);
    if (frame) frames[name] = frame;
}

// The sprite.

Sprite* Sprite::create() {
    return createAutoreleased<Sprite>([](Sprite* sprite) { return sprite->init(); });
}

Sprite* Sprite::create(const std::string& file) {
    return createWithTexture(Director::getInstance()->getTextureCache()->addImage(file));
}

Sprite* Sprite::create(const std::string& file, const std::string& folder) {
    static const std::string placeholder = "not_found/no.png";
    const std::string path = hooks().resolveImage(folder + file);
    Sprite* sprite = path.empty() ? nullptr : create(path);
    if (sprite || file == placeholder) return sprite;
    ENGINE_ASSERT(sprite, "Image " + file + " not found!");
    return create(placeholder);
}

Sprite* Sprite::createWithSpriteFrame(SpriteFrame* frame) {
    if (!frame) return nullptr;
    return createAutoreleased<Sprite>([&](Sprite* sprite) {
        if (!sprite->initWithTexture(frame->getTexture(), frame->getRect(), frame->isRotated())) return false;
        sprite->setSpriteFrame(frame);
        return true;
    });
}

Sprite* Sprite::createWithTexture(Texture* texture) {
    return texture ? createWithTexture(texture, Rect(Vec2(), texture->getContentSize())) : nullptr;
}

Sprite* Sprite::createWithTexture(Texture* texture, const Rect& rect, bool rotated) {
    if (!texture) return nullptr;
    return createAutoreleased<Sprite>([&](Sprite* sprite) { return sprite->initWithTexture(texture, rect, rotated); });
}

Sprite::Sprite() {
    Node::setAnchorPoint({0.5f, 0.5f});
    picture.command.blend = BlendFunc::plain();
}

Sprite::~Sprite() {
    if (batchNode) SpriteBatchNode::adopt(this, nullptr);  // children may live on
}

bool Sprite::init() { return Node::init(); }

bool Sprite::initWithTexture(Texture* newTexture, const Rect& newRect, bool rotated) {
    if (!Node::init()) return false;
    showTexture(newTexture);
    offset = {};
    showRect(newRect, rotated, newRect.size);
    return true;
}

void Sprite::setTexture(Texture* value) {
    if (value != texture) {
        spriteFrame = nullptr;
        polygon = nullptr;
    }
    showTexture(value);
    updateQuad();
}

void Sprite::showTexture(Texture* value) {
    const bool premultiplied = value && value->hasPremultipliedAlpha();
    if (premultiplied != (texture && texture->hasPremultipliedAlpha())) {
        picture.command.blend = premultiplied ? BlendFunc::premultiplied() : BlendFunc::plain();
        Node::setOpacityModifyRGB(premultiplied);
    }
    texture = value;
    picture.command.texture = texture ? texture->getName() : 0;
}

void Sprite::setSpriteFrame(SpriteFrame* frame) {
    ENGINE_ASSERT(frame, "a sprite can't show a frame that is null");
    if (!frame) return;
    const RefPtr<SpriteFrame> kept(frame);
    showTexture(frame->getTexture());
    offset = frame->getOffset();
    showRect(frame->getRect(), frame->isRotated(), frame->getOriginalSize());
    if (!frame->getPolygon().verts.empty()) {
        polygon = std::make_unique<PolygonInfo>(frame->getPolygon());
        flipPolygon(flippedX, flippedY);
        updateQuad();
    }
    spriteFrame = frame;
    if (frame->hasAnchorPoint()) Node::setAnchorPoint(frame->getAnchorPoint());
}

SpriteFrame* Sprite::getSpriteFrame() const {
    if (spriteFrame || !texture) return spriteFrame;
    const float scale = Director::getInstance()->getContentScaleFactor();
    return SpriteFrame::create(texture, {rect.origin * scale, rect.size * scale}, rectRotated, offset * scale,
                               untrimmedSize * scale);
}

bool Sprite::isFrameDisplayed(SpriteFrame* frame) const {
    return frame && frame->getTexture() == texture && frame->getRect() == rect && frame->isRotated() == rectRotated &&
           frame->getOffset() == offset;
}

void Sprite::setTextureRect(const Rect& value) { showRect(value, false, value.size); }
void Sprite::setTextureRect(const Rect& value, bool rotated, const Size& untrimmed) {
    showRect(value, rotated, untrimmed);
}

void Sprite::showRect(const Rect& value, bool rotated, const Size& untrimmed) {
    rect = value;
    rectRotated = rotated;
    untrimmedSize = untrimmed;
    spriteFrame = nullptr;
    polygon = nullptr;
    Node::setContentSize(untrimmed);
    updateQuad();
}

void Sprite::setFlippedX(bool value) {
    if (flippedX == value) return;
    flippedX = value;
    flipPolygon(true, false);
    updateQuad();
}

void Sprite::setFlippedY(bool value) {
    if (flippedY == value) return;
    flippedY = value;
    flipPolygon(false, true);
    updateQuad();
}

void Sprite::updateQuad() {
    const Size& size = rect.size;
    const float left = (untrimmedSize.width - size.width) / 2 + (flippedX ? -offset.x : offset.x);
    const float bottom = (untrimmedSize.height - size.height) / 2 + (flippedY ? -offset.y : offset.y);
    const auto place = [](Vertex& corner, float x, float y) {
        corner.x = x;
        corner.y = y;
    };
    place(quad.tl, left, bottom + size.height);
    place(quad.bl, left, bottom);
    place(quad.tr, left + size.width, bottom + size.height);
    place(quad.br, left + size.width, bottom);

    const Size whole = texture ? texture->getContentSize() : Size(1, 1);
    const float u = rect.origin.x / whole.width, v = rect.origin.y / whole.height;
    const float uEnd = (rect.origin.x + (rectRotated ? size.height : size.width)) / whole.width;
    const float vEnd = (rect.origin.y + (rectRotated ? size.width : size.height)) / whole.height;
    Vertex *tl = &quad.tl, *bl = &quad.bl, *tr = &quad.tr, *br = &quad.br;
    if (flippedX) {
        std::swap(tl, tr);
        std::swap(bl, br);
    }
    if (flippedY) {
        std::swap(tl, bl);
        std::swap(tr, br);
    }
    const auto show = [](Vertex* corner, float cornerU, float cornerV) {
        corner->u = cornerU;
        corner->v = cornerV;
    };
    show(tl, rectRotated ? uEnd : u, v);
    show(tr, uEnd, rectRotated ? vEnd : v);
    show(bl, u, rectRotated ? v : vEnd);
    show(br, rectRotated ? u : uEnd, vEnd);

    const bool empty = size.width == 0 || size.height == 0;
    picture.command.triangles =
        polygon ? Triangles{polygon->verts.data(), polygon->indices.data(), static_cast<int>(polygon->verts.size()),
                            static_cast<int>(polygon->indices.size())}
                : Triangles{&quad.tl, Quad::indices, 4, empty ? 0 : 6};
    updateColor();
}

void Sprite::flipPolygon(bool x, bool y) {
    if (!polygon) return;
    for (Vertex& corner : polygon->verts) {
        if (x) corner.x = untrimmedSize.width - corner.x;
        if (y) corner.y = untrimmedSize.height - corner.y;
    }
}

void Sprite::updateColor() {
    dropStamp();
    const int alpha = getDisplayedOpacity(), factor = Node::isOpacityModifyRGB() ? alpha : 255;
    const Color3& color = getDisplayedColor();
    const auto paint = [&](Vertex& corner) {
        corner.r = static_cast<uint8_t>(color.r * factor / 255);
        corner.g = static_cast<uint8_t>(color.g * factor / 255);
        corner.b = static_cast<uint8_t>(color.b * factor / 255);
        corner.a = static_cast<uint8_t>(alpha);
    };
    for (Vertex* corner : {&quad.tl, &quad.bl, &quad.tr, &quad.br}) paint(*corner);
    if (polygon) std::for_each(polygon->verts.begin(), polygon->verts.end(), paint);
}

void Sprite::setOpacityModifyRGB(bool value) {
    Node::setOpacityModifyRGB(value);
    updateColor();
}

void Sprite::updateDisplayedOpacity(uint8_t parentOpacity) {
    Node::updateDisplayedOpacity(parentOpacity);
    updateColor();
}

void Sprite::updateDisplayedColor(const Color3& parentColor) {
    Node::updateDisplayedColor(parentColor);
    updateColor();
}

void Sprite::visit(Renderer* renderer, const Mat4& parentTransform, uint32_t parentFlags) {
    const Triangles& shown = picture.command.triangles;
    const bool onlyQuad = &typeid(*this) == &typeid(Sprite) &&  // a subclass may draw anything
                          shown.indices == Quad::indices && shown.indexCount > 0 && !renderer->trace;
    if (!onlyQuad || !makeStamp(&picture, quad)) return Node::visit(renderer, parentTransform, parentFlags);
    if (Node::isVisible()) {
        QuadWriter(renderer, parentTransform).add(&picture.command, picture.quad, Node::getPosition());
    }
}

void Sprite::draw(Renderer* renderer, const Mat4& transform, uint32_t flags) {
    TrianglesCommand& command = picture.command;
    command.globalZ = getGlobalZOrder();
    command.state = Node::getGLProgramState();
    command.modelView = &transform;
    command.flags = flags;
    renderer->addCommand(&command);
}

void Sprite::childAttached(Node* child) {
    if (batchNode) SpriteBatchNode::adopt(child, batchNode);
}

void Sprite::childDetached(Node* child) {
    if (batchNode) SpriteBatchNode::adopt(child, nullptr);
}

// Batches.

TextureAtlas::~TextureAtlas() {
    if (texture) texture->release();
    if (GLState::available()) {
        glDeleteBuffers(1, &vertexBuffer);
        glDeleteBuffers(1, &indexBuffer);
    }
}

bool TextureAtlas::initWithTexture(Texture* value, int capacity) {
    if (!value) return false;
    value->retain();
    if (texture) texture->release();
    texture = value;
    quads.clear();
    reserve(capacity);
    return true;
}

// Buffers as large as the quads may become before the next call, so that drawing never has to make any.
void TextureAtlas::reserve(int capacity) {
    room = std::min(std::max(capacity, room), Quad::most);
    quads.reserve(static_cast<size_t>(room));
    if (!GLState::available() || uploaded >= room) return;
    uploaded = room;
    dirty = true;
    if (!vertexBuffer) {
        glGenBuffers(1, &vertexBuffer);
        glGenBuffers(1, &indexBuffer);
    }
    glBindBuffer(GL_ARRAY_BUFFER, vertexBuffer);
    glBufferData(GL_ARRAY_BUFFER, room * static_cast<int>(sizeof(Quad)), nullptr, GL_DYNAMIC_DRAW);
    glBindBuffer(GL_ARRAY_BUFFER, 0);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indexBuffer);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, room * static_cast<int>(6 * sizeof(uint16_t)), Quad::indices, GL_STATIC_DRAW);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0);
}

void TextureAtlas::setQuads(const Quad* values, int count) {
    ENGINE_ASSERT(count <= Quad::most, "a texture atlas has room for 16384 quads, not for " + std::to_string(count));
    count = std::min(count, Quad::most);
    reserve(count > room ? std::max(count, room * 2) : room);
    const auto size = static_cast<size_t>(count);
    if (size == quads.size() && std::memcmp(quads.data(), values, size * sizeof(Quad)) == 0) return;
    quads.assign(values, values + count);
    dirty = true;
}

void TextureAtlas::drawNumberOfQuads(unsigned count, unsigned start) {
    const auto total = static_cast<unsigned>(quads.size());
    start = std::min(start, total);
    count = std::min(count, total - start);
    if (count == 0) return;
    Director::getInstance()->getRenderer()->addDrawnBatches(1);
    if (!GLState::available()) return;
    GLState::bindTexture(0, texture->getName());
    glBindBuffer(GL_ARRAY_BUFFER, vertexBuffer);
    if (dirty) {
        glBufferSubData(GL_ARRAY_BUFFER, 0, static_cast<GLsizeiptr>(total * sizeof(Quad)), quads.data());
        dirty = false;
    }
    GLState::pointAttributes(nullptr);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indexBuffer);
    glDrawElements(GL_TRIANGLES, static_cast<int>(count * 6), GL_UNSIGNED_SHORT,
                   reinterpret_cast<const void*>(start * 6 * sizeof(uint16_t)));
    glBindBuffer(GL_ARRAY_BUFFER, 0);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0);
}

SpriteBatchNode* SpriteBatchNode::create(const std::string& file, int capacity) {
    return createWithTexture(Director::getInstance()->getTextureCache()->addImage(file), capacity);
}

SpriteBatchNode* SpriteBatchNode::createWithTexture(Texture* texture, int capacity) {
    return createAutoreleased<SpriteBatchNode>(
        [&](SpriteBatchNode* batch) { return batch->initWithTexture(texture, capacity); });
}

SpriteBatchNode::SpriteBatchNode() {
    command.func = [this] {
        GLProgramState* state = Node::getGLProgramState();
        (state ? state : GLProgramState::forName("Sprite"))->apply(modelView);
        GLState::blend(blendFunc);
        textureAtlas->drawNumberOfQuads(static_cast<unsigned>(textureAtlas->getTotalQuads()), 0);
    };
}

SpriteBatchNode::~SpriteBatchNode() {
    for (Node* child : getChildren()) adopt(child, nullptr);  // they may live on
    if (textureAtlas) textureAtlas->release();
}

bool SpriteBatchNode::initWithTexture(Texture* texture, int capacity) {
    if (!texture || !Node::init()) return false;
    if (capacity == 0) capacity = 29;
    if (textureAtlas) textureAtlas->release();
    textureAtlas = new TextureAtlas;
    textureAtlas->initWithTexture(texture, capacity);
    updateBlendFunc();
    reserve(static_cast<size_t>(std::max(capacity, 0)), static_cast<size_t>(std::max(capacity, 0)));
    return true;
}

void SpriteBatchNode::updateBlendFunc() {
    const Texture* texture = getTexture();
    blendFunc = texture && texture->hasPremultipliedAlpha() ? BlendFunc::premultiplied() : BlendFunc::plain();
}

void SpriteBatchNode::reserve(size_t, size_t descendants) { quads.reserve(descendants); }

namespace {

bool isSprite(const Node* child) {
    const bool legal = !child || dynamic_cast<const Sprite*>(child);
    ENGINE_ASSERT(legal, "a batch draws only sprites");
    return legal;
}

}  // namespace

void SpriteBatchNode::addChild(Node* child) {
    if (isSprite(child)) Node::addChild(child);
}

void SpriteBatchNode::addChild(Node* child, int z) {
    if (isSprite(child)) Node::addChild(child, z);
}

void SpriteBatchNode::addChild(Node* child, int z, int tag) {
    if (isSprite(child)) Node::addChild(child, z, tag);
}

void SpriteBatchNode::childAttached(Node* child) { adopt(child, this); }
void SpriteBatchNode::childDetached(Node* child) { adopt(child, nullptr); }

void SpriteBatchNode::adopt(Node* node, SpriteBatchNode* batch) {
    if (auto* sprite = dynamic_cast<Sprite*>(node)) {
        sprite->batchNode = batch;
    } else {
        ENGINE_ASSERT(!batch, "a batch draws only sprites, also below them");
    }
    for (Node* child : node->getChildren()) adopt(child, batch);
}

void SpriteBatchNode::visit(Renderer* renderer, const Mat4& parentTransform, uint32_t parentFlags) {
    if (!Node::isVisible()) return;
    const uint32_t flags = isSeenByCamera() ? updateModelView(parentTransform, parentFlags) : 0;
    const Mat4* outer = Director::exchangeMatrix(&modelView);
    quads.clear();
    sortAllChildren();
    for (Node* child : getChildren()) collect(child, Mat4());
    if (textureAtlas) textureAtlas->setQuads(quads.data(), static_cast<int>(quads.size()));
    if (isSeenByCamera()) draw(renderer, modelView, flags);
    Director::exchangeMatrix(outer);
    finishVisit();
}

void SpriteBatchNode::collect(Node* node, const Mat4& parentTransform) {
    auto* sprite = dynamic_cast<Sprite*>(node);
    if (!sprite || !sprite->Node::isVisible()) return;
    sprite->updateModelView(parentTransform, 0);
    sprite->sortAllChildren();
    const RefVector<Node>& below = sprite->getChildren();
    size_t i = 0;
    for (; i < below.size() && below.at(i)->Node::getLocalZOrder() < 0; ++i) collect(below.at(i), sprite->modelView);
    if (sprite->rect.size.width != 0 && sprite->rect.size.height != 0) {
        quads.emplace_back();
        moveVertices(&sprite->quad.tl, 4, sprite->modelView, &quads.back().tl);
    }
    for (; i < below.size(); ++i) collect(below.at(i), sprite->modelView);
}

void SpriteBatchNode::draw(Renderer* renderer, const Mat4&, uint32_t) {
    if (!textureAtlas || textureAtlas->getTotalQuads() == 0) return;
    command.init(getGlobalZOrder());
    renderer->addCommand(&command);
}

}  // namespace engine
