#pragma once

#include "engine/Action.h"
#include "engine/Geometry.h"

// Takes a node to a colour. What others do to the colour meanwhile is carried along, so several of these add up.
class ColorTo : public engine::IntervalAction {
public:
    static ColorTo* create(double seconds, const engine::Color3& color);
    bool initWithDuration(double seconds, const engine::Color3& color);

    void startWithTarget(engine::Node* node) override;
    void update(float t) override;
    ColorTo* clone() const override { return create(duration, vToC(toColor)); }

    static engine::Vec3 cToV(const engine::Color3& color);
    static engine::Color3 vToC(const engine::Vec3& color);  // below 0 is 0; above 255 it wraps

private:
    // Channels from 0 to 255.
    engine::Vec3 toColor, deltaColor, startColor;
    engine::Vec3 previousColor;  // the whole bytes that the last step set
};
