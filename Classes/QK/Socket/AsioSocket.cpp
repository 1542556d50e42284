/*
 * Carries one TCP connection at a time, held in a Link that each connectToHost() replaces. The
 * error flag is raised at the start of a connect and lowered only when all its steps have passed;
 * later, a failed read or send raises it through fail(). Error texts go to SocketErrorDescription,
 * which all sockets share. disconnect() closes the socket but keeps the Link, so the other methods
 * must check for an open socket as well as for null.
 */
#include "QK/Socket/AsioSocket.h"

#include <asio/io_context.hpp>
#include <asio/ip/tcp.hpp>
#include <asio/write.hpp>

#include "QK/Debug/QKLog.h"
#include "QK/Socket/SocketErrorDescription.h"

using asio::ip::tcp;

namespace {

constexpr int sendBufferBytes = 128 * 1024;

}  // namespace

struct AsioSocket::Link {
    asio::io_context context;
    // Declared after the context it uses, so that it is destroyed before it.
    tcp::socket socket{context};
};

AsioSocket::AsioSocket() = default;

AsioSocket::~AsioSocket() { disconnect(); }

bool AsioSocket::connectToHost(const std::string& host, const std::string& port, bool silent) {
    link.reset();
    error = true;  // until the last step has passed

    asio::error_code outcome;
    // Names the current step for the catch block below, so it must be set before each step that
    // can throw.
    const char* stepFailure = "Error during checking socket";
    try {
        link = std::make_unique<Link>();

        stepFailure = "Error during resolvong socket";
        const auto addresses = tcp::resolver(link->context).resolve(host, port, tcp::resolver::address_configured);
        // A refused connect lands in outcome instead of throwing, and the socket stays open after
        // it. That is why both are checked below.
        link->socket.connect(*addresses.begin(), outcome);

        stepFailure = "Error run_one";
        // The calls here block by themselves and queue no handlers, so this returns at once.
        link->context.run_one();

        if (!link->socket.is_open()) {
            QKLog::logError(__FILE__, __func__, __LINE__, "Socket not open");
        } else if (!outcome) {
            stepFailure = "Error setting socket buffer size";
            link->socket.set_option(tcp::socket::send_buffer_size(sendBufferBytes));
            error = false;
            return true;
        }
    } catch (const std::exception& exception) {
        QKLog::logError(__FILE__, __func__, __LINE__, stepFailure);
        // Reported even when silent is set, which covers only a connect that fails without an
        // exception.
        SocketErrorDescription::instance()->setDescription(exception.what());
        return false;
    }

    if (!silent) {
        QK_LOG("NET_SOCK", "Connection failed");
        SocketErrorDescription::instance()->setError(outcome);
    }
    return false;
}

int AsioSocket::getAvailableBytes() {
    asio::error_code ignored;  // gives 0
    return link ? static_cast<int>(link->socket.available(ignored)) : 0;
}

bool AsioSocket::isConnected() { return link && link->socket.is_open() && !error; }

int AsioSocket::readMessage(unsigned size, void* buffer, unsigned bufferSize) {
    QK_LOG("NET_SOCK", "AsioSocket::readMessage");
    // This check is what keeps read_some() from blocking.
    if (!isDataForReadingAvailable()) return 0;
    if (bufferSize < size) {
        QKLog::logError(__FILE__, __func__, __LINE__, "Reding buffer too small");
        return 0;
    }
    asio::error_code outcome;
    // May give fewer bytes than size, so a caller that needs a whole message has to go on reading.
    const size_t count = link->socket.read_some(asio::buffer(buffer, size), outcome);
    if (outcome) {
        fail(outcome);
        return -1;
    }
    return static_cast<int>(count);
}

bool AsioSocket::sendMessage(const void* buffer, unsigned bufferSize) {
    if (!link || !link->socket.is_open()) return false;
    asio::error_code outcome;
    // Unlike a single write_some(), this repeats until all bytes are handed over or an error
    // occurs.
    const size_t count = asio::write(link->socket, asio::buffer(buffer, bufferSize), outcome);
    if (outcome) {
        fail(outcome);
        return false;
    }
    if (count != bufferSize) QKLog::logError(__FILE__, __func__, __LINE__, "sended != bufferSize");
    return true;
}

void AsioSocket::disconnect() {
    if (!link) return;
    QK_LOG("NET_SOCK", "AsioSocket::disconnect()");
    asio::error_code outcome;
    link->socket.shutdown(tcp::socket::shutdown_both, outcome);  // fails where there never was a connection
    // Overwrites the outcome of the shutdown, so only a failed close is logged.
    link->socket.close(outcome);
    if (outcome) QKLog::logError(__FILE__, __func__, __LINE__, "Exception: " + outcome.message());
    error = false;
}

void AsioSocket::fail(const std::error_code& code) {
    error = true;
    SocketErrorDescription::instance()->setError(code);
}
