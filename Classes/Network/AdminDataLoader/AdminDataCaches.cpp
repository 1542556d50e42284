/*
 * Builds and compares the lists that decide which content files are kept, deleted or downloaded. A
 * configuration goes through remoteCacheOf(), which turns server paths into local names;
 * takeInventory() then holds the local cache against it, and filesToDownload() lists what is still
 * lacking. The functions keep no state, and the disk is asked only through the Exists function
 * that the caller passes in.
 */
#include "Network/AdminDataLoader/AdminDataCaches.h"

#include <rapidjson/document.h>

#include "QK/Debug/QKLog.h"

namespace AdminDataCaches {
namespace {

bool checkName(const std::string& name) {
    const bool safe = isSafeLocalName(name);
    QK_ASSERT(safe, "Unsafe file name: " << name);
    return safe;
}

// Takes over the md5 and the size and drops all other fields; missing ones become "" and 0.
Amf copyOfRecord(const Amf& record) { return fileRecord(record.getString("md5", ""), record.getInt("size", 0)); }

// The md5 alone decides, and the size is not compared. Two records without an md5 count as the
// same file.
bool listsSameFile(const Amf& list, const AmfEntry& file) {
    return list.isSet(file.first) && list.at(file.first).getString("md5", "") == file.second.getString("md5", "");
}

std::string textOf(const rapidjson::Value& json) { return {json.GetString(), json.GetStringLength()}; }

}  // namespace

Amf fileRecord(const std::string& md5, int size) {
    Amf record;
    record["md5"] = md5;
    record["size"] = size;
    return record;
}

std::optional<Amf> readManifest(const std::string& json) {
    rapidjson::Document document;
    if (document.Parse(json.c_str()).HasParseError() || !document.IsObject()) return std::nullopt;
    Amf manifest(Amf::Array);
    for (const auto& member : document.GetObject()) {
        const rapidjson::Value& file = member.value;
        // A member that is no object is skipped, and one with a missing or mistyped field gets the
        // default, so one odd entry doesn't cost the whole manifest.
        if (!file.IsObject()) continue;
        manifest[textOf(member.name)] =
            fileRecord(file.HasMember("md5") && file["md5"].IsString() ? textOf(file["md5"]) : "",
                       file.HasMember("size") && file["size"].IsInt() ? file["size"].GetInt() : 0);
    }
    return manifest;
}

std::optional<Amf> decodeMap(const std::string& bytes) {
    Amf map;
    // The size test comes first, so the decoder never gets an empty buffer.
    if (bytes.empty() || map.decode(bytes.data(), static_cast<int>(bytes.size()), false) < 0 || !map.isArray()) {
        return std::nullopt;
    }
    return map;
}

Amf withSafeNames(const Amf& cache) {
    Amf safe(Amf::Array);
    for (const AmfEntry& file : cache) {
        if (checkName(file.first)) safe[file.first] = file.second;
    }
    return safe;
}

Amf remoteCacheOf(const Amf& templates, const AdminDataNames& names) {
    Amf cache(Amf::Array);
    for (const auto& [serverPath, given] : templates) {
        // Files for other kinds of device are left out, so they are neither downloaded nor kept.
        if (!names.suitsDevice(serverPath)) continue;
        const std::optional<std::string> name = names.localName(serverPath);
        if (!name) {
            qkAssertFailed("Classes/Network/AdminDataLoader/AdminDataLoader.cpp", "processRemoteConfig", 227,
                           "File : " + removeAnticache(serverPath) + " no admin amf and not binary content file");
            continue;
        }
        if (!checkName(*name)) continue;
        // Should two server paths lead to one local name, the later record replaces the earlier.
        Amf& record = cache[*name] = copyOfRecord(given);
        record["url"] = serverPath;
        record["r1"] = given.getInt("restriction_group_id_1", FileParams::noGroup);
        record["r2"] = given.getInt("restriction_group_id_2", FileParams::noGroup);
    }
    return cache;
}

// With the slash: a content file may well be called "shrine.png".
bool hasOldFormat(const Amf& localCache) {
    // Judges by the first key alone; the size test keeps begin() from being read on an empty map.
    return localCache.assocSize() > 0 && localCache.begin()->first.rfind("shr/", 0) == 0;
}

Amf converted(const Amf& oldCache, const AdminDataNames& names) {
    Amf cache(Amf::Array);
    for (const auto& [serverPath, record] : oldCache) {
        const std::optional<std::string> name = names.localNameOfOldKey(serverPath);
        if (name && checkName(*name)) cache[*name] = copyOfRecord(record);
    }
    return cache;
}

Inventory takeInventory(const Amf& manifest, const Amf& localCache, const Amf& remoteCache, const Exists& exists) {
    // Starts from the manifest, and downloads that are still wanted overwrite its entries. With
    // md5 A in the package and B downloaded, a server that wants B gets B as present. If it wants
    // C, the download is stale and the package's A stays as present, so filesToDownload() will ask
    // for C.
    Inventory inventory{manifest, {}};
    for (const AmfEntry& file : localCache) {
        if (exists(file.first) && listsSameFile(remoteCache, file)) {
            inventory.present[file.first] = file.second;
        } else {
            inventory.stale.push_back(file.first);
        }
    }
    return inventory;
}

FileQueue filesToDownload(const Amf& present, const Amf& remoteCache, const Exists& exists) {
    FileQueue files;
    for (const AmfEntry& file : remoteCache) {
        // Being listed is not enough: a file that has vanished from the disk is fetched again.
        if (listsSameFile(present, file) && exists(file.first)) continue;
        const Amf& record = file.second;
        files.push_back(std::make_shared<FileParams>(record.getString("url", ""), record.getString("md5", ""),
                                                     file.first, record.getInt("size", 0), record.getInt("r1", 0),
                                                     record.getInt("r2", 0)));
    }
    return files;
}

}  // namespace AdminDataCaches
