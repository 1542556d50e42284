/*
 * Reads the header of a WAV or AIFF source once, then streams its samples in small blocks through
 * a converter into the device's format. WAVStream_Init must come before a load, as the converter
 * is set up for the device there. The header readers fill in the format and the byte range of the
 * samples, which the load then cuts to what the source holds. After WAVStream_Start,
 * WAVStream_PlaySome reads a block whenever the converter has run dry, and pulls from it until the
 * buffer is full or the song ends.
 */
#include "Mixer/Decoders/WavStream.h"

#include <algorithm>
#include <climits>

#include "Mixer/Decoders/AiffChunks.h"
#include "Mixer/Decoders/StreamConverter.h"

struct WavStream {
    HeldSource source;
    PcmFormat format;
    int64_t dataStart = 0, dataEnd = 0;  // whole frames, inside the source
    int64_t position = 0;                // of the source
    bool active = false;
    StreamConverter converter;
};

namespace {

std::optional<PcmFormat> deviceFormat;
int streamVolume = SDL_MIX_MAXVOLUME;

bool fail(const char* error) {
    SDL_SetError("%s", error);
    return false;
}

bool readFormatChunk(BoundedReader& reader, uint32_t length, PcmFormat& format) {
    const uint32_t encoding = reader.littleEndian(2);
    format.channels = static_cast<int>(reader.littleEndian(2));
    format.rate = static_cast<int>(reader.littleEndian(4));
    reader.skip(6);  // bytes a second and a frame, which follow from the rest
    const uint32_t bits = reader.littleEndian(2);
    if (length < 16 || !reader.good()) return fail("Couldn't read chunk");
    if (encoding != 1) return fail("Unknown WAVE data format");
    if (bits != 8 && bits != 16) return fail("Unknown PCM data format");
    format.format = bits == 8 ? AUDIO_U8 : AUDIO_S16LSB;
    return true;
}

bool readWavHeader(BoundedReader& reader, WavStream& stream) {
    reader.skip(8);  // the size and "WAVE"
    bool described = false;
    while (true) {
        const std::string id = reader.text(4);
        const uint32_t length = reader.littleEndian(4);
        if (!reader.good()) return fail("Couldn't read chunk");
        const int64_t start = reader.position();

        // Samples count only once their format is known: a "data" chunk ahead of "fmt " ends in
        // the error below. After "fmt ", chunks of unknown names are passed over.
        if (described) {
            if (id == "data") {
                stream.dataStart = start;
                // The length is the file's own claim and may reach past the source; the load cuts
                // it down.
                stream.dataEnd = start + length;
                return true;
            }
        } else if (id == "fmt ") {
            described = readFormatChunk(reader, length, stream.format);
            if (!described) return false;
        } else if (id != "JUNK" && id != "LIST" && id != "fact" && id != "bext") {
            return fail("Complex WAVE files not supported");
        }
        // Chunks are padded to an even length: one of 5 bytes starting at 20 is followed by the
        // next at 26. Seeking from the start also passes whatever a longer "fmt " chunk holds
        // beyond the fields read.
        reader.seek(start + length + length % 2);
    }
}

bool readAiffHeader(BoundedReader& reader, WavStream& stream) {
    reader.skip(4);  // the size
    if (reader.text(4) != "AIFF") return fail("Unrecognized file type (not AIFF)");
    const AiffChunks chunks = AiffChunks::read(reader, false);
    if (!chunks.dataStart) return fail("Bad AIFF file (no SSND chunk)");
    if (!chunks.described) return fail("Bad AIFF file (no COMM chunk)");
    const std::optional<PcmFormat> format = chunks.getFormat();
    if (!format) return fail("Unknown samplesize in data format");
    stream.format = *format;
    stream.dataStart = *chunks.dataStart;
    stream.dataEnd = stream.dataStart + chunks.getDataSize();
    return true;
}

bool readHeader(BoundedReader& reader, WavStream& stream) {
    const std::string magic = reader.text(4);
    if (magic == "RIFF" || magic == "WAVE") return readWavHeader(reader, stream);
    if (magic == "FORM") return readAiffHeader(reader, stream);
    return fail("Unknown WAVE format");
}

void readBlock(WavStream& stream) {
    uint8_t block[StreamConverter::blockSize];
    const size_t frameSize = stream.format.frameSize();
    // Near the end only the remaining bytes are asked for, so chunks that follow the samples are
    // not played. The division below keeps the read to whole frames.
    const auto wanted = static_cast<size_t>(std::min<int64_t>(sizeof block, stream.dataEnd - stream.position));
    const size_t bytes = SDL_RWread(stream.source.get(), block, frameSize, wanted / frameSize) * frameSize;
    // A read that gives nothing counts as the end. Without this jump the position would stand
    // still and the stream would stay active without any sound to give.
    stream.position = bytes == 0 ? stream.dataEnd : stream.position + static_cast<int64_t>(bytes);
    stream.converter.push(block, static_cast<int>(bytes));
}

}  // namespace

int WAVStream_Init(const PcmFormat& device) {
    deviceFormat = device;
    return 0;
}

void WAVStream_SetVolume(int volume) { streamVolume = volume; }

WavStream* WAVStream_LoadSong_RW(SDL_RWops* source, bool freeSource) {
    if (!deviceFormat) {
        fail("WAV music output not started");
        return nullptr;
    }
    BoundedReader reader(source);
    const int64_t sourceEnd = reader.position() + reader.left();
    auto stream = std::make_unique<WavStream>();
    if (!readHeader(reader, *stream) || !stream->converter.configure(stream->format, *deviceFormat)) return nullptr;

    // A start beyond the source would make the size negative; it becomes 0, a song that is over at
    // once.
    const int64_t size = std::max<int64_t>(std::min(stream->dataEnd, sourceEnd) - stream->dataStart, 0);
    // A partial last frame is dropped: 1003 bytes in frames of 4 become 1000.
    stream->dataEnd = stream->dataStart + size - size % stream->format.frameSize();
    // The source is taken over only here, after everything that can be refused, so the early
    // returns leave it to the caller.
    stream->source = HeldSource(source, {freeSource});
    return stream.release();
}

void WAVStream_FreeSong(WavStream* stream) { delete stream; }

int WAVStream_Duration(const WavStream* stream) {
    const int64_t frames = (stream->dataEnd - stream->dataStart) / stream->format.frameSize();
    // Multiplied before dividing to keep the milliseconds: 22050 frames at 44100 give 500. Very
    // long songs stop at INT_MAX.
    return static_cast<int>(std::min<int64_t>(frames * 1000 / stream->format.rate, INT_MAX));
}

void WAVStream_Start(WavStream* stream) {
    if (!stream->converter.isDrained()) stream->converter.discard();  // a loop runs on from its last frame
    SDL_RWseek(stream->source.get(), stream->dataStart, RW_SEEK_SET);
    stream->position = stream->dataStart;
    stream->active = true;
}

void WAVStream_Stop(WavStream* stream) { stream->active = false; }

bool WAVStream_Active(const WavStream* stream) {
    // Once all is read, the converter may still hold sound, so the end of the data alone does not
    // end the song.
    return stream->active && (stream->position < stream->dataEnd || !stream->converter.isDrained());
}

int WAVStream_PlaySome(WavStream* stream, uint8_t* silence, int length) {
    if (!WAVStream_Active(stream)) return 0;
    // One pull may give less than is wanted, hence the loop. If the song ends after 1000 of 4096
    // bytes, 3096 are returned as unfilled.
    while (length > 0 && WAVStream_Active(stream)) {
        if (stream->converter.isDrained()) readBlock(*stream);
        const int given = stream->converter.pull(silence, length, streamVolume);
        silence += given;
        length -= given;
    }
    return length;
}
