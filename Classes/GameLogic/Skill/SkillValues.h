#pragma once

#include <map>
#include <string>

#include "GameLogic/AdminData.h"

// A skill is a named number that tunes the user's battles or his economy: hit points, the energy's cap.
using SkillValues = std::map<std::string, int>;

inline SkillValues readSkillValues(const Amf& record) {
    SkillValues values;
    forEachKeyed(record, [&](const std::string& skill, const Amf& value) { values.emplace(skill, value.intValue()); });
    return values;
}
