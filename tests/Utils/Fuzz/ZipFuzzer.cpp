// Zip archives with a few wrong bytes, and any bytes at all.

#include <cstdint>
#include <cstdlib>

#include "Utils/GameUtils/GameUtils.h"
#include "support/ZipArchive.h"

namespace {

void read(const std::string& archive) {
    for (const char* name : {"a/stored", "b", ""}) {
        int size = 0;
        auto* const data = static_cast<uint8_t*>(
            GameUtils::getDataFromMemoryZip(archive.data(), static_cast<int>(archive.size()), name, &size));
        uint8_t sum = 0;  // every byte that it promises is there
        for (int i = 0; i < size; ++i) sum += data[i];
        static volatile uint8_t sink;
        sink = sum;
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
