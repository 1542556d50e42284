#pragma once

#include <map>
#include <sstream>
#include <string>
#include <vector>

#include "QK/AMF/Amf.h"

// Admin data and user data, written down in a test.

using Texts = std::vector<std::string>;
using Record = std::map<std::string, Amf>;
using List = std::vector<Amf>;

inline Amf amount(const Amf& count, int type) { return Record{{"money", count}, {"moneyType", type}}; }

inline Amf moneyReward(const Amf& count, int type) {
    return Record{{"choice", "money"}, {"money", count}, {"moneyType", type}};
}
inline Amf skillReward(const char* skill, int value, const char* func = "") {
    return Record{{"choice", "skill"}, {"skill", skill}, {"value", value}, {"func", func}};
}
inline Amf boosterReward(int id, int count) { return Record{{"choice", "booster"}, {"booster", id}, {"count", count}}; }

// Restrictions of one group, whose conditions are of these kinds.
inline Amf restrictions(const char* checkType, const Texts& choices) {
    List entries;
    for (const std::string& choice : choices) {
        entries.push_back(Record{{"condition", Record{{"choice", choice}}}, {"invert", true}});
    }
    return List{Record{{"checkType", checkType}, {"conditions", entries}}};
}
inline Amf holding() { return restrictions("and", {"skip"}); }
inline Amf failing() { return restrictions("or", {"skip"}); }

template <class Value>
std::string textOf(const Value& value) {
    std::ostringstream text;
    text << value;
    return text.str();
}
