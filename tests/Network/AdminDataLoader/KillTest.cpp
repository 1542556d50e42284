/*
 * Kills a client process at one moment after another of its load, and checks that the next start
 * ends with the complete new version. publish() writes a version for the server, and
 * killEverywhere() starts from the same copy of the game folder for each moment, until a client
 * gets through unharmed. The folder is declared before the server, whose options need its path.
 */
#include <csignal>

#include "coop/Program.h"
#include "demo/server/Clients.h"
#include "make/sections/Publisher.h"
#include "server/Server.h"
#include "support/WritableFolder.h"

namespace {

namespace fs = std::filesystem;

class KilledClient : public testing::Test {
protected:
    KilledClient() { logIn(server.httpPort(), "DEVICE"); }

    void publish(const std::string& version) {
        demo::Publisher www(folder.path + "www");
        www.addSection("phrases", "same");
        www.addSection("settings", version);
        // "old" and "new" are equally long, so both pictures have 10,003 bytes and their size
        // can't tell them apart.
        www.addContent("ui/picture", std::string(10'000, '.') + version);
        www.addContent("only_in_" + version, version);
        www.publish();
    }
    Program client(int moment) const {
        return Program(
            {DOOMED_CLIENT, folder.path + "game/", std::to_string(server.httpPort()), std::to_string(moment)});
    }

    // From the folder as it is now, at each moment in turn.
    void killEverywhere(const std::string& version) {
        fs::create_directories(folder.path + "game");
        fs::rename(folder.path + "game", folder.path + "before");
        // No upper bound is needed: once the moment lies beyond the client's last one, the client
        // ends with 0 and the loop returns.
        for (int moment = 1;; ++moment) {
            SCOPED_TRACE(moment);
            fs::remove_all(folder.path + "game");
            fs::copy(folder.path + "before", folder.path + "game", fs::copy_options::recursive);
            const int ending = client(moment).wait();
            if (ending == 0) {
                EXPECT_GT(moment, 10) << "the client's writes go unnoticed";
                return;
            }
            // SIGKILL is 9, so a killed client gives 137.
            ASSERT_EQ(ending, 128 + SIGKILL);
            // Moment 0 kills nothing. This client starts from what the killed one left, and has to
            // finish the load before the files are checked.
            ASSERT_EQ(client(0).read().at(0), "phrases=same settings=" + version + " ");
            ASSERT_EQ(folder.read("game/ui/picture"), std::string(10'000, '.') + version);
            ASSERT_EQ(folder.read("game/only_in_" + version), version);
            ASSERT_FALSE(fs::exists(folder.path + "game/only_in_old"));
        }
    }

    demo::ServerOptions options() const {
        demo::ServerOptions options;
        options.www = folder.path + "www";
        return options;
    }

    WritableFolder folder;
    demo::Server server{options()};
};

TEST_F(KilledClient, FinishesItsFirstLoadAtTheNextStart) {
    publish("new");
    killEverywhere("new");
}

TEST_F(KilledClient, FinishesItsUpdateAtTheNextStart) {
    publish("old");
    ASSERT_EQ(client(0).wait(), 0);
    publish("new");
    killEverywhere("new");
}

}  // namespace
