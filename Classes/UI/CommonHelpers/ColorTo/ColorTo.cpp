/*
 * Fades a node's colour in float channels. startWithTarget() notes the colour at the start and the
 * way to go; each update() first moves the start by whatever changed since its own last step, then
 * sets the colour for t.
 */
#include "UI/CommonHelpers/ColorTo/ColorTo.h"

#include <algorithm>

#include "Common/Numbers.h"
#include "engine/Node.h"

using namespace engine;

ColorTo* ColorTo::create(double seconds, const Color3& color) {
    return createAutoreleased<ColorTo>([&](ColorTo* action) { return action->initWithDuration(seconds, color); });
}

bool ColorTo::initWithDuration(double seconds, const Color3& color) {
    if (!IntervalAction::initWithDuration(static_cast<float>(seconds))) return false;
    toColor = cToV(color);
    return true;
}

void ColorTo::startWithTarget(Node* node) {
    IntervalAction::startWithTarget(node);
    startColor = previousColor = cToV(node->getColor());
    deltaColor = toColor - startColor;
}

void ColorTo::update(float t) {
    if (!target) return;
    // Going from 100 to 200, the half-way step sets 150. If something else then adds 20, the start
    // becomes 120 and the end 220.
    startColor = startColor + (cToV(target->getColor()) - previousColor);
    const Color3 color = vToC(startColor + deltaColor * t);
    target->setColor(color);
    // Converted back from the bytes, so that lost fractions don't look like a change from outside.
    previousColor = cToV(color);
}

Vec3 ColorTo::cToV(const Color3& color) {
    return {static_cast<float>(color.r), static_cast<float>(color.g), static_cast<float>(color.b)};
}

Color3 ColorTo::vToC(const Vec3& color) {
    const auto byte = [](float channel) { return static_cast<uint8_t>(std::max(0, toInt(channel))); };
    return {byte(color.x), byte(color.y), byte(color.z)};
}
