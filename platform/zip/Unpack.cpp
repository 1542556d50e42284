/*
 * Copies chosen files of an archive to disk. The archive is mapped into memory, walked entry by
 * entry, and each wanted file is written in blocks, then compared with the size and checksum that
 * the directory gives. A file that fails only makes the result false; the others are still
 * written. The mapping is declared before the handle, so it is destroyed after it.
 */
#include "zip/Unpack.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>
#include <zlib.h>

#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <memory>

#include "zip/Unzip.h"

namespace zip {

namespace {

// A file's bytes without reading them: an archive may be larger than the free memory.
struct MappedFile {
    explicit MappedFile(const std::string& path) {
        const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
        if (file < 0) return;
        const off_t length = lseek(file, 0, SEEK_END);
        size = static_cast<size_t>(length);
        // A length that does not fit size_t, as on 32 bits, would map only a part.
        if (static_cast<off_t>(size) == length) {
            void* const place = mmap(nullptr, size, PROT_READ, MAP_PRIVATE, file, 0);
            if (place != MAP_FAILED) bytes = place;
        }
        // The mapping stays valid without the descriptor.
        close(file);
    }
    ~MappedFile() {
        if (bytes) munmap(bytes, size);
    }
    MappedFile(const MappedFile&) = delete;
    MappedFile& operator=(const MappedFile&) = delete;

    void* bytes = nullptr;  // null: it can't be had
    size_t size = 0;
};

// The added slashes make ".." match only as a whole part, also at either end: "../x" is refused,
// "a..b" is not. A zero byte would cut the path short where it is passed as a C string.
bool isHarmless(const std::string& name) {
    return name.find('\0') == std::string::npos && ("/" + name + "/").find("/../") == std::string::npos;
}

// The whole file or none.
bool writeCurrentFile(Archive* archive, const std::string& path) {
    FileInfo info;
    if (unzGetCurrentFileInfo(archive, &info) != 0 || unzOpenCurrentFile(archive) != 0) return false;
    std::error_code error;
    std::filesystem::create_directories(std::filesystem::path(path).parent_path(), error);
    std::ofstream file(path, std::ios::binary);
    if (!file) return false;

    char block[16384];
    uint64_t written = 0;
    uLong crc = 0;
    // At equality it reads once more, so content longer than announced is noticed, yet at most one
    // block too much is written.
    while (file && written <= info.uncompressedSize) {
        const int count = unzReadCurrentFile(archive, block, sizeof block);
        if (count <= 0) break;
        file.write(block, count);
        written += count;
        crc = crc32(crc, reinterpret_cast<const Bytef*>(block), count);
    }
    // Closing writes what is still buffered; only then does the state of the stream tell whether
    // everything arrived.
    file.close();
    if (file && written == info.uncompressedSize && crc == info.crc) return true;
    std::remove(path.c_str());
    return false;
}

}  // namespace

bool unpack(const std::string& archivePath, const std::string& prefix, const std::string& folder) {
    const MappedFile file(archivePath);
    const std::unique_ptr<Archive, decltype(&unzClose)> archive(unzOpenBuffer(file.bytes, file.size), unzClose);
    if (!archive) return false;
    bool whole = true;
    for (std::string name; unzGoToNextFile(archive.get(), &name) == 0;) {
        const bool isFile = !name.empty() && name.back() != '/';
        if (!isFile || name.compare(0, prefix.size(), prefix) != 0) continue;
        if (!isHarmless(name) || !writeCurrentFile(archive.get(), folder + name)) whole = false;
    }
    return whole;
}

}  // namespace zip
