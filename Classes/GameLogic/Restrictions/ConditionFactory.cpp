/*
 * Tells conditions apart by "choice": "skip" gives a ConditionSkipped, anything else an empty
 * pointer.
 */
#include "GameLogic/Restrictions/ConditionFactory.h"

#include "GameLogic/Restrictions/ConditionSkipped.h"
#include "QK/AMF/Amf.h"

std::shared_ptr<Condition> ConditionFactory::parseConditionFromAmf(const Amf& record) {
    if (record.at("choice").stringValue() == "skip") return std::make_shared<ConditionSkipped>(record);
    return nullptr;
}
