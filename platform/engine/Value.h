#pragma once

#include <memory>
#include <string>
#include <unordered_map>
#include <variant>
#include <vector>

#include "engine/Geometry.h"

namespace engine {

class Value;
using ValueVector = std::vector<Value>;
using ValueMap = std::unordered_map<std::string, Value>;

// One value of a property list. It never changes, so copies share their contents.
class Value {
public:
    Value() = default;
    explicit Value(bool value) : data(value) {}
    explicit Value(int value) : data(value) {}
    explicit Value(double value) : data(value) {}
    explicit Value(const char* value) : data(std::string(value)) {}
    explicit Value(std::string value) : data(std::move(value)) {}
    explicit Value(ValueVector value);
    explicit Value(ValueMap value);

    // Every kind converts to every other; what has no sensible meaning gives false, 0, "" or an empty container.
    bool asBool() const;
    int asInt() const;
    float asFloat() const;
    double asDouble() const;
    std::string asString() const;
    const ValueVector& asVector() const;
    const ValueMap& asMap() const;

private:
    std::variant<std::monostate, bool, int, double, std::string, std::shared_ptr<const ValueVector>,
                 std::shared_ptr<const ValueMap>>
        data;
};

// The dictionary at the root of a property list in XML; empty when the text is broken.
ValueMap parsePropertyList(const std::string& xml);

// "{12,-3.5}" and "{{0,0},{64,32}}", as property lists write them; anything else gives zeros.
Vec2 pointFromString(const std::string& text);
Size sizeFromString(const std::string& text);
Rect rectFromString(const std::string& text);

}  // namespace engine
