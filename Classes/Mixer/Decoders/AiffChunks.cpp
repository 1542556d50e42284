/*
 * Walks the chunks of a FORM file through a BoundedReader and gathers the sound's description and
 * the place of its data. The two may come in either order, and the walk ends once both are known.
 * Reads past the end give zeros, so a cut-off file ends the walk as a zero length does.
 */
#include "Mixer/Decoders/AiffChunks.h"

#include <SDL_audio.h>

namespace {

// The rate is an 80-bit floating-point number.
void readRate(BoundedReader& reader, AiffChunks& chunks) {
    const int signAndExponent = reader.byte(), exponentLow = reader.byte();
    const uint32_t mantissa = reader.bigEndian(4);
    reader.skip(4);

    chunks.rateIsSane = false;
    if (signAndExponent & 0x80) {
        chunks.rate = 0;
    } else if (signAndExponent != 0x40) {
        chunks.rate = signAndExponent < 0x40 ? 1 : 67'108'864;
    } else if (exponentLow > 28) {
        chunks.rate = 800'000'000;
    } else {
        // The mantissa's top bit stands for 2 to the power of exponentLow + 1. For 44100 the bytes
        // are 40 0E AC 44 00 00, so the shift is 30 - 14 = 16 and leaves 0xAC44.
        chunks.rate = static_cast<int>(mantissa >> (30 - exponentLow));
        chunks.rateIsSane = chunks.rate != 0;
    }
}

}  // namespace

AiffChunks AiffChunks::read(BoundedReader& reader, bool is8svx) {
    AiffChunks chunks;
    while (true) {
        const std::string id = reader.text(4);
        const uint32_t length = reader.bigEndian(4);
        if (length == 0) break;
        // An odd chunk is padded to an even length: 5 bytes of content put the next chunk 6 bytes
        // on.
        const int64_t next = reader.position() + length + length % 2;

        if (!is8svx && id == "COMM") {
            chunks.channels = static_cast<int>(reader.bigEndian(2));
            chunks.frames = reader.bigEndian(4);
            chunks.bits = static_cast<int>(reader.bigEndian(2));
            readRate(reader, chunks);
            chunks.described = reader.good();
        } else if (!is8svx && id == "SSND") {
            const uint32_t offset = reader.bigEndian(4);
            if (reader.skip(4)) chunks.dataStart = reader.position() + offset;
        } else if (is8svx && id == "VHDR") {
            reader.skip(12);
            chunks.rate = static_cast<int>(reader.bigEndian(2));
            chunks.channels = 1;
            chunks.bits = 8;
            chunks.described = reader.good();
        } else if (is8svx && id == "BODY") {
            chunks.frames = length;
            chunks.dataStart = reader.position();
        }
        if ((chunks.described && chunks.dataStart) || !reader.seek(next)) break;
    }
    return chunks;
}

std::optional<PcmFormat> AiffChunks::getFormat() const {
    if (bits != 8 && bits != 16) return {};
    return PcmFormat{static_cast<uint16_t>(bits == 8 ? AUDIO_S8 : AUDIO_S16MSB), channels, rate};
}
