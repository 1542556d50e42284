#pragma once

#include <string>

#include "QK/AMF/Amf.h"

// What a playthrough begins with: the player's device, and the demo's admin data, but for battles that take seconds.
struct World {
    explicit World(const std::string& folder);

    void lengthenFirstBattle();
    void publish() const;  // for the game to download

    const std::string home, www;  // folders: of the device, and of the downloads
    Amf sections;                 // by name
};
