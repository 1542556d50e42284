#pragma once

#include <filesystem>

#include "QK/AMF/Amf.h"

// The demo's data is written as JSON with comments, so that a person can edit it. Both functions throw a
// std::runtime_error that names the file and what is wrong with it.
namespace demo {

Amf readJson(const std::filesystem::path& file);

// Every "NAME.json" of the folder under the key NAME.
Amf readJsonFolder(const std::filesystem::path& folder);

}  // namespace demo
