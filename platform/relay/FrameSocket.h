#pragma once

#include "relay/Link.h"

namespace relay {

// A TCP connection that carries frames, each behind two bytes with its length. Owns the socket. Never blocks.
class FrameSocket {
public:
    explicit FrameSocket(int fd = -1) : fd(fd) {}
    ~FrameSocket() { close(); }
    FrameSocket(const FrameSocket&) = delete;
    FrameSocket& operator=(const FrameSocket&) = delete;

    void reset(int newFd);  // what is yet to be sent goes there
    void close();
    int descriptor() const { return fd; }  // -1: none

    void put(const Bytes& frame);  // to be sent by flush()
    bool flush();                  // false: the connection is broken
    size_t unsent() const { return out.size(); }
    // Appends the frames that have come in whole. False: those were the last.
    bool receive(std::vector<Bytes>& frames);

private:
    int fd;
    Bytes in;   // the beginning of the next frame
    Bytes out;  // with lengths
};

// Takes the whole frames from the front of a stream's bytes.
void splitFrames(Bytes& stream, std::vector<Bytes>& frames);

}  // namespace relay
