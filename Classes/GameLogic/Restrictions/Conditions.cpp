/*
 * Judges a group of conditions read from a record. Each entry pairs a condition from
 * ConditionFactory with an invert flag, and the group joins the results by "and" or by "or".
 * Skipped conditions are recognised by their class and never evaluated here.
 */
#include "GameLogic/Restrictions/Conditions.h"

#include <algorithm>

#include "GameLogic/AdminData.h"
#include "GameLogic/Restrictions/ConditionFactory.h"
#include "GameLogic/Restrictions/ConditionSkipped.h"
#include "QK/Debug/QKLog.h"

Conditions::ConditionMeta::ConditionMeta(const Amf& entry)
    : condition(ConditionFactory::parseConditionFromAmf(entry.at("condition"))),
      invert(entry.at("invert").type() == Amf::True) {}

bool Conditions::ConditionMeta::isSatisfied() const {
    if (!condition) {
        qkAssertFailed(__FILE__, __func__, 15,
                       "Conditions::ConditionMeta::isSatisfied error, empty condition, assuming false");
        return false;
    }
    return condition->isSatisfied() != invert;
}

bool Conditions::ConditionMeta::toBeSkipped() const {
    return dynamic_cast<const ConditionSkipped*>(condition.get()) != nullptr;
}

Conditions::Conditions(const Amf& group) : isAnd(group.at("checkType").stringValue() == "and") {
    forEachByIndex(group.at("conditions"), [&](const Amf& entry) { conditions.emplace_back(entry); });
}

// A skipped entry is neutral: true under "and", false under "or". A group of nothing but skipped
// entries is therefore satisfied under "and" and unsatisfied under "or".
bool Conditions::isSatisfied() const {
    if (conditions.empty()) return true;
    if (isAnd) {
        return std::all_of(conditions.begin(), conditions.end(),
                           [](const ConditionMeta& entry) { return entry.toBeSkipped() || entry.isSatisfied(); });
    }
    return std::any_of(conditions.begin(), conditions.end(),
                       [](const ConditionMeta& entry) { return !entry.toBeSkipped() && entry.isSatisfied(); });
}

bool Conditions::toBeSkipped() const {
    return std::any_of(conditions.begin(), conditions.end(),
                       [](const ConditionMeta& entry) { return entry.toBeSkipped(); });
}
