// Creative Voice Files: a row of blocks, some with sound, some that say how to take the next ones.

#include <SDL_audio.h>

#include <algorithm>

#include "Mixer/Decoders/BoundedReader.h"
#include "Mixer/Decoders/SampleLoaders.h"

namespace {

// Decodes one file and is then used up: load() walks the blocks, and each handler reads its
// block's fields and appends to the one sound. That sound has a single format for its whole
// length, so rate codes that disagree are refused. Handlers leave the reader behind their block,
// where the next type byte is expected.
class VocLoader {
public:
    explicit VocLoader(SDL_RWops* source) : reader(source) {}
    std::optional<DecodedSound> load();

private:
    enum Block { terminator = 0, soundData = 1, continuation = 2, silence = 3, extended = 8, newSoundData = 9 };

    // All give false with the error set.
    bool voc_next_block(int type, int64_t length);
    bool readSoundData(int64_t length);
    bool readSilence();
    bool readExtended();
    bool readNewSoundData(int64_t length);
    bool readSamples(int64_t length);
    bool takeRateCode(uint32_t code, const char* whenZero);
    static bool fail(const char* error) {
        refuseSound(error);
        return false;
    }

    BoundedReader reader;
    DecodedSound sound;
    uint32_t rateCode = 0;       // the one in use, in the unit of the block that brought it; 0: none yet
    bool afterExtended = false;  // the next sound block is described already
};

std::optional<DecodedSound> VocLoader::load() {
    const int64_t start = reader.position();
    // The two bytes behind the text give the distance from the file's start to the first block.
    if (reader.text(20) != "Creative Voice File\x1A" || !reader.seek(start + reader.littleEndian(2))) {
        return refuseSound("Unrecognized file type (not VOC)");
    }
    sound.format.format = AUDIO_U8;
    while (const int type = reader.byte()) {  // a file that is cut off ends like a whole one
        const int64_t length = reader.littleEndian(3);
        if (!reader.good()) break;
        if (!voc_next_block(type, length)) return {};
    }
    if (sound.format.rate == 0 || sound.length == 0) return refuseSound("VOC data had no sound!");
    sound.trimToFrames();
    return std::move(sound);
}

bool VocLoader::voc_next_block(int type, int64_t length) {
    switch (type) {
        case soundData:
            return readSoundData(length);
        case continuation:
            return readSamples(length);
        case silence:
            return readSilence();
        case extended:
            return readExtended();
        case newSoundData:
            return readNewSoundData(length);
        default:
            // If this goes beyond the end the reader turns bad, the next type reads as 0, and
            // load() finishes with what it has.
            reader.skip(length);
            return true;
    }
}

// Codes are compared as written, without being turned into rates. The first one taken stays in
// force for the whole file.
bool VocLoader::takeRateCode(uint32_t code, const char* whenZero) {
    if (code == 0) return fail(whenZero);
    if (rateCode != 0 && rateCode != code) return fail("VOC sample rate codes differ");
    rateCode = code;
    return true;
}

bool VocLoader::readSoundData(int64_t length) {
    const int code = reader.byte();
    // An extended block has set the rate and channels already, so the code in this block is read
    // but ignored. That holds for one sound block only.
    if (!afterExtended) {
        if (!takeRateCode(code, "VOC Sample rate is zero?")) return false;
        // The code gives the length of a sample in microseconds as 256 - code: 131 means 125
        // microseconds, hence 8000 frames a second.
        sound.format.rate = 1'000'000 / (256 - code);
        sound.format.channels = 1;
    }
    afterExtended = false;
    if (reader.byte() != 0) return fail("VOC decoder only interprets 8-bit data");
    sound.format.format = AUDIO_U8;
    // The rate code and the packing byte count towards the block's length.
    return readSamples(length - 2);
}

bool VocLoader::readSilence() {
    int64_t period = reader.littleEndian(2);
    const int code = reader.byte();
    if (code == 0) return fail("VOC silence sample rate is zero");
    // The period is counted at the silence's own rate and has to be stretched to the sound's. 1000
    // samples at code 131 last 125 ms; if the sound uses code 6, that is 125 * 1000 / 250 = 500
    // samples. Before any rate is known, or with a code too large for this one-byte unit, the
    // period is kept.
    if (rateCode != 0 && rateCode < 256) period = (256 - code) * period / (256 - rateCode);
    uint8_t* samples = sound.append(period);
    // Unsigned samples rest at 128, signed ones at 0.
    if (samples) std::fill_n(samples, period, sound.format.format == AUDIO_U8 ? 128 : 0);
    return samples;
}

bool VocLoader::readExtended() {
    const int code = static_cast<int>(reader.littleEndian(2));
    if (!takeRateCode(code, "VOC sample rate is zero")) return false;
    if (reader.byte() != 0) return fail("VOC decoder only interprets 8-bit data");
    sound.format.channels = reader.byte() != 0 ? 2 : 1;
    // Here the code covers all channels together, so the channel count must be set first. Code
    // 57,536 gives 256,000,000 / 8000 = 32,000, which is 16,000 frames a second in stereo.
    sound.format.rate = 256'000'000 / (65'536 - code) / sound.format.channels;
    afterExtended = true;
    return true;
}

bool VocLoader::readNewSoundData(int64_t length) {
    if (!takeRateCode(reader.littleEndian(4), "VOC Sample rate is zero?")) return false;
    sound.format.rate = static_cast<int>(rateCode);
    const int bits = reader.byte(), channels = reader.byte();
    if ((bits != 8 && bits != 16) || channels == 0) return fail("VOC with unknown data size");
    sound.format.format = bits == 8 ? AUDIO_U8 : AUDIO_S16LSB;
    if (sound.format.channels == 0) sound.format.channels = channels;
    reader.skip(6);
    // The header is 12 bytes: 4 of rate, 1 of bits, 1 of channels and the 6 skipped.
    return readSamples(length - 12);
}

bool VocLoader::readSamples(int64_t length) {
    // A sound block with a length of 1, for instance, arrives here as -1.
    if (length < 0) return fail("VOC block is shorter than its header");
    // Cut to what the file has left, so a false length neither allocates too much nor turns a
    // cut-off file into a failure. An empty append still gives a pointer, so 0 bytes count as
    // success.
    length = reader.good() ? std::min(length, reader.left()) : 0;
    uint8_t* samples = sound.append(length);
    if (samples) reader.read(samples, static_cast<size_t>(length));
    return samples;
}

}  // namespace

std::optional<DecodedSound> Mix_LoadVOC_RW(SDL_RWops* source, bool freeSource) {
    if (!source) return {};
    const HeldSource held(source, {freeSource});
    return VocLoader(source).load();
}
