/*
 * Prepares section files for work in parallel: deal() spreads them over batches by size, and
 * parse() deciphers and decodes a single one.
 */
#include "Network/AdminDataLoader/SectionFiles.h"

#include <algorithm>
#include <cstdlib>

#include "QK/AMF/AmfUtils.h"

namespace SectionFiles {

std::vector<Batch> deal(std::vector<File> files, long batchCount) {
    std::stable_sort(files.begin(), files.end(),
                     [](const File& a, const File& b) { return a.second.bytes.size() > b.second.bytes.size(); });
    std::vector<Batch> batches(std::max(batchCount, 1L));
    // By falling size, five files in two batches go 1, 3, 5 and 2, 4. The modulo needs the minimum
    // of one batch above.
    for (size_t i = 0; i < files.size(); ++i) batches[i % batches.size()].insert(std::move(files[i]));
    return batches;
}

std::shared_ptr<const Amf> parse(const engine::Data& file) {
    int size = 0;
    const std::unique_ptr<unsigned char, void (*)(void*)> plain(
        AmfUtils::decryptAmf(file.bytes.data(), static_cast<int>(file.bytes.size()), size), std::free);
    auto section = std::make_shared<Amf>();
    if (!plain || section->decode(plain.get(), size, false) < 0) return nullptr;
    return section;
}

}  // namespace SectionFiles
