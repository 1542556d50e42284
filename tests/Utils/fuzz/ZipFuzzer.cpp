// Zip archives with a few wrong bytes, and any bytes at all.

#include <sanitizer/asan_interface.h>

#include <cstdint>
#include <cstdlib>

#include "Utils/GameUtils/GameUtils.h"
#include "support/ZipArchive.h"

namespace {

void read(const std::string& archive) {
    for (const char* name : {"a/stored", "b", ""}) {
        int size = 0;
        void* const data =
            GameUtils::getDataFromMemoryZip(archive.data(), static_cast<int>(archive.size()), name, &size);
        if (data && __asan_region_is_poisoned(data, size)) std::abort();  // it promises more bytes than there are
        free(data);
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    read(std::string(reinterpret_cast<const char*>(data), size));

    ZipArchive zip;
    zip.add("a/stored", "some text");
    zip.add("b", std::string(300, 'b'), true);
    std::string archive = zip.bytes();
    // Each pair says which byte, counted from the end, becomes what.
    for (size_t i = 0; i + 1 < size && i < 16; i += 2) {
        archive[archive.size() - 1 - data[i] % archive.size()] = static_cast<char>(data[i + 1]);
    }
    read(archive);
    return 0;
}
