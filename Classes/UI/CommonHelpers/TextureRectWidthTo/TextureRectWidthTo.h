#pragma once

#include "engine/Action.h"
#include "engine/Sprite.h"

// Cuts a sprite's picture to a width over time. What others do to the width meanwhile is carried along.
class TextureRectWidthTo : public engine::IntervalAction {
public:
    static TextureRectWidthTo* create(double seconds, double width);
    bool initWithDuration(double seconds, double width);

    TextureRectWidthTo* clone() const override;
    void startWithTarget(engine::Node* node) override;  // anything but a sprite is reported and left alone
    void update(float t) override;

private:
    double targetWidth = 0;
    double deltaWidth = 0;
    double startWidth = 0;
    double previousWidth = 0;                // what the last step set
    engine::Sprite* targetSprite = nullptr;  // the target, if it is one
};
