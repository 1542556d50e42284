/*
 * Joins the groups of a list by "and", so an empty list is satisfied. A single skipped condition
 * in one of the groups makes toBeSkipped() true for the whole.
 */
#include "GameLogic/Restrictions/Restrictions.h"

#include <algorithm>

#include "GameLogic/AdminData.h"

Restrictions::Restrictions(const Amf& list) {
    forEachByIndex(list, [&](const Amf& group) { groups.emplace_back(group); });
}

bool Restrictions::isSatisfied() const {
    return std::all_of(groups.begin(), groups.end(), [](const Conditions& group) { return group.isSatisfied(); });
}

bool Restrictions::toBeSkipped() const {
    return std::any_of(groups.begin(), groups.end(), [](const Conditions& group) { return group.toBeSkipped(); });
}
