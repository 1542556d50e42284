// Whatever a server gives as its configuration or as a section, and whatever lies in a cache: no crash, and no file to
// write or delete that lies outside the game's folder or is one of its own.

#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <sstream>

#include "Network/AdminDataLoader/AdminDataCaches.h"
#include "Network/AdminDataLoader/SectionFiles.h"

namespace {

using namespace AdminDataCaches;

const AdminDataNames names{"shr/ae/en", "adminData/AMF_en_", "data-etc1", "OGG"};

void checkName(const std::string& name) {
    const std::string path = (std::filesystem::path("/game/") / name.c_str()).lexically_normal();
    if (path != "/game/" + name || name.empty() || name == "QKSettings.bin" || name.rfind("Logs/", 0) == 0)
        std::abort();
    names.sectionOf(name);
}

// Both as the configuration's files and as a local cache.
void checkList(const Amf& list) {
    const auto exists = [](const std::string& name) { return name.size() % 2 == 0; };
    const Amf remote = remoteCacheOf(list, names);
    // A start from the saved cache must want the same files.
    if (withSafeNames(decodeMap(remote.serializeAmf()).value()).serializeAmf() != remote.serializeAmf()) std::abort();

    Amf local = withSafeNames(list);
    if (hasOldFormat(local)) local = converted(local, names);
    const Inventory inventory = takeInventory(Amf(Amf::Array), local, remote, exists);
    for (const std::string& name : inventory.stale) checkName(name);
    for (const auto& file : filesToDownload(inventory.present, remote, exists)) {
        checkName(file->name);
        if (file->url.rfind("shr/", 0) != 0) std::abort();  // it is appended to a host
    }
}

// Chance alone would seldom spell a path: the high bytes stand for its pieces.
Amf listOfPaths(const std::string& bytes) {
    static const char* const pieces[] = {"shr/g/data-etc1/", "shr/ae/en", "/SFX-OGG", "_md5", "..", "/", ".amf",
                                         "QKSettings.bin"};
    Amf list(Amf::Array);
    std::istringstream lines(bytes);
    for (std::string line; std::getline(lines, line);) {
        std::string path;
        for (const unsigned char byte : line) path += byte < 0x80 ? std::string(1, char(byte)) : pieces[byte % 8];
        if (!path.empty()) list[path] = fileRecord(std::to_string(line.size() % 2), 1);
    }
    return list;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const std::string bytes(data, data + size);
    if (const std::optional<Amf> list = decodeMap(bytes)) checkList(*list);
    checkList(listOfPaths(bytes));
    SectionFiles::parse({{data, data + size}});
    return 0;
}
