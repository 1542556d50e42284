/*
 * Puts a label on a sprite button and aligns it within the button's size. init takes the sprite
 * first, then adds the label and aligns last, because setAlignment does nothing while there is no
 * label, not even store the value. A change of size goes through setAlignment again, with an
 * offset of 0.
 */
#include "UIExtensions/GameButtons/ButtonText.h"

using namespace engine;

ButtonText* ButtonText::create(Node* sprite, RefCounted* target, Selector selector, const std::string& text,
                               const char* font) {
    return createAutoreleased<ButtonText>(
        [&](ButtonText* button) { return button->init(sprite, target, selector, text, font); });
}

bool ButtonText::init(Node* sprite, RefCounted* target, Selector selector, const std::string& text, const char* font) {
    initWithSprite(sprite);
    setTarget(target);
    setSelector(selector);
    addLabel(text, font);
    setAlignment(Alignment::Center, 0);
    return true;
}

void ButtonText::addLabel(const std::string& text, const char* font) {
    label = UiHtmlLabel::create(text, font);
    addChild(label);
}

void ButtonText::setString(const std::string& text) {
    if (label) label->setString(text);
}

void ButtonText::setAlignment(Alignment value, float offset) {
    if (!label) return;
    alignment = value;
    Vec2 anchor, place = getCentre();
    switch (alignment) {
        case Alignment::Right:
            anchor = {1, 0.5f};
            // In a button 200 wide, an offset of 10 puts the label's right edge at x = 190.
            place.x = static_cast<float>(getWidth()) - offset;
            break;
        case Alignment::Left:
            anchor = {0, 0.5f};
            place.x = offset;
            break;
        case Alignment::Center:
            anchor = {0.5f, 0.5f};
            break;
    }
    label->setAnchorPoint(anchor);
    label->setPosition(place);
}

void ButtonText::setContentSize(const Size& size) {
    Node::setContentSize(size);
    setAlignment(alignment, 0);
}
