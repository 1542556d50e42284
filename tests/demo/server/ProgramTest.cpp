#include "coop/Program.h"

#include <csignal>
#include <sstream>

#include "demo/server/Clients.h"
#include "support/WritableFolder.h"

TEST(ServerProgram, GoesOnWithItsSessionsAfterItWasKilled) {
    const WritableFolder folder;
    const auto command = [&](int httpPort, int gamePort) {
        return std::vector<std::string>{GAMED,
                                        "--database",
                                        folder.path + "db",
                                        "--port",
                                        std::to_string(httpPort),
                                        "--game-port",
                                        std::to_string(gamePort)};
    };
    Program first(command(0, 0));
    const std::string ports = first.read().at(0);
    int httpPort = 0, gamePort = 0;
    std::istringstream(ports) >> httpPort >> gamePort;
    const Amf login = logIn(httpPort, "ann");
    EXPECT_EQ(Client(httpPort).get("/shr/ae/en/settings.amf").status, 200);
    EXPECT_EQ(Program(command(httpPort, gamePort)).wait(), 1);  // the ports are taken

    Client link(gamePort);
    EXPECT_EQ(link.ask(authRequest(login)).getInt("rs", -1), 1);
    first.kill(SIGKILL);
    first.wait();
    Program second(command(httpPort, gamePort));
    EXPECT_EQ(second.read().at(0), ports);
    EXPECT_EQ(Client(gamePort).ask(authRequest(login)).getInt("rs", -1), 1);
    second.kill(SIGTERM);
    EXPECT_EQ(second.wait(), 0);
}
