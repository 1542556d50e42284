/*
 * Converts decoded blocks to the device's format and hands them out in pieces of the size asked
 * for. If the rates agree, push() converts straight into ready. Otherwise it leaves 16-bit frames
 * in the device's channels, and pull() has resample() turn them into ready a batch at a time. The
 * last frame and the fractional place carry over from block to block, which keeps the joins
 * smooth. configure() has to succeed before the first push().
 */
#include "Mixer/Decoders/StreamConverter.h"

#include <algorithm>
#include <cstring>

#include "Mixer/Decoders/AddSound.h"

namespace {

void convert(SDL_AudioCVT& conversion, std::vector<uint8_t>& bytes) {
    if (!conversion.needed || bytes.empty()) return;
    conversion.len = static_cast<int>(bytes.size());
    // SDL converts in place and needs len_mult times the input as room. A failed conversion leaves
    // no bytes at all.
    bytes.resize(bytes.size() * conversion.len_mult);
    conversion.buf = bytes.data();
    bytes.resize(SDL_ConvertAudio(&conversion) == 0 ? conversion.len_cvt : 0);
}

// SDL_ConvertAudio would go by way of floating point, which takes half as long as the decoding did.
void doubleChannel(const void* mono, int bytes, std::vector<uint8_t>& stereo) {
    stereo.resize(2 * bytes);
    uint8_t* out = stereo.data();
    for (int at = 0; at < bytes; at += sizeof(uint16_t)) {
        uint16_t sample;
        std::memcpy(&sample, static_cast<const uint8_t*>(mono) + at, sizeof sample);
        // Puts the sample in both halves: 0x1234 becomes 0x12341234, which reads the same in
        // either byte order.
        const uint32_t frame = sample * 0x10001u;
        std::memcpy(out + 2 * at, &frame, sizeof frame);
    }
}

}  // namespace

bool StreamConverter::configure(const PcmFormat& from, const PcmFormat& to) {
    if (from.rate <= 0 || from.channels <= 0 || from.channels > UINT8_MAX) {
        SDL_SetError("Unsupported rate or number of channels");
        return false;
    }
    device = to;
    rate = from.rate;
    discard();
    const uint16_t between = rate == to.rate ? to.format : AUDIO_S16SYS;
    onlyDoubles = from.channels == 1 && to.channels == 2 && from.format == AUDIO_S16SYS && between == AUDIO_S16SYS;
    const auto channels = static_cast<uint8_t>(to.channels);
    // Both conversions name the device's rate on either side, so that SDL changes only format and
    // channels and leaves the rate to resample().
    return SDL_BuildAudioCVT(&first, from.format, from.channels, to.rate, between, channels, to.rate) >= 0 &&
           SDL_BuildAudioCVT(&last, between, channels, to.rate, to.format, channels, to.rate) >= 0;
}

void StreamConverter::discard() {
    // One frame of zeros stands in for the block before the first, so the first line has a frame
    // to start from.
    frames.assign(device.channels, 0);
    frameCount = 0;
    place = 0;
    ready.clear();
    taken = 0;
}

void StreamConverter::push(const void* block, int bytes) {
    if (onlyDoubles) {
        doubleChannel(block, bytes, ready);
    } else {
        ready.assign(static_cast<const uint8_t*>(block), static_cast<const uint8_t*>(block) + bytes);
        convert(first, ready);
    }
    taken = 0;
    if (rate == device.rate || ready.empty()) return;

    // Makes the place relative to the new block. From 44100 to 48000, 100 frames end at 4,800,000;
    // 109 outputs reach 4,806,900, so the next one lies 6900/48000 of a frame further on. It can't
    // go below zero, as a drained converter has passed the end.
    place -= static_cast<uint64_t>(frameCount) * device.rate;
    frames.erase(frames.begin(), frames.end() - device.channels);
    frames.resize(device.channels + ready.size() / sizeof(int16_t));
    std::memcpy(&frames[device.channels], ready.data(), ready.size());
    frameCount = static_cast<int>(frames.size()) / device.channels - 1;
    ready.clear();
}

void StreamConverter::resample() {
    constexpr int weightBits = 15;
    const uint32_t deviceRate = device.rate;
    const int channels = device.channels;
    const uint64_t remaining = static_cast<uint64_t>(frameCount) * deviceRate - place;
    // Rounded up, so at least one frame comes out while any place remains, and at most 1024.
    const int count = static_cast<int>(std::min<uint64_t>((remaining + rate - 1) / rate, blockSize / 4));

    // Within one batch a fixed-point walk is exact enough. It rounds down, so it stays inside the block.
    uint64_t walk = (place / deviceRate << 32) + (place % deviceRate << 32) / deviceRate;
    const uint64_t stride = (static_cast<uint64_t>(rate) << 32) / deviceRate;
    ready.resize(count * channels * sizeof(int16_t));
    auto* out = reinterpret_cast<int16_t*>(ready.data());
    for (int i = 0; i < count; ++i, walk += stride) {
        const int16_t* before = &frames[(walk >> 32) * channels];
        // With 15 bits the largest product, 65535 * 32767, still fits a signed 32-bit int; one
        // more bit would overflow it.
        const int weight = static_cast<int>(static_cast<uint32_t>(walk) >> (32 - weightBits));
        for (int c = 0; c < channels; ++c) {
            *out++ = static_cast<int16_t>(before[c] + ((before[channels + c] - before[c]) * weight >> weightBits));
        }
    }
    // Moves on even if the conversion below fails and leaves ready empty, so the loop in pull()
    // still comes to an end.
    place += static_cast<uint64_t>(count) * rate;
    taken = 0;
    convert(last, ready);
}

int StreamConverter::pull(uint8_t* silence, int length, int volume) {
    int given = 0;
    while (given < length && !isDrained()) {
        if (taken == ready.size()) resample();
        const int size = static_cast<int>(std::min<size_t>(ready.size() - taken, length - given));
        // At full volume, mixing into silence would give the same bytes, so they are copied.
        if (volume == SDL_MIX_MAXVOLUME) {
            std::copy_n(ready.data() + taken, size, silence + given);
        } else {
            addSound(silence + given, ready.data() + taken, device.format, size, volume);
        }
        taken += size;
        given += size;
    }
    return given;
}
