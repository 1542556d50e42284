/*
 * Implements the values that players exchange, the tables that hold them, and the channel for
 * diagnostic texts. Tables and arrays sit behind shared pointers to const, so copying an Object
 * doesn't copy its contents.
 */
#include "relay/Values.h"

namespace ExitGames::Common {

JString::JString(const char* bytes) : JString(std::string(bytes)) {}

JString::JString(const std::string& bytes) {
    text.reserve(bytes.size());
    // Goes through uint8_t because char may be signed: byte 0xE9 must become character 233, not a
    // negative number.
    for (char byte : bytes) text.push_back(wchar_t(uint8_t(byte)));
}

JString::JString(std::wstring text) : text(std::move(text)) {}

Object::Object(Hashtable table) : value(std::make_shared<const Hashtable>(std::move(table))) {}

uint8_t Object::getType() const {
    if (const Array* items = getArray()) return items->empty() ? uint8_t(EMPTY) : items->front().getType();
    // Follows the order of the variant's alternatives, so the two must change together: a float
    // has index 2 and gives FLOAT. Arrays, at index 7, have returned above.
    constexpr Type types[] = {EMPTY, INTEGER, FLOAT, BYTE, BOOL, STRING, TABLE};
    return types[value.index()];
}

uint8_t Object::getDimensions() const { return getArray() ? 1 : 0; }

const Object::Array* Object::getArray() const {
    const auto* items = std::get_if<std::shared_ptr<const Array>>(&value);
    return items ? items->get() : nullptr;
}

// Where both tables have a key, the value from other wins; keys only this one has stay.
void Hashtable::put(const Hashtable& other) {
    for (const auto& [key, value] : other.byByte) byByte[key] = value;
    for (const auto& [key, value] : other.byText) byText[key] = value;
}

const Object* Hashtable::find(uint8_t key) const {
    const auto found = byByte.find(key);
    return found == byByte.end() ? nullptr : &found->second;
}

const Object* Hashtable::find(const JString& key) const {
    const auto found = byText.find(key);
    return found == byText.end() ? nullptr : &found->second;
}

BaseListener* Base::listener = nullptr;
int Base::debugLevel = 0;

BaseListener::~BaseListener() {
    // Clears the pointer only if it is this listener's, so that destroying an old one doesn't
    // silence its successor.
    if (Base::listener == this) Base::listener = nullptr;
}

void Base::setListener(BaseListener* listenerOrNull) { listener = listenerOrNull; }

void Base::setDebugOutputLevel(int highest) { debugLevel = highest; }

void Base::report(int level, const JString& text) {
    // Lower levels are more urgent: at debug level 2 both errors and warnings pass, at 1 only
    // errors.
    if (listener && level <= debugLevel) listener->debugReturn(level, text);
}

}  // namespace ExitGames::Common
