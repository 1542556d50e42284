#pragma once

#include <memory>
#include <vector>

#include "GameLogic/Restrictions/Condition.h"

class Amf;

// A group of conditions of which all must hold, or at least one.
class Conditions {
public:
    struct ConditionMeta {
        explicit ConditionMeta(const Amf& entry);

        bool isSatisfied() const;  // a condition of unknown kind is reported and fails, inverted or not
        bool toBeSkipped() const;

        std::shared_ptr<Condition> condition;  // empty for an unknown kind
        bool invert = false;
    };

    explicit Conditions(const Amf& group);

    bool isSatisfied() const;  // an empty group always is
    bool toBeSkipped() const;  // has a skipped condition

private:
    std::vector<ConditionMeta> conditions;
    bool isAnd = false;  // all must hold
};
