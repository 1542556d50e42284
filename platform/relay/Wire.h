#pragma once

#include "relay/Link.h"
#include "relay/Values.h"

// The frames between a client and the server, and the limits that keep either from drowning the other.
namespace relay {

using ExitGames::Common::Hashtable;
using ExitGames::Common::JString;
using ExitGames::Common::Object;

constexpr uint8_t WIRE_VERSION = 2;       // of everything below
constexpr size_t MAX_FRAME = 65535;       // bytes; a frame's length travels in two of them
constexpr size_t MAX_TEXT = 256;          // characters
constexpr size_t MAX_ENTRIES = 128;       // of a table or an array
constexpr int MAX_NESTING = 4;            // tables in tables
constexpr size_t MAX_PROPERTIES = 16384;  // bytes of a room's properties
constexpr size_t MAX_MEMBERS = 16;        // of a room; with the properties, they fit into one frame

enum class Frame : uint8_t {
    // from the client
    LOGIN = 1,  // wire version, application, its version, user name, user id
    PING,       // the client's time
    JOIN,       // room name, whether user ids are published, empty-room time to live
    // from the server
    REFUSED,  // code, text; the link ends
    PONG,     // the client's time, the server's; the first one says that the login was accepted
    ROOM,     // code, text; name, own number, properties, count of members, and each: number, name, user id; how many
              // kept events follow
    ENTERED,  // number, name, user id
    LEFT,     // number
    // from a client to the server, and on to all
    EVENT,       // sender's number, event code, content
    PROPERTIES,  // a table of changes
};

enum Code {
    OK = 0,
    UNREACHABLE = 1,
    NONSENSE = 2,       // a frame that can't be understood
    OTHER_VERSION = 3,  // client and server don't speak the same
    SERVER_FULL = 4,
    ROOM_FULL = 5,
    IN_ROOM_ALREADY = 6,
    NOT_CONNECTED = 7,
    NOT_OFFERED = 8,
};

class Writer {
public:
    explicit Writer(Frame kind) { byte(uint8_t(kind)); }

    Writer& byte(uint8_t value);
    Writer& number(int32_t value);
    Writer& text(const JString& text);
    Writer& value(const Object& value);

    bool isSound() const { return sound && bytes.size() <= MAX_FRAME; }  // within every limit
    const Bytes& frame() const { return bytes; }

private:
    Bytes bytes;
    bool sound = true;
    int nesting = 0;
};

// After the first thing that is missing or makes no sense, everything reads as 0 or empty.
class Reader {
public:
    explicit Reader(const Bytes& frame) : at(frame.data()), end(at + frame.size()) {}  // reads where it lies
    explicit Reader(Bytes&&) = delete;

    uint8_t byte();
    int32_t number();
    JString text();
    Object value();
    Hashtable table();  // a value that must be one

    bool isSound() const { return sound; }
    bool isComplete() const { return sound && at == end; }  // and nothing was left over

private:
    bool has(size_t count);
    size_t count();  // of entries or items

    const uint8_t* at;
    const uint8_t* end;
    bool sound = true;
    int nesting = 0;
};

}  // namespace relay
