#include <cstddef>
#include <cstdint>

#include "QK/AMF/SameAmf.h"

// Any bytes must be read or refused. What was read must be the same when written and read once more.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t length) {
    if (length == 0) return 0;
    Amf value;
    const bool compressed = *bytes == 'z';
    const int consumed = value.decode(bytes + 1, static_cast<int>(length - 1), compressed);
    if (consumed < 0 || compressed) return 0;

    const std::string written = value.serializeAmf();
    Amf again;
    if (again.decode(written.data(), static_cast<int>(written.size()), false) != static_cast<int>(written.size())) {
        __builtin_trap();
    }
    if (!sameAmf(value, again) || again.serializeAmf() != written) __builtin_trap();

    // A copy shares what never changes with the original.
    Amf copy(value);
    copy["added"] = 1;
    while (copy.assocSize() > 0) copy.unset(copy.begin()->first);
    if (!sameAmf(value, again)) __builtin_trap();
    return 0;
}
