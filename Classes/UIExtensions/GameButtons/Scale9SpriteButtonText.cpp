/*
 * Lays a nine-slice picture under the label of a text button. An empty carrier node serves as the
 * button sprite, so the base class scales and moves one node while picture and label hang from it.
 * Visibility, opacity, colour and shader are also handed to the picture directly.
 */
#include "UIExtensions/GameButtons/Scale9SpriteButtonText.h"

using namespace engine;

Scale9SpriteButtonText* Scale9SpriteButtonText::create(Scale9Sprite* picture, RefCounted* target, Selector selector,
                                                       const std::string& text, const char* font) {
    return createAutoreleased<Scale9SpriteButtonText>(
        [&](Scale9SpriteButtonText* button) { return button->init(picture, target, selector, text, font); });
}

bool Scale9SpriteButtonText::init(Scale9Sprite* picture, RefCounted* target, Selector selector, const std::string& text,
                                  const char* font) {
    Node* carrier = Node::create();
    // The button takes its size from the carrier, so the carrier needs the picture's size before
    // the base init measures it.
    if (picture) carrier->setContentSize(picture->getContentSize());
    carrier->setAnchorPoint({0.5f, 0.5f});
    carrier->setCascadeColorEnabled(true);
    carrier->setCascadeOpacityEnabled(true);
    ButtonText::init(carrier, target, selector, text, font);
    // This has to follow the base init, because addChild drops a child while there is no button
    // sprite.
    setScale9Sprite(picture);
    return true;
}

void Scale9SpriteButtonText::setScale9Sprite(Scale9Sprite* picture) {
    constexpr int underTheLabel = -1;
    if (picture != scale9Sprite) {
        if (scale9Sprite) scale9Sprite->removeFromParent();
        scale9Sprite = picture;
        addChild(picture, underTheLabel);
    }
    // This runs for the same picture too, so a picture resized since then can be set again to
    // refit the button.
    if (picture) setContentSize(picture->getContentSize());
}

void Scale9SpriteButtonText::setContentSize(const Size& size) {
    ButtonText::setContentSize(size);
    // The base init can resize the button before there is a picture, hence the check. At 200 by 80
    // the picture is centred on (100, 40).
    if (scale9Sprite) scale9Sprite->setPosition(getCentre());
}

void Scale9SpriteButtonText::setVisible(bool value) {
    ScaleButton::setVisible(value);
    if (scale9Sprite) scale9Sprite->setVisible(value);
}

void Scale9SpriteButtonText::setOpacity(uint8_t value) {
    ScaleButton::setOpacity(value);
    if (scale9Sprite) scale9Sprite->setOpacity(value);
}

void Scale9SpriteButtonText::setColor(const Color3& value) {
    ScaleButton::setColor(value);
    if (scale9Sprite) scale9Sprite->setColor(value);
}

void Scale9SpriteButtonText::setGLProgram(GLProgram* program) {
    if (scale9Sprite) scale9Sprite->setGLProgram(program);
    Node::setGLProgram(program);
}
