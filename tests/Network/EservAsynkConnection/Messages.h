/*
 * Builds the messages and bytes that the tests feed in or expect. Frames come from the wire code
 * itself, while withLength() puts a length before any bytes without looking at them, so that
 * frames around damaged messages can be made too.
 */
#pragma once

#include <memory>
#include <sstream>
#include <string>
#include <vector>

#include "Network/EservAsynkConnection/EservWire.h"

using Texts = std::vector<std::string>;

inline std::string bytesOf(const std::string& hex) {  // "00 7f"
    std::istringstream in(hex);
    std::string bytes;
    for (int byte; in >> std::hex >> byte;) bytes += static_cast<char>(byte);
    return bytes;
}

inline Amf object(const std::map<std::string, Amf>& members) { return Amf(members); }
inline Amf message(const std::string& sq) { return object({{"sq", sq}}); }
inline std::shared_ptr<const Amf> request(const std::string& sq) { return std::make_shared<const Amf>(message(sq)); }
inline std::string frame(const std::string& sq, bool zip = false) { return EservWire::socketFrame(message(sq), zip); }

inline std::string withLength(const std::string& bytes) {
    char length[4];
    Amf::encodeInt(static_cast<int>(bytes.size()), length);
    return std::string(length, 4) + bytes;
}

inline std::string packedLongPoll(const std::vector<Amf>& messages) {
    // The marker stands once before all the messages, while packed socket frames have one each.
    std::string body = "pack";
    for (const Amf& one : messages) body += withLength(EservWire::zlibCompress(one.serializeAmf()));
    return body;
}

// A plain message of 30 kB that takes 100 MB: {sq: "bomb"}, with a list of one byte array and 9999 references to it.
inline std::string referenceBomb() {
    std::string bytes = bytesOf("09 81 9c 21 05 73 71 06 09 62 6f 6d 62 01  0c 81 9c 21") + std::string(10000, 'x');
    // Each round adds 2 bytes and unfolds to 10000 more; with the array above that makes 10000
    // times 10000, or 100 MB.
    for (int i = 1; i < 10000; ++i) bytes += "\x0c\x02";
    return bytes;
}

template <class Pointer>
Texts namesOf(const std::vector<Pointer>& messages) {
    Texts names;
    for (const auto& one : messages) names.push_back(one->getString("sq", "?"));
    return names;
}
