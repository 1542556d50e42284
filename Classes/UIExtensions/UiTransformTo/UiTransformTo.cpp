/*
 * Moves the target's additional transform in a straight line between two affine transforms, by
 * storing their difference once at initialisation and adding the share t of it to the start on
 * each update.
 */
#include "UIExtensions/UiTransformTo/UiTransformTo.h"

#include "QK/Debug/QKLog.h"
#include "engine/Node.h"

using namespace engine;

namespace {

// Each component is mixed separately, so a half turn does not rotate: midway a and d pass through
// 0 and the picture collapses.
AffineTransform addScaled(const AffineTransform& base, const AffineTransform& added, float factor) {
    return {base.a + added.a * factor, base.b + added.b * factor,   base.c + added.c * factor,
            base.d + added.d * factor, base.tx + added.tx * factor, base.ty + added.ty * factor};
}

}  // namespace

UiTransformTo* UiTransformTo::create(float seconds, const AffineTransform& from, const AffineTransform& to) {
    return createAutoreleased<UiTransformTo>([&](UiTransformTo* action) {
        action->initWithDuration(seconds, from, to);
        return true;
    });
}

bool UiTransformTo::initWithDuration(float seconds, const AffineTransform& from, const AffineTransform& to) {
    if (!IntervalAction::initWithDuration(seconds)) return false;
    fromTransform = from;
    toTransform = to;
    // Factor -1 makes this to minus from: with a going from 1 to 3 it holds 2, and t = 0.25 yields
    // 1.5.
    deltaTransform = addScaled(to, from, -1);
    return true;
}

void UiTransformTo::update(float t) {
    if (!target) return;
    const AffineTransform transform = addScaled(fromTransform, deltaTransform, t);
    target->setAdditionalTransform(&transform);
}

UiTransformTo* UiTransformTo::reverse() const {
    qkAssertFailed(__FILE__, "reverse", 50, "Not implemented");
    return nullptr;
}
