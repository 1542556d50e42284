#include "QK/AMF/Amf.h"

#include <sys/stat.h>
#include <zlib.h>

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <clocale>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <numeric>
#include <sstream>

#include "QK/AMF/AmfArray.h"
#include "QK/AMF/AmfCodec.h"
#include "QK/AMF/Strap.h"
#include "QK/Debug/QKLog.h"

// Where a value moves when it first hands out its undefined element, which must live as long as the value does,
// whatever becomes of its content.
struct Amf::Holder {
    Amf value;
    Amf missing;
    Comparator less = nullptr;
};

namespace {

constexpr int kMaxDepth = 512;  // of arrays in arrays: everything that walks a value recurses
constexpr uint32_t kMaxCopiedValues = 1 << 20;
constexpr uint32_t kMaxCopiedBytes = 1 << 27;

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
        result = std::min<int64_t>(result * 10 + (*text - '0'), int64_t(1) << 31);
    }
    if (negative) result = -result;
    return static_cast<int>(std::min<int64_t>(result, std::numeric_limits<int>::max()));
}

// The process locale may write numbers with a comma.
double textToDouble(const char* text) {
    static const locale_t classic = newlocale(LC_ALL_MASK, "C", nullptr);
    return strtod_l(text, nullptr, classic);
}

std::string fixedPoint(double value, int decimals) {
    char text[std::numeric_limits<double>::max_exponent10 + 20];
    return {text, std::to_chars(std::begin(text), std::end(text), value, std::chars_format::fixed, decimals).ptr};
}

}  // namespace

Amf::Amf(Type type) : _slot{} {
    _slot.kind = static_cast<int8_t>(type >= Undefined && type <= ByteArray ? int(type) : OtherType);
    if (type == String) {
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
    _slot.room = length > kInlineText ? -1 : kInlineText - static_cast<int>(length);
    _slot.kind = String;
}

// Assignment makes the new content first: it may come from inside the old one.

Amf& Amf::operator=(const Amf& other) {
    if (this == &other) return *this;
    Amf fresh(other);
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

void Amf::setType(Type type) const {
    if (this->type() == type) return;
    Amf fresh(type);
    swap(plain(), fresh);
}

Amf::Val::Val(const Array& array) : Amf(array.vec) { assign(array.assoc); }

Amf::Val Amf::val() const {
    Val result;
    static_cast<Amf&>(result) = *this;
    return result;
}

void Amf::val(const Val& other) {
    const Type ours = type();
    const Type theirs = other.type();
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
        Amf fresh(type());
        swap(plain(), fresh);
    }
}

Amf& Amf::held() const { return static_cast<Holder*>(_slot.heap)->value; }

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
    missing.setType(Undefined);
    return missing;
}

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
    return entry ? entry->second : undefined();
}

const Amf* Amf::find(const std::string& key) const {
    const AmfArray* array = arrayOrNull();
    const AmfEntry* entry = array ? array->find(key) : nullptr;
    return entry ? &entry->second : nullptr;
}

const Amf& Amf::at(const std::string& key) const {
    const Amf* element = key.empty() ? nullptr : find(key);
    return element ? *element : undefined();
}

void Amf::unset(const std::string& key) { array().erase(key); }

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

Amf::iterator Amf::end() { return {&array(), nullptr, 0}; }
Amf::const_iterator Amf::begin() const { return const_cast<Amf&>(*this).begin(); }
Amf::const_iterator Amf::end() const { return const_cast<Amf&>(*this).end(); }

AmfEntry* Amf::next(AmfArray* array, AmfEntry* entry, uint32_t& index) { return array->next(entry, index); }

Amf& Amf::operator[](int index) {
    std::vector<Amf>& elements = array().vec;
    return index >= 0 && static_cast<size_t>(index) < elements.size() ? elements[index] : undefined();
}

const Amf& Amf::operator[](int index) const { return const_cast<Amf&>(*this)[index]; }

Amf& Amf::add(const Amf& value) {
    Amf copy(value);
    std::vector<Amf>& elements = array().vec;
    elements.push_back(std::move(copy));
    return elements.back();
}

Amf& Amf::add() { return add(Amf()); }

Amf& Amf::addAtFront(const Amf& value) {
    add(value);
    std::vector<Amf>& elements = array().vec;
    std::rotate(elements.begin(), elements.end() - 1, elements.end());
    return elements.front();
}

void Amf::resize(int count, const Amf& fill) {
    const Amf copy(fill);
    array().vec.resize(count, copy);
}

void Amf::unset(int index) { unset(index, index + 1); }

void Amf::unset(int from, int to) {
    std::vector<Amf>& elements = array().vec;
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
    std::sort(order.begin(), order.end(), [less](const Amf* a, const Amf* b) { return less(*a, *b); });
    std::vector<Amf> sorted;
    sorted.reserve(elements.size());
    for (Amf* element : order) sorted.push_back(std::move(*element));
    std::swap_ranges(elements.begin(), elements.end(), sorted.begin());
}

bool Amf::comporator(const Amf& a, const Amf& b) const { return holder().less(a, b); }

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
            return fixedPoint(plain()._slot.number, 6);
        case String:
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
    for (Amf& element : theirs.vec) ours.vec.push_back(std::move(element));
    for (uint32_t i = 0; i < theirs.size(); ++i) {
        AmfEntry& entry = theirs.entry(i);
        if (!ours.find(entry.first)) swap(ours.insert(entry.first), entry.second);
    }
}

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

int Amf::encodeU29(int value, void* out) {
    const uint32_t bits = static_cast<uint32_t>(value) & 0x1FFFFFFF;
    auto* to = static_cast<unsigned char*>(out);
    if (bits < 0x80) {
        to[0] = bits;
        return 1;
    }
    if (bits < 0x4000) {
        to[0] = bits >> 7 | 0x80;
        to[1] = bits & 0x7F;
        return 2;
    }
    if (bits < 0x200000) {
        to[0] = bits >> 14 | 0x80;
        to[1] = (bits >> 7 & 0x7F) | 0x80;
        to[2] = bits & 0x7F;
        return 3;
    }
    to[0] = bits >> 22 | 0x80;
    to[1] = (bits >> 15 & 0x7F) | 0x80;
    to[2] = (bits >> 8 & 0x7F) | 0x80;
    to[3] = bits & 0xFF;
    return 4;
}

int Amf::encodeInt(int value, void* out) {
    auto* to = static_cast<unsigned char*>(out);
    for (int i = 0; i < 4; ++i) to[i] = static_cast<uint32_t>(value) >> (24 - 8 * i);
    return 4;
}

int Amf::encodeDouble(double value, void* out) {
    uint64_t bits;
    memcpy(&bits, &value, 8);
    auto* to = static_cast<unsigned char*>(out);
    for (int i = 0; i < 8; ++i) to[i] = bits >> (56 - 8 * i);
    return 8;
}

int Amf::encodeStr(const std::string& text, void* out) {
    auto* to = static_cast<char*>(out);
    const int header = encodeU29(static_cast<int>(text.size() << 1 | 1), to);
    memcpy(to + header, text.data(), text.size());
    return header + static_cast<int>(text.size());
}

int Amf::encodeChar(Strap& out, unsigned char value) {
    out.append(&value, 1);
    return 1;
}

int Amf::encodeU29(Strap& out, int value) {
    char bytes[4];
    const int length = encodeU29(value, bytes);
    out.append(bytes, length);
    return length;
}

int Amf::encodeDouble(Strap& out, double value) {
    char bytes[8];
    encodeDouble(value, bytes);
    out.append(bytes, 8);
    return 8;
}

// Collects what it writes: most pieces have one or two bytes.
struct Amf::Encoder {
    Encoder(Strap& out, EncodeEnv& env) : out(out), env(env), sizeBefore(out.size()) {}

    Strap& out;
    EncodeEnv& env;
    const int sizeBefore;
    char* at = buffer;
    char buffer[Strap::Chunk::kCapacity];

    int finish() {
        flush();
        return out.size() - sizeBefore;
    }

    void flush() {
        out.append(buffer, static_cast<int>(at - buffer));
        at = buffer;
    }

    void reserve(int length) {
        if (at + length > std::end(buffer)) flush();
    }

    void u29(size_t value) {
        if (value < 0x80) {
            *at++ = static_cast<char>(value);
        } else {
            at += encodeU29(static_cast<int>(value), at);
        }
    }

    void bytes(const void* from, size_t length) {
        if (length > 100) {
            flush();
            out.append(from, static_cast<int>(length));
        } else if (length > 0) {
            reserve(static_cast<int>(length));
            memcpy(at, from, length);
            at += length;
        }
    }

    // The names of shared lists come again and again.
    struct Name {
        const std::string* name;
        int index;
    };
    Name names[128] = {};

    void name(const std::string& name) {
        Name& last = names[reinterpret_cast<uintptr_t>(&name) / sizeof(name) % std::size(names)];
        if (last.name == &name) {
            reserve(4);
            u29(static_cast<size_t>(last.index) << 1);
        } else {
            last = {&name, string(name.data(), name.size())};
        }
    }

    // Returns the index of the string.
    int string(const char* text, size_t length) {
        reserve(4);
        const int known = env.indexOf(text, length);
        if (known >= 0) {
            u29(static_cast<size_t>(known) << 1);
        } else {
            u29(length << 1 | 1);
            bytes(text, length);
        }
        return known >= 0 ? known : static_cast<int>(env._texts.size()) - 1;
    }

    void value(const Amf& value) {
        reserve(10);
        const Amf& plain = value.plain();
        const Slot& slot = plain._slot;
        *at++ = slot.kind;
        switch (slot.kind) {
            case Undefined:
            case Null:
            case False:
            case True:
                break;
            case Integer:
                if (static_cast<uint32_t>(slot.integer) + (1u << 28) < 1u << 29) {
                    u29(slot.integer);
                } else {
                    at[-1] = Double;
                    at += encodeDouble(slot.integer, at);
                }
                break;
            case Double:
                at += encodeDouble(slot.number, at);
                break;
            case String:
                string(plain.text(), plain.textLength());
                break;
            case Date:
                *at++ = 1;
                at += encodeDouble(slot.number, at);
                break;
            case Array:
                array(*static_cast<const AmfArray*>(slot.heap));
                break;
            case ByteArray: {
                const Bytes& content = *static_cast<const Bytes*>(slot.heap);
                u29(content.size() << 1 | 1);
                bytes(content.data(), content.size());
                break;
            }
            default:
                QKLog::logError(__FILE__, "encode", __LINE__,
                                "Unsupported value type: " + std::to_string(value.type()));
                at[-1] = Undefined;
        }
    }

    void array(const AmfArray& array) {
        u29(array.vec.size() << 1 | 1);
        for (uint32_t i = 0; i < array.size(); ++i) {
            const AmfEntry& entry = array.entry(i);
            if (entry.first.empty()) {
                // It would end the names early, and make nonsense of the rest.
                QKLog::logError(__FILE__, "encode", __LINE__, "Left out a value with an empty key");
                continue;
            }
            name(entry.first);
            value(entry.second);
        }
        reserve(1);
        *at++ = 1;
        for (const Amf& element : array.vec) value(element);
    }
};

int Amf::encodeStr(Strap& out, const std::string& text, EncodeEnv& env) {
    Encoder encoder(out, env);
    encoder.string(text.data(), text.size());
    return encoder.finish();
}

int Amf::encode(Strap& out, EncodeEnv& env) const {
    Encoder encoder(out, env);
    encoder.value(*this);
    return encoder.finish();
}

int Amf::encode(Strap& out) const {
    EncodeEnv env;
    return encode(out, env);
}

std::string Amf::serializeAmf() const {
    Strap encoded;
    encode(encoded);
    std::string result;
    result.reserve(encoded.size());
    for (auto chunk = encoded.begin(); chunk != encoded.end(); ++chunk) result.append(chunk.data(), chunk.size());
    return result;
}

bool Amf::save(const std::string& path) const {
    QK_ASSERT(!path.empty(), "");

    // A full disk or the end of the process must not cost the old content. So it is replaced in one step, if it is
    // a plain file and its folder allows.
    struct stat target;
    const bool plainFile =
        !path.empty() && (lstat(path.c_str(), &target) == 0 ? S_ISREG(target.st_mode) : errno == ENOENT);
    const std::string beside = path + ".new";
    FILE* file = plainFile ? fopen(beside.c_str(), "wb") : nullptr;
    const bool replace = file != nullptr;
    if (!file) file = fopen(path.c_str(), "wb");
    if (!file) return false;

    Strap encoded;
    encode(encoded);
    bool written = true;
    for (auto chunk = encoded.begin(); chunk != encoded.end(); ++chunk) {
        written = written && fwrite(chunk.data(), 1, chunk.size(), file) == static_cast<size_t>(chunk.size());
    }
    written = fclose(file) == 0 && written;
    if (replace) {
        written = written && rename(beside.c_str(), path.c_str()) == 0;
        if (!written) remove(beside.c_str());
    }
    if (!written) QKLog::logError(__FILE__, __func__, __LINE__, "Error writing AMF3 byte-stream to file: " + path);
    return written;
}

int Amf::decodeU29(int& value, const void* bytes, int length, bool isSigned) {
    value = 0;
    const auto* from = static_cast<const unsigned char*>(bytes);
    uint32_t bits = 0;
    for (int i = 0; i < 4 && i < length; ++i) {
        bits = i < 3 ? bits << 7 | (from[i] & 0x7F) : bits << 8 | from[i];
        if (i < 3 && from[i] & 0x80) continue;
        if (isSigned && bits & 1u << 28) bits |= 0xE0000000;
        value = static_cast<int>(bits);
        return i + 1;
    }
    return -1;
}

int Amf::decodeInt(int& value, const void* bytes, int length) {
    value = 0;
    if (length < 4) return -1;
    uint32_t bits = 0;
    for (int i = 0; i < 4; ++i) bits = bits << 8 | static_cast<const unsigned char*>(bytes)[i];
    value = static_cast<int>(bits);
    return 4;
}

int Amf::decodeDouble(double& value, const void* bytes, int length) {
    value = 0;
    if (length < 8) return -1;
    uint64_t bits = 0;
    for (int i = 0; i < 8; ++i) bits = bits << 8 | static_cast<const unsigned char*>(bytes)[i];
    memcpy(&value, &bits, 8);
    return 8;
}

int Amf::decodeStr(std::string& text, const void* bytes, int length) {
    int header;
    const int start = decodeU29(header, bytes, length, false);
    if (start < 0 || !(header & 1) || header >> 1 > length - start) return -1;
    text.assign(static_cast<const char*>(bytes) + start, header >> 1);
    return start + (header >> 1);
}

// Reads values from one buffer. Each step returns the place behind what it read, or null when it fails; then every
// array around the fault adds its own line to the log, and keeps what it has.
struct Amf::Decoder {
    using Place = const uint8_t*;

    const Place begin;
    const Place end;
    DecodeEnv& env;
    DecodeEnv::Limits& limits = env._limits;
    static constexpr uint32_t kEmpty = UINT32_MAX;

    static Amf& asAmf(Slot& slot) { return reinterpret_cast<Amf&>(slot); }

    [[gnu::cold, gnu::noinline]] std::nullptr_t fail(const char* message, Place at, int line) const {
        QKLog::logError(__FILE__, "decode", line, message + (" at position " + std::to_string(at - begin)));
        return nullptr;
    }

    [[gnu::cold, gnu::noinline]] std::nullptr_t failString(const char* message, int line) const {
        QKLog::logError(__FILE__, "decodeStr", line, message);
        return nullptr;
    }

    Place u29(uint32_t& value, Place at) const {
        if (at < end && *at < 0x80) {
            value = *at;
            return at + 1;
        }
        if (end - at >= 2 && at[1] < 0x80) {
            value = (at[0] & 0x7F) << 7 | at[1];
            return at + 2;
        }
        int read;
        const int length = decodeU29(read, at, static_cast<int>(std::min<ptrdiff_t>(end - at, 4)), false);
        value = read;
        return length > 0 ? at + length : nullptr;
    }

    // Gives the number to refer to the string by, or kEmpty.
    Place string(uint32_t& number, Place at) {
        if (at < end && !(*at & 0x81)) {  // so nearly every name is written
            number = *at >> 1;
            if (number < env._strings.size() && env._strings[number].length <= kInlineText) return at + 1;
        }
        return anyString(number, at);
    }

    [[gnu::noinline]] Place anyString(uint32_t& number, Place at) {
        uint32_t header;
        at = u29(header, at);
        number = kEmpty;
        if (!at) return failString("Can't decode string prefix", __LINE__);
        if (!(header & 1)) {
            if (header >> 1 >= env._strings.size()) return failString("Missing string reference index", __LINE__);
            number = header >> 1;
            const uint32_t length = env._strings[number].length;
            return length <= kInlineText || affordsBytes(length)
                       ? at
                       : failString("Too many references to long strings", __LINE__);
        }
        const uint32_t length = header >> 1;
        if (length == 0) return at;
        if (length > static_cast<size_t>(end - at)) return failString("Invalid string length", __LINE__);
        number = static_cast<uint32_t>(env._strings.size());
        env._strings.emplace_back(at, length);
        return at + length;
    }

    // Into a fresh value
    Place value(Amf& out, Place at) {
        if (at == end) return fail("Can't decode type specifier", at, __LINE__);
        const Place prefix = at + 1;
        uint32_t bits;
        switch (*at) {
            case Undefined:
            case Null:
            case False:
            case True:
                out._slot.kind = static_cast<int8_t>(*at);
                return prefix;
            case Integer:
                out._slot.kind = Integer;
                at = u29(bits, prefix);
                if (!at) return fail("Can't decode integer", prefix, __LINE__);
                out._slot.integer = static_cast<int32_t>(bits << 3) >> 3;
                return at;
            case String:
                at = string(bits, prefix);
                text(out, bits);
                return at ? at : fail("Can't decode string", prefix, __LINE__);
            case Array:
                return array(out, prefix);
            default:
                return rareValue(out, at);
        }
    }

    [[gnu::noinline]] Place rareValue(Amf& out, Place at) {
        const Place prefix = at + 1;
        const int marker = static_cast<int8_t>(*at);
        out.setType(Type(marker));
        switch (marker) {
            case Double:
                if (end - prefix < 8) return fail("Can't decode double", prefix, __LINE__);
                return prefix + decodeDouble(out._slot.number, prefix, 8);
            case Date:
                return date(out, prefix);
            case ByteArray:
                return byteArray(out, prefix);
            default:
                return fail(("Unsupported value type " + std::to_string(marker)).c_str(), at, __LINE__);
        }
    }

    void text(Amf& out, uint32_t number) const {
        const Place from = number == kEmpty ? end : env._strings[number].begin;
        const uint32_t length = number == kEmpty ? 0 : env._strings[number].length;
        if (length <= kInlineText && end - from >= static_cast<ptrdiff_t>(sizeof(Slot))) {
            // A copy of fixed size is much faster.
            char* target = reinterpret_cast<char*>(&out._slot);
            memcpy(target, from, sizeof(Slot));
            target[length] = 0;
            out._slot.room = static_cast<int8_t>(kInlineText - length);
            out._slot.kind = String;
        } else {
            out.setText(reinterpret_cast<const char*>(from), length);
        }
    }

    Place date(Amf& out, Place prefix) {
        uint32_t header;
        const Place at = u29(header, prefix);
        if (!at) return fail("Can't decode date prefix", prefix, __LINE__);
        if (!(header & 1)) return reference(out, header >> 1, at, "Missing date reference index", prefix);
        if (end - at < 8) return fail("Can't decode date", at, __LINE__);
        decodeDouble(out._slot.number, at, 8);
        env._objects.push_back(out._slot);
        return at + 8;
    }

    Place byteArray(Amf& out, Place prefix) {
        Bytes& content = out.byteArray();
        uint32_t header;
        const Place at = u29(header, prefix);
        if (!at) return fail("Can't decode byte array prefix", prefix, __LINE__);
        if (!(header & 1)) return reference(out, header >> 1, at, "Missing byte array reference index", prefix);
        const uint32_t size = header >> 1;
        if (size > static_cast<size_t>(end - at)) return fail("Invalid byte array size", prefix, __LINE__);
        content.assign(at, at + size);
        env._objects.push_back(out._slot);
        return at + size;
    }

    Place array(Amf& out, Place prefix) {
        const auto refuse = [&](const char* message, int line) {
            out.setType(Array);
            return fail(message, prefix, line);
        };
        uint32_t header;
        Place at = u29(header, prefix);
        if (!at) return refuse("Can't decode array prefix", __LINE__);
        if (!(header & 1)) {
            out.setType(Array);
            return reference(out, header >> 1, at, "Missing array reference index", prefix);
        }
        const uint32_t count = header >> 1;
        if (count > static_cast<size_t>(end - at) || count > static_cast<size_t>(end - begin) - limits.elements) {
            return refuse("Invalid dense array portion size", __LINE__);
        }
        limits.elements += count;
        if (limits.depth == kMaxDepth) return refuse("Too many arrays inside each other", __LINE__);
        ++limits.depth;

        // It has its number before all that it holds. A reference from inside finds it undefined.
        const size_t number = env._objects.size();
        env._objects.push_back(Slot{});

        const size_t firstPending = env._pending.size();
        while (true) {
            uint32_t name;
            const Place nameAt = at;
            at = string(name, at);
            if (!at) fail("Can't decode array key", nameAt, __LINE__);
            if (!at || name == kEmpty) break;

            const Place valueAt = at;
            if (at < end && *at == Array) {  // which has pending elements itself
                Slot element{};
                at = array(asAmf(element), at + 1);
                env._pending.emplace_back().value = element;
            } else {
                at = value(asAmf(env._pending.emplace_back().value), at);
            }
            env._pending.back().string = name;
            if (!at) fail("Can't decode array value", valueAt, __LINE__);
            if (!at) break;
        }
        AmfArray* array = assemble(firstPending);
        out.hold(Array, array);
        if (!at) return nullptr;

        array->vec.resize(count);
        for (Amf& element : array->vec) {
            const Place valueAt = at;
            at = value(element, at);
            if (!at) return fail("Can't decode array value", valueAt, __LINE__);
        }
        asAmf(env._objects[number]).hold(Array, array);
        --limits.depth;
        return at;
    }

    // An array of the elements by name that were read last.
    AmfArray* assemble(size_t first) {
        const size_t count = env._pending.size() - first;
        if (count == 0) return create(nullptr);

        const DecodeEnv::Pending* pending = &env._pending[first];
        DecodeEnv::Names& names = namesOf(pending, count);
        AmfArray* array = create(&names);
        for (size_t i = 0; i < count; ++i) {
            const uint32_t place = names.places.empty() ? static_cast<uint32_t>(i) : names.places[i];
            Amf& target = place == DecodeEnv::kRepeated ? env._dropped.emplace_back() : array->place(place);
            target._slot = pending[i].value;
        }
        env._pending.resize(first);
        return array;
    }

    AmfArray* create(DecodeEnv::Names* names) {
        AmfNames* list = names ? names->names : nullptr;
        const size_t room = AmfArray::room(list);
        if (!env._slab || env._slab->left() < room) {
            if (env._slab) env._slab->release(env._slabUsesLeft);
            // A value takes some 15 times the size of its message.
            env._slab =
                AmfSlab::create(std::max(room, std::min<size_t>(8000, (end - begin) * 16)), DecodeEnv::kManyUses);
            env._slabUsesLeft = DecodeEnv::kManyUses;
            ++env._slabNumber;
        }
        if (names && names->slab != env._slabNumber) {
            env._slab->keep(list);
            --names->usesLeft;
            names->slab = env._slabNumber;
        }
        --env._slabUsesLeft;
        return AmfArray::create(list, env._slab);
    }

    // Most arrays of a message have the same few lists of names.
    DecodeEnv::Names& namesOf(const DecodeEnv::Pending* pending, size_t count) {
        uint32_t hash = 0;
        for (size_t i = 0; i < count; ++i) hash = (hash ^ pending[i].string) * 0x9E3779B1;
        hash ^= hash >> 15;
        const int known = env._namesIndex.find(hash, [&](int number) {
            const std::vector<uint32_t>& other = env._names[number].strings;
            if (other.size() != count) return false;
            for (size_t i = 0; i < count; ++i) {
                if (other[i] != pending[i].string) return false;
            }
            return true;
        });
        if (known >= 0) return env._names[known];

        std::vector<uint32_t> strings(count);
        for (size_t i = 0; i < count; ++i) strings[i] = pending[i].string;
        const auto text = [&](uint32_t i) { return env._strings[strings[i]].view(); };
        std::vector<uint32_t> order(count);
        std::iota(order.begin(), order.end(), 0);
        const auto before = [&](uint32_t a, uint32_t b) {
            const int difference = text(a).compare(text(b));
            return difference < 0 || (difference == 0 && a < b);
        };
        std::vector<uint32_t> places;
        uint32_t distinct = 0;
        const auto unordered = [&](uint32_t a, uint32_t b) { return text(a) >= text(b); };
        if (std::adjacent_find(order.begin(), order.end(), unordered) != order.end()) {
            std::sort(order.begin(), order.end(), before);
            places.resize(count, DecodeEnv::kRepeated);
            for (size_t i = 0; i < count; ++i) {
                if (i > 0 && text(order[i]) == text(order[i - 1])) continue;
                places[order[i]] = distinct;
                order[distinct++] = order[i];
            }
        } else {
            distinct = static_cast<uint32_t>(count);
        }
        AmfNames* names = AmfNames::create(distinct, DecodeEnv::kManyUses);
        for (uint32_t i = 0; i < distinct; ++i) (*names)[i] = text(order[i]);
        env._names.push_back({std::move(strings), std::move(places), names});
        env._namesIndex.add(hash);
        return env._names.back();
    }

    Place reference(Amf& out, uint32_t index, Place at, const char* missing, Place prefix) {
        const Amf* source = env.object(static_cast<int>(index));
        if (!source) return fail(missing, prefix, __LINE__);
        if (!affords(*source, limits.depth)) return fail("References copy too much", prefix, __LINE__);
        out = *source;
        return at;
    }

    bool affordsBytes(size_t length) {
        limits.copiedBytes += static_cast<uint32_t>(length);
        return limits.copiedBytes <= kMaxCopiedBytes;
    }

    // A short message could refer to an array that refers twice to another, and so on.
    bool affords(const Amf& value, int depth) {
        const Amf& plain = value.plain();
        ++limits.copiedValues;
        if (plain._slot.kind == String) {
            limits.copiedBytes += plain.textLength();
        } else if (plain._slot.kind == ByteArray) {
            limits.copiedBytes += static_cast<uint32_t>(plain.byteArray().size());
        } else if (plain._slot.kind == Array) {
            const auto& array = *static_cast<const AmfArray*>(plain._slot.heap);
            if (++depth > kMaxDepth) return false;
            for (const Amf& element : array.vec) {
                if (!affords(element, depth)) return false;
            }
            for (uint32_t i = 0; i < array.size(); ++i) {
                limits.copiedBytes += static_cast<uint32_t>(array.entry(i).first.size());
                if (!affords(array.entry(i).second, depth)) return false;
            }
        }
        return limits.copiedValues <= kMaxCopiedValues && limits.copiedBytes <= kMaxCopiedBytes;
    }
};

int Amf::decodeStr(std::string& text, const void* bytes, int length, DecodeEnv& env) {
    const auto* begin = static_cast<const uint8_t*>(bytes);
    const size_t known = env._strings.size();
    Decoder decoder{begin, begin + length, env};
    uint32_t number;
    const uint8_t* after = decoder.string(number, begin);
    text.clear();
    env.getStr(text, static_cast<int>(number));
    if (env._strings.size() > known) {  // these bytes need not last
        env._strings.pop_back();
        env.putStr(text);
    }
    return after ? static_cast<int>(after - begin) : -1;
}

int Amf::decode(const void* buffer, int position, int length, DecodeEnv& env) {
    if (position < 0 || position >= length) {
        QKLog::logError(__FILE__, __func__, __LINE__,
                        "Can't decode type specifier at position " + std::to_string(position));
        return -1;
    }
    env._limits = {};
    const auto* begin = static_cast<const uint8_t*>(buffer);
    Amf result;  // the buffer may belong to this value
    const uint8_t* after = Decoder{begin, begin + length, env}.value(result, begin + position);
    swap(plain(), result);
    return after ? static_cast<int>(after - begin) - position : -1;
}

int Amf::decode(const void* bytes, int length, bool compressed) {
    if (compressed) {
        Bytes inflated;
        if (length < 0 || !zlibUncompress(bytes, length, inflated)) return -1;
        const int size = static_cast<int>(inflated.size());
        return decode(inflated.data(), size, false) == size ? length : -2;
    }
    DecodeEnv env;
    return decode(bytes, 0, length, env);
}

bool zlibUncompress(const void* envelope, unsigned length, std::vector<unsigned char>& out) {
    if (length < 4) return false;
    const auto* from = static_cast<const unsigned char*>(envelope);
    const uint32_t expected = from[0] | from[1] << 8 | from[2] << 16 | uint32_t(from[3]) << 24;
    out.clear();
    if (expected == 0) return true;
    if (expected >= 1u << 27) return false;
    // zlib never makes more than 1032 bytes of one: a tiny message needs no large buffer.
    out.resize(std::min<uint64_t>(expected, uint64_t(length - 4) * 1032 + 1));
    uLongf size = out.size();
    const bool inflated = uncompress(out.data(), &size, from + 4, length - 4) == Z_OK;
    out.resize(inflated ? size : 0);
    return inflated;
}
