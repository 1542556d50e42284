#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <type_traits>
#include <variant>
#include <vector>

// What players send each other: texts, numbers, and tables of them.
namespace ExitGames::Common {

// A text of wide characters. Names of players and rooms travel as such.
class JString {
public:
    JString(const char* bytes = "");  // each byte becomes one character, 0 to 255
    JString(const std::string& bytes);
    JString(std::wstring text);

    size_t length() const { return text.size(); }
    const std::wstring& wide() const { return text; }

    bool operator==(const JString& other) const { return text == other.text; }
    bool operator!=(const JString& other) const { return text != other.text; }
    bool operator<(const JString& other) const { return text < other.text; }

private:
    std::wstring text;
};

class Hashtable;

// One value of a table. It never changes once made, so copies may share what they hold.
class Object {
public:
    // The codes by which values travel.
    enum Type : uint8_t {
        EMPTY = 0,
        BOOL = 1,
        STRING = 2,
        TABLE = 3,
        ARRAY = 4,
        BYTE = 0x62,
        FLOAT = 0x66,
        INTEGER = 0x69
    };
    using Array = std::vector<Object>;

    Object() = default;  // empty
    // From exactly one of the types below: a pointer never turns into true, nor an int into a float.
    template <class T, class = std::enable_if_t<std::is_same_v<T, int32_t> || std::is_same_v<T, float> ||
                                                std::is_same_v<T, uint8_t> || std::is_same_v<T, bool>>>
    Object(T value) : value(value) {}
    Object(JString text) : value(std::move(text)) {}
    Object(Hashtable table);
    Object(Array items) : value(std::make_shared<const Array>(std::move(items))) {}

    uint8_t getType() const;        // of an array: that of its first item
    uint8_t getDimensions() const;  // 0: a single value; 1: an array

    // The value, when it is a single one of exactly this type: int32_t, float, uint8_t, bool, JString or Hashtable.
    template <class T>
    const T* get() const {
        if constexpr (std::is_same_v<T, Hashtable>) {
            const auto* table = std::get_if<std::shared_ptr<const Hashtable>>(&value);
            return table ? table->get() : nullptr;
        } else {
            return std::get_if<T>(&value);
        }
    }
    const Array* getArray() const;

private:
    std::variant<std::monostate, int32_t, float, uint8_t, bool, JString, std::shared_ptr<const Hashtable>,
                 std::shared_ptr<const Array>>
        value;
};

// Values by key. A key is a byte or a text; the empty text is a key like any other.
class Hashtable {
public:
    void put(uint8_t key, Object value) { byByte[key] = std::move(value); }  // replaces what was there
    void put(const JString& key, Object value) { byText[key] = std::move(value); }
    void put(const Hashtable& other);  // all of its entries

    const Object* find(uint8_t key) const;  // null when absent
    const Object* find(const JString& key) const;
    bool contains(uint8_t key) const { return find(key); }
    bool contains(const JString& key) const { return find(key); }

    size_t size() const { return byByte.size() + byText.size(); }
    const std::map<uint8_t, Object>& entriesByByte() const { return byByte; }
    const std::map<JString, Object>& entriesByText() const { return byText; }

private:
    std::map<uint8_t, Object> byByte;
    std::map<JString, Object> byText;
};

enum DebugLevel { DEBUG_ERRORS = 1, DEBUG_WARNINGS = 2 };

// Hears diagnostic texts.
struct BaseListener {
    virtual ~BaseListener();  // no text comes after it
    virtual void debugReturn(int level, const JString& text) = 0;
};

// Diagnostic texts of what belongs to no single client: the links.
class Base {
public:
    static void setListener(BaseListener* listenerOrNull);
    static void setDebugOutputLevel(int highest);

    static void report(int level, const JString& text);

private:
    friend struct BaseListener;
    static BaseListener* listener;
    static int debugLevel;  // 0: nothing is reported
};

}  // namespace ExitGames::Common
