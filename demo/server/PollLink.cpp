/*
 * Holds framed messages under a mutex until a long poll on another thread takes them all at once.
 */
#include "server/PollLink.h"

#include <utility>

namespace demo {

void PollLink::send(const Amf& message) {
    const std::lock_guard lock(mutex);
    // Looks at what waits before this message, which may itself pass the limit; the next send()
    // then closes the link.
    if (backlog.size() > maxBacklog) closed = true;
    if (!closed) backlog += wire.frame(message);
    changed.notify_all();
}

void PollLink::close() {
    const std::lock_guard lock(mutex);
    closed = true;
    changed.notify_all();
}

bool PollLink::isClosed() const {
    const std::lock_guard lock(mutex);
    return closed;
}

std::string PollLink::poll(std::chrono::milliseconds time) {
    std::unique_lock lock(mutex);
    const unsigned own = ++newestPoll;
    changed.notify_all();
    // With polls 1 and 2 open, newestPoll is 2: poll 1 returns empty and leaves the backlog to
    // poll 2.
    const auto isOver = [&] { return closed || own != newestPoll; };
    if (!changed.wait_for(lock, time, [&] { return isOver() || !backlog.empty(); }) || isOver()) return {};
    return std::string(wire.marker()) + std::exchange(backlog, {});
}

}  // namespace demo
