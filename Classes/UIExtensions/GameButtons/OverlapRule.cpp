/*
 * Widens a touch rectangle evenly about its centre, never shrinking it, and then moves it.
 */
#include "UIExtensions/GameButtons/OverlapRule.h"

#include <algorithm>

#include "QK/Screen/QKDefine.h"

OverlapRule::OverlapRule() {
    const float side = QKDefine::forDevice(57.692307f, 75.f, 115.384613f);
    minSize = {side, side};
}

void OverlapRule::operator()(engine::Rect& rect) const {
    const engine::Size grown(std::max(rect.size.width, minSize.width), std::max(rect.size.height, minSize.height));
    // With a minimum of 75 by 75, a 40 by 100 rectangle becomes 75 by 100 and its origin moves
    // left by 17.5.
    const engine::Vec2 margin((grown.width - rect.size.width) / 2, (grown.height - rect.size.height) / 2);
    rect = {rect.origin - margin + offset, grown};
}
