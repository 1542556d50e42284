#include <algorithm>
#include <cstdint>
#include <cstdio>

#include "Network/EservAsynkConnection/EservAsynkConnection.h"
#include "Network/EservAsynkConnection/EservTransportSocket.h"
#include "Network/EservAsynkConnection/Messages.h"
#include "Network/EservAsynkConnection/ScriptedSocket.h"
#include "QK/ThreadManager/ThreadManager.h"

namespace {

void require(bool holds) {
    if (!holds) __builtin_trap();
}

// The reader runs on the fuzzer's own thread, which it only complains about.
void readFromSocket(const std::string& stream, bool zip, size_t pieceSize, ScriptedSocket::End end) {
    static const auto connection = std::make_shared<EservAsynkConnection>(nullptr, nullptr, nullptr);
    auto* socket = new ScriptedSocket;
    for (size_t at = 0; at < stream.size(); at += pieceSize) socket->pieces.push_back(stream.substr(at, pieceSize));
    socket->end = end;

    EservTransportSocket transport(connection, std::unique_ptr<QKSocket>(socket));
    AuthParams::ConnectParams params;
    params.zipEnabled = zip;
    transport.connectToHost(params);
    const auto header = static_cast<int>(EservWire::frameHeaderSize(zip));
    for (size_t reads = 0; socket->getAvailableBytes() >= header && transport.readAmf(); ++reads) {
        require(reads < stream.size());  // every read gets further
    }
}

void readFromLongPoll(const std::string& body, bool zip) {
    const EservWire::LongPollAnswer answer = EservWire::readLongPollBody(body, zip);
    require(!answer.markerMissing || (answer.messages.empty() && answer.error.empty()));
    for (const auto& message : answer.messages) require(message != nullptr);
}

// Chance alone never spells one. The values that the bytes begin with become its times, its result and its messages.
std::string bundleAnswerOf(std::string_view bytes, uint8_t choice) {
    static const char* const keys[] = {"tm", "tms", "rs", "err", "ev"};
    Amf bundle = object({{"sq", "bulkRequestResult"}, {"rs", 1}, {"tm", 1}});
    for (int i = 0; !bytes.empty(); ++i) {
        Amf value;
        bytes.remove_prefix(std::max(value.decode(bytes.data(), static_cast<int>(bytes.size()), false), 1));
        if (i == 0) {
            bundle[keys[choice % std::size(keys)]] = value;
        } else {
            bundle["ev"].add(i % 2 ? object({{"0", value}}) : value);
        }
    }
    return bundle.serializeAmf();
}

}  // namespace

// Any bytes from the server: as they are, as the content of a well-formed frame, or as the members of a bundle's
// answer.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* input, size_t length) {
    static const bool quiet = std::freopen("/dev/null", "w", stdout);
    require(quiet);
    ThreadManager::instance();
    EservTransport::pauseReading = [] {};
    if (length < 2) return 0;

    const bool zip = input[0] & 1;
    std::string bytes(input + 2, input + length);
    if (input[0] & 2) bytes = bundleAnswerOf(bytes, input[1]);
    if (input[0] & 6) bytes = (zip ? "pack" : "") + withLength(zip ? EservWire::zlibCompress(bytes) : bytes);
    readFromLongPoll(bytes, zip);
    readFromSocket(bytes, zip, 8 + input[1] * 16, static_cast<ScriptedSocket::End>((input[0] >> 3) % 3));
    ThreadManager::instance()->mainThreadRunloop(0);  // or what was read piles up
    return 0;
}
