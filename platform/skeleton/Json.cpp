#include "skeleton/Json.h"

#include <charconv>
#include <cmath>
#include <cstdint>
#include <cstring>

namespace skeleton {

// Reads from a text that ends in a zero byte, so looking one byte ahead is always safe.
class JsonParser {
public:
    explicit JsonParser(const std::string& text) : begin(text.c_str()), at(begin), end(begin + text.size()) {}

    Json whole() {
        Json json = value(0);
        skipBlanks();
        if (at != end) fail("the end");
        return json;
    }

private:
    static constexpr int DEEPEST = 64;

    [[noreturn]] void fail(const char* expected) const {
        throw Broken{std::string("expected ") + expected + " at byte " + std::to_string(at - begin)};
    }
    void skipBlanks() {
        while (*at == ' ' || *at == '\t' || *at == '\n' || *at == '\r') at++;
    }
    bool accept(char wanted) {
        skipBlanks();
        if (*at != wanted) return false;
        at++;
        return true;
    }
    bool acceptWord(const char* word) {
        const size_t length = std::strlen(word);
        if (std::strncmp(at, word, length) != 0) return false;
        at += length;
        return true;
    }

    Json value(int depth) {
        if (depth > DEEPEST) fail("less nesting");
        Json json;
        if (accept('{')) {
            json.kind = Json::object;
            if (accept('}')) return json;
            do {
                if (!accept('"')) fail("a name");
                json.itemNames.push_back(text());
                if (!accept(':')) fail("a colon");
                json.items.push_back(value(depth + 1));
            } while (accept(','));
            if (!accept('}')) fail("a comma or a closing brace");
        } else if (accept('[')) {
            json.kind = Json::list;
            if (accept(']')) return json;
            do {
                json.items.push_back(value(depth + 1));
            } while (accept(','));
            if (!accept(']')) fail("a comma or a closing bracket");
        } else if (accept('"')) {
            json.kind = Json::textual;
            json.string = text();
        } else if (*at == '-' || (*at >= '0' && *at <= '9')) {
            json.kind = Json::numeric;
            const auto [stop, error] = std::from_chars(at, end, json.value);
            if (error != std::errc() || !std::isfinite(json.value)) fail("a number");
            at = stop;
        } else if (acceptWord("true") || acceptWord("false")) {
            json.kind = Json::boolean;
        } else if (!acceptWord("null")) {
            fail("a value");
        }
        return json;
    }

    // After the opening quotation mark.
    std::string text() {
        std::string result;
        while (*at != '"') {
            if (at == end || static_cast<uint8_t>(*at) < ' ') fail("a closing quotation mark");
            if (*at != '\\') {
                result += *at++;
                continue;
            }
            at++;
            static const char escapes[] = "\"\\/bfnrt", meanings[] = "\"\\/\b\f\n\r\t";
            if (*at == 'u') {
                at++;
                addCharacter(result, unit());
            } else if (const char* escape = *at ? std::strchr(escapes, *at) : nullptr) {
                result += meanings[escape - escapes];
                at++;
            } else {
                fail("an escape");
            }
        }
        at++;
        return result;
    }

    uint32_t unit() {
        uint32_t result = 0;
        const auto [stop, error] = std::from_chars(at, end - at < 4 ? end : at + 4, result, 16);
        if (error != std::errc() || stop != at + 4) fail("four hexadecimal digits");
        at = stop;
        return result;
    }

    void addCharacter(std::string& result, uint32_t character) {
        if (character >= 0xD800 && character < 0xDC00 && acceptWord("\\u")) {
            const uint32_t second = unit();
            const bool pair = second >= 0xDC00 && second < 0xE000;
            if (pair) character = 0x10000 + ((character & 0x3FF) << 10) + (second & 0x3FF);
        }
        if (character >= 0xD800 && character < 0xE000) character = 0xFFFD;  // half a pair
        const auto continued = [&](int shift) { result += static_cast<char>(0x80 | (character >> shift & 0x3F)); };
        if (character < 0x80) {
            result += static_cast<char>(character);
        } else if (character < 0x800) {
            result += static_cast<char>(0xC0 | character >> 6);
            continued(0);
        } else if (character < 0x10000) {
            result += static_cast<char>(0xE0 | character >> 12);
            continued(6);
            continued(0);
        } else {
            result += static_cast<char>(0xF0 | character >> 18);
            continued(12);
            continued(6);
            continued(0);
        }
    }

    const char* const begin;
    const char* at;
    const char* const end;
};

Json Json::parse(const std::string& text) { return JsonParser(text).whole(); }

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
        if (itemNames[i] == name) return &all[i];
    }
    return nullptr;
}

float Json::number(const std::string& name, float otherwise) const {
    const Json* found = find(name);
    return found ? found->asNumber() : otherwise;
}

std::string Json::text(const std::string& name, const std::string& otherwise) const {
    const Json* found = find(name);
    return found ? found->asText() : otherwise;
}

}  // namespace skeleton
