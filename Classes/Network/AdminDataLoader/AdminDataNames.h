#pragma once

#include <optional>
#include <string>

std::string getAdminAmfSign();  // how the server paths of the current language's sections begin

std::string removeAnticache(const std::string& path);  // "ui/icon_md5abc.png" is "ui/icon.png"

// Whether a download may be stored, or deleted, under this name: it stays inside the writable folder, and is none of
// the files that the game keeps there itself.
bool isSafeLocalName(const std::string& name);

// What the files of the admin-data service are called on one device.
struct AdminDataNames {
    static constexpr const char* manifest = "description.js";
    static constexpr const char* localCache = "LocalCache.amf";
    static constexpr const char* remoteCache = "RemoteCache.amf";
    static constexpr const char* unsentRed = "unsent_rq.amf";
    static constexpr const char* unsentYellow = "unsent_yq.amf";
    static constexpr const char* partialDownload = "download.part";
    static constexpr const char* sectionFolder = "adminData";

    static AdminDataNames current();  // of this device, in the language of the moment

    bool suitsDevice(const std::string& serverPath) const;  // false: in another format of textures or sounds

    // Nothing: it is neither a section nor a content file. The name may be unsafe.
    std::optional<std::string> localName(const std::string& serverPath) const;
    std::optional<std::string> localNameOfOldKey(const std::string& serverPath) const;  // of a cache of former times

    std::string sectionFile(const std::string& section) const { return adminAmfPrefix + section + ".amf"; }
    std::optional<std::string> sectionOf(const std::string& localName) const;

    std::string adminAmfSign;    // "shr/ae/en"
    std::string adminAmfPrefix;  // "adminData/AMF_en_"
    std::string graphicsFolder;  // "data-etc1"
    std::string soundFolder;     // "OGG"

private:
    std::optional<std::string> plainName(const std::string& serverPath) const;  // a sound still has its format
};
