/*
 * Carries messages as frames over one socket. A read notes how many bytes have arrived and takes
 * frame after frame from them: header, body, decoding. Each step reports its outcome as a Read
 * value, from which readAmf() decides whether the gathered messages are delivered and whether the
 * transport still works. Messages of one read share one record and reach the main thread together.
 * Sending and reading both belong to the background thread, so the two never overlap.
 */
#include "Network/EservAsynkConnection/EservTransportSocket.h"

#include <algorithm>

#include "Network/EservAsynkConnection/EservWire.h"
#include "Network/ForLog.h"
#include "QK/Socket/AsioSocket.h"
#include "QK/ThreadManager/ThreadAsserts.h"

namespace {

// An attempt that brings nothing pauses for half a second, so 30 empty ones take 15 seconds.
// Attempts that bring a few bytes count as well.
constexpr int maxReadAttempts = 30;  // for one body; the last of them is too late, whatever it brings

}  // namespace

EservTransportSocket::EservTransportSocket(std::shared_ptr<EservAsynkConnection> connection)
    : EservTransportSocket(std::move(connection), std::make_unique<AsioSocket>()) {}

EservTransportSocket::EservTransportSocket(std::shared_ptr<EservAsynkConnection> connection,
                                           std::unique_ptr<QKSocket> socket)
    : EservTransport(std::move(connection)), socket(std::move(socket)) {
    QK_LOG("NET", "create EservTransportSocket " << this);
}

EservTransportSocket::~EservTransportSocket() {
    QK_ASSERT_BACKGROUND_THREAD();
    QK_LOG("NET_ESOCK", "destroy EservTransportSocket");
}

bool EservTransportSocket::connectToHost(const AuthParams::ConnectParams& params) {
    QK_ASSERT_THREAD(!ThreadManager::instance()->checkIsMainThread());
    QK_LOG("NET_ESOCK", "connecting to " << params.host << ":" << params.port);
    zipEnabled = params.zipEnabled;
    return socket->connectToHost(params.host, params.port, false);
}

void EservTransportSocket::disconnect() {
    QK_ASSERT_BACKGROUND_THREAD();
    QK_LOG("NET_ESOCK", "disconnect");
    socket->disconnect();
}

bool EservTransportSocket::sendAmfs(const Batch& batch) {
    QK_ASSERT_BACKGROUND_THREAD();
    for (const auto& value : batch) {
        // When this returns false, the values before the failing one have already gone out.
        if (value && !sendAmf(*value)) return false;
    }
    return true;
}

bool EservTransportSocket::sendAmf(const Amf& value) {
    QK_LOG("NET_ESOCK", "sending amf " << forLog(value));
    const std::string frame = EservWire::socketFrame(value, zipEnabled);
    // An empty frame means that the compression failed; it is not sent and counts as a failure.
    return !frame.empty() && socket->sendMessage(frame.data(), static_cast<unsigned>(frame.size()));
}

bool EservTransportSocket::readAmf() {
    QK_ASSERT_BACKGROUND_THREAD();
    if (socket->getError() || !socket->isConnected()) {
        QK_LOG("NET", "Breaking read message: socket error: " << socket->getError()
                                                              << "; isConnected: " << socket->isConnected());
        return false;
    }

    try {
        const auto data = makeReadData();
        const Read read = readFrames(*data);
        // The record is dropped with all it holds, even messages that were decoded before the bad
        // header.
        if (read == Read::OutOfStep) return false;
        // Here the record is delivered: it carries the reason to the connection, along with the
        // messages completed before the break.
        if (read == Read::Broken) {
            deliver(data);
            return false;
        }
        // Closed comes this way too: whatever was complete is delivered and the read counts as
        // good. The next call then fails at its first check.
        if (!data->messages.empty()) {
            QK_LOG("NET_ESOCK", "perform read messages in main thread");
            deliver(data);
        }
        return true;
    } catch (const std::exception& exception) {  // the server decides how much memory a frame takes
        QKLog::logError(__FILE__, __func__, __LINE__, exception.what());
        return false;
    }
}

EservTransportSocket::Read EservTransportSocket::readFrames(EservTransportReadData& data) {
    // Only the frames that have begun by now: a server that never pauses must not keep the background thread.
    const auto headerSize = static_cast<int>(EservWire::frameHeaderSize(zipEnabled));
    // Taken once, and counted down by whole frames. With 250 bytes arrived and plain frames of 4 +
    // 100 bytes, two frames leave 42, so a third is begun and waited for; it takes the count to
    // -62 and ends the loop.
    int arrived = socket->getAvailableBytes();
    EservWire::ReadBudget budget;  // what it leaves stays in the socket, for the next read
    while (arrived >= headerSize && !budget.isSpent()) {
        int length = 0;
        if (const Read read = readHeader(&length, data); read != Read::Done) return read;
        const std::unique_ptr<char[]> body(new char[length]);  // not cleared: a length alone touches no memory
        if (const Read read = readBody(body.get(), length, data); read != Read::Done) return read;
        arrived -= headerSize + length;

        auto message = std::make_shared<Amf>();
        // A message that can't be decoded stays undefined and so passes for a ping below. It also
        // spends the budget, which makes it the last frame of this read.
        const bool decoded = budget.decode(std::string_view(body.get(), length), zipEnabled, message.get());
        QK_ASSERT(decoded, "Failed to decode amf! Gzipped skill: " << zipEnabled << ". Transport: Socket.");
        if (message->isUndef()) {
            QK_LOG("NET", "socket \"ping\"");
        } else {
            data.messages.push_back(std::move(message));
        }
    }
    return Read::Done;
}

EservTransportSocket::Read EservTransportSocket::readHeader(int* length, EservTransportReadData& data) {
    using Header = EservWire::FrameHeader;
    char bytes[EservWire::frameHeaderSize(true)];
    const auto size = static_cast<unsigned>(EservWire::frameHeaderSize(zipEnabled));
    // A failed read gives a negative count, which would turn into a huge size in the view below;
    // it is taken as no bytes at all.
    const unsigned count = std::max(socket->readMessage(size, bytes, sizeof bytes), 0);
    const Header header = EservWire::readFrameHeader({bytes, count}, zipEnabled);

    if (header.fault == Header::MarkerMissing) {
        QK_ASSERT(false, "In GZIPPED data not founded Header for gzipped data! Gzipped skill flag "
                             << zipEnabled << ". Transport: socket.");
        return Read::OutOfStep;
    }
    // Must come before the test for a wrong length: a header cut short, such as the marker and two
    // more bytes, reads as length 0 and would be reported as that instead.
    if (count < size) {
        QK_ASSERT(false, "Can't read message header!");
        return Read::OutOfStep;
    }
    if (header.fault == Header::UnexpectedMarker) {
        QK_ASSERT(false,
                  "GZIP Header in NON gzipped data! Gzipped skill flag: " << zipEnabled << ". Transport: socket.");
        return Read::OutOfStep;
    }
    if (header.fault == Header::WrongLength) {
        return breakOff("Wrong number of bytes readed: " + std::to_string(header.length), data);
    }
    *length = header.length;
    return Read::Done;
}

EservTransportSocket::Read EservTransportSocket::readBody(char* body, size_t length, EservTransportReadData& data) {
    size_t filled = 0;
    for (int attempt = 1; filled < length; ++attempt) {
        if (!socket->isConnected()) return Read::Closed;
        // A body may come in pieces: if the first call brings 600 of 1000 bytes, the next asks for
        // 400 and puts them behind the first.
        const auto missing = static_cast<unsigned>(length - filled);
        const int count = socket->readMessage(missing, body + filled, missing);
        if (count < 0) return breakOff("Socket reading broken", data);
        if (count == 0) pauseReading();
        if (attempt == maxReadAttempts) {
            return breakOff("Too much read iterations (> 80)!!! readed bytes = 4 msg len = " + std::to_string(length),
                            data);
        }
        filled += count;
    }
    return Read::Done;
}

EservTransportSocket::Read EservTransportSocket::breakOff(const std::string& reason, EservTransportReadData& data) {
    QK_ASSERT(false, reason);
    // The rest of the frame may still arrive, and a later read would take it for a header; closing
    // the socket rules that out.
    disconnect();
    data.error = reason;
    return Read::Broken;
}
