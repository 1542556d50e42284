#pragma once

#include "GameLogic/Restrictions/Condition.h"

class Amf;

// A condition that the client doesn't judge: its group passes over it.
class ConditionSkipped : public Condition {
public:
    explicit ConditionSkipped(const Amf& /*record*/) {}
    bool isSatisfied() const override;
};
