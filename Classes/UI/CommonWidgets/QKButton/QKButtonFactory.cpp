/*
 * Builds QKButtons with a click functor, a background and the shared click sound, which createOver
 * puts together. The createForExisting functions check for a parent, swap a layout node for a
 * button in that same parent and hand over its transform. The label functions build a free button,
 * put a text layer above the background and leave placing it to the caller.
 */
#include "UI/CommonWidgets/QKButton/QKButtonFactory.h"

#include "QK/Debug/QKLog.h"
#include "Sound/SoundManager.h"
#include "UIExtensions/Fonts.h"

using namespace engine;

namespace {

bool checkParent(const Node* node, const char* function, int line) {
    if (node && node->getParent()) return true;
    qkAssertFailed(__FILE__, function, line, node ? "sprite has no parent" : "sprite is nullptr");
    return false;
}

}  // namespace

QKFunctorT<void> QKButtonFactory::buttonDefaultClickSound;

QKFunctorT<void> QKButtonFactory::getButtonDefaultClickSound() {
    // Bound on first use and then kept. Callers get it by value, so a button can be given another
    // clickSoundFunctor without changing the default.
    if (!buttonDefaultClickSound) {
        buttonDefaultClickSound =
            QKFuncCreate(SoundManager::instance(), &SoundManager::playEffect, "zombie_UI_tap1", false, false);
    }
    return buttonDefaultClickSound;
}

QKButtonFactory::Transform QKButtonFactory::getTransform(const Node* node) {
    return {node->getPosition(), node->getAnchorPoint(), node->getScale(), node->getLocalZOrder()};
}

void QKButtonFactory::applyTransform(Node* node, Transform transform) {
    node->setPosition(transform.position);
    node->setAnchorPoint(transform.anchorPoint);
    node->setScale(transform.scale);
    node->setLocalZOrder(transform.localZOrder);
}

QKButton* QKButtonFactory::createOver(const QKFunctorT<void>& click, std::unique_ptr<QKButtonLayer> background) {
    QKButton* button = QKButton::create(click);
    button->setBackgroundLayer(std::move(background));
    button->clickSoundFunctor = getButtonDefaultClickSound();
    return button;
}

template <class Layer, class Picture>
QKButton* QKButtonFactory::replaceSprite(const QKFunctorT<void>& click, Picture* sprite) {
    // Taking the sprite over removes it from its parent, zeroes its position and centres its
    // anchor, so the old values could not be read afterwards.
    Node* parent = sprite->getParent();  // both before the layer takes the sprite
    const Transform transform = getTransform(sprite);
    QKButton* button = createOver(click, std::make_unique<Layer>(sprite));
    parent->addChild(button);
    applyTransform(button, transform);
    return button;
}

QKButton* QKButtonFactory::createForExistingSprite(const QKFunctorT<void>& click, Sprite* sprite) {
    if (!checkParent(sprite, "createForExistingSprite", 42)) return nullptr;
    return replaceSprite<QKButtonLayerSprite>(click, sprite);
}

QKButton* QKButtonFactory::createForExisting9Sprite(const QKFunctorT<void>& click, Scale9Sprite* sprite) {
    if (!checkParent(sprite, "createForExisting9Sprite", 58)) return nullptr;
    return replaceSprite<QKButtonLayer9Sprite>(click, sprite);
}

QKButton* QKButtonFactory::createForExistingNode(const QKFunctorT<void>& click, Node* node) {
    if (!checkParent(node, "createForExistingNode", 74)) return nullptr;
    // The null background is dropped by setBackgroundLayer, so nothing is drawn and the button has
    // to get its size from the node further down.
    QKButton* button = createOver(click, nullptr);
    node->getParent()->addChild(button);
    applyTransform(button, getTransform(node));
    button->setContentSize(node->getContentSize());
    // Comes last, since the parent may hold the only reference and the node is read until here.
    node->removeFromParent();
    return button;
}

QKButton* QKButtonFactory::createLabelButton(const QKFunctorT<void>& click, const std::string& atlasName,
                                             const std::string& frameName, const TTFConfig& font,
                                             const Color4& textColor, int outlineWidth, const Color4& outlineColor,
                                             std::string text) {
    QKButton* button = createOver(click, std::make_unique<QKButtonLayer9Sprite>(atlasName, frameName));
    auto label = std::make_unique<QKButtonLayerLabel>(font);
    label->setColor(textColor)->setStroke(outlineWidth, outlineColor)->setString(std::move(text));
    // Added after the background, so the text lies above it and is centred on the size that the
    // background gave.
    button->setLabelLayer(std::move(label));
    return button;
}

QKButton* QKButtonFactory::createLabelButton(const QKFunctorT<void>& click, ButtonStyle style, std::string text) {
    // Moves the text out of the parameter, so it must not run twice in one call; each case below
    // runs it once and returns.
    const auto create = [&](const char* frameName, const TTFConfig& font) {
        return createLabelButton(click, "gui/MainInterface/MainInterface", frameName, font, {255, 255, 255, 255}, 1,
                                 {50, 50, 50, 255}, std::move(text));
    };
    switch (style) {
        case ButtonStyle::GREEN:
            return create("button_green.png", FONT_RUBCB_52);
        case ButtonStyle::BLACK: {
            QKButton* button = create("Bg_Black.png", FONT_RUBCB_42);
            button->touchRule = OverlapRule(Size(), Vec2());
            return button;
        }
    }
    // Reached by a value outside the enum, such as 3, since both named styles return above.
    qkAssertFailed(__FILE__, "createLabelButton", 113, "unknown button style");
    return nullptr;
}
