/*
 * Wraps a sprite, a nine-slice or a label as a layer of a button. Constructors taking names or
 * fonts create the node and delegate to the one taking a node, which detaches it and resets its
 * placement, or reports a null. From then on buttonContentSizeChanged places the node, and
 * stretches it if it is a nine-slice.
 */
#include "UI/CommonWidgets/QKButton/QKButtonLayers.h"

#include "QK/Debug/QKLog.h"
#include "UIExtensions/SpriteFactory/SpriteFactory.h"
#include "Utils/StrUtils.h"

using namespace engine;

namespace {

// The caller holds the node: its parent may have been the only other one.
void takeOut(Node& node) {
    // A node has one parent at a time, so it must leave the old one before the button adds it. Its
    // position and anchor belonged to the old layout; with the anchor at its centre, a later
    // position centres it.
    node.removeFromParent();
    node.setPosition(Vec2());
    node.setAnchorPoint({0.5f, 0.5f});
}

TTFConfig plainFont(const std::string& file, int size) {
    TTFConfig font;
    font.fontFile = file;
    font.fontSize = size;
    return font;
}

}  // namespace

void QKButtonLayer::buttonContentSizeChanged(Size size) {
    // A button of 200 by 80 puts the node at (100, 40), its middle, as takeOut has set the anchor
    // to the node's centre.
    if (Node* node = getNode()) node->setPosition(Vec2(size.width / 2, size.height / 2));
}

QKButtonLayerSprite::QKButtonLayerSprite(Sprite* sprite) : node(sprite) {
    if (node) {
        takeOut(*node);
    } else {
        qkAssertFailed(__FILE__, "QKButtonLayerSprite", 13, "sprite is nullptr");
    }
}

QKButtonLayerSprite::QKButtonLayerSprite(const std::string& fileName)
    : QKButtonLayerSprite(SpriteFactory::crSprite(fileName)) {}

QKButtonLayerSprite::QKButtonLayerSprite(const std::string& atlasName, const std::string& frameName)
    : QKButtonLayerSprite(SpriteFactory::crSprite(atlasName, frameName)) {}

QKButtonLayer9Sprite::QKButtonLayer9Sprite(Scale9Sprite* sprite) : node(sprite) {
    if (node) {
        takeOut(*node);
    } else {
        qkAssertFailed(__FILE__, "QKButtonLayer9Sprite", 39, "sprite is nullptr");
    }
}

QKButtonLayer9Sprite::QKButtonLayer9Sprite(const std::string& fileName)
    : QKButtonLayer9Sprite(Scale9Sprite::create(fileName)) {}

QKButtonLayer9Sprite::QKButtonLayer9Sprite(const std::string& atlasName, const std::string& frameName)
    : QKButtonLayer9Sprite(Scale9Sprite::create(atlasName, frameName, 0.f)) {}

void QKButtonLayer9Sprite::buttonContentSizeChanged(Size size) {
    QKButtonLayer::buttonContentSizeChanged(size);
    // Centring alone would leave the nine-slice at its own size; for a button of 300 by 100 this
    // stretches it to just that.
    if (node) node->setContentSize(size);
}

QKButtonLayerLabel::QKButtonLayerLabel(Label* label) : node(label) {
    if (node) {
        takeOut(*node);
    } else {
        qkAssertFailed(__FILE__, "QKButtonLayerLabel", 69, "label is nullptr");
    }
}

QKButtonLayerLabel::QKButtonLayerLabel(const TTFConfig& font) : QKButtonLayerLabel(Label::create(font, "")) {}

QKButtonLayerLabel::QKButtonLayerLabel(const std::string& fontFile, int fontSize)
    : QKButtonLayerLabel(plainFont(fontFile, fontSize)) {}

QKButtonLayerLabel* QKButtonLayerLabel::setColor(const Color4& color) {
    if (node) node->setTextColor(color);
    // Returned even without a node, so that chained calls work on an empty layer.
    return this;
}

QKButtonLayerLabel* QKButtonLayerLabel::setColor(const std::string& color) {
    return setColor(Color4(StrUtils::colorFromString(color)));
}

QKButtonLayerLabel* QKButtonLayerLabel::setStroke(int width, const Color4& color) {
    if (!node) return this;
    // Zero and negative widths remove an outline set earlier.
    if (width < 1) {
        node->disableOutline();
    } else {
        node->enableOutline(color, width);
    }
    return this;
}

QKButtonLayerLabel* QKButtonLayerLabel::setStroke(int width, const std::string& color) {
    return setStroke(width, Color4(StrUtils::colorFromString(color)));
}

void QKButtonLayerLabel::setString(std::string text) {
    if (node) node->setString(text);
}
