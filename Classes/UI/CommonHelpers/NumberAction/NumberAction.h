#pragma once

#include <string>

#include "engine/Action.h"

// Counts from one number to another on a label of either kind.
class NumberAction : public engine::IntervalAction {
public:
    static NumberAction* create(int from, int to, float seconds) { return create("", from, to, seconds); }
    static NumberAction* create(const std::string& prefix, int from, int to, float seconds);
    NumberAction(int from, int to, std::string prefix = "");

    void update(float t) override;  // leaves a target alone that is no label

private:
    const int from, to;
    const std::string prefix;
};
