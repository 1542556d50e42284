#pragma once

#include <string>
#include <vector>

namespace skeleton {

// What a reader throws at the first fault of a file, and catches before it returns.
struct Broken {
    std::string why;
};

// One value of a JSON text. Whatever is asked of the wrong kind of value throws Broken.
class Json {
public:
    static Json parse(const std::string& text);

    bool isNull() const { return kind == null; }
    bool isText() const { return kind == textual; }
    float asNumber() const;  // always finite
    const std::string& asText() const;
    const std::vector<Json>& asList() const;
    const std::vector<Json>& members() const;         // of an object, each with its name
    const std::vector<std::string>& names() const;    // of the members, in the same order
    const Json* find(const std::string& name) const;  // a member; null when absent
    float number(const std::string& name, float otherwise) const;
    std::string text(const std::string& name, const std::string& otherwise = "") const;

private:
    template <class Value>  // the parser's, which this header keeps out of sight
    static Json from(const Value& source, int depth);

    enum Kind { null, boolean, numeric, textual, list, object } kind = null;
    float value = 0;
    std::string string;
    std::vector<Json> items;
    std::vector<std::string> itemNames;
};

}  // namespace skeleton
