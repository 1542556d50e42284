#pragma once

#include <cstdint>

struct PcmFormat {
    int frameSize() const { return (format & 0xFF) / 8 * channels; }  // bytes
    bool operator==(const PcmFormat& other) const {
        return format == other.format && channels == other.channels && rate == other.rate;
    }

    uint16_t format = 0;  // of one sample: AUDIO_S16LSB and its like
    int channels = 0;
    int rate = 0;  // frames a second
};
