#pragma once

#include <string>
#include <vector>

#include "coop/Program.h"

// The demo's two servers on loopback ports: the game's, and the room server of battles for two. This process and those
// that it starts from now on find them through the environment. They end with this object, or with this process.
class Servers {
public:
    // The options are those of gamed; unless they name ports, it takes free ones. Throws when a server doesn't start.
    explicit Servers(const std::string& database, const std::vector<std::string>& options = {});

    int getHttpPort() const { return httpPort; }

private:
    Program gameServer;
    Program roomServer;
    const int httpPort;
};
