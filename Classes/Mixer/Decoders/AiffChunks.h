#pragma once

#include <optional>

#include "Mixer/Decoders/BoundedReader.h"
#include "Mixer/Decoders/PcmFormat.h"

// What the chunks of an AIFF or 8SVX file say about its sound. Nothing here is checked against the file's size.
struct AiffChunks {
    // From behind the form type, until both the description and the data are found.
    static AiffChunks read(BoundedReader& reader, bool is8svx);

    std::optional<PcmFormat> getFormat() const;  // none for other than 8 or 16 bits
    int64_t getDataSize() const { return int64_t{frames} * channels * (bits / 8); }

    bool described = false;  // by "COMM" or "VHDR"
    int channels = 0, bits = 0;
    uint32_t frames = 0;
    int rate = 0;
    bool rateIsSane = true;            // otherwise it is the nearest of a few fixed values
    std::optional<int64_t> dataStart;  // from "SSND" or "BODY"
};
