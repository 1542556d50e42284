/*
 * Unpacks one named file from a zip archive in memory into a buffer of its own, in the order
 * locate, read the info, open, read. The size stays 0 on each path that returns null.
 */
#include <climits>
#include <cstdlib>
#include <memory>

#include "QK/Debug/QKLog.h"
#include "Utils/GameUtils/GameUtils.h"
#include "zip/Unzip.h"

void* GameUtils::getDataFromMemoryZip(const void* archive, int size, const std::string& name, int* outSize) {
    *outSize = 0;
    if (size < 0) return nullptr;
    // Closes the archive on every return; a null handle is never passed to unzClose.
    const std::unique_ptr<zip::Archive, void (*)(zip::Archive*)> file(zip::unzOpenBuffer(archive, size), zip::unzClose);
    zip::FileInfo info;
    if (!file || zip::unzLocateFile(file.get(), name.c_str()) != 0 ||
        zip::unzGetCurrentFileInfo(file.get(), &info) != 0 || zip::unzOpenCurrentFile(file.get()) != 0 ||
        info.uncompressedSize > INT_MAX) {
        return nullptr;
    }
    // Also an empty file has a buffer, and what a broken one leaves of it is zeros.
    void* const data = std::calloc(info.uncompressedSize + size_t{1}, 1);
    // The spare byte stays zero, so text can be read as a C string.
    if (!data) return nullptr;
    *outSize = static_cast<int>(info.uncompressedSize);
    if (zip::unzReadCurrentFile(file.get(), data, info.uncompressedSize) != *outSize) {
        qkAssertFailed(__FILE__, __func__, 913, "the file size is wrong");
    }
    return data;
}
