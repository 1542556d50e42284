/*
 * Turns values into the bytes that travel, and back. Going out, a value is encoded, compressed if
 * both sides do so, and given the marker and length its road calls for. Coming in, marker and
 * length are checked before anything is decoded, and a ReadBudget limits what one read may take
 * up. A long poll body is walked here from end to end and its bundles are taken apart, while the
 * socket brings its frames one by one.
 */
#include "Network/EservAsynkConnection/EservWire.h"

#include <zlib.h>

#include <algorithm>
#include <cstdio>

#include "Network/ForLog.h"
#include "QK/Debug/QKLog.h"

namespace EservWire {
namespace {

constexpr std::string_view packMarker = "pack";
constexpr size_t fieldSize = 4;  // of a length or a size
constexpr const char* bundleResult = "bulkRequestResult";

std::string markerIf(bool compressed) { return std::string(compressed ? packMarker : ""); }

// Takes the marker off the front, if it is there.
bool takeMarker(std::string_view& bytes) {
    // A view shorter than the marker compares as different, so it is left untouched.
    if (bytes.substr(0, packMarker.size()) != packMarker) return false;
    bytes.remove_prefix(packMarker.size());
    return true;
}

std::string encodeMessage(const Amf& value, bool compressed) {
    return compressed ? zlibCompress(value.serializeAmf()) : value.serializeAmf();
}

// As the message claims.
size_t unpackedSize(std::string_view message, bool compressed) {
    // A plain message stands for its own size, and so does a compressed one too short to hold the
    // size field.
    if (!compressed || message.size() < fieldSize) return message.size();
    size_t size = 0;
    // Without the cast a byte from 0x80 up could be negative and fill the higher bits with ones.
    for (size_t i = 0; i < fieldSize; ++i) size |= size_t(static_cast<unsigned char>(message[i])) << (8 * i);
    return size;
}

int readLength(std::string_view bytes) {
    int length = 0;
    // Too few bytes leave the length at 0, which isValidLength() refuses.
    if (bytes.size() >= fieldSize) Amf::decodeInt(length, bytes.data(), fieldSize);
    return length;
}

// Roughly, in bytes.
size_t memoryOf(const Amf& value) {
    size_t bytes = sizeof(Amf);
    if (value.type() == Amf::ByteArray) return bytes + value.byteArray().size();
    if (!value.isArray()) return bytes + value.strLen();
    // An array may have named members and plain elements, so both are added up. A value that
    // stands in two places counts twice, which keeps references from making a message look small.
    for (const auto& member : value) bytes += sizeof(std::string) + member.first.size() + memoryOf(member.second);
    for (const Amf& element : value.vecValue()) bytes += memoryOf(element);
    return bytes;
}

bool isValidLength(int length) { return length >= 1 && length <= maxMessageLength; }

// The time is copied once for each message of the bundle, so nothing larger than a number may pass for one.
void inheritTime(Amf& message, const Amf& bundle, const char* key) {
    // A time of the message's own wins over the bundle's.
    if (message.isSet(key) || !bundle.isSet(key)) return;
    const Amf& time = bundle.at(key);
    message[key] = time.type() == Amf::Integer ? time : Amf(time.doubleValue());
}

void unpackBundleAnswer(const Amf& bundle, std::vector<std::shared_ptr<Amf>>& messages) {
    if (!bundle.at("ev").isArray()) return;
    for (const Amf& item : bundle.at("ev").vecValue()) {
        if (!item.isArray()) continue;
        for (const auto& member : item) {
            // Each named member of an item becomes a message, apart from a text that merely
            // repeats the bundle's name.
            if (member.second.isString() && member.second.toStr() == bundleResult) continue;
            auto message = std::make_shared<Amf>(member.second);
            inheritTime(*message, bundle, "tm");
            inheritTime(*message, bundle, "tms");
            messages.push_back(std::move(message));
        }
    }
}

// False: the rest of the body is not to be read.
bool takeMessage(Amf message, LongPollAnswer& answer) {
    // This ends the body without setting an error, so the messages before it are still delivered
    // and no reconnect follows.
    if ((!message.isSet("sq") && !message.isSet("ev")) || message.getString("error", "") == "Unhandled request") {
        QK_LOG("NET", "Http request failed " << forLog(message));
        return false;
    }
    if (message.getString("sq", "") != bundleResult) {
        answer.messages.push_back(std::make_shared<Amf>(std::move(message)));
        return true;
    }
    // A missing "rs" counts as 0, so a bundle is taken apart only when the server states a
    // positive result.
    if (message.getInt("rs", 0) <= 0) {
        answer.error = message.getString("err", "");
        QK_ASSERT(false, answer.error);
        return false;
    }
    unpackBundleAnswer(message, answer.messages);
    return true;
}

// What is cut off is never sent again: only a new connection brings the client up to date.
void runPastTheEnd(LongPollAnswer& answer) {
    answer.error = "our of border";
    std::puts(answer.error.c_str());
}

}  // namespace

std::string zlibCompress(std::string_view bytes) {
    // The bound covers the worst case, so the stream has room behind the size field. compress()
    // then puts the true size into the same variable, and the text is cut to it.
    uLongf size = compressBound(bytes.size());
    std::string packed(fieldSize + size, '\0');
    if (compress(reinterpret_cast<Bytef*>(&packed[fieldSize]), &size, reinterpret_cast<const Bytef*>(bytes.data()),
                 bytes.size()) != Z_OK) {
        return "";
    }
    packed.resize(fieldSize + size);
    // Lowest byte first: 1000 is written as E8 03 00 00, the order in which unpackedSize() reads
    // it.
    for (size_t i = 0; i < fieldSize; ++i) packed[i] = static_cast<char>(bytes.size() >> (8 * i));
    return packed;
}

bool decodeMessage(std::string_view message, bool compressed, Amf* value) {
    // Amf's own way with compressed bytes can't tell a cut value from one with bytes to spare.
    Amf::Bytes inflated;
    // Done first, so that every early return leaves the value undefined.
    value->undef();
    if (compressed) {
        if (!zlibUncompress(message.data(), static_cast<unsigned>(message.size()), inflated)) return false;
        // From here the view points into the inflated bytes, which therefore have to live until
        // the decoding is over.
        message = {reinterpret_cast<const char*>(inflated.data()), inflated.size()};
    }
    // Decoded aside and swapped in only on success, so a message that breaks off halfway leaves
    // nothing of itself behind.
    Amf whole;
    if (message.empty() || whole.decode(message.data(), static_cast<int>(message.size()), false) < 0) return false;
    swap(*value, whole);
    return true;
}

bool ReadBudget::decode(std::string_view message, bool compressed, Amf* value) {
    const bool decoded = decodeMessage(message, compressed, value);
    // A message that unpacks to 1 MB and takes 3 MB as values costs 4 MB. The minimum stops the
    // count at zero, where an unsigned number would wrap round to a huge budget.
    left -= decoded ? std::min(left, unpackedSize(message, compressed) + memoryOf(*value)) : left;
    return decoded;
}

std::string socketFrame(const Amf& value, bool compressed) {
    const std::string message = encodeMessage(value, compressed);
    char length[fieldSize];
    // The length counts the message alone, without the marker or its own four bytes.
    Amf::encodeInt(static_cast<int>(message.size()), length);
    return message.empty() ? "" : markerIf(compressed).append(length, fieldSize).append(message);
}

FrameHeader readFrameHeader(std::string_view header, bool compressed) {
    if (takeMarker(header) != compressed) {
        return {compressed ? FrameHeader::MarkerMissing : FrameHeader::UnexpectedMarker, 0};
    }
    // A marker that belongs there has been taken off by now, so the length stands in front either
    // way.
    const int length = readLength(header);
    return {isValidLength(length) ? FrameHeader::None : FrameHeader::WrongLength, length};
}

std::string postBody(const Amf& value, bool compressed) {
    const std::string message = encodeMessage(value, compressed);
    return message.empty() ? "" : markerIf(compressed) + message;
}

Amf makeBundle(const std::vector<std::shared_ptr<const Amf>>& requests) {
    Amf bundle;
    bundle["rc"] = "bulkRequest";
    // takeMessage() knows the answer to a bundle by this same name in "sq".
    bundle["sq"] = bundleResult;
    Amf& list = bundle["requests"];
    list.array1();
    // Each handle is followed without a check, so none may be null.
    for (const auto& request : requests) list.add(*request);
    return bundle;
}

LongPollAnswer readLongPollBody(std::string_view body, bool compressed) {
    LongPollAnswer answer;
    // A body shorter than the marker is let through: an empty one is an answer without messages,
    // and one to three bytes run past the end below.
    if (compressed && body.size() >= packMarker.size() && !takeMarker(body)) {
        QK_ASSERT(false, "In GZIPPED data not founded Header for gzipped data! zipEnabled: " << compressed
                                                                                             << ". Transport: http.");
        answer.markerMissing = true;
        return answer;
    }
    ReadBudget budget;
    while (!body.empty()) {
        if (body.size() < fieldSize) {
            runPastTheEnd(answer);
            break;
        }
        const int length = readLength(body);
        body.remove_prefix(fieldSize);
        // Must come before the comparison below, where a negative length would become a huge size.
        if (!isValidLength(length)) {
            answer.error = "Wrong number of bytes readed: " + std::to_string(length);
            QK_ASSERT(false, answer.error);
            break;
        }
        if (body.size() < static_cast<size_t>(length)) {
            runPastTheEnd(answer);
            break;
        }
        // Asked only when another message is waiting, so a body whose last message uses up the
        // budget is still taken whole.
        if (budget.isSpent()) {
            answer.error = "Long poll answer is too large";
            QK_ASSERT(false, answer.error);
            break;
        }

        Amf message;
        const bool decoded = budget.decode(body.substr(0, length), compressed, &message);
        QK_ASSERT(decoded, "Failed to decode amf! Gzipped skill: " << compressed << ". Transport: http.");
        if (!takeMessage(std::move(message), answer)) break;
        body.remove_prefix(length);
    }
    return answer;
}

}  // namespace EservWire
