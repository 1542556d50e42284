#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

// What lies between a client and the server. Clients know nothing of sockets, nor of the clock on the wall.
namespace relay {

using Bytes = std::vector<uint8_t>;

// A client's way to the server: whole frames, in order. Never blocks.
class Link {
public:
    virtual ~Link() = default;  // closes it: the server notices

    virtual void send(const Bytes& frame) = 0;  // lost silently once the link is broken
    // Appends the frames that have arrived. False: the link is broken, or never came to be, and those were the last.
    virtual bool receive(std::vector<Bytes>& frames) = 0;
};

// Where the links of this process lead, and its time.
class Network {
public:
    // The network that new clients use: TCP, unless a test has put a Hub in its place.
    static Network& current();

    virtual ~Network() = default;
    // Begins to connect at once; a failure shows when the link is read. The name is that of the player.
    virtual std::unique_ptr<Link> open(const std::string& address, const std::string& userName) = 0;
    virtual int64_t now() const = 0;  // in ms; never steps back

protected:
    static Network* replacement;  // null: TCP
};

}  // namespace relay
