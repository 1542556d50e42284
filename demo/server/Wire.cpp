/*
 * Turns AMF values into the bytes of the game's protocol and back. Outgoing values are serialized,
 * deflated if compression is on, and given a big-endian length. Incoming bytes have their marker
 * and sizes checked before they are unpacked and decoded, and a failed check gives nullopt.
 */
#include "server/Wire.h"

#include <zlib.h>

#include <cstdint>
#include <new>

namespace demo {
namespace {

std::string bigEndian(uint32_t n) { return {char(n >> 24), char(n >> 16), char(n >> 8), char(n)}; }
std::string littleEndian(uint32_t n) { return {char(n), char(n >> 8), char(n >> 16), char(n >> 24)}; }

// Reads four bytes from the highest down: a forward iterator suits big-endian numbers, a reverse
// one little-endian.
template <class Byte>
uint32_t readNumber(Byte highest) {
    uint32_t n = 0;
    for (int i = 0; i < 4; ++i) n = n << 8 | uint8_t(*highest++);
    return n;
}

std::string deflated(const std::string& plain) {
    uLongf size = compressBound(plain.size());
    std::string stream(size, '\0');
    const auto* from = reinterpret_cast<const Bytef*>(plain.data());
    if (compress(reinterpret_cast<Bytef*>(stream.data()), &size, from, plain.size()) != Z_OK) throw std::bad_alloc();
    stream.resize(size);
    // The plain size goes in front of the zlib stream, little-endian, unlike the frame's own
    // length.
    return littleEndian(plain.size()) + stream;
}

std::optional<Amf> decoded(const void* bytes, size_t size) {
    Amf value;
    if (size == 0 || value.decode(bytes, int(size), false) < 0) return std::nullopt;
    return value;
}

}  // namespace

std::string Wire::frame(const Amf& message) const {
    const std::string payload = compressed ? deflated(message.serializeAmf()) : message.serializeAmf();
    return bigEndian(payload.size()) + payload;
}

std::optional<size_t> Wire::payloadSize(std::string_view header) const {
    if (header.size() != headerSize() || header.substr(0, marker().size()) != marker()) return std::nullopt;
    // The bytes 00 00 01 02 give 258.
    const size_t size = readNumber(header.begin() + marker().size());
    if (size == 0 || size > maxMessage) return std::nullopt;
    return size;
}

std::optional<Amf> Wire::readPayload(std::string_view payload) const {
    if (payload.size() > maxMessage) return std::nullopt;
    if (!compressed) return decoded(payload.data(), payload.size());

    // rend() - 4 points at the fourth byte, the highest of the plain size: 10 27 00 00 is read as
    // 0x2710, 10000. The claimed size is tested before anything is unpacked.
    if (payload.size() < 4 || readNumber(payload.rend() - 4) > maxMessage) return std::nullopt;
    Amf::Bytes plain;
    if (!zlibUncompress(payload.data(), payload.size(), plain)) return std::nullopt;
    return decoded(plain.data(), plain.size());
}

std::optional<Amf> Wire::readPosted(std::string_view body) const {
    if (body.substr(0, marker().size()) != marker()) return std::nullopt;
    return readPayload(body.substr(marker().size()));
}

}  // namespace demo
