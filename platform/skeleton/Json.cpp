/*
 * Parses JSON text with RapidJSON and copies the result into a tree of Json values, so that the
 * parser's types stay inside this code. Faults in the text, numbers beyond float and too deep
 * nesting throw Broken while parsing; a value of the wrong kind throws it when asked for.
 */
#include "skeleton/Json.h"

#include <rapidjson/document.h>
#include <rapidjson/error/en.h>

#include <cfloat>
#include <cmath>

namespace skeleton {

// Copies one value and, by recursion, all below it. The root has depth 0, so 65 levels pass and
// the next one throws, which bounds the stack here as the iterative flag does in the parser. A
// null matches no branch and keeps the default kind.
template <class Value>
Json Json::from(const Value& source, int depth) {
    constexpr int DEEPEST = 64;
    if (depth > DEEPEST) throw Broken{"values are nested too deeply"};
    Json json;
    if (source.IsObject()) {
        json.kind = object;
        for (const auto& member : source.GetObject()) {
            // Name and value go in together, so itemNames[i] always belongs to items[i]; find()
            // relies on it.
            json.itemNames.emplace_back(member.name.GetString(), member.name.GetStringLength());
            json.items.push_back(from(member.value, depth + 1));
        }
    } else if (source.IsArray()) {
        json.kind = list;
        for (const auto& item : source.GetArray()) json.items.push_back(from(item, depth + 1));
    } else if (source.IsString()) {
        json.kind = textual;
        json.string.assign(source.GetString(), source.GetStringLength());
    } else if (source.IsNumber()) {
        // Checked as a double before the cast: 1e39 is a fine double but beyond float. Written as
        // a negation, the test would turn away NaN as well.
        if (!(std::abs(source.GetDouble()) <= FLT_MAX)) throw Broken{"a number is too large"};
        json.kind = numeric;
        json.value = static_cast<float>(source.GetDouble());
    } else if (source.IsBool()) {
        json.kind = boolean;
    }
    return json;
}

Json Json::parse(const std::string& text) {
    rapidjson::Document document;
    document.Parse<rapidjson::kParseIterativeFlag>(text.c_str(), text.size());  // no file may exhaust the stack
    if (document.HasParseError()) {
        throw Broken{"byte " + std::to_string(document.GetErrorOffset()) + ": " +
                     rapidjson::GetParseError_En(document.GetParseError())};
    }
    // Names the base type, so that the document and the values in it share one instantiation.
    return from<rapidjson::Value>(document, 0);
}

float Json::asNumber() const {
    if (kind != numeric) throw Broken{"a number is missing"};
    return value;
}

const std::string& Json::asText() const {
    if (kind != textual) throw Broken{"a text is missing"};
    return string;
}

const std::vector<Json>& Json::asList() const {
    if (kind != list) throw Broken{"a list is missing"};
    return items;
}

const std::vector<Json>& Json::members() const {
    if (kind != object) throw Broken{"an object is missing"};
    return items;
}

const std::vector<std::string>& Json::names() const {
    if (kind != object) throw Broken{"an object is missing"};
    return itemNames;
}

const Json* Json::find(const std::string& name) const {
    const std::vector<Json>& all = members();
    for (size_t i = 0; i < all.size(); i++) {
        // If a name occurs twice, the first member wins.
        if (itemNames[i] == name) return &all[i];
    }
    return nullptr;
}

float Json::number(const std::string& name, float otherwise) const {
    const Json* found = find(name);
    // The default is only for an absent member. One that is there with another kind, even null,
    // throws.
    return found ? found->asNumber() : otherwise;
}

std::string Json::text(const std::string& name, const std::string& otherwise) const {
    const Json* found = find(name);
    return found ? found->asText() : otherwise;
}

}  // namespace skeleton
