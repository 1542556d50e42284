/*
 * Starts both programs, then waits for the line in which each one tells its port, and publishes
 * the addresses in the environment. The ports must be read first, since the programs are started
 * with port 0 and choose their own.
 */
#include "start/Servers.h"

#include <cstdlib>
#include <stdexcept>

namespace {

std::vector<std::string> gameServerCommand(const std::string& database, const std::vector<std::string>& options) {
    std::vector<std::string> command{GAMED, "--database", database, "--port", "0", "--game-port", "0"};
    // The caller's options come last, so a port named there follows the default 0.
    command.insert(command.end(), options.begin(), options.end());
    return command;
}

// A server prints it first, when it is ready.
int portOf(Program& server, const std::string& name) {
    const std::vector<std::string> lines = server.read();
    if (lines.empty()) throw std::runtime_error("the " + name + " did not start");
    return std::stoi(lines.front());
}

// The final 1 replaces a value that this process has inherited.
void announce(const char* variable, int port) { setenv(variable, ("127.0.0.1:" + std::to_string(port)).c_str(), 1); }

}  // namespace

// Members are built in the order of their declaration, so httpPort can read from gameServer. An
// exception here destroys the members already built.
Servers::Servers(const std::string& database, const std::vector<std::string>& options)
    : gameServer(gameServerCommand(database, options)),
      roomServer({ROOMD, "--port", "0"}),
      httpPort(portOf(gameServer, "game server")) {
    announce("GRAVETIDE_AUTH_HOST", httpPort);
    announce("GRAVETIDE_RELAY", portOf(roomServer, "room server"));
}
