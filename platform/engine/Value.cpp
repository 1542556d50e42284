#include "engine/Value.h"

namespace engine {

Value::Value(ValueVector value) : data(std::make_shared<const ValueVector>(std::move(value))) {}
Value::Value(ValueMap value) : data(std::make_shared<const ValueMap>(std::move(value))) {}

bool Value::asBool() const { return false; }
int Value::asInt() const { return 0; }
float Value::asFloat() const { return 0; }
double Value::asDouble() const { return 0; }
std::string Value::asString() const { return ""; }

const ValueVector& Value::asVector() const {
    static const ValueVector& empty = *new ValueVector;
    const auto* vector = std::get_if<std::shared_ptr<const ValueVector>>(&data);
    return vector ? **vector : empty;
}

const ValueMap& Value::asMap() const {
    static const ValueMap& empty = *new ValueMap;
    const auto* map = std::get_if<std::shared_ptr<const ValueMap>>(&data);
    return map ? **map : empty;
}

ValueMap parsePropertyList(const std::string&) { return {}; }

}  // namespace engine
