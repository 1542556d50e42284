#include "start/Servers.h"

#include <cstdlib>
#include <sstream>
#include <stdexcept>

namespace {

// A server prints them when it is ready.
std::istringstream portsOf(Program& server, const std::string& name) {
    const std::vector<std::string> lines = server.read();
    if (lines.empty()) throw std::runtime_error("the " + name + " did not start");
    return std::istringstream(lines.front());
}

void announce(const char* variable, int port) { setenv(variable, ("127.0.0.1:" + std::to_string(port)).c_str(), 1); }

}  // namespace

Servers::Servers(const std::string& database, const std::vector<std::string>& options)
    : database(database), options(options), roomServer({ROOMD, "--port", "0"}) {
    int roomPort = 0;
    portsOf(roomServer, "room server") >> roomPort;
    announce("GRAVETIDE_RELAY", roomPort);
    startGameServer();
    announce("GRAVETIDE_AUTH_HOST", httpPort);
}

void Servers::restartGameServer() {
    stopGameServer();
    startGameServer();
}

void Servers::startGameServer() {
    std::vector<std::string> command{GAMED, "--database", database};
    command.insert(command.end(), {"--port", std::to_string(httpPort), "--game-port", std::to_string(gamePort)});
    command.insert(command.end(), options.begin(), options.end());
    gameServer = std::make_unique<Program>(command);
    portsOf(*gameServer, "game server") >> httpPort >> gamePort;
}
