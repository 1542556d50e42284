#pragma once

#include <vector>

#include "GameLogic/Restrictions/Conditions.h"

// When something of the admin data applies: groups of conditions, all of which must be satisfied.
class Restrictions {
public:
    Restrictions() = default;
    explicit Restrictions(const Amf& list);

    bool isSatisfied() const;
    bool toBeSkipped() const;  // has a skipped condition
    bool empty() const { return groups.empty(); }

private:
    std::vector<Conditions> groups;
};
