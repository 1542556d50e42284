// doomed_server FOLDER PUBLIC_HTTP_PORT PUBLIC_GAME_PORT COMPRESSED: the game's server by a test's clock, with one more
// command: "note" adds its number to the world's list "notes". Prints its two ports, and serves until it is killed.

#include <cstdio>
#include <cstdlib>

#include "Network/BadLine/SharedClock.h"
#include "server/Server.h"
#include "server/rules/GameRules.h"
#include "sources/Sources.h"

int main(int, char** argv) {
    const std::string folder = argv[1];
    demo::ServerOptions options;
    options.database = folder + "server.sqlite";
    options.www = folder + "www";
    options.publicHttpPort = std::atoi(argv[2]);
    options.publicGamePort = std::atoi(argv[3]);
    options.compressed = std::atoi(argv[4]) != 0;
    options.clock = [&now = sharedClock(folder + "clock")] { return now.load(); };

    demo::Rules rules = demo::gameRules(demo::readJsonFolder("demo/data/sections"), demo::NewUsers::Veterans);
    rules.commands["note"] = [](demo::Call& call) {
        call.turn.world()["notes"].add(call.request.at("number"));
        call.answer["data"] = call.request.at("number");
    };

    const demo::Server server(options, rules);
    std::printf("%d %d\n", server.httpPort(), server.gamePort());
    std::fflush(stdout);
    for (;;) pause();
}
