#pragma once

#include <string>
#include <vector>

#include "QK/AMF/Amf.h"

class AmfUtils {
public:
    enum PatchApplyingWay {
        ReplaceValue = 0,  // the value at the end of the path
        SetKey = 1,        // the last key, in the container before it; added when missing
        RemoveKey = 2,
    };

    // Deciphers an admin-data file. The result has outSize bytes; free() it.
    static unsigned char* decryptAmf(const void* bytes, int size, int& outSize);

    // False when nothing was patched: a key of the path is missing and create is off.
    static bool applyPatchToAmf(Amf& target, const std::vector<std::string>& path, const Amf& patch,
                                PatchApplyingWay way, bool create);

    AmfUtils() = delete;
};
