/*
 * Animates the width of a sprite's texture rectangle, leaving its origin and height as they are.
 * The start width is read when the action starts, and each step corrects it by what others changed
 * since the step before.
 */
#include "UI/CommonHelpers/TextureRectWidthTo/TextureRectWidthTo.h"

#include "QK/Debug/QKLog.h"

using namespace engine;

TextureRectWidthTo* TextureRectWidthTo::create(double seconds, double width) {
    return createAutoreleased<TextureRectWidthTo>(
        [&](TextureRectWidthTo* action) { return action->initWithDuration(seconds, width); });
}

bool TextureRectWidthTo::initWithDuration(double seconds, double width) {
    if (!IntervalAction::initWithDuration(static_cast<float>(seconds))) return false;
    targetWidth = width;
    return true;
}

TextureRectWidthTo* TextureRectWidthTo::clone() const { return create(duration, targetWidth); }

void TextureRectWidthTo::startWithTarget(Node* node) {
    IntervalAction::startWithTarget(node);
    targetSprite = dynamic_cast<Sprite*>(node);
    QK_ASSERT(targetSprite, "wrong action target");
    // The null left in targetSprite makes every update() return at once.
    if (!targetSprite) return;
    startWidth = previousWidth = targetSprite->getTextureRect().size.width;
    deltaWidth = targetWidth - startWidth;
}

void TextureRectWidthTo::update(float t) {
    if (!target || !targetSprite) return;
    Rect rect = targetSprite->getTextureRect();
    // Going from 100 to 0, the half-way step sets 50. If something else makes it 60, the start
    // becomes 110, and the last step ends at 10 instead of 0.
    startWidth += rect.size.width - previousWidth;
    previousWidth = startWidth + deltaWidth * t;
    rect.size.width = static_cast<float>(previousWidth);
    targetSprite->setTextureRect(rect, targetSprite->isTextureRectRotated(), rect.size);
}
