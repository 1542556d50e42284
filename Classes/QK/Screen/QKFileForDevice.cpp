// The part of QKFile that chooses files by the size of the device.
#include "QK/QKFile/QKFile.h"
#include "QK/Screen/QKDefine.h"

// Finds the best file for the device and enters it in the cache under the name that was asked for.
// A miss gives "" and is not cached, so the next call searches again.
std::string QKFile::fileName(const std::string& name, bool) {
    std::string base, extension, folder;
    extractComponentsFromFilePath(name, base, extension, folder);
    std::string result = fileNameWithExtensionAndFolder(base, extension, folder);
    // A missing .pvr may exist in its compressed form, which gets the same search by size.
    if (result.empty() && extension == "pvr") result = fileNameWithExtensionAndFolder(base, "pvr.ccz", folder);
    if (result.empty()) return "";
    if (result.back() == '\n') result.pop_back();
    fileNameCache().emplace(name, result);
    return result;
}

std::string QKFile::fileName(const char* name, bool) { return name ? fileName(std::string(name), false) : ""; }

// Falls back from larger to plain: a big device tries "-big", "-med" and the bare name, a medium
// one skips "-big", and a small one takes only the bare name.
std::string QKFile::fileNameWithExtensionAndFolder(std::string name, std::string extension, std::string folder) {
    std::string result;
    if (QKDefine::isBigDevice()) result = getFullPathToFile(name + "-big", extension, folder);
    if (result.empty() && (QKDefine::isBigDevice() || QKDefine::isMediumDevice())) {
        result = getFullPathToFile(name + "-med", extension, folder);
    }
    return result.empty() ? getFullPathToFile(name, extension, folder) : result;
}

// Only builds a name, without looking whether the file exists. The folder is split off and not put
// back.
std::string QKFile::fileNameForDevice(const std::string& path) {
    std::string name, extension, folder;
    extractComponentsFromFilePath(path, name, extension, folder);
    const char* suffix = QKDefine::isBigDevice() ? "-big" : QKDefine::isMediumDevice() ? "-med" : "";
    return name + suffix + "." + extension;
}
