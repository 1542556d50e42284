#pragma once

#include <ctime>
#include <string>
#include <unordered_map>
#include <vector>

// Finds the file that a resource name stands for, and keeps folders in order. Files in the writable folder win over
// packaged ones of the same name, and those in its subfolder "editor_norepo" over both.
//
// Nothing here checks where a path leads: who takes a name from a server or a manifest refuses absolute names and ".."
// first.
class QKFile {
public:
    // The file for a resource on this device: "ui/coin.png" may become "ui/coin-med.png". "" when there is none.
    // These four ask for the device's size class and are part of the library qk_screen.
    static std::string fileName(const std::string& name, bool unused);
    static std::string fileName(const char* name, bool unused);
    static std::string fileNameWithExtensionAndFolder(std::string name, std::string extension, std::string folder);
    static std::string fileNameForDevice(const std::string& path);  // no folder, and nobody looks whether it exists

    // The first place that has the file: a full path in the writable folder, or the relative name; "" when none has.
    static std::string getFullPathToFile(const std::string& name, const std::string& extension,
                                         const std::string& folder);
    static void extractComponentsFromFilePath(const std::string& path, std::string& name, std::string& extension,
                                              std::string& folder);

    // The image file that exists for a texture, compressed ones first; the name with ".png" when none does.
    static std::string pathForImage(std::string path);

    // What fileName found first for each name. Main thread only.
    static void clearFileNameCache();
    static void removeFileNameFromCache(const std::string& name);

    // Folders outside the writable one are packaged folders. Links are never listed.
    static std::vector<std::string> getFilesListFromDir(const std::string& dir, bool includeDirectories);
    static void cleanupDirectory(const std::string& dir, int maxAgeSeconds);

    static bool fileExists(const std::string& path);
    static bool removeFile(const std::string& path);
    static bool createDirectory(const std::string& path);
    static time_t getFileCreationTime(const std::string& path);  // of its last change; 0 when it can't be read

    static std::string getFileNameFromPath(const std::string& path);
    static std::string getFilePathWithoutFileName(const std::string& path);
    static std::string removeFileExtension(const std::string& path);  // all from the first "." of the whole path

    QKFile() = delete;

private:
    static std::unordered_map<std::string, std::string>& fileNameCache();
};
