/*
 * Turns a socket's byte stream into whole frames and back. put() queues a frame behind its length,
 * flush() hands the kernel what it will take, and receive() collects bytes until splitFrames() can
 * cut frames from them. Partial data waits in the two buffers between calls. The descriptor must
 * already be non-blocking, for nothing here makes it so.
 */
#include "relay/FrameSocket.h"

#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>

namespace relay {

void splitFrames(Bytes& stream, std::vector<Bytes>& frames) {
    size_t at = 0;
    while (stream.size() - at >= 2) {
        // High byte first: 1, 2 means 258 bytes. A frame still incomplete stays in the stream,
        // length included, for the next call.
        const size_t length = size_t(stream[at]) << 8 | stream[at + 1];
        if (stream.size() - at - 2 < length) break;
        const auto begin = stream.begin() + long(at) + 2;
        frames.emplace_back(begin, begin + long(length));
        at += 2 + length;
    }
    stream.erase(stream.begin(), stream.begin() + long(at));
}

void FrameSocket::reset(int newFd) {
    close();
    fd = newFd;
}

void FrameSocket::close() {
    if (fd >= 0) ::close(fd);
    fd = -1;
}

// Two length bytes allow a frame of at most 65535 bytes.
void FrameSocket::put(const Bytes& frame) {
    out.push_back(uint8_t(frame.size() >> 8));
    out.push_back(uint8_t(frame.size()));
    out.insert(out.end(), frame.begin(), frame.end());
}

bool FrameSocket::flush() {
    size_t sent = 0;
    bool open = true;
    while (sent < out.size()) {
        const ssize_t count = ::send(fd, out.data() + sent, out.size() - sent, MSG_NOSIGNAL);
        if (count < 0) {
            if (errno == EINTR) continue;
            open = errno == EAGAIN || errno == EWOULDBLOCK;
            break;
        }
        sent += size_t(count);
    }
    // May cut in the middle of a frame; the next flush goes on from there.
    out.erase(out.begin(), out.begin() + long(sent));
    return open;
}

bool FrameSocket::receive(std::vector<Bytes>& frames) {
    uint8_t chunk[65536];
    bool open = true;
    // Whoever sends without end still gets no more than some megabytes of our time.
    for (int reads = 0; reads < 64; ++reads) {
        const ssize_t count = ::recv(fd, chunk, sizeof chunk, 0);
        if (count < 0 && errno == EINTR) continue;
        if (count <= 0) {
            // A count of 0 means that the other side has closed.
            open = count < 0 && (errno == EAGAIN || errno == EWOULDBLOCK);
            break;
        }
        in.insert(in.end(), chunk, chunk + count);
        splitFrames(in, frames);
    }
    return open;
}

}  // namespace relay
