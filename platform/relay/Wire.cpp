/*
 * Turns values into the bytes of a frame and back. Each value starts with its type code, numbers
 * take four bytes with the highest first, and tables and arrays give their count before their
 * entries, nested by recursion. Neither side throws: a broken limit or malformed input clears a
 * flag that stays cleared, so callers can chain calls and check isSound() or isComplete() once at
 * the end.
 */
#include "relay/Wire.h"

#include <cstring>

namespace relay {

Writer& Writer::byte(uint8_t value) {
    bytes.push_back(value);
    return *this;
}

Writer& Writer::number(int32_t value) {
    // 258 goes out as 0, 0, 1, 2.
    for (int shift = 24; shift >= 0; shift -= 8) bytes.push_back(uint8_t(uint32_t(value) >> shift));
    return *this;
}

Writer& Writer::text(const JString& text) {
    if (text.length() > MAX_TEXT) {
        sound = false;
        return *this;
    }
    number(int32_t(text.length()));
    // Four bytes for each character, after four for the length: "Hi" takes 12.
    for (wchar_t character : text.wide()) number(int32_t(character));
    return *this;
}

Writer& Writer::value(const Object& value) {
    if (const auto* integer = value.get<int32_t>()) return byte(Object::INTEGER).number(*integer);
    if (const auto* real = value.get<float>()) {
        int32_t bits;
        std::memcpy(&bits, real, sizeof bits);
        return byte(Object::FLOAT).number(bits);
    }
    if (const auto* single = value.get<uint8_t>()) return byte(Object::BYTE).byte(*single);
    if (const auto* flag = value.get<bool>()) return byte(Object::BOOL).byte(*flag);
    if (const auto* string = value.get<JString>()) return byte(Object::STRING).text(*string);

    const auto* table = value.get<Hashtable>();
    const auto* array = value.getArray();
    if (!table && !array) return byte(Object::EMPTY);

    const size_t size = table ? table->size() : array->size();
    // At most 128 entries, so the count fits into one byte. Nesting is checked before it is
    // raised, which allows four levels, as Reader::count() does by checking after.
    if (size > MAX_ENTRIES || nesting == MAX_NESTING) {
        sound = false;
        return *this;
    }
    ++nesting;
    if (table) {
        byte(Object::TABLE).byte(uint8_t(size));
        // A table with the integer 7 under key 5 becomes nine bytes: 3, 1, 0x62, 5, 0x69, 0, 0, 0,
        // 7.
        for (const auto& [key, item] : table->entriesByByte()) byte(Object::BYTE).byte(key).value(item);
        for (const auto& [key, item] : table->entriesByText()) byte(Object::STRING).text(key).value(item);
    } else {
        byte(Object::ARRAY).byte(uint8_t(size));
        for (const Object& item : *array) this->value(item);
    }
    --nesting;
    return *this;
}

bool Reader::has(size_t count) {
    // Compares with the bytes that are left instead of moving the pointer, which must not pass the
    // end. Once false, sound never turns true again.
    sound = sound && size_t(end - at) >= count;
    return sound;
}

uint8_t Reader::byte() { return has(1) ? *at++ : 0; }

int32_t Reader::number() {
    // All or nothing: with three bytes left it takes none of them and gives 0.
    if (!has(4)) return 0;
    uint32_t value = 0;
    for (int i = 0; i < 4; ++i) value = value << 8 | *at++;
    return int32_t(value);
}

JString Reader::text() {
    // Unsigned, so a negative length turns into a huge one and fails the limit. The check comes
    // before the string is allocated, so a false length costs no memory.
    const auto length = uint32_t(number());
    if (length > MAX_TEXT) sound = false;
    if (!has(size_t(length) * 4)) return {};
    std::wstring text(length, L'\0');
    for (wchar_t& character : text) character = wchar_t(number());
    return text;
}

size_t Reader::count() {
    const size_t count = byte();
    if (count > MAX_ENTRIES || nesting > MAX_NESTING) sound = false;
    // 0 after a fault, so the loops in value() don't start.
    return sound ? count : 0;
}

Object Reader::value() {
    const uint8_t type = byte();
    if (!sound) return {};
    switch (type) {
        case Object::EMPTY:
            return {};
        case Object::INTEGER:
            return number();
        case Object::FLOAT: {
            const int32_t bits = number();
            float real;
            std::memcpy(&real, &bits, sizeof real);
            return real;
        }
        case Object::BYTE:
            return byte();
        case Object::BOOL:
            return byte() != 0;
        case Object::STRING:
            return text();
        case Object::TABLE: {
            ++nesting;
            Hashtable table;
            for (size_t left = count(); left > 0 && sound; --left) {
                const uint8_t keyType = byte();
                if (keyType == Object::BYTE) {
                    // The key is read in a statement of its own, because the order in which the
                    // arguments of put() are evaluated isn't fixed. If a key comes twice, the
                    // later value stays.
                    const uint8_t key = byte();
                    table.put(key, value());
                } else if (keyType == Object::STRING) {
                    const JString key = text();
                    table.put(key, value());
                } else {
                    sound = false;
                }
            }
            --nesting;
            return table;
        }
        case Object::ARRAY: {
            ++nesting;
            Object::Array items;
            for (size_t left = count(); left > 0 && sound; --left) items.push_back(value());
            --nesting;
            return items;
        }
        default:
            sound = false;
            return {};
    }
}

Hashtable Reader::table() {
    const Object read = value();
    if (const auto* table = read.get<Hashtable>()) return *table;
    // A sound value of another type is a fault here too, so the caller can tell it from an empty
    // table.
    sound = false;
    return {};
}

}  // namespace relay
