#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

#include "QK/AMF/Amf.h"

namespace demo {

// The server's end of the game's wire. It shares no framing with the client, so that neither can hide a mistake of
// the other.
struct Wire {
    static constexpr size_t maxMessage = 4 << 20;  // bytes, compressed or not

    bool compressed = false;  // both ways; the login's answer tells the client

    // In front of each socket frame, of each posted value, and once of a long poll's answer.
    std::string_view marker() const { return compressed ? "pack" : ""; }

    std::string frame(const Amf& message) const;  // length and payload, without the marker

    // A socket frame's header is the marker and the length of the payload. Nothing: it is no header, or too long.
    size_t headerSize() const { return marker().size() + 4; }
    std::optional<size_t> payloadSize(std::string_view header) const;

    // Nothing: the bytes are not a whole value.
    std::optional<Amf> readPayload(std::string_view payload) const;
    std::optional<Amf> readPosted(std::string_view body) const;
};

}  // namespace demo
