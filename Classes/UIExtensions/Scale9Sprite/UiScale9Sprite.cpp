/*
 * Shows an image as nine sprites that together fill the node's content size. The init methods that
 * get as far as an image pass it to initWithBatchNode, and from there updateWithBatchNode cuts it
 * with NineSlices and makes the pieces children of this node. Changing the image or the insets
 * cuts anew at once, while placing the pieces waits: setContentSize sets positionsDirty, and the
 * next visit calls updatePositions. batchNode is null exactly when there are no pieces, and the
 * methods for placing and colour test it for that.
 */
#include "UIExtensions/Scale9Sprite/UiScale9Sprite.h"

#include <algorithm>

#include "QK/Debug/QKLog.h"
#include "QK/QKFile/QKFile.h"
#include "UIExtensions/QKBatch/QKBatch.h"
#include "UIExtensions/SpriteFactory/SpriteFactory.h"

using namespace engine;
using namespace NineSlices;

namespace {

// In the order in which they become children, with their z: the corners lie lowest.
constexpr std::pair<Piece, int> stacking[] = {{Centre, 0},    {Top, -1},        {Bottom, -1},
                                              {Left, -1},     {Right, -1},      {TopLeft, -2},
                                              {TopRight, -2}, {BottomLeft, -2}, {BottomRight, -2}};

}  // namespace

// Creation.

Scale9Sprite* Scale9Sprite::create(const std::string& atlasName, const std::string& frameName, float width) {
    // The height of 0 is raised to the image's own by setContentSize: an image of 30 by 20 with
    // width 100 becomes 100 by 20.
    return create(atlasName, frameName, Size(width, 0));
}

Scale9Sprite* Scale9Sprite::create(const std::string& atlasName, const std::string& frameName, const Size& size) {
    SpriteFrame* frame = SpriteFactory::instance()->getSpriteFrame(atlasName, frameName);
    if (Scale9Sprite* sprite = frame ? createWithSpriteFrame(frame) : nullptr) {
        sprite->setContentSize(size);
        sprite->updatePositions();
        return sprite;
    }
    // A request for the placeholder by its own name ends here with null and without a report.
    if (frameName == SpriteFactory::noImageFile) return nullptr;
    QK_ASSERT(false, "Can't create Scale9Sprite. QKBatch " << atlasName << ", fileName: " << frameName);
    // The placeholder is loaded as a file and keeps its own size; the requested size isn't applied
    // to it.
    return create(SpriteFactory::noImageFile);
}

Scale9Sprite* Scale9Sprite::create(QKBatch* batch, const std::string& frameName) {
    QK_ASSERT(batch, "QKBatch is null!");
    if (!batch) return nullptr;
    SpriteFrame* frame = batch->batchSpriteFrameByName(frameName);
    if (Scale9Sprite* sprite = frame ? createWithSpriteFrame(frame) : nullptr) {
        sprite->updatePositions();
        return sprite;
    }
    if (frameName == SpriteFactory::noImageFile) return nullptr;
    QK_ASSERT(false, "Can't create Scale9Sprite. fileName: " << frameName);
    return create(SpriteFactory::noImageFile);
}

Scale9Sprite* Scale9Sprite::create(QKBatch* batch, const std::string& frameName, float width) {
    return create(batch, frameName, Size(width, 0));
}

Scale9Sprite* Scale9Sprite::create(QKBatch* batch, const std::string& frameName, const Size& size) {
    Scale9Sprite* sprite = create(batch, frameName);
    // Here the size also goes to a placeholder, because the call above returns it like any other
    // sprite.
    if (sprite) sprite->setContentSize(size);
    return sprite;
}

Scale9Sprite* Scale9Sprite::create(const std::string& file, const Rect& rect, const Rect& capInsets) {
    return createAutoreleased<Scale9Sprite>(
        [&](Scale9Sprite* sprite) { return sprite->initWithFile(file, rect, capInsets); });
}

Scale9Sprite* Scale9Sprite::create(const Rect& capInsets, const std::string& file) {
    return create(file, Rect(), capInsets);
}

Scale9Sprite* Scale9Sprite::createWithSpriteFrame(SpriteFrame* frame, const Rect& capInsets) {
    return createAutoreleased<Scale9Sprite>(
        [&](Scale9Sprite* sprite) { return sprite->initWithSpriteFrame(frame, capInsets); });
}

Scale9Sprite* Scale9Sprite::createWithSpriteFrameName(const std::string& frameName, const Rect& capInsets) {
    return createAutoreleased<Scale9Sprite>(
        [&](Scale9Sprite* sprite) { return sprite->initWithSpriteFrameName(frameName, capInsets); });
}

Scale9Sprite* Scale9Sprite::createWithSpriteFrameName(const std::string& frameName) {
    Scale9Sprite* sprite = createWithSpriteFrameName(frameName, Rect());
    if (!sprite) hooks().log("Could not allocate Scale9Sprite()");
    return sprite;
}

Scale9Sprite* Scale9Sprite::create() {
    return createAutoreleased<Scale9Sprite>([](Scale9Sprite* sprite) { return sprite->init(); });
}

// The new sprite shares this one's batch node, which stays a child of this one. On an empty node
// the result is empty too.
Scale9Sprite* Scale9Sprite::resizableSpriteWithCapInsets(const Rect& newCapInsets) {
    return createAutoreleased<Scale9Sprite>(
        [&](Scale9Sprite* sprite) { return sprite->initWithBatchNode(batchNode, spriteRect, newCapInsets); });
}

bool Scale9Sprite::init() { return initWithBatchNode(nullptr, Rect(), Rect()); }

bool Scale9Sprite::initWithFile(const std::string& file, const Rect& rect, const Rect& newCapInsets) {
    // The capacity is the number of pieces, nine.
    return initWithBatchNode(SpriteBatchNode::create(QKFile::pathForImage(file), Count), rect, newCapInsets);
}

bool Scale9Sprite::initWithFile(const Rect& newCapInsets, const std::string& file) {
    return initWithFile(file, Rect(), newCapInsets);
}

bool Scale9Sprite::initWithSpriteFrame(SpriteFrame* frame, const Rect& newCapInsets) {
    QK_ASSERT(frame, "Invalid spriteFrame for sprite");
    // A null frame makes the init fail, unlike a null batch node, which gives an empty node that
    // counts as a success.
    if (!frame) return false;
    QK_ASSERT(frame->getTexture(), "UiTexture must be not nil");
    SpriteBatchNode* node = SpriteBatchNode::createWithTexture(frame->getTexture(), Count);
    QK_ASSERT(node, "UiSpriteBatchNode must be not nil");
    return initWithBatchNode(node, frame->getRect(), frame->isRotated(), newCapInsets);
}

bool Scale9Sprite::initWithSpriteFrameName(const std::string& frameName, const Rect& newCapInsets) {
    SpriteFrame* frame = SpriteFrameCache::getInstance()->getSpriteFrameByName(frameName);
    QK_ASSERT(frame, "UiSpriteFrame must be non-nullptr");
    return frame && initWithSpriteFrame(frame, newCapInsets);
}

// Succeeds even without an image, since an empty node is allowed and can get its image later. The
// cascades are what carries the node's colour and opacity down to the pieces.
bool Scale9Sprite::initWithBatchNode(SpriteBatchNode* node, Rect rect, bool rotated, Rect newCapInsets) {
    if (node) updateWithBatchNode(node, rect, rotated, newCapInsets);
    setCascadeColorEnabled(true);
    setCascadeOpacityEnabled(true);
    setAnchorPoint({0.5f, 0.5f});
    positionsDirty = true;
    return true;
}

bool Scale9Sprite::initWithBatchNode(SpriteBatchNode* node, Rect rect, Rect newCapInsets) {
    return initWithBatchNode(node, rect, false, newCapInsets);
}

// The image.

bool Scale9Sprite::updateWithBatchNode(SpriteBatchNode* node, Rect rect, bool rotated, Rect newCapInsets) {
    // The old pieces must go first: they are children of this node, so removing the batch node
    // wouldn't take them along.
    for (RefPtr<Sprite>& piece : pieces) {
        if (piece) piece->removeFromParent();
        piece = nullptr;
    }
    // setCapInsets passes in the node that is already here, and it then stays a child.
    if (batchNode != node) removeChild(batchNode);  // unless it is another nine-slice's child
    batchNode = node && node->getTexture() ? node : nullptr;
    if (!batchNode) return false;

    batchNode->removeAllChildren();
    Texture* texture = batchNode->getTexture();
    capInsets = newCapInsets;
    frameRotated = rotated;
    // This must be set before setContentSize is called below, which uses it as the lower limit.
    spriteRect = rect == Rect() ? Rect(Vec2(), texture->getContentSize()) : rect;
    preferredSize = spriteRect.size;

    const Size third = spriteRect.size / 3;
    // The centre is relative to the image, not to the texture: an image of 60 by 30 gives a centre
    // at (20, 10) of 20 by 10. capInsets itself stays zero, so getCapInsets returns what was
    // given.
    const Rect centre = capInsets == Rect() ? Rect({third.width, third.height}, third) : capInsets;
    const Each<Rect> rects = cut(spriteRect, rotated, centre);
    for (const auto& [piece, z] : stacking) {
        pieces[piece] = Sprite::createWithTexture(texture, rects[piece], rotated);
        addChild(pieces[piece], z);
    }
    // This drops any earlier stretching; a caller that wants to keep the size must set it again,
    // as setCapInsets does.
    setContentSize(spriteRect.size);
    // A node shared through resizableSpriteWithCapInsets already has a parent and can't get a
    // second one.
    if (!batchNode->getParent()) addChild(batchNode);

    if (spritesGenerated) {
        // Setting both to their present values sends them down to the new pieces. batchNode must
        // be set by now, because both setters do nothing without it.
        setOpacity(getOpacity());
        setColor(getColor());
    }
    spritesGenerated = true;
    return true;
}

void Scale9Sprite::setSpriteFrame(SpriteFrame* frame) {
    QK_ASSERT(frame, "Invalid spriteFrame for sprite");
    if (!frame) return;
    updateWithBatchNode(SpriteBatchNode::createWithTexture(frame->getTexture(), Count), frame->getRect(),
                        frame->isRotated(), Rect());
    // The new image is cut in thirds. Insets left over from the old one would come back with the
    // next call of a single inset setter.
    insets = {};
}

// Size.

void Scale9Sprite::setContentSize(const Size& size) {
    // In this order NaN gives the image's size.
    Node::setContentSize({std::max(spriteRect.size.width, size.width), std::max(spriteRect.size.height, size.height)});
    // Several changes before a visit cost only one placing.
    positionsDirty = true;
}

void Scale9Sprite::setWidth(float width) { setContentSize({width, getContentSize().height}); }
void Scale9Sprite::setHeight(float height) { setContentSize({getContentSize().width, height}); }

// The size is remembered as requested, without the lower limit: for an image of 30 by 30 a request
// of 10 by 50 gives a content size of 30 by 50, but getPreferredSize returns 10 by 50.
void Scale9Sprite::setPreferredSize(Size size) {
    setContentSize(size);
    preferredSize = size;
}

void Scale9Sprite::updatePositions() {
    if (!batchNode) return;
    Each<Size> sizes;
    // Content sizes don't include the scale set below, so placing the pieces again doesn't add to
    // the earlier stretching.
    for (size_t i = 0; i < Count; ++i) sizes[i] = pieces[i]->getContentSize();
    const Each<Placement> places = layOut(sizes, getContentSize());
    for (size_t i = 0; i < Count; ++i) {
        // The positions from layOut are those of lower-left corners, so the anchor point must be
        // there too.
        pieces[i]->setAnchorPoint({0, 0});
        pieces[i]->setPosition(places[i].position);
        pieces[i]->setScale(places[i].scale.x, places[i].scale.y);
    }
}

// Insets.

void Scale9Sprite::setCapInsets(Rect value) {
    // Cutting anew sets the node to the image's size, so the present size is saved here and put
    // back afterwards.
    const Size size = getContentSize();
    updateWithBatchNode(batchNode, spriteRect, frameRotated, value);
    setContentSize(size);
}

// Each of the four inset setters cuts the image anew at once, using the present values of the
// other three.
void Scale9Sprite::setInsetLeft(float value) {
    insets.left = value;
    updateCapInset();
}

void Scale9Sprite::setInsetTop(float value) {
    insets.top = value;
    updateCapInset();
}

void Scale9Sprite::setInsetRight(float value) {
    insets.right = value;
    updateCapInset();
}

void Scale9Sprite::setInsetBottom(float value) {
    insets.bottom = value;
    updateCapInset();
}

void Scale9Sprite::updateCapInset() {
    const auto [left, top, right, bottom] = insets;
    // Four zeros mean thirds; the formula below would make the whole image the centre.
    if (left == 0 && top == 0 && right == 0 && bottom == 0) return setCapInsets(Rect());
    // With 10 left, 5 top, 20 right and 5 bottom, an image of 60 by 30 gets a centre at (10, 5) of
    // 30 by 20.
    setCapInsets({left, top, spriteRect.size.width - left - right, spriteRect.size.height - top - bottom});
}

// Colour and drawing.

void Scale9Sprite::setOpacity(uint8_t value) {
    // Without an image the value is dropped, not kept for later: an image that comes afterwards
    // doesn't get it.
    if (batchNode) Node::setOpacity(value);
}

void Scale9Sprite::updateDisplayedOpacity(uint8_t parentOpacity) {
    if (batchNode) Node::updateDisplayedOpacity(parentOpacity);
}

void Scale9Sprite::setColor(const Color3& value) {
    if (batchNode) Node::setColor(value);
}

void Scale9Sprite::updateDisplayedColor(const Color3& parentColor) {
    if (batchNode) Node::updateDisplayedColor(parentColor);
}

void Scale9Sprite::setOpacityModifyRGB(bool value) {
    if (batchNode) Node::setOpacityModifyRGB(value);
}

void Scale9Sprite::visit(Renderer* renderer, const Mat4& parentTransform, uint32_t parentFlags) {
    // The pieces must be placed before Node::visit draws them, or a new size would show a frame
    // late. An empty node places nothing, but its next image sets the flag again through
    // setContentSize.
    if (positionsDirty) updatePositions();
    positionsDirty = false;
    Node::visit(renderer, parentTransform, parentFlags);
}
