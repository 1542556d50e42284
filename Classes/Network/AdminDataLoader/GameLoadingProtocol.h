#pragma once

#include <string>
#include <unordered_map>

#include "QK/Observer/BaseObserverProtocol.h"

// Hears how the game's start goes on. A file is known by its path on the server; its size is the one that the
// configuration names, in bytes. Main thread only.
class GameLoadingProtocol : public BaseObserverProtocol {
public:
    // From the launcher
    virtual void gameStarted(void* /*alwaysNull*/) {}
    virtual void gameStartingStatus(std::string /*stage*/) {}  // "authphp", then "eservconnect"

    // From the admin-data loader
    virtual void fileProgress(const std::string& /*url*/, float /*fraction*/) {}
    virtual void fileDownloaded(const std::string& /*url*/, int /*size*/) {}                 // checked and stored
    virtual void configDownloaded(const std::unordered_map<std::string, int>& /*sizes*/) {}  // the foreground's files
    virtual void fileAddedToForegroundDownload(const std::string& /*url*/, int /*size*/) {}  // again, after a failure
};
