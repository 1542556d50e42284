#pragma once

#include <memory>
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
    int getGamePort() const { return gamePort; }

    void stopGameServer() { gameServer.reset(); }  // as by a crash
    void restartGameServer();                      // on the same ports, with the same database

private:
    void startGameServer();

    const std::string database;
    const std::vector<std::string> options;
    int httpPort = 0;
    int gamePort = 0;
    std::unique_ptr<Program> gameServer;
    Program roomServer;
};
