/*
 * Reports and fails, because groups check toBeSkipped() before asking isSatisfied().
 */
#include "GameLogic/Restrictions/ConditionSkipped.h"

#include "QK/Debug/QKLog.h"

bool ConditionSkipped::isSatisfied() const {
    qkAssertFailed(__FILE__, __func__, 10, "NEVER SHOULD BE IN SKIPPED CONDITION");
    return false;
}
