#pragma once

#include <cstdint>
#include <mutex>
#include <string>
#include <vector>

#include "engine/Value.h"

namespace engine {

struct Data {
    std::vector<uint8_t> bytes;
};

// Finds and reads the game's files: resources by a name relative to the search paths, and what the game stored by its
// full path. Any thread may call it. What is missing or broken gives an empty result without a report.
//
// Names may come from downloaded data. So a relative name that climbs out of its search path counts as missing, and so
// does an absolute one outside the writable path, the search paths and assets/. Folders may be asked for and created
// anywhere, but removed only inside the writable path.
class FileUtils {
public:
    static FileUtils* getInstance();

    // Where the game may write. Ends in "/"; set it before anything uses it. A program that sets none gets a scratch
    // folder.
    void setWritablePath(const std::string& path);
    std::string getWritablePath() const;

    // Kept as given and tried in order.
    void setSearchPaths(const std::vector<std::string>& paths);
    std::vector<std::string> getSearchPaths() const;

    // The path of an existing file, which resolves to itself again; "" when there is none.
    std::string fullPathForFilename(const std::string& name) const;
    // The name beside another file, whether or not it exists.
    std::string fullPathFromRelativeFile(const std::string& name, const std::string& relativeTo) const;
    bool isFileExist(const std::string& name) const;  // false for a folder

    Data getDataFromFile(const std::string& name) const;
    std::string getStringFromFile(const std::string& name) const;
    ValueMap getValueMapFromFile(const std::string& name) const;

    bool isDirectoryExist(const std::string& path) const;
    bool createDirectory(const std::string& path);  // with its parents; true if it exists already
    bool removeDirectory(const std::string& path);  // with its contents
    bool removeFile(const std::string& path);

    void purgeCachedEntries();  // nothing to purge: every look-up asks the disk

    // The entries under assets/ of this zip archive, instead of those of the last one, count as lying in assets/ when
    // no search path has the file. They are unpacked into the writable path, and again only when the archive has
    // changed. False: there is no archive, or not all of it could be unpacked.
    bool openArchive(const std::string& path);

private:
    FileUtils() = default;

    // Call them under the lock.
    const std::string& writable() const;
    std::vector<std::string> placesInArchive(const std::string& name) const;

    mutable std::mutex mutex;  // guards all three
    mutable std::string writablePath;
    std::vector<std::string> searchPaths;
    std::string archiveFolder;  // where the open archive lies unpacked; "" without one
};

}  // namespace engine
