#pragma once

#include <string>

// Something that holds for the user, or doesn't. ConditionFactory makes one of the kind that the data names.
class Condition {
public:
    virtual ~Condition() = default;
    virtual bool isSatisfied() const = 0;
    virtual std::string getType() const { return "Condition"; }
};
