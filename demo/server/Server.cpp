/*
 * Puts the server together and runs it. One thread runs the io_context, which accepts on both
 * ports and ticks the rules, while HTTP connections go on to threads of their own. Requests, ticks
 * and the caller's play() meet in one Sessions, which lets them in one at a time.
 */
#include "server/Server.h"

#include <cstdio>
#include <thread>

#include "server/HttpConnections.h"
#include "server/Listener.h"
#include "server/Sessions.h"
#include "server/Site.h"
#include "server/SocketLink.h"

namespace demo {

// Each member uses those before it.
struct Server::Running {
    Running(const ServerOptions& given, Rules rules) : options(given), sessions(options, std::move(rules)) {
        // An unset public port takes the bound one, known by now because the listeners bind when
        // they are constructed.
        if (options.publicHttpPort == 0) options.publicHttpPort = httpListener.port();
        if (options.publicGamePort == 0) options.publicGamePort = gameListener.port();

        httpListener.listen([this](Listener::Socket socket) { httpConnections.add(std::move(socket)); });
        if (!options.refuseSocket) {
            gameListener.listen([this](Listener::Socket socket) {
                std::make_shared<SocketLink>(std::move(socket), Wire{options.compressed}, sessions)->start();
            });
        }
        if (options.tickTime.count() > 0) tickLater();
        // Started last, so that whatever throws before it leaves no running thread behind.
        thread = std::thread([this] { io.run(); });
    }

    ~Running() {
        // First the context stops, so that nothing more is accepted or ticked. Then the closed
        // site wakes its long polls, which could otherwise hold up the destructor of
        // httpConnections for as long as pollTime.
        io.stop();
        thread.join();
        site.close();
    }

    void tickLater() {
        ticker.expires_after(options.tickTime);
        ticker.async_wait([this](asio::error_code) {
            try {
                sessions.tick();
            } catch (const std::exception& error) {
                std::fprintf(stderr, "server: a tick failed: %s\n", error.what());
            }
            // Set only after the tick has ended, so a slow one delays the next instead of
            // overlapping it.
            tickLater();
        });
    }

    ServerOptions options;
    asio::io_context io;
    Sessions sessions;
    Site site{options, sessions};
    HttpConnections httpConnections{site};
    Listener httpListener{io, options.httpPort};
    Listener gameListener{io, options.gamePort};
    asio::steady_timer ticker{io};
    std::thread thread;  // runs the context: accepts, serves the game socket, ticks
};

Server::Server(const ServerOptions& options, Rules rules)
    : running(std::make_unique<Running>(options, std::move(rules))) {}

Server::~Server() = default;

int Server::httpPort() const { return running->httpListener.port(); }

int Server::gamePort() const { return running->gameListener.port(); }

void Server::play(const std::function<void(Turn&)>& action) { running->sessions.play(action); }

void Server::tick() { running->sessions.tick(); }

}  // namespace demo
