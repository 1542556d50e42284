#pragma once

#include <string>

// The game-wide helpers that the log and the settings already need. The others join this namespace further up.
namespace GameUtils {

std::string getLogStoragePath();                      // full path of the log folder, without a "/" at the end
void disableBackupToIcloud(const std::string& path);  // only iOS copies files into a cloud backup: nothing to do here

}  // namespace GameUtils
