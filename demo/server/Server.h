#pragma once

#include <functional>
#include <memory>

#include "server/Rules.h"
#include "server/ServerOptions.h"

namespace demo {

// All that the game talks to, on this machine alone: login, client API and downloads on one port, the game socket on
// another. It serves on threads of its own from construction to destruction. One that is started on the same ports and
// database goes on where this one stopped, however it stopped.
class Server {
public:
    explicit Server(const ServerOptions& options = {}, Rules rules = {});  // throws when a port or the file is no good
    ~Server();

    int httpPort() const;
    int gamePort() const;

    // From any thread, but not from inside a turn.
    void play(const std::function<void(Turn&)>& action);  // a turn of the caller's own: to look, to change, to push
    void tick();

private:
    struct Running;
    const std::unique_ptr<Running> running;
};

}  // namespace demo
