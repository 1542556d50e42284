// The game's server as a program. When it is ready it prints its HTTP port and its game port, on one line.

#include <csignal>
#include <cstdio>
#include <exception>

#include "server/Server.h"
#include "server/rules/GameRules.h"
#include "sources/Sources.h"
#include "world/Options.h"

namespace {

// The defaults in this text repeat those set in main(), so the two have to change together.
const char* const usage = R"(usage: gamed [OPTION]...
  --port N, --game-port N   for HTTP (7718) and the game socket (7719); 0 is any free one
  --database FILE           users and sessions; made when it is missing
  --www FOLDER              the downloads
  --sections FOLDER         the admin data that they were made from
  --veterans                new users have finished the tutorial, and can play together at once
  --compressed              compress the game's messages
  --refuse-socket           leave clients only the long-poll channel
  --admins                  every user gets the developer's window
  --enable-asserts          every user gets the developer's aids
  --enable-log              every user's game writes its log
  --wrong-version URL       send every client there for a newer version
)";

}  // namespace

// Returns 2 for a bad command line, 1 when an exception ends the start, and 0 after SIGINT or
// SIGTERM.
int main(int argc, char** argv) {
    demo::ServerOptions options;
    options.httpPort = 7718;
    options.gamePort = 7719;
    options.database = DEMO_FILES "/server.sqlite";
    options.www = DEMO_FILES "/www";
    std::string sections = DEMO_DATA "/sections";
    bool veterans = false;
    // Pairs each option with the address of the variable it sets: numbers first, then texts, then
    // switches. The variables hold their defaults already, so an option that is not given leaves
    // its default in place.
    const Options commandLine{{{"--port", &options.httpPort}, {"--game-port", &options.gamePort}},
                              {{"--database", &options.database},
                               {"--www", &options.www},
                               {"--sections", &sections},
                               {"--wrong-version", &options.wrongVersionUrl}},
                              {{"--veterans", &veterans},
                               {"--compressed", &options.compressed},
                               {"--refuse-socket", &options.refuseSocket},
                               {"--admins", &options.admins},
                               {"--enable-asserts", &options.enableAsserts},
                               {"--enable-log", &options.enableLog}}};
    if (!commandLine.parse(argc, argv)) {
        std::fputs(usage, stderr);
        return 2;
    }

    // Blocked before there are other threads, so that they reach only sigwait.
    sigset_t endings;
    sigemptyset(&endings);
    sigaddset(&endings, SIGINT);
    sigaddset(&endings, SIGTERM);
    pthread_sigmask(SIG_BLOCK, &endings, nullptr);

    try {
        const auto newUsers = veterans ? demo::NewUsers::Veterans : demo::NewUsers::Beginners;
        // Built inside the try block, so that a folder or database that cannot be used is reported
        // below. The server lives until the end of this block, and its destructor has run before
        // main() returns.
        const demo::Server server(options, demo::gameRules(demo::readJsonFolder(sections), newUsers));
        // Asks the server and not the options, because a requested port of 0 is replaced by a free
        // one.
        std::printf("%d %d\n", server.httpPort(), server.gamePort());
        // Output to a pipe is buffered in full; without the flush, a program waiting for the ports
        // would see nothing while sigwait() blocks.
        std::fflush(stdout);
        int ending;
        // A signal that came during the start is still pending, and ends the wait at once.
        sigwait(&endings, &ending);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "gamed: %s\n", error.what());
        return 1;
    }
    return 0;
}
