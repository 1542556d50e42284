#pragma once

#include <cstdint>
#include <iosfwd>
#include <iterator>
#include <list>
#include <map>
#include <string>
#include <utility>
#include <vector>

class AmfArray;
class Strap;
struct AmfEntry;

// The one dynamic value: every server message, admin-data section, layout and the settings file is an Amf. An array
// has two parts at once, values by name (in order of names) and values by index.
//
// Reading never fails. A missing element reads as undefined, which converts to 0, 0.0 or "". The price: operator[],
// begin() and byteArray() turn a value of another type into an empty array or byte array, even through a const
// reference. at(), isSet() and the get... forms leave it alone.
//
// A value owns everything in it; copies are deep. A reference to an element by name stays good until that element
// goes; one to an element by index only until the list changes. No two threads may use a value at the same time, not
// even to read.
class Amf {
public:
    // The numbers are the markers of the encoding.
    enum Type : int32_t {
        Undefined = 0,
        Null = 1,
        False = 2,
        True = 3,
        Integer = 4,
        Double = 5,
        String = 6,  // bytes, zero bytes included
        XmlDoc = 7,
        Date = 8,  // milliseconds since 1970, UTC; only decoding makes one
        Array = 9,
        Object = 10,
        Xml = 11,
        ByteArray = 12,
    };

    using Bytes = std::vector<unsigned char>;
    using Comparator = bool (*)(const Amf&, const Amf&);

    class Val;        // a payload without its value, see below
    class EncodeEnv;  // the strings already written, AmfCodec.h
    class DecodeEnv;  // what references may point to

    template <class Entry>
    class Walk;
    using iterator = Walk<AmfEntry>;
    using const_iterator = Walk<const AmfEntry>;

    Amf() noexcept : _slot{} {}
    Amf(Type type);
    Amf(const Amf& other);
    Amf(Amf&& other) noexcept : _slot(other.plain()._slot) { other.plain()._slot = Slot{}; }  // leaves it undefined
    Amf(bool value) noexcept : _slot{} { _slot.kind = value ? True : False; }
    Amf(int value) noexcept : _slot{} {
        _slot.integer = value;
        _slot.kind = Integer;
    }
    Amf(double value) noexcept : _slot{} {
        _slot.number = value;
        _slot.kind = Double;
    }
    Amf(const std::string& text);
    Amf(const char* text);
    Amf(const char* text, unsigned length);
    Amf(const std::map<std::string, Amf>& entries);
    Amf(const std::vector<Amf>& elements);
    Amf(const std::list<Amf>& elements);
    Amf(const Bytes& bytes);
    ~Amf() {
        if (_slot.room < 0) release();
    }

    Amf& operator=(const Amf& other);
    Amf& operator=(bool value);
    Amf& operator=(int value);
    Amf& operator=(Type) = delete;  // would store the number: use setType()
    Amf& operator=(double value);
    Amf& operator=(const std::string& text);
    Amf& operator=(const char* text);
    Amf& operator=(const Bytes& bytes);
    Amf& operator+=(int value);  // anything but an integer counts as 0
    Amf& operator-=(int value);

    // Type and payload. Setting the type the value already has changes nothing.
    Type type() const { return _slot.kind >= 0 ? Type(_slot.kind) : rareType(); }
    void type(Type type) { setType(type); }
    void setType(Type type) const;
    void undef() { setType(Undefined); }
    void null() { setType(Null); }
    void array1() { setType(Array); }
    Val val() const;
    void val(const Val& other);  // takes the payload when it suits the type

    bool isUndef() const { return type() == Undefined; }
    bool isNull() const { return type() == Null; }
    bool isString() const { return type() == String; }
    bool isArray() const { return type() == Array; }
    bool empty() const;      // true for everything but a text, array or byte array that holds something
    void clear();            // keeps the type
    Amf& undefined() const;  // what a miss returns: always undefined at first, lives as long as this value

    // By name
    Amf& operator[](const std::string& key);
    const Amf& operator[](const std::string& key) const;
    const Amf& at(const std::string& key) const;
    bool isSet(const std::string& key) const { return find(key); }
    bool issetInArray(const std::string& key) const { return isSet(key); }
    void unset(const std::string& key);
    int getInt(const std::string& key, int def) const;
    long getLong(const std::string& key, long def) const;
    double getDouble(const std::string& key, double def) const;
    std::string getString(const std::string& key, const std::string& def) const;
    iterator begin();  // entries have .first, the name, and .second, the value
    iterator end();
    const_iterator begin() const;
    const_iterator end() const;

    // By index
    Amf& operator[](int index);
    const Amf& operator[](int index) const;
    Amf& add(const Amf& value);
    Amf& add();
    Amf& addAtFront(const Amf& value);
    void resize(int count, const Amf& fill);
    void unset(int index);
    void unset(int from, int to);  // without to
    void assign(const std::vector<Amf>& elements);
    void assign(const std::list<Amf>& elements);
    void assign(const std::map<std::string, Amf>& entries);
    const std::vector<Amf>& vecValue() const;  // of an array only
    void sort(Comparator less);
    bool comporator(const Amf& a, const Amf& b) const;  // the function last given to sort()

    int size() const;  // elements by index if there are any, otherwise by name
    int indexedSize() const;
    int assocSize() const;
    int strLen() const;

    // Conversions; they never change the value.
    int intValue() const;
    long longValue() const;  // within 32 bits
    double doubleValue() const;
    std::string toStr() const;
    std::string stringValue() const { return toStr(); }
    const char* getConstCharWithoutConversion() const;  // "" unless it is a text; good until the value is used again
    Bytes& byteArray();
    const Bytes& byteArray() const;

    void merge(const Amf& other);  // adds what is missing; on a clash of names ours stays
    std::string dump() const;      // for people

    // AMF 3. decode() returns the bytes consumed, or a negative number, with the reason in the log.
    int encode(Strap& out) const;
    int encode(Strap& out, EncodeEnv& env) const;
    int decode(const void* bytes, int length, bool compressed);
    int decode(const void* buffer, int position, int length, DecodeEnv& env);
    bool save(const std::string& path) const;  // the file holds the old or the new content, never a part
    std::string serializeAmf() const;

    // Pieces of the encoding. All return the bytes written or read, -1 when there are too few.
    static int encodeU29(int value, void* out);
    static int decodeU29(int& value, const void* bytes, int length, bool isSigned);
    static int encodeInt(int value, void* out);
    static int decodeInt(int& value, const void* bytes, int length);
    static int encodeDouble(double value, void* out);
    static int decodeDouble(double& value, const void* bytes, int length);
    static int encodeStr(const std::string& text, void* out);
    static int decodeStr(std::string& text, const void* bytes, int length);
    static int encodeChar(Strap& out, unsigned char value);
    static int encodeU29(Strap& out, int value);
    static int encodeDouble(Strap& out, double value);
    static int encodeStr(Strap& out, const std::string& text, EncodeEnv& env);
    static int decodeStr(std::string& text, const void* bytes, int length, DecodeEnv& env);

    friend void swap(Amf& a, Amf& b) noexcept { std::swap(a._slot, b._slot); }

private:
    // A text of up to 14 bytes lies in the value itself, over the first three members. What does not fit is ours on
    // the heap.
    struct Slot {
        union {
            double number;  // first, so that a Slot{} has nothing but zeros
            int32_t integer;
            void* heap;
        };
        uint32_t length;  // of a text on the heap
        uint16_t more;
        int8_t room;  // bytes that a text here leaves free: when none, this is its closing zero byte. On the heap: -1
        int8_t kind;  // the type, or one of these:
    };
    enum Kind : int8_t {
        Missed = -1,     // has handed out undefined(), and moved into a Holder for it
        OtherType = -2,  // a number that is not a marker; kept in integer
        Elsewhere = -3   // only while decoding: heap is the value meant
    };
    struct Holder;
    struct Decoder;
    struct Encoder;
    static constexpr int kInlineText = 14;

    Type rareType() const;
    Amf& held() const;
    Holder& holder() const;  // makes it
    // Where the content is: a value of another kind than Missed. The functions on content are for such a value.
    Amf& plain() const { return _slot.kind == Missed ? held() : const_cast<Amf&>(*this); }

    void hold(Type type, void* heap) {  // a fresh value
        _slot.heap = heap;
        _slot.room = -1;
        _slot.kind = static_cast<int8_t>(type);
    }
    void setText(const char* text, size_t length);  // a fresh value
    const char* text() const { return static_cast<char*>(_slot.room < 0 ? _slot.heap : &_slot); }
    size_t textLength() const { return _slot.room < 0 ? _slot.length : kInlineText - _slot.room; }
    void release();

    AmfArray& array() const;                        // turns the value into one
    const AmfArray* arrayOrNull() const;            // null for another type
    const Amf* find(const std::string& key) const;  // null when missing
    static AmfEntry* next(AmfArray* array, AmfEntry* entry, uint32_t& index);
    void render(int indent, std::ostringstream& out) const;

    mutable Slot _slot;  // any value may change through a const reference
};

std::ostream& operator<<(std::ostream& out, const Amf& value);  // its dump()
void insertTabs(int count, std::ostringstream& out);            // spaces, in truth

// Inflates a compressed message: 4 bytes of size, then a zlib stream.
bool zlibUncompress(const void* envelope, unsigned length, std::vector<unsigned char>& out);

// A named element of an array.
struct AmfEntry {
    AmfEntry(const AmfEntry&) = delete;  // the copy would not have its own name

    const std::string& first;
    Amf second;
};

// A payload apart from its value: Amf date(Amf::Date); date.val(Amf::Val(1e12));
class Amf::Val : private Amf {
public:
    struct Array {
        std::map<std::string, Amf> assoc;
        std::vector<Amf> vec;
    };

    using Amf::Amf;
    Val(const Array& array);

private:
    friend class Amf;
};

// A place among the named elements. It stays good while others are added or removed.
template <class Entry>
class Amf::Walk {
public:
    using iterator_category = std::forward_iterator_tag;
    using value_type = AmfEntry;
    using difference_type = std::ptrdiff_t;
    using pointer = Entry*;
    using reference = Entry&;

    Walk() = default;
    Walk(AmfArray* array, AmfEntry* entry, uint32_t index) : _array(array), _entry(entry), _index(index) {}
    operator Walk<const AmfEntry>() const { return {_array, _entry, _index}; }

    Entry& operator*() const { return *_entry; }
    Entry* operator->() const { return _entry; }
    Walk& operator++() {
        _entry = next(_array, _entry, _index);
        return *this;
    }
    Walk operator++(int) {
        Walk before = *this;
        ++*this;
        return before;
    }
    friend bool operator==(const Walk& a, const Walk& b) { return a._entry == b._entry; }
    friend bool operator!=(const Walk& a, const Walk& b) { return a._entry != b._entry; }

private:
    AmfArray* _array = nullptr;
    AmfEntry* _entry = nullptr;  // null at the end
    uint32_t _index = 0;         // where the entry was last seen
};
