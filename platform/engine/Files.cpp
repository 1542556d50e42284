/*
 * Finds, reads and removes files, and serves an unpacked zip archive as if its contents lay in
 * assets/. Reads go through fullPathForFilename, which gives the path of an existing regular file
 * or "", and readWhole turns "" into an empty result. The mutex guards the configured paths; a
 * read lets go of it before opening the file. openArchive unpacks into the writable path, so that
 * path has to be set earlier.
 */
#include "engine/Files.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <fstream>

#include "engine/Hooks.h"
#include "zip/Unpack.h"

namespace fs = std::filesystem;

namespace engine {

namespace {

bool isRegularFile(const std::string& path) {
    struct stat info;
    return stat(path.c_str(), &info) == 0 && S_ISREG(info.st_mode);
}

bool startsWith(const std::string& text, const std::string& start) { return text.compare(0, start.size(), start) == 0; }

// An empty name just ensures the closing slash: "a" becomes "a/", while an empty folder stays
// empty.
std::string joined(const std::string& folder, const std::string& name) {
    return folder.empty() || folder.back() == '/' ? folder + name : folder + "/" + name;
}

// Whether the relative name leaves the folder it is looked up in, at any point on its way.
bool climbsOut(const std::string& name, size_t from = 0) {
    // Counts the folders entered so far. "a/../b" goes 1, 0, 1 and stays inside; "a/../../b" goes
    // 1, 0, -1 and climbs out. Empty parts and "." do not count.
    int depth = 0;
    while (from < name.size()) {
        const size_t end = std::min(name.find('/', from), name.size());
        const size_t length = end - from;
        if (length == 2 && name.compare(from, 2, "..") == 0) {
            if (--depth < 0) return true;
        } else if (length > 0 && !(length == 1 && name[from] == '.')) {
            ++depth;
        }
        from = end + 1;
    }
    return false;
}

// Compares normalized text, so path must be absolute; a relative one gives false. The closing
// slash of root keeps "/data/game2/x" from passing as below "/data/game", and the folder itself is
// not below itself.
bool isBelow(const std::string& path, const std::string& folder) {
    std::error_code error;
    const std::string root = joined(fs::absolute(folder, error).lexically_normal().string(), "");
    if (root.empty()) return false;
    const std::string normal = fs::path(path).lexically_normal().string();
    return normal.size() > root.size() && startsWith(normal, root);
}

// The C calls stop at a NUL, so they would see a shorter path than the checks on the whole string
// did.
bool hasNul(const std::string& path) { return path.find('\0') != std::string::npos; }

template <class Bytes>
Bytes readWhole(const std::string& path) {
    Bytes bytes;
    if (path.empty()) return bytes;
    std::FILE* file = std::fopen(path.c_str(), "rb");
    if (!file) return bytes;
    struct stat info;
    // Asks the opened file and not the path, so size and contents belong to the same file. A
    // folder can be opened for reading too, hence the check of its kind.
    if (fstat(fileno(file), &info) == 0 && S_ISREG(info.st_mode)) {
        bytes.resize(static_cast<size_t>(info.st_size));
        // All or nothing: a short read gives an empty result, never a part of the file.
        if (std::fread(bytes.data(), 1, bytes.size(), file) != bytes.size()) bytes.clear();
    }
    std::fclose(file);
    return bytes;
}

// Tells a file from others, and from what it was before a change. "" when there is no such file.
std::string stampOf(const std::string& path) {
    struct stat info;
    if (hasNul(path) || stat(path.c_str(), &info) != 0 || !S_ISREG(info.st_mode)) return "";
    return path + " " + std::to_string(info.st_size) + " " + std::to_string(info.st_mtim.tv_sec) + " " +
           std::to_string(info.st_mtim.tv_nsec);
}

const std::string assets = "assets/";  // in the working directory: what the game is delivered with

}  // namespace

FileUtils* FileUtils::getInstance() {
    // Never deleted, so destructors that run at exit can still use it.
    static FileUtils* instance = new FileUtils;
    return instance;
}

// Chooses the scratch folder on first use. The user id in its name gives each user a separate one.
const std::string& FileUtils::writable() const {
    if (writablePath.empty()) {
        writablePath = "/tmp/gravetide-" + std::to_string(getuid()) + "/";
        mkdir(writablePath.c_str(), 0700);
    }
    return writablePath;
}

void FileUtils::setWritablePath(const std::string& path) {
    std::error_code error;
    // Made absolute at once, so a later change of the working directory does not move it.
    const std::string full = joined(fs::absolute(path, error).lexically_normal().string(), "");
    // Callers cut paths at their first "." and tell log files by "/Logs/".
    ENGINE_ASSERT(full.find('.') == std::string::npos && full.find("/Logs/") == std::string::npos,
                  "unfit writable path " + full);
    fs::create_directories(full, error);
    const std::lock_guard<std::mutex> lock(mutex);
    writablePath = full;
}

// Code that already holds the lock must call writable() instead, because a std::mutex can't be
// locked twice by one thread.
std::string FileUtils::getWritablePath() const {
    const std::lock_guard<std::mutex> lock(mutex);
    return writable();
}

void FileUtils::setSearchPaths(const std::vector<std::string>& paths) {
    const std::lock_guard<std::mutex> lock(mutex);
    searchPaths = paths;
}

std::vector<std::string> FileUtils::getSearchPaths() const {
    const std::lock_guard<std::mutex> lock(mutex);
    return searchPaths;
}

std::string FileUtils::fullPathForFilename(const std::string& name) const {
    if (name.empty() || hasNul(name)) return "";
    const std::lock_guard<std::mutex> lock(mutex);

    if (name[0] == '/') {
        if (!isRegularFile(name)) return "";
        // An existing file is not enough, it must also lie in one of these folders. The name goes
        // back as it was given.
        if (isBelow(name, writable()) || isBelow(name, assets)) return name;
        for (const std::string& path : searchPaths) {
            if (!path.empty() && isBelow(name, path)) return name;
        }
        return "";
    }

    // A full path found earlier through a relative search path.
    const auto standsBelow = [&](const std::string& path) {
        return !path.empty() && startsWith(name, path) && !climbsOut(name, path.size()) && isRegularFile(name);
    };
    if (standsBelow(assets)) return name;
    if (climbsOut(name)) return "";
    // The first search path that has the file wins, so earlier paths override later ones.
    for (const std::string& path : searchPaths) {
        const std::string full = joined(path, name);
        if (isRegularFile(full)) return full;
    }
    // With the search path "res/", "a.png" resolves to "res/a.png". Asked for that, the loop above
    // looks for "res/res/a.png", and this one then returns the name unchanged.
    for (const std::string& path : searchPaths) {
        if (standsBelow(path)) return name;
    }
    for (const std::string& place : placesInArchive(name)) {
        if (isRegularFile(place)) return place;
    }
    return "";
}

// Lists candidates without asking whether they exist. With the search path "assets/img", "a.png"
// gives assets/img/a.png inside the archive folder; a search path outside assets/ adds nothing
// unless the name itself starts with assets/.
std::vector<std::string> FileUtils::placesInArchive(const std::string& name) const {
    std::vector<std::string> places;
    if (archiveFolder.empty()) return places;
    const auto consider = [&](const std::string& path) {
        if (startsWith(path, assets) && !climbsOut(path, assets.size())) places.push_back(archiveFolder + path);
    };
    consider(name);
    for (const std::string& path : searchPaths) consider(joined(path, name));
    return places;
}

std::string FileUtils::fullPathFromRelativeFile(const std::string& name, const std::string& relativeTo) const {
    // For "b.png" beside "maps/a.txt" this keeps "maps/" and gives "maps/b.png". Without a slash
    // rfind gives npos, which plus 1 is 0, so the name stands alone.
    return relativeTo.substr(0, relativeTo.rfind('/') + 1) + name;
}

bool FileUtils::isFileExist(const std::string& name) const { return !fullPathForFilename(name).empty(); }

Data FileUtils::getDataFromFile(const std::string& name) const {
    return {readWhole<std::vector<uint8_t>>(fullPathForFilename(name))};
}

std::string FileUtils::getStringFromFile(const std::string& name) const {
    return readWhole<std::string>(fullPathForFilename(name));
}

ValueMap FileUtils::getValueMapFromFile(const std::string& name) const {
    return parsePropertyList(getStringFromFile(name));
}

bool FileUtils::isDirectoryExist(const std::string& path) const {
    std::error_code error;
    if (path.empty() || hasNul(path)) return false;
    // Needs no lock, since an absolute path uses none of the guarded members.
    if (path[0] == '/') return fs::is_directory(path, error);
    const std::lock_guard<std::mutex> lock(mutex);
    for (const std::string& place : placesInArchive(path)) {
        if (fs::is_directory(place, error)) return true;
    }
    if (startsWith(path, assets)) return fs::is_directory(path, error);
    for (const std::string& searchPath : searchPaths) {
        if (!climbsOut(path) && fs::is_directory(joined(searchPath, path), error)) return true;
    }
    return false;
}

bool FileUtils::createDirectory(const std::string& path) {
    std::error_code error;
    if (path.empty() || hasNul(path)) return false;
    fs::create_directories(path, error);
    // Asks the disk, because create_directories also returns false when the folder was there
    // before.
    return fs::is_directory(path, error);
}

bool FileUtils::removeDirectory(const std::string& path) {
    std::error_code error;
    if (hasNul(path) || !isBelow(path, getWritablePath())) return false;
    // A failed remove_all returns the largest uintmax_t, which is above 0 too, so the error has to
    // be asked as well.
    return fs::is_directory(path, error) && fs::remove_all(path, error) > 0 && !error;
}

bool FileUtils::removeFile(const std::string& path) {
    // The look-up finds only regular files, so a folder is never removed here.
    const std::string full = fullPathForFilename(path);
    return !full.empty() && std::remove(full.c_str()) == 0;
}

void FileUtils::purgeCachedEntries() {}

bool FileUtils::openArchive(const std::string& path) {
    // Locks only for the switch, so other threads can go on looking up files during the unpacking.
    const auto serveFrom = [this](const std::string& folder) {
        const std::lock_guard<std::mutex> lock(mutex);
        archiveFolder = folder;
    };
    const std::string stamp = stampOf(path);
    // Without an archive the last one is no longer served either, though its unpacked files stay
    // on the disk.
    if (stamp.empty()) {
        serveFrom("");
        return false;
    }

    const std::string folder = getWritablePath() + "Expansion/", stampFile = folder + "stamp";
    // The stamp holds path, size and time of change, so another archive or a changed one doesn't
    // match and is unpacked anew.
    bool whole = readWhole<std::string>(stampFile) == stamp;
    if (!whole) {
        // Keeps other threads from finding files in a folder that is being emptied and refilled.
        serveFrom("");
        // The stamp goes first and comes last: what is interrupted is done again at the next start.
        std::remove(stampFile.c_str());
        removeDirectory(folder);
        whole = zip::unpack(path, assets, folder);
        if (whole) std::ofstream(stampFile) << stamp;
    }
    // Also after a partial unpacking: what did arrive is served, while the missing stamp makes the
    // next call try again.
    serveFrom(folder);
    return whole;
}

}  // namespace engine
