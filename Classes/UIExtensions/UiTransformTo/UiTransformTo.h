#pragma once

#include "engine/Action.h"
#include "engine/Geometry.h"

// Takes a node's additional transform from one value to another, component by component.
class UiTransformTo : public engine::IntervalAction {
public:
    static UiTransformTo* create(float seconds, const engine::AffineTransform& from, const engine::AffineTransform& to);
    bool initWithDuration(float seconds, const engine::AffineTransform& from, const engine::AffineTransform& to);

    void update(float t) override;
    UiTransformTo* clone() const override { return create(duration, fromTransform, toTransform); }
    UiTransformTo* reverse() const override;  // there is none: reported, and null

private:
    static constexpr engine::AffineTransform zero{0, 0, 0, 0, 0, 0};
    engine::AffineTransform fromTransform = zero, deltaTransform = zero, toTransform = zero;
};
