/*
 * Runs the server's program as a separate process, kills it without warning and starts it again on
 * the same ports and database, to show that a key handed out before still opens a link.
 */
#include "coop/Program.h"

#include <csignal>

#include "demo/server/Clients.h"
#include "support/KeptPort.h"
#include "support/WritableFolder.h"

TEST(ServerProgram, GoesOnWithItsSessionsAfterItWasKilled) {
    const WritableFolder folder;
    const KeptPort http, game;
    const int httpPort = http.number(), gamePort = game.number();
    const std::vector<std::string> command{GAMED,
                                           "--database",
                                           folder.path + "db",
                                           "--port",
                                           std::to_string(httpPort),
                                           "--game-port",
                                           std::to_string(gamePort)};
    const std::string ports = std::to_string(httpPort) + " " + std::to_string(gamePort);
    Program first(command);
    ASSERT_EQ(first.read().at(0), ports);
    const Amf login = logIn(httpPort, "ann");
    EXPECT_EQ(Client(httpPort).get("/shr/ae/en/settings.amf").status, 200);
    EXPECT_EQ(Program(command).wait(), 1);  // the ports are taken

    Client link(gamePort);
    EXPECT_EQ(link.ask(authRequest(login)).getInt("rs", -1), 1);
    first.kill(SIGKILL);
    // SIGKILL leaves no chance to save or tidy up; the wait makes sure that the process is gone
    // before the next one takes its ports.
    first.wait();
    Program second(command);
    EXPECT_EQ(second.read().at(0), ports);
    EXPECT_EQ(Client(gamePort).ask(authRequest(login)).getInt("rs", -1), 1);
    // SIGTERM, by contrast, is an orderly end with exit code 0.
    second.kill(SIGTERM);
    EXPECT_EQ(second.wait(), 0);
}
