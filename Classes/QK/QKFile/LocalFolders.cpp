/*
 * Puts the log folder "Logs" straight inside the engine's writable folder.
 */
#include "QK/QKFile/LocalFolders.h"

#include "engine/Files.h"

std::string GameUtils::getLogStoragePath() { return engine::FileUtils::getInstance()->getWritablePath() + "Logs"; }

void GameUtils::disableBackupToIcloud(const std::string&) {}
