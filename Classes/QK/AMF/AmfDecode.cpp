/*
 * Turns an AMF3 message, plain or compressed, into a tree of values. decode() resets the limits
 * and hands the buffer to a Decoder, whose steps pass on the place they reached and look up
 * earlier strings, objects and lists of names in the DecodeEnv. The named elements of an array
 * gather on a stack that nested arrays share; after the last name, assemble() moves them into a
 * block that lies in a slab. Strings and objects are numbered in the order of reading, so a step
 * that forgets to register one would shift all later references.
 */
#include <zlib.h>

#include <algorithm>
#include <cstring>
#include <numeric>

#include "QK/AMF/AmfArray.h"
#include "QK/AMF/AmfCodec.h"
#include "QK/Debug/QKLog.h"

namespace {

constexpr int kMaxDepth = 512;  // of arrays in arrays: everything that walks a value recurses
constexpr uint32_t kMaxCopiedValues = 1 << 20;
constexpr uint32_t kMaxCopiedBytes = 1 << 27;

}  // namespace

// The first three bytes give 7 bits each and use the top bit for "more follows"; a fourth gives
// all 8, which makes 29. So 0x81 0x00 is 1 << 7 | 0 = 128. With isSigned, bit 28 is the sign: four
// bytes 0xFF are 0x1FFFFFFF, which becomes -1. If the bytes end too early, the result is -1 and
// the value 0.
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
    // The lowest bit tells a text from a reference, and the rest is its length: 0x07 announces 3
    // bytes. References are refused, for there is no table here to look them up in.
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
    // Stands for the empty string, which never gets a number, and for most strings that could not
    // be read.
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
        // The mask accepts one-byte references, where both the "more follows" bit and the "text
        // follows" bit are 0: 0x06 is string 3. Long strings go the slow way even then, because
        // their copies count against the limit.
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
            // A reference costs the message a byte or so, but copies the whole text. Therefore
            // long ones are charged each time; those that fit into the slot itself take no extra
            // memory and are free.
            number = header >> 1;
            const uint32_t length = env._strings[number].length;
            return length <= kInlineText || affordsBytes(length)
                       ? at
                       : failString("Too many references to long strings", __LINE__);
        }
        const uint32_t length = header >> 1;
        if (length == 0) return at;
        if (length > static_cast<size_t>(end - at)) return failString("Invalid string length", __LINE__);
        // The number is the index in the list, so it must be taken before the string is appended.
        // Empty strings returned above and take no number.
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
                // Shifting bit 28 up to the sign bit and back extends the sign: 0x1FFFFFFF becomes
                // -1, and 0x0FFFFFFF stays 268435455.
                out._slot.integer = static_cast<int32_t>(bits << 3) >> 3;
                return at;
            case String:
                at = string(bits, prefix);
                // This comes before the check of the result, so that a failed read leaves a String
                // as well. The number is set on every path, mostly to kEmpty after a failure.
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
        // The copy takes sizeof(Slot) bytes however short the text is, so that many must be left
        // before the end. It also overwrites the whole slot with whatever follows the text; the
        // terminating zero, the room and the kind have to be written after it.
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
        // Only a date that is written out gets a number. A reference returned above, and must not
        // add one, or later references would miss their target.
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
        // The registered slot points to the same content as the value and doesn't own it. So the
        // content has to be complete here, and the value has to outlive the use of the table.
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
        // The second condition is on the sum over all arrays: in a buffer of 100 bytes, once 60
        // elements are promised, only 40 more may follow. That keeps the resize() below in
        // proportion to the message. It also keeps the sum within the size of the buffer, so the
        // subtraction can't wrap.
        if (count > static_cast<size_t>(end - at) || count > static_cast<size_t>(end - begin) - limits.elements) {
            return refuse("Invalid dense array portion size", __LINE__);
        }
        limits.elements += count;
        if (limits.depth == kMaxDepth) return refuse("Too many arrays inside each other", __LINE__);
        // Only success takes this back at the end. After a failure nothing more is read, and the
        // next decode() resets the limits.
        ++limits.depth;

        // It has its number before all that it holds. A reference from inside finds it undefined.
        const size_t number = env._objects.size();
        env._objects.push_back(Slot{});

        // Elements from here on belong to this array; those below are of the arrays around it,
        // which are still being read.
        const size_t firstPending = env._pending.size();
        while (true) {
            uint32_t name;
            const Place nameAt = at;
            at = string(name, at);
            if (!at) fail("Can't decode array key", nameAt, __LINE__);
            if (!at || name == kEmpty) break;

            const Place valueAt = at;
            // A nested array pushes its own elements on the same stack and removes them again.
            // Read into a local slot and pushed afterwards, it leaves the elements of this array
            // side by side at the top, as assemble() needs them. A slot in the stack could also
            // move while it is being filled. Other kinds push nothing and are read in place.
            if (at < end && *at == Array) {  // which has pending elements itself
                Slot element{};
                at = array(asAmf(element), at + 1);
                env._pending.emplace_back().value = element;
            } else {
                at = value(asAmf(env._pending.emplace_back().value), at);
            }
            // This is set even when the value failed, because assemble() also takes the partly
            // read element and needs its name.
            env._pending.back().string = name;
            if (!at) fail("Can't decode array value", valueAt, __LINE__);
            if (!at) break;
        }
        AmfArray* array = assemble(firstPending);
        // From here the array belongs to the value. A failure in the elements by index can simply
        // return and what was read so far is kept.
        out.hold(Array, array);
        if (!at) return nullptr;

        array->vec.resize(count);
        for (Amf& element : array->vec) {
            const Place valueAt = at;
            at = value(element, at);
            if (!at) return fail("Can't decode array value", valueAt, __LINE__);
        }
        // The placeholder is looked up again by number, since the list may have grown and moved
        // meanwhile. From now on a reference copies the finished array.
        asAmf(env._objects[number]).hold(Array, array);
        --limits.depth;
        return at;
    }

    // An array of the elements by name that were read last.
    AmfArray* assemble(size_t first) {
        const size_t count = env._pending.size() - first;
        if (count == 0) return create(nullptr);

        const DecodeEnv::Pending* pending = &env._pending[first];
        // This stays valid as long as no list is added to the table, and nothing below adds one.
        DecodeEnv::Names& names = namesOf(pending, count);
        AmfArray* array = create(&names);
        for (size_t i = 0; i < count; ++i) {
            const uint32_t place = names.places.empty() ? static_cast<uint32_t>(i) : names.places[i];
            Amf& target = place == DecodeEnv::kRepeated ? env._dropped.emplace_back() : array->place(place);
            // The bare slot is copied, which hands over the content on the heap. The stack then
            // drops its slots without freeing anything, so each must be handed over exactly once.
            // That is why values of repeated names go to _dropped and are not just skipped.
            target._slot = pending[i].value;
        }
        env._pending.resize(first);
        return array;
    }

    AmfArray* create(DecodeEnv::Names* names) {
        AmfNames* list = names ? names->names : nullptr;
        const size_t room = AmfArray::room(list);
        // A full slab loses the uses that were not handed out and lives on until its arrays are
        // gone. The new one is sized by the message, up to 8000 bytes: 100 bytes of message give
        // 1600, and 500 or more give 8000, unless a single array needs more.
        if (!env._slab || env._slab->left() < room) {
            if (env._slab) env._slab->release(env._slabUsesLeft);
            // A value takes some 15 times the size of its message.
            env._slab =
                AmfSlab::create(std::max(room, std::min<size_t>(8000, (end - begin) * 16)), DecodeEnv::kManyUses);
            env._slabUsesLeft = DecodeEnv::kManyUses;
            ++env._slabNumber;
        }
        // Arrays only point to their names, so each slab holds one use of every list that its
        // arrays have, taken with the first such array. Slab numbers start at 1 and the field at
        // 0, so a new list never seems to be kept already.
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
        // Lists are compared by the numbers of their strings and in the order of the message,
        // which needs no look at the texts. The same names in another order make a list of their
        // own.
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
        // Names that already ascend strictly need no places. Otherwise they are sorted, with equal
        // ones in the order of the message, so that the first of them gets the place. For "b",
        // "a", "b" the order is 1, 0, 2; the places become 1, 0 and kRepeated, and two distinct
        // names remain.
        if (std::adjacent_find(order.begin(), order.end(), unordered) != order.end()) {
            std::sort(order.begin(), order.end(), before);
            places.resize(count, DecodeEnv::kRepeated);
            for (size_t i = 0; i < count; ++i) {
                if (i > 0 && text(order[i]) == text(order[i - 1])) continue;
                places[order[i]] = distinct;
                // Writing into the list that is being read is fine here: distinct never passes i,
                // so nothing is overwritten before its turn.
                order[distinct++] = order[i];
            }
        } else {
            distinct = static_cast<uint32_t>(count);
        }
        AmfNames* names = AmfNames::create(distinct, DecodeEnv::kManyUses);
        // The texts are looked up through strings, so this must be done before strings is moved
        // away below.
        for (uint32_t i = 0; i < distinct; ++i) (*names)[i] = text(order[i]);
        env._names.push_back({std::move(strings), std::move(places), names});
        env._namesIndex.add(hash);
        return env._names.back();
    }

    Place reference(Amf& out, uint32_t index, Place at, const char* missing, Place prefix) {
        const Amf* source = env.object(static_cast<int>(index));
        if (!source) return fail(missing, prefix, __LINE__);
        // The whole source is measured before anything is copied. It starts from the present
        // depth, because the copy will hang below the arrays that are open now.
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
        // If each array holds the one before it twice, they have 1, 3, 7, 15 values, and the
        // twentieth has 1048575, nearly the limit. The counters run on over all references of one
        // decode(), so many small copies are stopped as well as a big one. The walk ends at the
        // first element that goes too far.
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
    // A failed read or an empty string gives kEmpty, which turns into -1 and leaves the text
    // empty.
    env.getStr(text, static_cast<int>(number));
    // A new string is registered as a view of the caller's bytes. Swapping that entry for an own
    // copy at once keeps its number.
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
    // This happens after a failure, too: the value then holds what could be read, and its former
    // content is gone. Only a bad position, refused above, leaves it as it was.
    swap(plain(), result);
    return after ? static_cast<int>(after - begin) - position : -1;
}

int Amf::decode(const void* bytes, int length, bool compressed) {
    if (compressed) {
        Bytes inflated;
        if (length < 0 || !zlibUncompress(bytes, length, inflated)) return -1;
        const int size = static_cast<int>(inflated.size());
        // A compressed message must be used up exactly by one value; if it fails or bytes are left
        // over, the result is -2, while -1 means that it could not be inflated. An uncompressed
        // one may go on behind the value, and the caller learns how many bytes were used.
        return decode(inflated.data(), size, false) == size ? length : -2;
    }
    DecodeEnv env;
    return decode(bytes, 0, length, env);
}

bool zlibUncompress(const void* envelope, unsigned length, std::vector<unsigned char>& out) {
    if (length < 4) return false;
    const auto* from = static_cast<const unsigned char*>(envelope);
    // The envelope begins with the inflated size, lowest byte first: 0x10 0x01 0x00 0x00 is 272.
    // Zero means an empty result and nothing is inflated. Sizes from 1 << 27 on are refused.
    const uint32_t expected = from[0] | from[1] << 8 | from[2] << 16 | uint32_t(from[3]) << 24;
    out.clear();
    if (expected == 0) return true;
    if (expected >= 1u << 27) return false;
    // zlib never makes more than 1032 bytes of one: a tiny message needs no large buffer.
    out.resize(std::min<uint64_t>(expected, uint64_t(length - 4) * 1032 + 1));
    // zlib takes the room from size and puts the real length there. Data that is longer than
    // announced doesn't fit and fails; shorter data is accepted, and the buffer is cut to it.
    uLongf size = out.size();
    const bool inflated = uncompress(out.data(), &size, from + 4, length - 4) == Z_OK;
    out.resize(inflated ? size : 0);
    return inflated;
}
