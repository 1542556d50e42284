/*
 * Turns resource names into paths of existing files, and lists, ages and deletes the files of a
 * folder. Lookups go through the engine's file utilities, while listing, age and removal use
 * system calls. The writable path and the name cache are each created at first use and shared by
 * all callers. The helpers that split paths work on the text alone and never touch the disk.
 */
#include "QK/QKFile/QKFile.h"

#include <dirent.h>
#include <sys/stat.h>

#include <cstdio>

#include "QK/Debug/QKLog.h"
#include "QK/QKString.h"
#include "QK/UniqData/QKUniqData.h"
#include "engine/Files.h"

namespace {

bool isFileExist(const std::string& path) { return engine::FileUtils::getInstance()->isFileExist(path); }

// Fixed before its first use, so one look is enough.
const std::string& writablePath() {
    // Never freed, so it can still be used while other statics are destroyed at exit. Callers
    // append names to it directly, so it has to end with "/".
    static const std::string* path = new std::string(engine::FileUtils::getInstance()->getWritablePath());
    return *path;
}

}  // namespace

std::string QKFile::getFullPathToFile(const std::string& name, const std::string& extension,
                                      const std::string& folder) {
    // For "coin", "png" and "ui" this is "ui/coin.png"; an empty folder adds no leading "/".
    const std::string relative = (folder.empty() ? "" : folder + "/") + name + "." + extension;
    for (const std::string& path :
         {writablePath() + "editor_norepo/" + relative, writablePath() + relative, relative}) {
        if (isFileExist(path)) return path;
    }
    return "";
}

void QKFile::extractComponentsFromFilePath(const std::string& path, std::string& name, std::string& extension,
                                           std::string& folder) {
    // The double extension is looked for first, since the last dot would split it:
    // "ui/coin.pvr.ccz" gives "ui", "coin" and "pvr.ccz". Without any dot the whole path is the
    // stem and the extension is empty.
    size_t dot = path.find(".pvr.ccz");
    if (dot == std::string::npos) dot = path.rfind('.');
    const std::string stem = path.substr(0, dot);
    extension = dot == std::string::npos ? "" : path.substr(dot + 1);
    folder = getFilePathWithoutFileName(stem);
    name = getFileNameFromPath(stem);
}

std::string QKFile::pathForImage(std::string path) {
    if (isFileExist(path)) return path;
    // The base ends at the first dot, so a missing "ui/coin.png" is tried as "ui/coin.pvr.ccz",
    // then "ui/coin.pkm.zip" and so on.
    const std::string base = removeFileExtension(path);
    for (const char* extension : {".pvr.ccz", ".pkm.zip", ".ccz", ".jpg", ".webp"}) {
        if (isFileExist(base + extension)) return base + extension;
    }
    return base + ".png";
}

std::unordered_map<std::string, std::string>& QKFile::fileNameCache() {
    static auto* cache = new std::unordered_map<std::string, std::string>;
    return *cache;
}

void QKFile::clearFileNameCache() { fileNameCache().clear(); }

void QKFile::removeFileNameFromCache(const std::string& name) {
    if (fileNameCache().count(name)) {
        QK_LOG("UNKNOWN", name << " was successfuly removed from cache");
        fileNameCache().erase(name);
    } else {
        QK_LOG("UNKNOWN", "\n\n" << name << " was not found in cache\n");
    }
}

std::vector<std::string> QKFile::getFilesListFromDir(const std::string& dir, bool includeDirectories) {
    static const std::string* bundlePath = new std::string(QKUniqData::instance()->getBundlePath());
    // A path that holds neither root counts as relative and is opened below the bundle. The names
    // returned are bare, without dir.
    const bool isFull = contains(dir, *bundlePath) || contains(dir, writablePath());
    std::vector<std::string> names;
    DIR* stream = opendir((isFull ? dir : *bundlePath + "/" + dir).c_str());
    if (!stream) {
        QK_LOG("UNKNOWN", "No such file or directory: " << dir);
        return names;
    }
    while (const dirent* entry = readdir(stream)) {
        const std::string name = entry->d_name;
        if (name == "." || name == "..") continue;
        if (entry->d_type == DT_REG || (entry->d_type == DT_DIR && includeDirectories)) names.push_back(name);
    }
    closedir(stream);
    return names;
}

// Needs a full path: the listing would look for a relative one in the bundle, while age and
// removal use it as given. Subfolders stay. The list is complete before the first file goes, so
// deleting doesn't disturb it.
void QKFile::cleanupDirectory(const std::string& dir, int maxAgeSeconds) {
    const time_t now = time(nullptr);
    for (const std::string& name : getFilesListFromDir(dir, false)) {
        const std::string path = dir + "/" + name;
        const time_t changed = getFileCreationTime(path);
        // A file whose age nobody knows stays.
        if (changed == 0 || now - changed <= maxAgeSeconds) continue;
        if (removeFile(path)) {
            QK_LOG("UNKNOWN", "File successfully deleted " << path);
        } else {
            qkAssertFailed(__FILE__, "cleanupDirectory", 266, "Error deleting file" + path);
        }
    }
}

bool QKFile::fileExists(const std::string& path) {
    const bool isFull = contains(path, writablePath());
    // A relative name is tried in the writable folder first and then as it stands, which finds
    // packaged files.
    return isFileExist(isFull ? path : writablePath() + path) || isFileExist(path);
}

// False also when there was nothing to remove.
bool QKFile::removeFile(const std::string& path) { return remove(path.c_str()) == 0; }

bool QKFile::createDirectory(const std::string& path) {
    return engine::FileUtils::getInstance()->createDirectory(path);
}

time_t QKFile::getFileCreationTime(const std::string& path) {
    struct stat info;
    return stat(path.c_str(), &info) == 0 ? info.st_mtime : 0;
}

// Without a "/" rfind gives npos, and npos + 1 wraps to 0, so the whole path is the name. A path
// that ends with "/" gives "".
std::string QKFile::getFileNameFromPath(const std::string& path) { return path.substr(path.rfind('/') + 1); }

std::string QKFile::getFilePathWithoutFileName(const std::string& path) {
    const size_t slash = path.rfind('/');
    return slash == std::string::npos ? "" : path.substr(0, slash);
}

// "ui/coin.pvr.ccz" becomes "ui/coin"; a path without a dot comes back whole.
std::string QKFile::removeFileExtension(const std::string& path) { return path.substr(0, path.find('.')); }
