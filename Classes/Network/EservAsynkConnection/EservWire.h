#pragma once

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "QK/AMF/Amf.h"

// The bytes between the client and the game server, in both directions. No sockets and no state: any thread may call
// it.
//
//                   plain                          compressed
//   message         AMF 3                          [size of the AMF 3, little-endian][zlib stream]
//   socket frame    [length][message]              "pack"[length][message]
//   sending POST    [message]                      "pack"[message]
//   long poll       [length][message] ...          "pack"[length][message] ...
//
// Sizes and lengths have four bytes; lengths are big-endian. Both sides know beforehand whether they compress.
// What writes gives an empty text when zlib fails.
namespace EservWire {

constexpr int maxMessageLength = 65239999;  // that a reader takes

// Messages
std::string zlibCompress(std::string_view bytes);  // the size, then the stream
// False leaves the value undefined: never a part of a message. Bytes behind a complete value are ignored.
bool decodeMessage(std::string_view message, bool compressed, Amf* value);

// Through zlib, or through references, a hundred bytes may stand for a hundred megabytes. Decoding bounds each message;
// this bounds what the messages of one read take together.
class ReadBudget {
public:
    bool decode(std::string_view message, bool compressed, Amf* value);  // as decodeMessage; a failure spends it all
    bool isSpent() const { return left == 0; }

private:
    size_t left = 256 << 20;  // bytes
};

// The socket. A frame with the undefined value only keeps the line alive.
struct FrameHeader {
    enum Fault { None, MarkerMissing, UnexpectedMarker, WrongLength };
    Fault fault = None;
    int length = 0;  // of the message that follows, or the wrong one
};
constexpr size_t frameHeaderSize(bool compressed) { return compressed ? 8 : 4; }
std::string socketFrame(const Amf& value, bool compressed);
FrameHeader readFrameHeader(std::string_view header, bool compressed);  // of frameHeaderSize() bytes

// HTTP, to the server. A POST holds one request, a bundle, or null as a probe; an empty one is a long poll.
std::string postBody(const Amf& value, bool compressed);
Amf makeBundle(const std::vector<std::shared_ptr<const Amf>>& requests);

// HTTP, to the client.
struct LongPollAnswer {
    std::vector<std::shared_ptr<Amf>> messages;  // up to the first fault; answers to bundles are taken apart
    std::string error;                           // not empty: the client must connect anew
    bool markerMissing = false;                  // no answer of the game server at all, but some error page
};
LongPollAnswer readLongPollBody(std::string_view body, bool compressed);  // reports what is wrong with it

}  // namespace EservWire
