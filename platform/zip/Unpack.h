#pragma once

#include <string>

namespace zip {

// Writes the files of an archive whose names begin with the prefix into a folder (its path ends in "/"), by their full
// names. One that is damaged, or whose name climbs upwards, is left out, and the result is false.
bool unpack(const std::string& archivePath, const std::string& prefix, const std::string& folder);

}  // namespace zip
