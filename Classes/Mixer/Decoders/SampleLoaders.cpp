/*
 * Loads whole sounds into memory. Mix_LoadWAV_RW looks at the first bytes to pick a decoder, gets
 * a DecodedSound in the file's own format, converts it to the device's and hands the bytes to a
 * new sample. The Mix_QuickLoad functions skip both steps and take memory that is in the device's
 * format already. DecodedSound owns its bytes until they are released, so a failure on the way
 * frees them.
 */
#include "Mixer/Decoders/SampleLoaders.h"

#include <algorithm>
#include <climits>
#include <cstring>

#include "Mixer/Decoders/AiffChunks.h"
#include "Mixer/Decoders/VorbisFile.h"
#include "Mixer/MixerState.h"
#include "Mixer/OutOfMemory.h"

namespace {

std::optional<DecodedSound> loadWav(SDL_RWops* source) {
    SDL_AudioSpec spec;
    uint8_t* data = nullptr;
    uint32_t length = 0;
    if (!SDL_LoadWAV_RW(source, 0, &spec, &data, &length)) return {};
    DecodedSound sound;
    sound.format = {spec.format, spec.channels, spec.freq};
    sound.data.reset(data);
    sound.length = static_cast<int>(std::min<uint32_t>(length, INT_MAX));
    return sound;
}

// Peeks at four bytes and moves back to the start, because each loader checks the magic text for
// itself.
std::optional<DecodedSound> decode(SDL_RWops* source) {
    const int64_t start = SDL_RWtell(source);
    const std::string magic = BoundedReader(source).text(4);
    SDL_RWseek(source, start, RW_SEEK_SET);
    if (magic == "RIFF" || magic == "WAVE") return loadWav(source);
    if (magic == "FORM") return Mix_LoadAIFF_RW(source, false);
    if (magic == "OggS") return Mix_LoadOGG_RW(source, false);
    if (magic == "Crea") return Mix_LoadVOC_RW(source, false);
    return refuseSound("Unrecognized sound file type");
}

bool convertForDevice(DecodedSound& sound) {
    const SDL_AudioSpec& device = mixer.device;
    const PcmFormat from = sound.format;
    if (from == PcmFormat{device.format, device.channels, device.freq}) return true;

    SDL_AudioCVT conversion;
    const auto channels = static_cast<uint8_t>(std::min(from.channels, UINT8_MAX));  // too many either way
    if (SDL_BuildAudioCVT(&conversion, from.format, channels, from.rate, device.format, device.channels, device.freq) <
        0) {
        return false;
    }
    sound.trimToFrames();
    if (sound.length == 0) return true;
    // Taken before append() raises sound.length: this is the size of the input, not of the buffer.
    // With 1000 bytes and a len_mult of 4, append() adds 3000, and SDL converts in place within
    // the 4000.
    conversion.len = sound.length;
    if (conversion.len_mult < 1 || !sound.append(int64_t{sound.length} * (conversion.len_mult - 1))) return false;
    conversion.buf = sound.data.get();
    if (SDL_ConvertAudio(&conversion) < 0) return false;
    sound.length = conversion.len_cvt;
    return sound.append(0);  // gives back the room that the conversion worked in
}

}  // namespace

// Grows or shrinks the block to length + bytes. On failure the old block and length stay as they
// were. With 0 bytes it just fits the block to the current length, and the result is still not
// null.
uint8_t* DecodedSound::append(int64_t bytes) {
    const int64_t size = std::max<int64_t>(length + bytes, 1);  // a size of 0 would free it
    void* grown = size <= INT_MAX ? SDL_realloc(data.get(), static_cast<size_t>(size)) : nullptr;
    if (!grown) {
        SDL_SetError("Out of memory");
        return nullptr;
    }
    // The old pointer is no longer valid after a successful realloc, so it must be let go without
    // being freed; reset() alone would free it a second time.
    static_cast<void>(data.release());
    data.reset(static_cast<uint8_t*>(grown));
    length += static_cast<int>(bytes);
    return data.get() + length - bytes;
}

void DecodedSound::trimToFrames() {
    if (format.frameSize() > 0) length -= length % format.frameSize();
}

MixSample* Mix_LoadWAV_RW(SDL_RWops* source, bool freeSource) {
    if (!source) {
        SDL_SetError("Mix_LoadWAV_RW with NULL src");
        return nullptr;
    }
    // Held before the first check that can fail, so that a source to be closed is closed on that
    // path too.
    const HeldSource held(source, {freeSource});
    if (!mixer.checkOpen()) return nullptr;
    MixSample* sample = nullptr;
    hasMemoryFor([&] {
        std::optional<DecodedSound> sound = decode(source);
        // The object is allocated before its initializers run, so if new throws, release() has not
        // happened and the sound still frees its bytes.
        if (sound && convertForDevice(*sound)) sample = new MixSample{true, sound->data.release(), sound->length};
    });
    return sample;
}

// Finds the "data" chunk in a WAV image in memory and makes a sample of it in place. The image has
// to be as long as its header says, since no other size is passed in.
MixSample* Mix_QuickLoad_WAV(uint8_t* image) {
    const auto lengthOf = [](const uint8_t* chunk) {
        uint32_t length;
        std::memcpy(&length, chunk + 4, sizeof length);
        return SDL_SwapLE32(length);
    };
    if (!mixer.checkOpen()) return nullptr;
    // The header's length leaves out the 8 bytes of its own tag and length field. In 64 bits
    // neither this sum nor the walk below can wrap around.
    const uint64_t size = uint64_t{lengthOf(image)} + 8;
    // The first chunk lies behind the 12 bytes of "RIFF", the length and "WAVE".
    for (uint64_t at = 12; at + 8 <= size;) {
        uint8_t* chunk = image + at;
        // A chunk that claims more than the image has left is cut to what is there.
        const uint64_t length = std::min<uint64_t>({lengthOf(chunk), size - at - 8, INT_MAX});
        if (std::memcmp(chunk, "data", 4) == 0) return Mix_QuickLoad_RAW(chunk + 8, static_cast<int>(length));
        at += 8 + length + length % 2;
    }
    SDL_SetError("Couldn't read chunk");
    return nullptr;
}

MixSample* Mix_QuickLoad_RAW(uint8_t* memory, int length) {
    MixSample* sample = nullptr;
    if (mixer.checkOpen()) hasMemoryFor([&] { sample = new MixSample{false, memory, length}; });
    return sample;
}

std::optional<DecodedSound> Mix_LoadAIFF_RW(SDL_RWops* source, bool freeSource) {
    if (!source) return {};
    const HeldSource held(source, {freeSource});
    BoundedReader reader(source);
    const std::string magic = reader.text(4);
    reader.skip(4);  // the size
    const std::string form = reader.text(4);
    const bool is8svx = form == "8SVX";
    if (magic != "FORM" || (form != "AIFF" && !is8svx))
        return refuseSound("Unrecognized file type (not AIFF nor 8SVX)");

    const AiffChunks chunks = AiffChunks::read(reader, is8svx);
    if (!chunks.rateIsSane) return refuseSound("Bad AIFF sample frequency");
    if (!is8svx && !chunks.dataStart) return refuseSound("Bad AIFF (no SSND chunk)");
    if (!chunks.described) return refuseSound(is8svx ? "Bad 8SVX (no VHDR chunk)" : "Bad AIFF (no COMM chunk)");
    if (!chunks.dataStart) return refuseSound("Bad 8SVX (no BODY chunk)");
    const std::optional<PcmFormat> format = chunks.getFormat();
    if (!format) return refuseSound("Unsupported AIFF samplesize");
    // Compared with what is left before anything is allocated, so a header can't ask for more
    // memory than the file has data. 1000 frames of 16-bit stereo need 1000 * 2 * 2 = 4000 bytes.
    if (!reader.seek(*chunks.dataStart) || chunks.getDataSize() > reader.left()) {
        return refuseSound("Unable to read audio data");
    }

    DecodedSound sound;
    sound.format = *format;
    if (!sound.append(chunks.getDataSize())) return {};
    if (!reader.read(sound.data.get(), sound.length)) return refuseSound("Unable to read audio data");
    return sound;
}

std::optional<DecodedSound> Mix_LoadOGG_RW(SDL_RWops* source, bool freeSource) {
    if (!source) return {};
    const HeldSource held(source, {freeSource});
    if (!Mix_Init(MIX_INIT_OGG)) return {};
    VorbisFile file(source);
    const int64_t frames = file.isOpen() ? ov_pcm_total(file.get(), -1) : -1;
    if (frames < 0) return refuseSound("OGG bitstream is not valid Vorbis stream!");

    const vorbis_info* info = ov_info(file.get(), -1);
    DecodedSound sound;
    sound.format = {AUDIO_S16SYS, info->channels, static_cast<int>(info->rate)};
    // The cap keeps the product within 64 bits; append() then refuses whatever is over INT_MAX
    // bytes.
    if (!sound.append(std::min<int64_t>(frames, INT_MAX) * sound.format.frameSize())) return {};
    int filled = 0, section = -1;
    while (filled < sound.length) {
        char* rest = reinterpret_cast<char*>(sound.data.get()) + filled;
        const long bytes = ov_read(file.get(), rest, sound.length - filled, &section);
        // Both the end and an error stop the loop, and what was decoded up to there is kept.
        if (bytes <= 0) break;
        filled += static_cast<int>(bytes);
    }
    sound.length = filled;
    sound.trimToFrames();
    if (!freeSource) SDL_RWseek(source, 0, RW_SEEK_SET);
    return sound;
}
