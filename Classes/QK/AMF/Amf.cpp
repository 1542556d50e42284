/*
 * Stores one dynamic value in a small slot: numbers and short texts inside it, longer texts,
 * arrays and bytes on the heap, where a negative room marks them as owned. Content is reached
 * through plain(), which finds it either in the slot or in the Holder that holder() moved it to.
 * Assignments build the new content first and swap it into the old place, so a Holder and its
 * missing element outlast the change. Lookups through array() first convert another type to an
 * empty array; those through arrayOrNull() leave it alone.
 */
#include "QK/AMF/Amf.h"

#include <algorithm>
#include <charconv>
#include <clocale>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <sstream>

#include "QK/AMF/AmfArray.h"
#include "QK/Debug/QKLog.h"

// Where a value moves when it first hands out its undefined element, which must live as long as the value does,
// whatever becomes of its content.
struct Amf::Holder {
    Amf value;
    // One per value, shared by all its misses.
    Amf missing;
    // Last given to sort(); neither a copy nor a move of the value takes it along.
    Comparator less = nullptr;
};

namespace {

// Casting NaN or a double outside the range of int is undefined, so these are caught first: 3e9
// gives 2147483647, while -2.7 is simply cut to -2.
int clampToInt(double value) {
    if (std::isnan(value)) return 0;
    if (value >= std::numeric_limits<int>::max()) return std::numeric_limits<int>::max();
    if (value <= std::numeric_limits<int>::min()) return std::numeric_limits<int>::min();
    return static_cast<int>(value);
}

bool isSpace(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

// As a stream reads an int: blanks, a sign, digits up to the first other character; clamped to the nearest limit.
int textToInt(const char* text) {
    while (isSpace(*text)) ++text;
    const bool negative = *text == '-';
    if (*text == '-' || *text == '+') ++text;
    int64_t result = 0;
    for (; *text >= '0' && *text <= '9'; ++text) {
        // Clamping at every digit keeps the next multiplication within 64 bits, however long the
        // text. The bound is 2^31, which a negative number may reach.
        result = std::min<int64_t>(result * 10 + (*text - '0'), int64_t(1) << 31);
    }
    if (negative) result = -result;
    // A positive number must stop one lower: "9999999999" gives 2147483647, "-9999999999" gives
    // -2147483648.
    return static_cast<int>(std::min<int64_t>(result, std::numeric_limits<int>::max()));
}

// The process locale may write numbers with a comma.
double textToDouble(const char* text) {
    static const locale_t classic = newlocale(LC_ALL_MASK, "C", nullptr);
    return strtod_l(text, nullptr, classic);
}

std::string fixedPoint(double value, int decimals) {
    // The largest double has 309 digits before the point; with sign and point that leaves room for
    // 17 decimals.
    char text[std::numeric_limits<double>::max_exponent10 + 20];
    // to_chars() ignores the locale and writes no closing zero, so ptr marks the end.
    return {text, std::to_chars(std::begin(text), std::end(text), value, std::chars_format::fixed, decimals).ptr};
}

}  // namespace

Amf::Amf(Type type) : _slot{} {
    _slot.kind = static_cast<int8_t>(type >= Undefined && type <= ByteArray ? int(type) : OtherType);
    if (type == String) {
        // All 14 bytes free means an empty text; a room of 0 would make it 14 bytes long.
        _slot.room = kInlineText;
    } else if (type == Array) {
        hold(Array, AmfArray::create(nullptr));
    } else if (type == ByteArray) {
        hold(ByteArray, new Bytes());
    } else if (_slot.kind == OtherType) {
        _slot.integer = type;
    }
}

Amf::Amf(const Amf& other) : _slot(other.plain()._slot) {
    // What lies within the slot came over with its bytes. Content on the heap still belongs to the
    // other value at this point and needs a copy of its own.
    if (_slot.room >= 0) return;
    if (_slot.kind == String) {
        setText(static_cast<const char*>(_slot.heap), _slot.length);
    } else if (_slot.kind == Array) {
        _slot.heap = static_cast<const AmfArray*>(_slot.heap)->copy();
    } else {
        _slot.heap = new Bytes(*static_cast<const Bytes*>(_slot.heap));
    }
}

Amf::Amf(const std::string& text) : _slot{} { setText(text.data(), text.size()); }
Amf::Amf(const char* text) : _slot{} { setText(text, strlen(text)); }
Amf::Amf(const char* text, unsigned length) : _slot{} { setText(text, length); }

Amf::Amf(const std::map<std::string, Amf>& entries) : Amf(Array) { assign(entries); }
Amf::Amf(const std::vector<Amf>& elements) : Amf(Array) { assign(elements); }
Amf::Amf(const std::list<Amf>& elements) : Amf(Array) { assign(elements); }

Amf::Amf(const Bytes& bytes) : _slot{} { hold(ByteArray, new Bytes(bytes)); }

void Amf::release() {
    if (_slot.kind == String) {
        delete[] static_cast<char*>(_slot.heap);
    } else if (_slot.kind == Array) {
        static_cast<AmfArray*>(_slot.heap)->destroy();
    } else if (_slot.kind == ByteArray) {
        delete static_cast<Bytes*>(_slot.heap);
    } else {
        // A Missed value: deleting its Holder destroys both the content and the missing element.
        delete static_cast<Holder*>(_slot.heap);
    }
}

void Amf::setText(const char* text, size_t length) {
    char* target = reinterpret_cast<char*>(&_slot);
    if (length > kInlineText) {
        target = new char[length + 1];
        _slot.heap = target;
        _slot.length = length;
    }
    memcpy(target, text, length);
    target[length] = 0;
    // The room doubles as the length: "abc" leaves 11, and textLength() returns 14 - 11 = 3. At 14
    // bytes it is 0 and closes the text.
    _slot.room = length > kInlineText ? -1 : kInlineText - static_cast<int>(length);
    _slot.kind = String;
}

// Assignment makes the new content first: it may come from inside the old one.

Amf& Amf::operator=(const Amf& other) {
    if (this == &other) return *this;
    Amf fresh(other);
    // Swapping at plain() leaves a Holder where it is, so references from undefined() stay good.
    // The old content goes with fresh.
    swap(plain(), fresh);
    return *this;
}

Amf& Amf::operator=(bool value) {
    Amf fresh(value);
    swap(plain(), fresh);
    return *this;
}

Amf& Amf::operator=(int value) {
    Amf fresh(value);
    swap(plain(), fresh);
    return *this;
}

Amf& Amf::operator=(double value) {
    Amf fresh(value);
    swap(plain(), fresh);
    return *this;
}

Amf& Amf::operator=(const std::string& text) {
    Amf fresh(text);
    swap(plain(), fresh);
    return *this;
}

Amf& Amf::operator=(const char* text) {
    Amf fresh(text);
    swap(plain(), fresh);
    return *this;
}

Amf& Amf::operator=(const Bytes& bytes) {
    Bytes fresh(bytes);
    byteArray().swap(fresh);
    return *this;
}

Amf& Amf::operator+=(int value) {
    setType(Integer);
    Slot& slot = plain()._slot;
    // Unsigned arithmetic wraps around, where a signed overflow would be undefined: 2147483647 + 1
    // gives -2147483648.
    slot.integer = static_cast<int32_t>(static_cast<uint32_t>(slot.integer) + static_cast<uint32_t>(value));
    return *this;
}

Amf& Amf::operator-=(int value) {
    setType(Integer);
    Slot& slot = plain()._slot;
    slot.integer = static_cast<int32_t>(static_cast<uint32_t>(slot.integer) - static_cast<uint32_t>(value));
    return *this;
}

Amf::Type Amf::rareType() const { return _slot.kind == Missed ? held().type() : Type(_slot.integer); }

// A change of type drops the content and leaves the default of the new type, such as 0 or an empty
// text. It is const because reading through array() may need it.
void Amf::setType(Type type) const {
    if (this->type() == type) return;
    Amf fresh(type);
    swap(plain(), fresh);
}

// Assigning the map replaces the named part only, so the list given to the base stays.
Amf::Val::Val(const Array& array) : Amf(array.vec) { assign(array.assoc); }

Amf::Val Amf::val() const {
    Val result;
    static_cast<Amf&>(result) = *this;
    return result;
}

void Amf::val(const Val& other) {
    const Type ours = type();
    const Type theirs = other.type();
    // Both types keep their payload in number, so either takes the other's and keeps its own type:
    // a Date given Val(1e12) is still a Date. An integer given to it is ignored.
    const bool number = ours == Date || ours == Double;
    if (number && (theirs == Date || theirs == Double)) {
        plain()._slot.number = other.plain()._slot.number;
    } else if (ours == theirs) {
        *this = static_cast<const Amf&>(other);
    }
}

bool Amf::empty() const {
    switch (type()) {
        case String:
            return plain().textLength() == 0;
        case Array:
            return indexedSize() == 0 && assocSize() == 0;
        case ByteArray:
            return byteArray().empty();
        default:
            return true;
    }
}

void Amf::clear() {
    if (type() == Array) {
        array().clear();
        array().vec.clear();
    } else if (type() == ByteArray) {
        byteArray().clear();
    } else if (_slot.kind != OtherType) {
        // Back to the default of the type, 0 for an integer. A number that is not a marker is left
        // out above, because there the number is the type.
        Amf fresh(type());
        swap(plain(), fresh);
    }
}

Amf& Amf::held() const { return static_cast<Holder*>(_slot.heap)->value; }

// Only the slot moves, so content on the heap keeps its address. A short text lies in the slot
// itself and moves along, which makes earlier pointers to it stale.
Amf::Holder& Amf::holder() const {
    if (_slot.kind != Missed) {
        auto* holder = new Holder();
        std::swap(holder->value._slot, _slot);
        _slot.heap = holder;
        _slot.room = -1;
        _slot.kind = Missed;
    }
    return *static_cast<Holder*>(_slot.heap);
}

Amf& Amf::undefined() const {
    Amf& missing = holder().missing;
    // A caller may have written to the element after an earlier miss. This wipes it, also for
    // those who still hold a reference to it.
    missing.setType(Undefined);
    return missing;
}

// The result lies on the heap, so it stays good when holder() moves the slot later, but not when
// the value changes its type.
AmfArray& Amf::array() const {
    setType(Array);
    return *static_cast<AmfArray*>(plain()._slot.heap);
}

const AmfArray* Amf::arrayOrNull() const {
    const Slot& slot = plain()._slot;
    return slot.kind == Array ? static_cast<const AmfArray*>(slot.heap) : nullptr;
}

Amf& Amf::operator[](const std::string& key) { return array().insert(key); }

const Amf& Amf::operator[](const std::string& key) const {
    const AmfEntry* entry = array().find(key);
    // A miss adds no element, unlike the form that is not const.
    return entry ? entry->second : undefined();
}

const Amf* Amf::find(const std::string& key) const {
    const AmfArray* array = arrayOrNull();
    const AmfEntry* entry = array ? array->find(key) : nullptr;
    return entry ? &entry->second : nullptr;
}

const Amf& Amf::at(const std::string& key) const {
    // An empty name counts as missing here even when the array has such an element; isSet() would
    // find it.
    const Amf* element = key.empty() ? nullptr : find(key);
    return element ? *element : undefined();
}

void Amf::unset(const std::string& key) { array().erase(key); }

// The default is for a missing element only. One that is there gets converted, so "abc" or null
// gives 0 and not def.
int Amf::getInt(const std::string& key, int def) const {
    const Amf* element = find(key);
    return element ? element->intValue() : def;
}

long Amf::getLong(const std::string& key, long def) const {
    const Amf* element = find(key);
    return element ? element->longValue() : def;
}

double Amf::getDouble(const std::string& key, double def) const {
    const Amf* element = find(key);
    return element ? element->doubleValue() : def;
}

std::string Amf::getString(const std::string& key, const std::string& def) const {
    const Amf* element = find(key);
    return element ? element->toStr() : def;
}

Amf::iterator Amf::begin() {
    AmfArray& array = this->array();
    return {&array, array.size() > 0 ? &array.entry(0) : nullptr, 0};
}

// The end is a null entry. Iterators compare entries alone, so the index does not matter.
Amf::iterator Amf::end() { return {&array(), nullptr, 0}; }
Amf::const_iterator Amf::begin() const { return const_cast<Amf&>(*this).begin(); }
Amf::const_iterator Amf::end() const { return const_cast<Amf&>(*this).end(); }

AmfEntry* Amf::next(AmfArray* array, AmfEntry* entry, uint32_t& index) { return array->next(entry, index); }

Amf& Amf::operator[](int index) {
    std::vector<Amf>& elements = array().vec;
    // An index past the end does not grow the list: with three elements, a write to [3] lands in
    // the missing element and the list stays as it was.
    return index >= 0 && static_cast<size_t>(index) < elements.size() ? elements[index] : undefined();
}

const Amf& Amf::operator[](int index) const { return const_cast<Amf&>(*this)[index]; }

Amf& Amf::add(const Amf& value) {
    // The value may be an element of this list, which push_back() may move, or this value itself,
    // which array() may convert.
    Amf copy(value);
    std::vector<Amf>& elements = array().vec;
    elements.push_back(std::move(copy));
    return elements.back();
}

Amf& Amf::add() { return add(Amf()); }

Amf& Amf::addAtFront(const Amf& value) {
    add(value);
    std::vector<Amf>& elements = array().vec;
    // Brings the new last element to the front and keeps the order of the others: a, b, v becomes
    // v, a, b.
    std::rotate(elements.begin(), elements.end() - 1, elements.end());
    return elements.front();
}

void Amf::resize(int count, const Amf& fill) {
    // The fill may lie in the list that is about to be resized.
    const Amf copy(fill);
    array().vec.resize(count, copy);
}

void Amf::unset(int index) { unset(index, index + 1); }

void Amf::unset(int from, int to) {
    std::vector<Amf>& elements = array().vec;
    // Moves the doomed elements to the end, where resize() cuts them off: unset(1, 3) turns a, b,
    // c, d into a, d, b, c and then a, d. Needs 0 <= from <= to <= size.
    std::rotate(elements.begin() + from, elements.begin() + to, elements.end());
    elements.resize(elements.size() - (to - from));
}

void Amf::assign(const std::vector<Amf>& elements) {
    std::vector<Amf> copy(elements);
    array().vec.swap(copy);
}

void Amf::assign(const std::list<Amf>& elements) { assign(std::vector<Amf>(elements.begin(), elements.end())); }

void Amf::assign(const std::map<std::string, Amf>& entries) {
    AmfArray& array = this->array();
    array.clear();
    // The map has the same order of names, so each insertion goes to the end and shifts nothing.
    // Elements by index stay.
    for (const auto& entry : entries) array.insert(entry.first) = entry.second;
}

const std::vector<Amf>& Amf::vecValue() const { return array().vec; }

void Amf::sort(Comparator less) {
    holder().less = less;

    // Sorting pointers spares deep copies.
    std::vector<Amf>& elements = array().vec;
    std::vector<Amf*> order;
    order.reserve(elements.size());
    for (Amf& element : elements) order.push_back(&element);
    // The function must return false for equal elements, as std::sort() demands; the order among
    // equals is not fixed.
    std::sort(order.begin(), order.end(), [less](const Amf* a, const Amf* b) { return less(*a, *b); });
    std::vector<Amf> sorted;
    sorted.reserve(elements.size());
    // Takes the content and leaves an undefined element behind, which the swap below fills again
    // in its place.
    for (Amf* element : order) sorted.push_back(std::move(*element));
    std::swap_ranges(elements.begin(), elements.end(), sorted.begin());
}

// Needs an earlier sort() on this same value; until then the function is null.
bool Amf::comporator(const Amf& a, const Amf& b) const { return holder().less(a, b); }

// With two elements by index and five by name this is 2, not 7.
int Amf::size() const { return indexedSize() > 0 ? indexedSize() : assocSize(); }

int Amf::indexedSize() const {
    const AmfArray* array = arrayOrNull();
    return array ? static_cast<int>(array->vec.size()) : 0;
}

int Amf::assocSize() const {
    const AmfArray* array = arrayOrNull();
    return array ? static_cast<int>(array->size()) : 0;
}

int Amf::strLen() const { return isString() ? static_cast<int>(plain().textLength()) : 0; }

int Amf::intValue() const {
    switch (type()) {
        case True:
            return 1;
        case Integer:
            return plain()._slot.integer;
        case Double:
            return clampToInt(plain()._slot.number);
        case String:
            return textToInt(plain().text());
        default:
            return 0;
    }
}

long Amf::longValue() const { return intValue(); }

double Amf::doubleValue() const {
    switch (type()) {
        case Integer:
            return plain()._slot.integer;
        case Double:
            return plain()._slot.number;
        case String:
            return textToDouble(plain().text());
        default:
            return 0.0;
    }
}

std::string Amf::toStr() const {
    switch (type()) {
        case False:
            return "0";
        case True:
            return "1";
        case Integer:
            return std::to_string(plain()._slot.integer);
        case Double:
            // Always six decimals: 1.5 gives "1.500000".
            return fixedPoint(plain()._slot.number, 6);
        case String:
            // Passing the length keeps zero bytes within the text.
            return {plain().text(), plain().textLength()};
        default:
            return {};
    }
}

const char* Amf::getConstCharWithoutConversion() const { return isString() ? plain().text() : ""; }

Amf::Bytes& Amf::byteArray() {
    setType(ByteArray);
    return *static_cast<Bytes*>(plain()._slot.heap);
}

const Amf::Bytes& Amf::byteArray() const { return const_cast<Amf&>(*this).byteArray(); }

void Amf::merge(const Amf& other) {
    if (!isArray()) {
        *this = other;
        return;
    }
    if (!other.isArray()) return;
    Amf source(other);  // which may lie in this array
    AmfArray& ours = array();
    AmfArray& theirs = source.array();
    // Lists are joined without a look for duplicates: 1, 2 and 2 give 1, 2, 2.
    for (Amf& element : theirs.vec) ours.vec.push_back(std::move(element));
    for (uint32_t i = 0; i < theirs.size(); ++i) {
        AmfEntry& entry = theirs.entry(i);
        // The new element is undefined, and swapping gives it the content without another deep
        // copy.
        if (!ours.find(entry.first)) swap(ours.insert(entry.first), entry.second);
    }
}

// Resembles JSON but is not meant to be parsed: texts are not escaped, and a byte array prints
// nothing. Doubles get four decimals, so 1.5 shows as 1.5000.
void Amf::render(int indent, std::ostringstream& out) const {
    switch (type()) {
        case False:
            out << "false";
            return;
        case True:
            out << "true";
            return;
        case Integer:
            out << toStr();
            return;
        case Double:
            out << fixedPoint(doubleValue(), 4);
            return;
        case String:
            out << '"' << toStr() << '"';
            return;
        case Date:
            // Cutting -0.3 gives -0.0, and adding 0.0 turns that into plain 0.0.
            out << fixedPoint(std::trunc(plain()._slot.number) + 0.0, 0);
            return;  // "0", never "-0"
        case ByteArray:
            return;
        case Array:
            break;
        default:
            out << "null";
            return;
    }
    // An array with both parts prints its named elements first, yet gets the brackets of a list.
    const bool list = indexedSize() > 0;
    const char* separator = "";
    out << (list ? " [\n" : " {\n");
    for (const AmfEntry& entry : *this) {
        out << separator;
        insertTabs(indent + 4, out);
        out << '"' << entry.first << "\":";
        entry.second.render(indent + 4, out);
        separator = ", \n";
    }
    insertTabs(indent + 4, out);
    separator = "";
    for (const Amf& element : vecValue()) {
        out << separator;
        element.render(indent + 4, out);
        separator = ", ";
    }
    out << '\n';
    insertTabs(indent, out);
    out << (list ? " ]" : " }");
}

std::string Amf::dump() const {
    std::ostringstream out;
    render(0, out);
    return out.str();
}

std::ostream& operator<<(std::ostream& out, const Amf& value) { return out << value.dump(); }

void insertTabs(int count, std::ostringstream& out) {
    for (; count > 0; --count) out << ' ';
}
