#pragma once

#include "engine/Geometry.h"

// Keeps small buttons easy to hit: grows a touch rectangle about its centre to a minimum size, then shifts it.
class OverlapRule {
public:
    OverlapRule();  // the size of a fingertip on this class of device, not shifted
    OverlapRule(const engine::Size& minSize, const engine::Vec2& offset) : minSize(minSize), offset(offset) {}

    virtual void operator()(engine::Rect& rect) const;
    virtual ~OverlapRule() = default;

private:
    engine::Size minSize;
    engine::Vec2 offset;
};
