#pragma once

#include <functional>

#include "engine/Action.h"
#include "engine/Geometry.h"

// Turns a node in space: to a fixed rotation, or to one that is asked for anew at every step.
class RotateQuatTo : public engine::IntervalAction {
public:
    using Provider = std::function<engine::Quaternion()>;

    static RotateQuatTo* create(double seconds, const engine::Quaternion& rotation);
    static RotateQuatTo* create(double seconds, const Provider& provider);
    bool initWithDuration(double seconds, const engine::Quaternion& rotation);
    bool initWithDuration(double seconds, const Provider& provider);

    void startWithTarget(engine::Node* node) override;
    void update(float t) override;
    RotateQuatTo* clone() const override { return create(duration, toQuat); }  // with the provider's last answer

private:
    Provider quatProvider;
    engine::Quaternion toQuat, fromQuat;
};
