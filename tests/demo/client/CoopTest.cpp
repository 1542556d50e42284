// The tested user is in this process, his partner is a program of its own, and they meet at the real room server.

#include <poll.h>

#include <csignal>

#include "GameLogic/Map/MapController.h"
#include "coop/Program.h"
#include "demo/client/World.h"
#include "relay/TcpNetwork.h"
#include "server/rules/Lobby.h"
#include "world/HeadlessBattle.h"

namespace {

using State = BattleCoopState;
using Texts = std::vector<std::string>;

constexpr int preparingSeconds = 30;
// It stands outside the fixture because the hook that fills it is static and its lambda captures
// nothing.
Texts popups;

// This process has read the relay's address before any test could set it.
class RoomServer : relay::TcpNetwork {
public:
    RoomServer() {
        // The variable is for the partner, who inherits it as a child process, so it has to be set
        // before he starts. The client in this process is led to the room server by replacement
        // instead.
        setenv("GRAVETIDE_RELAY", address.c_str(), 1);
        replacement = this;
    }
    ~RoomServer() override { replacement = nullptr; }

private:
    // The address the client asks for is ignored, and its user name is passed on.
    std::unique_ptr<relay::Link> open(const std::string&, const std::string& userName) override {
        return TcpNetwork::open(address, userName);
    }

    // Has to be declared before address, which is made from the first line this program prints,
    // its port. Members are initialised in the order of their declaration.
    Program program{{ROOMD, "--port", "0"}};
    const std::string address = "127.0.0.1:" + program.read().at(0);
};

class Coop : public World {
protected:
    Coop() {
        // The room's time is the real one, so the battle is short. The partner's time-outs are real too, so they are
        // long.
        sections["mapPoints"][0]["encounter"].resize(1, {});
        // One wave with one monster is the whole battle.
        sections["mapPoints"][0]["encounter"][0]["mobs"][0]["cnt"] = 1;
        sections["battleSettings"]["arenaHeight"] = 5;
        sections["battleSettings"]["turnDuration"] = 60'000;
        sections["battleSettings"]["reloadDuration"] = 300;
        sections["battleSettings"]["coopPreparingTime"] = preparingSeconds;
        sections["battleSettings"]["opponentAwaitCooldown"] = 300;
        sections["battleSettings"]["roomClosedCooldown"] = 600;
        sections["settings"]["unconfirmedMessageReconnectTime"] = 10'000;
        BattlesController::addPopupMessage = [](const std::string& text) { popups.push_back(text); };
        HeadlessBattle::manner.onShown = [this] { shown = true; };
        // Comes last, because open() publishes the sections changed above.
        open(demo::NewUsers::Veterans);
    }

    // The folder and the device are the same at each call, so a partner who is started again after
    // a kill comes back as the same user. The call returns once he has reported, and the game here
    // runs on meanwhile.
    void startPartner(const std::string& role, const std::string& stopAt = "") {
        partner.emplace(Texts{PLAYER, "--folder", folder.path + "partner", "--device", "partner", "--role", role,
                              "--stop-at", stopAt});
        hear("started");
    }
    // SIGKILL leaves him no chance to say goodbye. His unread lines are dropped, so that a later
    // hear() cannot take them for those of a new partner. The server learns of his end a little
    // later, so this waits until the tested user alone is online.
    void killPartner() {
        partner->kill(SIGKILL);
        partner->wait();
        lines.clear();
        waitUntil([&] {
            size_t online = 0;
            server->play([&](demo::Turn& turn) { online = turn.onlineUsers.size(); });
            return online == 1;
        });
    }

    // The game runs on, while the server's clock stands still.
    template <class Happened>
    void playUntil(Happened happened) {
        // The client gets the real time that has passed, but World::now stays as it is, so the
        // server's time-outs come only through pass(). The loop also ends when the client is
        // stopped, so its return alone does not prove that the thing has happened.
        auto last = std::chrono::steady_clock::now();
        while (!happened() && launcher->isStarted()) {
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
            step();
            server->tick();
            // exchange() stores the new time and gives back the previous one. The time spent
            // inside frame() thus counts in the next round, and none is lost.
            const auto before = std::exchange(last, std::chrono::steady_clock::now());
            HeadlessLauncher::frame(std::chrono::duration<float>(last - before).count());
        }
    }
    void playUntilStatus(State::Status wanted) {
        playUntil([&] { return status() == wanted; });
    }

    // The partner's next line that begins so; empty when he ends without one.
    std::string hear(const std::string& beginning) {
        std::string found;
        playUntil([&] {
            // Lines are used up to and including the one that fits, and those behind it stay for
            // the next call. So a test must ask for lines in the order in which the partner says
            // them.
            for (; !lines.empty() && found.empty(); lines.erase(lines.begin())) {
                if (lines.front().rfind(beginning, 0) == 0) found = lines.front();
            }
            pollfd output{partner->getOutput(), POLLIN, 0};
            // The poll has a timeout of 0, since a blocking read would stop the game that the
            // partner may be waiting for.
            if (!found.empty() || poll(&output, 1, 0) <= 0) return !found.empty();
            lines = partner->read();
            // An empty read means that his output has ended, so the waiting ends, too, with
            // nothing found.
            return lines.empty();
        });
        EXPECT_NE(found, "") << "the partner never said " << beginning;
        return found;
    }

    void beInvited() {
        playUntil([] { return battles().getActiveInvite().inviteId != 0; });
    }
    static State::Status status() { return battles().getActualCoopStatus(); }

    // An energy of 10 shows that the battle that never came about costs nothing. The solo battle
    // then shows that the user is not stuck in the old one.
    void expectFreeAndUncharged() {
        ASSERT_TRUE(settle());
        EXPECT_EQ(status(), State::STATUS_NONE);
        EXPECT_EQ(battles().getActiveInvite().inviteId, 0);
        EXPECT_EQ(energy(), 10);
        battles().requestSoloCampaignStart({});
        fightToTheEnd();
        ASSERT_TRUE(settle());
        // The 60 caps of a first win at point 1, on top of 500.
        EXPECT_EQ(caps(), 560);
        expectSameAfterFreshLogin();
    }

    RoomServer rooms;
    // Declared after rooms, so he is destroyed before the room server is.
    std::optional<Program> partner;
    Texts lines;  // his, not looked at yet
    bool shown = false;
};

TEST_F(Coop, TwoFindEachOtherFightOneBattleAndAreBothRewarded) {
    // The search begins before the partner has even logged in, so he is found as soon as he can
    // be.
    battles().requestCoopStart({});
    startPartner("helper");
    EXPECT_EQ(hear("result"), "result 1:alive 2:alive");
    EXPECT_EQ(hear("award"), "award [1: 50, 3: 15, ]");
    EXPECT_EQ(partner->wait(), 0);

    // His award has been heard, but the one for this client may still be on its way.
    playUntil([&] { return !awarded.empty(); });
    EXPECT_TRUE(awarded.at(0).hasSurvived(1) && awarded.at(0).hasSurvived(2));
    EXPECT_EQ(finished.size(), 1u);
    EXPECT_EQ(caps(), 560);
    EXPECT_EQ(energy(), 9);
    EXPECT_EQ(pointToFight(), 2);
    expectSameAfterFreshLogin();
}

TEST_F(Coop, AHelperFightsOnWhenTheOwnerIsKilledInMidBattleAndTheOwnerComesBack) {
    // This user only looks on, so the battle cannot be over before the owner is killed.
    HeadlessBattle::manner.fights = false;
    startPartner("owner", "fighting");
    beInvited();
    EXPECT_EQ(battles().getActiveInvite().ownerName, "Olaf");
    battles().requestCoopAnswerInvite(true);
    playUntilStatus(State::STATUS_PREPARING);
    battles().requestCoopFight({});
    hear("fighting");
    // The partner being in battle does not mean that this client is, and the kill must find both
    // there.
    playUntil([&] { return shown; });
    killPartner();

    HeadlessBattle::manner.fights = true;
    playUntil([&] { return !awarded.empty(); });
    // A helper gets 50 caps, 500 + 50, where the owner gets 60, as his award at the end shows.
    EXPECT_EQ(caps(), 550);
    EXPECT_EQ(energy(), 9);
    EXPECT_EQ(pointToFight(), 1);  // it was not his point
    expectSameAfterFreshLogin();

    startPartner("owner");  // the room has kept the battle
    EXPECT_EQ(hear("result"), "result 1:alive 2:alive");
    EXPECT_EQ(hear("award"), "award [1: 60, ]");
}

TEST_F(Coop, AnOwnerFightsOnWhenTheHelperIsKilledInMidBattle) {
    HeadlessBattle::manner.fights = false;
    battles().requestCoopStart({});
    startPartner("helper", "fighting");
    // hear() keeps the game running here, without which the two would not get as far as the
    // battle.
    hear("fighting");
    killPartner();
    HeadlessBattle::manner.fights = true;
    playUntil([&] { return !awarded.empty(); });
    EXPECT_EQ(pointToFight(), 2);
    expectSameAfterFreshLogin();
}

TEST_F(Coop, AFightThatNobodyEndsIsLostInTime) {
    HeadlessBattle::manner.fights = false;
    battles().requestCoopStart({});
    startPartner("helper", "fighting");
    playUntil([&] { return shown; });
    killPartner();
    // Nobody fights and the partner is dead, so it is the server's clock alone that ends this
    // battle, without an award.
    pass(900);
    EXPECT_EQ(status(), State::STATUS_NONE);
    EXPECT_FALSE(HeadlessBattle::activeBattle);
    EXPECT_TRUE(awarded.empty());
    expectSameAfterFreshLogin();
}

TEST_F(Coop, ASearchEndsWhenTheOnlyOtherUserDeclines) {
    battles().requestCoopStart({});
    startPartner("refuser");
    hear("invited");
    // One second short of the limit the search must still be on, although the only other user has
    // declined. The next second ends it.
    pass(demo::Lobby::searchSeconds - 1);
    EXPECT_EQ(status(), State::STATUS_SEARCHING);
    pass(1);
    expectFreeAndUncharged();
}

TEST_F(Coop, AnOwnerIsFreeAfterAPartnerWasKilledWhileInvited) {
    battles().requestCoopStart({});
    startPartner("helper", "invited");
    hear("invited");
    killPartner();
    pass(demo::Lobby::searchSeconds);
    expectFreeAndUncharged();
}

TEST_F(Coop, AnOwnerSearchesOnAfterAPartnerWasKilledWhilePreparing) {
    battles().requestCoopStart({});
    startPartner("helper", "preparing");
    playUntilStatus(State::STATUS_PREPARING);
    killPartner();
    // When the preparing time runs out the owner is not set free but searches again, so he has to
    // cancel before he can be free.
    pass(preparingSeconds);
    EXPECT_EQ(status(), State::STATUS_SEARCHING);
    battles().requestCoopCancel();
    expectFreeAndUncharged();
}

TEST_F(Coop, AnOwnerWhoCancelsLetsHisHelperGo) {
    battles().requestCoopStart({});
    startPartner("helper", "preparing");
    hear("preparing");
    playUntilStatus(State::STATUS_PREPARING);
    battles().requestCoopCancel();
    hear("free");
    expectFreeAndUncharged();
}

TEST_F(Coop, AnInvitationThatIsLeftAloneExpires) {
    startPartner("owner");
    beInvited();
    pass(preparingSeconds);
    EXPECT_EQ(battles().getActiveInvite().inviteId, 0);
    // Together with the time passed above this makes exactly searchSeconds, when the owner's
    // search ends and he reports that he is free.
    pass(demo::Lobby::searchSeconds - preparingSeconds);
    hear("free");
    expectFreeAndUncharged();
}

TEST_F(Coop, AHelperWhoseOwnerWasKilledWhilePreparingGetsHisEnergyBack) {
    startPartner("owner");
    beInvited();
    battles().requestCoopAnswerInvite(true);
    playUntilStatus(State::STATUS_PREPARING);
    killPartner();
    battles().requestCoopFight({});
    // The client takes the energy at once, 10 - 1, before it hears that the owner is gone. The
    // check below wants all 10 back.
    EXPECT_EQ(energy(), 9);
    expectFreeAndUncharged();
    EXPECT_EQ(popups, Texts{"Your help is no longer required."});
}

}  // namespace
