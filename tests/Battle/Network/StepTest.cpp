// Two devices play one battle over a bad line, and both play the same.

#include <gtest/gtest.h>

#include <cstdlib>
#include <memory>
#include <random>

#include "Battle/Network/TestSession.h"
#include "relay/Hub.h"
#include "support/Asserts.h"

using relay::Hub;

namespace {

class Dice {
public:
    explicit Dice(int seed) : engine(seed) {}
    int operator()(int from, int to) { return from + static_cast<int>(engine() % (to - from + 1)); }
    bool oneIn(int count) { return (*this)(1, count) == 1; }

private:
    std::mt19937 engine;
};

// Everything in it, so that a difference in any field shows.
std::string textOf(const std::set<BattlePlayerCommand>& log) {
    std::ostringstream out;
    for (const BattlePlayerCommand& command : log) {
        out << command.playerId << ' ' << command.sendTime << ' ' << command.applyTime << '\n'
            << command.attack.toString() << command.abil.playerId << ' ' << int(command.abil.slot) << ' '
            << command.rise.playerId << '\n';
    }
    return out.str();
}

// What a battle may say of commands that made sense when they were given. Both devices refuse the same ones.
bool isRefusal(const std::string& assertion) {
    static const std::set<std::string> known{"can't attack", "can't abil", "not enough rage",
                                             "command already recieved", "action already performed"};
    return known.count(assertion) > 0 || assertion.find("resurrection number ") == 0;
}

// Somebody who plays by the rules, as far as he can see them: what he asks for is played only later.
struct Player {
    Player(int id, const BattleInitParams& params) : id(id), session(params) {}

    void act(Dice& dice) {
        ClientBattleBase& battle = *session.battle;
        const BattlePlayer& self = *battle.getSelfPlayer();
        const int time = session.model().time;
        if (self.dead && !battle.isRessurectInProgress()) {
            battle.resurrect();
            battle.resurrectAccepted(++rises);
        } else if (time > busyUntil && self.canAttack() && dice.oneIn(5)) {
            busyUntil = time + 400;
            if (self.canAbil()) {
                battle.abil(AbilSlot::Primary);
            } else {
                battle.attack(id, {self.position, 0.5}, {Fix16(dice(-100, 100)) / 100, 1});
            }
        }
    }

    const int id;
    TestSession session;
    int rises = 0;
    int busyUntil = 0;      // ms of model time
    int64_t nextFrame = 0;  // ms of the hub's clock
};

}  // namespace

// GRAVETIDE_COOP_BATTLES=n plays n battles of a minute instead.
TEST(BadLine, GoesTheSameWayOnBothDevices) {
    const char* wanted = std::getenv("GRAVETIDE_COOP_BATTLES");
    const int battles = wanted ? std::atoi(wanted) : 1000;
    const int length = wanted ? 60000 : 6000;  // ms

    TestGame game;
    game.set({{"resurrection", List{Record{{"number", 1}}, Record{{"number", 2}}}}, {"turnDuration", 2000}});
    const List waves(length / 2000, TestGame::wave({{1, 3}, {2, 2}, {3, 2}, {7, 1}}));
    int states = 0, commands = 0, rebuilds = 0;
    for (int seed = 1; seed <= battles; ++seed) {
        SCOPED_TRACE("battle " + std::to_string(seed));
        ExpectedAsserts asserts;
        Dice dice(seed);
        Hub hub;
        Player players[] = {{7, coopParams(7, "match", 0, waves, seed)}, {9, coopParams(9, "match", 0, waves, seed)}};
        for (Player& player : players) player.session.isEndless = true;  // late commands are the subject here
        int64_t lastAction = INT64_MAX / 2;
        while (hub.now() < lastAction + 3000) {
            Player& next = players[players[1].nextFrame < players[0].nextFrame];
            hub.advance(static_cast<int>(std::max<int64_t>(0, next.nextFrame - hub.now())));
            if (dice.oneIn(50)) hub.setDelay(std::to_string(next.id), dice(0, 400), dice(0, 400));
            next.session.battle->update(0.016f);
            ASSERT_TRUE(next.session.battle);
            const int time = next.session.model().time;
            if (time > 0 && time < length) {
                next.act(dice);
                lastAction = hub.now();
            }
            const bool stalls = dice.oneIn(100);
            next.nextFrame = hub.now() + (stalls ? 2000 : dice(10, 50));
        }

        const TestSession& one = players[0].session;
        const TestSession& two = players[1].session;
        const auto& log = one.network().getReceivedCommands();
        ASSERT_EQ(textOf(log), textOf(two.network().getReceivedCommands()));
        for (const auto& [time, hash] : one.hashes) {
            const auto other = two.hashes.find(time);
            if (other == two.hashes.end()) continue;
            ASSERT_EQ(hash, other->second) << "at " << time << " ms";
            ++states;
        }
        commands += static_cast<int>(log.size());
        rebuilds += one.models + two.models - 2;
        for (const std::string& text : asserts.take()) ASSERT_TRUE(isRefusal(text)) << text;
    }
    EXPECT_GT(states, battles * length / TestSession::HASH_PERIOD);
    EXPECT_GT(commands, battles * 5);
    EXPECT_GT(rebuilds, battles);
    EXPECT_LE(rebuilds, 2 * commands);  // each command is late at most once on each device
}

// The last mob falls in the middle of a burst, whose next bullet sets the model fighting again. Whether or not a frame
// ends in between, each device must end the battle there, and tell the same of it.
TEST(TwoDevices, ReportOneResultWhateverTheirFrameTimes) {
    TestGame game;
    game.set({{"resurrection", List{Record{{"number", 1}}, Record{{"number", 2}}}}, {"turnDuration", 2000}});
    const List waves(2, TestGame::wave({{1, 3}}));
    for (int seed = 1; seed <= 200; ++seed) {
        SCOPED_TRACE("battle " + std::to_string(seed));
        ExpectedAsserts asserts;
        Dice dice(seed);
        Hub hub;
        Player players[] = {{7, coopParams(7, "match", 0, waves, seed)}, {9, coopParams(9, "match", 0, waves, seed)}};
        const int frameTimes[] = {16, dice(100, 300)};  // ms
        int endTimes[2] = {};                           // of the hub's clock
        while (players[0].session.battle || players[1].session.battle) {
            const int turn = players[1].nextFrame < players[0].nextFrame;
            Player& next = players[turn];
            hub.advance(static_cast<int>(std::max<int64_t>(0, next.nextFrame - hub.now())));
            next.session.battle->update(0.016f);
            next.nextFrame = next.session.battle ? hub.now() + frameTimes[turn] : INT64_MAX;
            endTimes[turn] = static_cast<int>(hub.now());
            if (next.session.battle && next.session.model().time > 0) next.act(dice);
        }

        EXPECT_LE(std::abs(endTimes[0] - endTimes[1]), frameTimes[1] + 50) << "one has played on";
        const BattleResult& one = players[0].session.fullResult;
        const BattleResult& two = players[1].session.fullResult;
        EXPECT_EQ(one.stopReason, BattleStopReason::Finished);
        EXPECT_EQ(two.stopReason, BattleStopReason::Finished);
        for (int id : {7, 9}) EXPECT_EQ(one.modelResult.players.at(id).alive, two.modelResult.players.at(id).alive);
        for (const std::string& text : asserts.take()) ASSERT_TRUE(isRefusal(text)) << text;
    }
}
