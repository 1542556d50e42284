#pragma once

#include <memory>

#include "GameLogic/Restrictions/Condition.h"

class Amf;

// Knows the kinds of conditions by their "choice".
struct ConditionFactory {
    static std::shared_ptr<Condition> parseConditionFromAmf(const Amf& record);  // empty for an unknown kind
};
