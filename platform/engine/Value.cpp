#include "engine/Value.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>
#include <string_view>

namespace engine {

namespace {

constexpr std::string_view blanks = " \t\r\n";

// The number at the start of a text, whatever the locale; 0 when there is none.
double numberFrom(std::string_view text, const char** end = nullptr) {
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    if (text.size() > 1 && text[0] == '+' && text[1] != '-') text.remove_prefix(1);
    double value = 0;
    const auto result = std::from_chars(text.data(), text.data() + text.size(), value);
    if (end) *end = result.ptr;
    return result.ec == std::errc() ? value : 0;
}

int toInt(double value) {
    constexpr double low = std::numeric_limits<int>::min(), high = std::numeric_limits<int>::max();
    return std::isnan(value) ? 0 : static_cast<int>(std::max(low, std::min(high, value)));
}

}  // namespace

Value::Value(ValueVector value) : data(std::make_shared<const ValueVector>(std::move(value))) {}
Value::Value(ValueMap value) : data(std::make_shared<const ValueMap>(std::move(value))) {}

bool Value::asBool() const {
    if (const auto* text = std::get_if<std::string>(&data)) return !text->empty() && *text != "0" && *text != "false";
    return asDouble() != 0;
}

int Value::asInt() const { return toInt(asDouble()); }
float Value::asFloat() const { return static_cast<float>(asDouble()); }

double Value::asDouble() const {
    if (const auto* value = std::get_if<bool>(&data)) return *value;
    if (const auto* value = std::get_if<int>(&data)) return *value;
    if (const auto* value = std::get_if<double>(&data)) return *value;
    if (const auto* value = std::get_if<std::string>(&data)) return *value == "true" ? 1 : numberFrom(*value);
    return 0;
}

std::string Value::asString() const {
    if (const auto* value = std::get_if<std::string>(&data)) return *value;
    if (const auto* value = std::get_if<bool>(&data)) return *value ? "true" : "false";
    if (const auto* value = std::get_if<int>(&data)) return std::to_string(*value);
    if (const auto* value = std::get_if<double>(&data)) {
        char text[32];
        return {text, std::to_chars(text, text + sizeof text, *value).ptr};
    }
    return "";
}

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

namespace {

// Reads the XML of a property list. The text may come from a download: any fault ends the reading for good.
class PropertyListReader {
public:
    explicit PropertyListReader(std::string_view text) : rest(text) {}

    ValueMap read() {
        Tag tag;
        if (!nextTag(tag) || tag.name != "plist" || tag.closing || tag.empty) return {};
        Value value;
        if (!nextTag(tag) || tag.name != "dict" || !readValue(tag, value, 0)) return {};
        return value.asMap();
    }

private:
    struct Tag {
        std::string_view name;
        bool closing = false, empty = false;  // </name>, <name/>
    };
    static constexpr int maxDepth = 64;

    bool skipPast(std::string_view end) {
        const size_t found = rest.find(end);
        if (found == rest.npos) return false;
        rest.remove_prefix(found + end.size());
        return true;
    }

    // Whatever stands between tags is skipped.
    bool nextTag(Tag& tag) {
        for (;;) {
            if (!skipPast("<")) return false;
            if (rest.substr(0, 3) == "!--") {
                if (!skipPast("-->")) return false;
            } else if (!rest.empty() && rest[0] == '?') {
                if (!skipPast("?>")) return false;
            } else if (!rest.empty() && rest[0] == '!') {
                const size_t end = rest.find_first_of("[>");
                if (end == rest.npos || !skipPast(rest[end] == '[' ? "]>" : ">")) return false;
            } else {
                break;
            }
        }
        const size_t end = rest.find('>');
        if (end == rest.npos) return false;
        std::string_view inside = rest.substr(0, end);
        rest.remove_prefix(end + 1);
        tag.closing = !inside.empty() && inside.front() == '/';
        if (tag.closing) inside.remove_prefix(1);
        tag.empty = !inside.empty() && inside.back() == '/';
        if (tag.empty) inside.remove_suffix(1);
        tag.name = inside.substr(0, inside.find_first_of(blanks));
        return true;
    }

    bool readValue(const Tag& tag, Value& value, int depth) {
        if (tag.closing || depth > maxDepth) return false;
        if (tag.name == "dict") return readDict(tag, value, depth);
        if (tag.name == "array") return readArray(tag, value, depth);
        std::string text;
        if (!tag.empty && !readText(tag.name, text)) return false;
        if (tag.name == "true" || tag.name == "false") {
            value = Value(tag.name == "true");
        } else if (tag.name == "integer") {
            value = Value(toInt(numberFrom(text)));
        } else if (tag.name == "real") {
            value = Value(numberFrom(text));
        } else {  // string, date, data
            value = Value(std::move(text));
        }
        return true;
    }

    bool readDict(const Tag& opening, Value& value, int depth) {
        ValueMap map;
        Tag tag;
        while (!opening.empty) {
            if (!nextTag(tag)) return false;
            if (tag.closing) {
                if (tag.name != "dict") return false;
                break;
            }
            std::string key;
            Value entry;
            if (tag.name != "key" || (!tag.empty && !readText("key", key))) return false;
            if (!nextTag(tag) || !readValue(tag, entry, depth + 1)) return false;
            map[key] = std::move(entry);
        }
        value = Value(std::move(map));
        return true;
    }

    bool readArray(const Tag& opening, Value& value, int depth) {
        ValueVector vector;
        Tag tag;
        while (!opening.empty) {
            if (!nextTag(tag)) return false;
            if (tag.closing) {
                if (tag.name != "array") return false;
                break;
            }
            vector.emplace_back();
            if (!readValue(tag, vector.back(), depth + 1)) return false;
        }
        value = Value(std::move(vector));
        return true;
    }

    // Up to and with the closing tag.
    bool readText(std::string_view name, std::string& text) {
        for (;;) {
            const size_t end = rest.find('<');
            if (end == rest.npos) return false;
            appendUnescaped(rest.substr(0, end), text);
            rest.remove_prefix(end);
            if (rest.substr(0, 9) == "<![CDATA[") {
                rest.remove_prefix(9);
                const std::string_view raw = rest.substr(0, rest.find("]]>"));
                text += raw;
                if (!skipPast("]]>")) return false;
            } else if (rest.substr(0, 4) == "<!--") {
                if (!skipPast("-->")) return false;
            } else {
                Tag tag;
                return nextTag(tag) && tag.closing && tag.name == name;
            }
        }
    }

    static void appendUnescaped(std::string_view raw, std::string& text) {
        while (!raw.empty()) {
            const size_t start = std::min(raw.find('&'), raw.size());
            text += raw.substr(0, start);
            raw.remove_prefix(start);
            if (raw.empty()) return;
            const size_t end = raw.substr(0, 10).find(';');  // no entity is longer
            if (end == raw.npos || !appendEntity(raw.substr(1, end - 1), text)) {
                text += '&';  // not an entity: as it stands
                raw.remove_prefix(1);
            } else {
                raw.remove_prefix(end + 1);
            }
        }
    }

    static bool appendEntity(std::string_view name, std::string& text) {
        static constexpr std::pair<std::string_view, char> known[] = {
            {"lt", '<'}, {"gt", '>'}, {"amp", '&'}, {"quot", '"'}, {"apos", '\''}};
        for (const auto& [entity, character] : known) {
            if (name == entity) {
                text += character;
                return true;
            }
        }
        if (name.size() < 2 || name[0] != '#') return false;
        const bool hex = name[1] == 'x';
        name.remove_prefix(hex ? 2 : 1);
        uint32_t code = 0;
        const auto result = std::from_chars(name.data(), name.data() + name.size(), code, hex ? 16 : 10);
        if (result.ec != std::errc() || result.ptr != name.data() + name.size()) return false;
        if (code == 0 || code > 0x10FFFF || (code >= 0xD800 && code < 0xE000)) return false;
        if (code < 0x80) {
            text += static_cast<char>(code);
            return true;
        }
        const int more = code < 0x800 ? 1 : code < 0x10000 ? 2 : 3;  // bytes after the first
        constexpr uint32_t first[] = {0, 0xC0, 0xE0, 0xF0};
        text += static_cast<char>(first[more] | (code >> (6 * more)));
        for (int i = more - 1; i >= 0; --i) text += static_cast<char>(0x80 | ((code >> (6 * i)) & 0x3F));
        return true;
    }

    std::string_view rest;
};

// The numbers of a text that has the form of the pattern, where each # stands for one.
template <size_t n>
bool matches(std::string_view text, std::string_view pattern, float (&numbers)[n]) {
    size_t count = 0;
    for (const char expected : pattern) {
        text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
        if (text.empty()) return false;
        if (expected == '#') {
            const char* end = text.data();
            numbers[count++] = static_cast<float>(numberFrom(text, &end));
            if (end == text.data()) return false;
            text.remove_prefix(static_cast<size_t>(end - text.data()));
        } else {
            if (text.front() != expected) return false;
            text.remove_prefix(1);
        }
    }
    return true;
}

}  // namespace

ValueMap parsePropertyList(const std::string& xml) { return PropertyListReader(xml).read(); }

Vec2 pointFromString(const std::string& text) {
    float numbers[2];
    return matches(text, "{#,#}", numbers) ? Vec2(numbers[0], numbers[1]) : Vec2();
}

Size sizeFromString(const std::string& text) {
    const Vec2 point = pointFromString(text);
    return {point.x, point.y};
}

Rect rectFromString(const std::string& text) {
    float numbers[4];
    return matches(text, "{{#,#},{#,#}}", numbers) ? Rect(numbers[0], numbers[1], numbers[2], numbers[3]) : Rect();
}

}  // namespace engine
