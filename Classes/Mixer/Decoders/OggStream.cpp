/*
 * Plays a Vorbis source on demand. OGG_playAudio pulls device-format bytes from the stream's
 * converter, and whenever that is drained it has decodeBlock read another block and push it in.
 * The stream carries its own volume, playing flag and broken flag, while the device format is
 * shared by all streams, so OGG_init has to come before the first decoding.
 */
#include "Mixer/Decoders/OggStream.h"

#include <algorithm>
#include <climits>

#include "Mixer/Decoders/BoundedReader.h"
#include "Mixer/Decoders/StreamConverter.h"
#include "Mixer/Decoders/VorbisFile.h"
#include "Mixer/Mixer.h"

struct OggStream {
    explicit OggStream(SDL_RWops* from) : source(from), file(from) {}

    // Declared before the file, so it is destroyed after it: the decoder is torn down while its
    // source is still open.
    HeldSource source;
    VorbisFile file;
    bool playing = false;
    bool isBroken = false;  // the library has refused its headers, and would divide by zero if it were asked again
    int volume = MIX_MAX_VOLUME;
    int section = -1;  // the one that the converter is set up for; each may have a rate and channels of its own
    StreamConverter converter;
    int durationMs = -1;
};

namespace {

PcmFormat deviceFormat;
int libraryReferences = 0;

// False at the end of the data, and where it is too damaged to go on.
bool decodeBlock(OggStream& stream) {
    alignas(int16_t) char block[StreamConverter::blockSize];
    int section = stream.section;
    const long bytes = ov_read(stream.file.get(), block, sizeof block, &section);
    stream.isBroken = bytes == OV_EBADLINK;
    // A hole is a gap in the data that decoding can get past. Nothing is pushed then, but true
    // keeps the stream playing, and the caller's loop comes back for the next block.
    if (bytes <= 0) return bytes == OV_HOLE;

    if (section != stream.section) {
        const vorbis_info* info = ov_info(stream.file.get(), -1);
        const PcmFormat format{AUDIO_S16SYS, info->channels, static_cast<int>(info->rate)};
        // If the converter refuses the format, -1 is stored, so a later attempt sets it up again
        // instead of pushing into a half-configured converter.
        stream.section = stream.converter.configure(format, deviceFormat) ? section : -1;
        if (stream.section == -1) return false;
    }
    stream.converter.push(block, static_cast<int>(bytes));
    return true;
}

}  // namespace

int Mix_InitOgg() {
    ++libraryReferences;  // it is linked in: there is nothing to load
    return 0;
}

int Mix_QuitOgg() { return libraryReferences = std::max(libraryReferences - 1, 0); }

int OGG_init(const PcmFormat& device) {
    deviceFormat = device;
    return 0;
}

OggStream* OGG_new_RW(SDL_RWops* source, bool freeSource) {
    if (!Mix_Init(MIX_INIT_OGG)) return nullptr;
    auto stream = std::make_unique<OggStream>(source);
    if (!stream->file.isOpen()) {
        SDL_SetError("Not an Ogg Vorbis audio stream");
        return nullptr;
    }
    // Set only now, so that the early returns above destroy the stream without closing the
    // caller's source.
    stream->source.get_deleter().closes = freeSource;
    stream->durationMs = static_cast<int>(std::clamp<int64_t>(ov_time_total(stream->file.get(), -1), -1, INT_MAX));
    return stream.release();
}

void OGG_delete(OggStream* stream) { delete stream; }
int OGG_duration(const OggStream* stream) { return stream->durationMs; }
void OGG_play(OggStream* stream) { stream->playing = !stream->isBroken; }
void OGG_stop(OggStream* stream) { stream->playing = false; }
bool OGG_playing(const OggStream* stream) { return stream->playing; }
void OGG_setvolume(OggStream* stream, int volume) { stream->volume = volume; }

int OGG_playAudio(OggStream* stream, uint8_t* silence, int length) {
    while (length > 0 && stream->playing) {
        // At the end of the data the converter is still empty, so the pull gives 0 and the loop
        // ends with the unfilled rest in length.
        if (stream->converter.isDrained()) stream->playing = decodeBlock(*stream);
        const int given = stream->converter.pull(silence, length, stream->volume);
        silence += given;
        length -= given;
    }
    return length;
}

void OGG_jump_to_time(OggStream* stream, double seconds) {
    const double ms = seconds * 1000;
    if (stream->isBroken || ms <= -1 || ms > INT_MAX) return;
    stream->isBroken = ov_time_seek(stream->file.get(), static_cast<ogg_int64_t>(ms)) == OV_EBADLINK;
    if (stream->isBroken) stream->playing = false;
}

double OGG_get_time(OggStream* stream) { return static_cast<double>(ov_time_tell(stream->file.get())) / 1000; }
