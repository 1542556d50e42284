#pragma once

#include <cstddef>

class Amf;

namespace demo {

// One connection of a client, over the socket or over HTTP. Any thread may call it; no call waits or calls back.
class Link {
public:
    static constexpr size_t maxBacklog = 16 << 20;  // bytes that the client has not fetched; beyond it the link closes

    virtual ~Link() = default;

    virtual void send(const Amf& message) = 0;
    virtual void close() = 0;
};

}  // namespace demo
