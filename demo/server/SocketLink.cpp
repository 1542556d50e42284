/*
 * Runs one client's TCP connection as two chains of asynchronous steps. The reading chain
 * alternates between header and payload and hands each decoded message to the sessions, until an
 * error, a malformed message or a refusal leads to finish(). The writing chain gathers frames in
 * backlog, swaps them into outgoing and keeps one write under way. send() and close() post their
 * work to the executor, so the buffers are touched only there.
 */
#include "server/SocketLink.h"

#include <asio/post.hpp>
#include <asio/read.hpp>
#include <asio/write.hpp>

#include "server/Sessions.h"

namespace demo {

SocketLink::SocketLink(asio::ip::tcp::socket socket, Wire wire, Sessions& sessions)
    : executor(socket.get_executor()), socket(std::move(socket)), wire(wire), sessions(sessions) {}

void SocketLink::send(const Amf& message) {
    // In one piece: a client that finds a header without its payload goes to sleep on it.
    asio::post(executor, [this, self = shared_from_this(), frame = std::string(wire.marker()) + wire.frame(message)] {
        if (closing) return;
        // Tested before the append, so the backlog may pass the limit by one frame. Closing the
        // socket makes the pending read fail, and that ends in finish().
        if (backlog.size() > maxBacklog) {
            asio::error_code ignored;
            socket.close(ignored);
            return;
        }
        backlog += frame;
        write();
    });
}

void SocketLink::close() {
    asio::post(executor, [this, self = shared_from_this()] {
        closing = true;
        write();
    });
}

void SocketLink::readHeader() {
    incoming.resize(wire.headerSize());
    asio::async_read(socket, asio::buffer(incoming), [this, self = shared_from_this()](asio::error_code error, size_t) {
        const std::optional<size_t> size = error ? std::nullopt : wire.payloadSize(incoming);
        if (!size) return finish();
        readPayload(*size);
    });
}

void SocketLink::readPayload(size_t size) {
    incoming.resize(size);
    asio::async_read(socket, asio::buffer(incoming), [this, self = shared_from_this()](asio::error_code error, size_t) {
        const std::optional<Amf> message = error ? std::nullopt : wire.readPayload(incoming);
        if (!message || !sessions.receive(self, *message)) return finish();
        readHeader();
    });
}

void SocketLink::finish() {
    sessions.linkClosed(*this);
    close();
}

void SocketLink::write() {
    // A buffer must stay unchanged until its async_write completes, so new frames wait in backlog
    // and the handler calls write() again.
    if (!outgoing.empty()) return;
    if (backlog.empty()) {
        asio::error_code ignored;
        if (closing) socket.close(ignored);
        return;
    }
    outgoing.swap(backlog);
    asio::async_write(socket, asio::buffer(outgoing),
                      [this, self = shared_from_this()](asio::error_code error, size_t) {
                          outgoing.clear();
                          if (error) {
                              // Nothing more can be delivered; an empty backlog with closing set
                              // makes the next write() close the socket.
                              backlog.clear();
                              closing = true;
                          }
                          write();
                      });
}

}  // namespace demo
