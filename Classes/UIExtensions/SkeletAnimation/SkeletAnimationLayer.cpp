/*
 * Steps a layer's frame counter and writes the values of the current frame to the sprite.
 * playFrame and setCurrentFrame both go through advance, which shows first and counts afterwards.
 * Once the counter reaches the layer's length, no frame is applied until it is set back.
 */
#include "UIExtensions/SkeletAnimation/SkeletAnimationLayer.h"

#include "Common/Numbers.h"
#include "QK/Debug/QKLog.h"
#include "UIExtensions/QKBatch/QKLazySprite.h"
#include "UIExtensions/SkeletAnimation/SkeletAnimation.h"

SkeletAnimationLayer::SkeletAnimationLayer() {
    QKLog::logError(__FILE__, __func__, __LINE__, "SkeletAnimationLayer::SkeletAnimationLayer");
}

void SkeletAnimationLayer::playFrame(int step) {
    if (!stopped) advance(step);
}

void SkeletAnimationLayer::setCurrentFrame(int n) {
    // n may equal the length: the layer then counts as done, and the sprite keeps its last look.
    if (n < 0 || n > layerLength()) {
        return QKLog::logError(__FILE__, __func__, __LINE__, "Try set frame num > than animation cotains");
    }
    currentFrame = n;
    advance(1);
}

void SkeletAnimationLayer::advance(int step) {
    if (isAnimationDone() || !sprite) return;
    // Frame 0 is applied even when the owner has switched sprite updates off. The counter moves on
    // in either case.
    if (currentFrame == 0 || !owner || owner->isUpdateAnimationSprites()) updateForCurrentFrame();
    // Added as double, because a large step could overflow an int.
    currentFrame = toInt(static_cast<double>(currentFrame) + step);
}

void SkeletAnimationLayer::updateForCurrentFrame() {
    if (!sprite) {
        QK_LOG("UNKNOWN", "not LazySprite");
        return;
    }
    if (currentFrame < 0 || isAnimationDone()) return;
    const FlashFrame frame = fileLayer.frameAt(currentFrame);
    const float sign = mirrored ? -1 : 1;
    sprite->setVisible(frame.visible);  // first: until then there may be no real sprite to take the rest
    sprite->setOpacity(frame.opacity);
    sprite->setPosition(sign * frame.position.x, frame.position.y);
    sprite->setScaleX(frame.scale.x);
    sprite->setScaleY(frame.scale.y);
    sprite->setRotationX(sign * frame.skew.x);
    // 180 - a negates the cosine and keeps the sine, so only the horizontal part flips: 30 becomes
    // 150.
    sprite->setRotationY(mirrored ? 180 - frame.skew.y : frame.skew.y);
}

void SkeletAnimationLayer::reloadAnimation() {
    currentFrame = 0;
    stopped = false;
}

void SkeletAnimationLayer::hideLayer() {
    if (sprite) sprite->setVisible(false);
}

void SkeletAnimationLayer::showLayer() {
    if (sprite) sprite->setVisible(true);
}
