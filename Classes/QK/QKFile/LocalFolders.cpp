#include "QK/QKFile/LocalFolders.h"

void GameUtils::disableBackupToIcloud(const std::string&) {}
