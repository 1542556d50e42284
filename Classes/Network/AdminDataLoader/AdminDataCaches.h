#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "Network/AdminDataLoader/AdminDataNames.h"
#include "Network/AdminDataLoader/FileParams.h"
#include "QK/AMF/Amf.h"

// The loader's three lists of files, each a map from the local name to a record:
//   the bundle manifest  what came with the package   {md5, size}
//   the local cache      what has been downloaded     {md5, size}
//   the remote cache     what the server wants here   {md5, size, url, r1, r2}
// Nothing here touches the disk. No cache that is made or read here holds an unsafe name: each is an assertion.
namespace AdminDataCaches {

Amf fileRecord(const std::string& md5, int size);

std::optional<Amf> readManifest(const std::string& json);  // nothing: it is no JSON object
std::optional<Amf> decodeMap(const std::string& bytes);    // nothing: they are cut off, or hold something else
Amf withSafeNames(const Amf& cache);

Amf remoteCacheOf(const Amf& templates, const AdminDataNames& names);  // the configuration's map of server paths

// Older versions of the game kept the local cache by server paths.
bool hasOldFormat(const Amf& localCache);
Amf converted(const Amf& oldCache, const AdminDataNames& names);

using Exists = std::function<bool(const std::string& name)>;

// What of the downloads is still of use.
struct Inventory {
    Amf present;                     // the manifest, and over it the downloads that the server still wants
    std::vector<std::string> stale;  // the other names of the local cache
};
Inventory takeInventory(const Amf& manifest, const Amf& localCache, const Amf& remoteCache, const Exists& exists);

FileQueue filesToDownload(const Amf& present, const Amf& remoteCache, const Exists& exists);

}  // namespace AdminDataCaches
