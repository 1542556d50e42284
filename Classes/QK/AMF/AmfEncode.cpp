/*
 * Writes values as AMF3 into a Strap, and from there into a string or a file. An Encoder walks the
 * value recursively and gathers small pieces in a buffer, which finish() must flush before it
 * counts the bytes. Strings become references through the EncodeEnv when they come again; dates,
 * arrays and byte arrays are written out each time. Code that writes to the buffer directly relies
 * on an earlier reserve().
 */
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <iterator>

#include "QK/AMF/AmfArray.h"
#include "QK/AMF/AmfCodec.h"
#include "QK/AMF/Strap.h"
#include "QK/Debug/QKLog.h"

int Amf::encodeU29(int value, void* out) {
    // The mask turns negative numbers into 29 bits: -1 becomes 0x1FFFFFFF, written as four bytes
    // 0xFF. Small ones get short: 128 is 0x81 0x00. The caller must have room for 4 bytes.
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
    // The caller must provide room for the text and up to 4 bytes of header.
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
        // Nothing else guards the end of the buffer, so whoever writes must first ask for the most
        // it could need. The length itself must not exceed the buffer.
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
            // What was gathered has to go first, or the long piece would overtake it.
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
        // The place follows from the address of the string, not from its text. Arrays with a
        // shared list have the very same string objects, so a hit saves hashing and comparing.
        // Another name that falls on the same place just replaces the entry, and is looked up by
        // its text next time.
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
        // A new text was just appended by indexOf(), so it is the last one. For an empty text this
        // is not its number; array() skips empty names, so name() never stores such a result.
        return known >= 0 ? known : static_cast<int>(env._texts.size()) - 1;
    }

    void value(const Amf& value) {
        // A date needs the most: kind, header and 8 bytes of number make 10. Strings, long
        // contents and nested values reserve for themselves. As nothing is flushed between here
        // and the switch, at[-1] is still the kind.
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
                // 29 bits hold -268435456 to 268435455. Adding 1 << 28 moves this range to 0 up to
                // (1 << 29) - 1, so one unsigned comparison checks both ends. Anything outside is
                // written as a Double and will be read back as one: 268435456 is the first.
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
        // The header counts only the elements by index. Those by name come first and have no
        // count; an empty name, the byte 1 below, ends them. So an empty array is written as 1, 1
        // after its kind.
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
    // The text gets its number in env, so a reader has to use one table for all that was written
    // with it, in the same order.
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
    // lstat() doesn't follow links, so a link isn't replaced by a file but written through. A path
    // that doesn't exist yet counts as plain.
    const bool plainFile =
        !path.empty() && (lstat(path.c_str(), &target) == 0 ? S_ISREG(target.st_mode) : errno == ENOENT);
    const std::string beside = path + ".new" + std::to_string(gettid());  // others may be saving it, too
    FILE* file = plainFile ? fopen(beside.c_str(), "wb") : nullptr;
    const bool replace = file != nullptr;
    // Reached if the path is no plain file or the file beside it can't be made. This empties the
    // target at once, so a later error costs its content.
    if (!file) file = fopen(path.c_str(), "wb");
    if (!file) return false;

    Strap encoded;
    encode(encoded);
    bool written = true;
    for (auto chunk = encoded.begin(); chunk != encoded.end(); ++chunk) {
        written = written && fwrite(chunk.data(), 1, chunk.size(), file) == static_cast<size_t>(chunk.size());
    }
    // Closing writes out what is still buffered and can fail on a full disk, so it counts, and it
    // must come before the rename. It stands first in the condition so that the file is closed in
    // any case.
    written = fclose(file) == 0 && written;
    if (replace) {
        written = written && rename(beside.c_str(), path.c_str()) == 0;
        if (!written) remove(beside.c_str());
    }
    if (!written) QKLog::logError(__FILE__, __func__, __LINE__, "Error writing AMF3 byte-stream to file: " + path);
    return written;
}
