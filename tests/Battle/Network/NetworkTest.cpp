// Co-op battles of two devices, with all that can happen between them.

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <random>

#include "Battle/Network/PhotonPacking.h"
#include "Battle/Network/TestSession.h"
#include "Utils/TimeUtils.h"
#include "platform/relay/Ear.h"
#include "relay/Hub.h"
#include "support/Asserts.h"
#include "support/WritableFolder.h"

using relay::Hub;

namespace {

const QKVec2<Fix16> UP{0, 1};
// What the server's clock shows, in seconds. It keeps its value from one test to the next, so a
// test that depends on it sets it first.
double serverSeconds = 0;

// Two or more sessions in one process, joined by a hub that plays the relay server. Time passes
// only when a test lets it, through play(), so delays and timeouts can be checked to the frame.
class CoopBattle : public testing::Test {
protected:
    CoopBattle() {
        TimeUtils::serverClock = [] { return serverSeconds; };
        set({});
    }

    // The settings that these tests need go along with the changes, so a test names just its own.
    void set(const Record& changes) {
        game.set(Record{{"photonAppid", "app"}, {"roomClosedCooldown", 120}, {"opponentAwaitCooldown", 30}} + changes);
    }

    // Lets whole frames pass, so the time is rounded up: 1000 ms are 63 frames of 16, or 1008 ms.
    // The hub goes first, then one tick of the shared call manager moves all living sessions on.
    void play(int ms, int frame = 16) {
        for (int passed = 0; passed < ms; passed += frame) {
            hub.advance(frame);
            QKSingleton<QKCallManager>::instance()->tick(static_cast<float>(frame) / 1000);
        }
    }
    // Gives up after 1000 frames, or 16 seconds. A failed ASSERT leaves only this helper; the test
    // itself goes on.
    void playUntilAction(const TestSession& session) {
        for (int i = 0; i < 1000 && session.network().getState() != BattleNetwork::ACTION; ++i) play(16);
        ASSERT_EQ(session.network().getState(), BattleNetwork::ACTION);
    }

    TestGame game;
    Hub hub;
};

// Somebody in the room who follows no rules.
class Intruder {
public:
    Intruder(Hub& hub, const std::string& userId) : ear(userId) {
        ear.connectAs(userId);
        // The connection must stand before the room can be joined, and both need some rounds of
        // service. The ear isn't moved by play(), so it is served here.
        for (int i = 0; i < 10; ++i) serve(hub);
        ear.join("match");
        for (int i = 0; i < 3; ++i) serve(hub);
    }
    void raise(uint8_t code, const Ear::Hashtable& content) { ear.raise(code, content); }
    // The sender's id is part of the content, so an intruder can claim to be anybody.
    void raiseStart(int time, int senderId) {
        Ear::Hashtable start;
        start.put(0, time);
        start.put(1, senderId);
        ear.raise(PhotonPacking::START, start);
    }
    // A rise is nothing but a header, which makes it the simplest command to send with any apply
    // time.
    void raiseRise(int playerId, int applyTime) {
        BattleCommandHeader header;
        header.playerId = playerId;
        header.applyTime = applyTime;
        ear.raise(PhotonPacking::RISE, PhotonPacking::packHeader(header));
    }
    // Moves the hub's clock on for everybody, although the sessions get no tick meanwhile.
    void serve(Hub& hub) {
        hub.advance(16);
        ear.client->service(true);
    }

    Ear ear;
};

}  // namespace

TEST(AverageCounter, KnowsTheLatestSamples) {
    AverageCounter<int> counter(60);
    EXPECT_EQ(counter.getAverage(), 0);
    counter.add(100);
    counter.add(101);
    // 100.5 is cut to 100.
    EXPECT_EQ(counter.getAverage(), 100);
    // With the 201 already there, the sum goes beyond an int. The 60 samples that follow push all
    // three out, and nothing of them may remain: 0, 2 and so on to 118 have the average 59.
    counter.add(INT32_MAX);
    for (int i = 0; i < 60; ++i) counter.add(2 * i);
    EXPECT_EQ(counter.getAverage(), 59);

    ExpectedAsserts asserts;
    // A size of 0 is refused with an assert, but the counter still works and knows the latest
    // sample alone.
    AverageCounter<int> none(0);
    EXPECT_EQ(asserts.take(), Texts{"wrong max size 0"});
    none.add(3);
    none.add(5);
    EXPECT_EQ(none.getAverage(), 5);
}

TEST_F(CoopBattle, BeginsForBothAtOnce) {
    TestSession seven(coopParams(7));
    // With nobody else in the room the battle must not begin, however long it takes, and room time
    // stands still.
    play(1000);
    EXPECT_EQ(seven.network().getState(), BattleNetwork::WAITING_FOR_OPPONENT);
    EXPECT_EQ(seven.network().getRoomTime(), 0);
    EXPECT_EQ(seven.model().state, BattleModelState::READY);

    TestSession nine(coopParams(9));
    playUntilAction(nine);
    play(1000);
    EXPECT_GE(seven.network().getRoomTime(), 1000);
    EXPECT_EQ(seven.network().getRoomTime(), nine.network().getRoomTime());
    EXPECT_EQ(seven.model().time, nine.model().time);

    ExpectedAsserts asserts;
    seven.battle->setPaused(true);
    // A session commands only its own player, so 7's device can't attack for 9.
    seven.battle->attack(9, {5, 0.5}, UP);
    EXPECT_EQ(asserts.take(), (Texts{"fail to pause network battle", "wrong playerId 9"}));
    const int time = seven.model().time;
    play(160);
    // Ten whole frames have passed in the model too: the refused pause changed nothing.
    EXPECT_EQ(seven.model().time, time + 160);
}

TEST_F(CoopBattle, PlaysEveryCommandAfterTheSameDelay) {
    hub.setDelay("7", 15, 15);
    hub.setDelay("9", 40, 40);
    TestSession seven(coopParams(7)), nine(coopParams(9));
    seven.isEndless = nine.isEndless = true;
    playUntilAction(nine);
    // Nobody has the id 11, and an unknown player's round trip is 0.
    EXPECT_EQ(nine.network().getRTT(11), 0);
    // Each learns the other's time from his commands.
    for (int i = 0; i < 60; ++i) {
        play(1500);
        seven.battle->attack(7, {5, 0.5}, UP);
        nine.battle->attack(9, {5, 0.5}, UP);
    }
    play(60000);
    for (const TestSession* session : {&seven, &nine}) {
        EXPECT_NEAR(session->network().getRTT(7), 30, 18);  // a frame of waiting included
        EXPECT_NEAR(session->network().getRTT(9), 80, 18);
    }
    // A command takes effect 150 ms plus the longest round trip after it was sent, here that of 9.
    // This leaves it time to reach both devices before it is due.
    const int delay = 150 + seven.network().getRTT(9);
    const int sent = seven.model().time;
    seven.battle->attack(7, {5, 0.5}, UP);
    // The sender doesn't take his own command at once. The latest one known is still an older one,
    // until the hub brings the new one back.
    EXPECT_EQ(seven.network().getReceivedCommands().rbegin()->sendTime < sent, true);
    play(48);
    EXPECT_EQ(seven.network().getReceivedCommands().rbegin()->applyTime, sent + delay);
    // Even on the sender's device nothing happens before the apply time, or the two models would
    // part.
    while (seven.model().time < sent + delay) {
        EXPECT_TRUE(seven.player(7).canAttack());
        play(16);
    }
    EXPECT_FALSE(seven.player(7).canAttack());
    EXPECT_FALSE(nine.player(7).canAttack());
    // No command came too late, so neither device had to build its model again.
    EXPECT_EQ(seven.models, 1);
    EXPECT_EQ(nine.models, 1);
}

TEST_F(CoopBattle, WaitsForTheServerToBringAPlayerBack) {
    set({{"resurrection", List{Record{{"number", 1}}}}, {"resurrectionCooldown", 100000}});
    TestSession seven(coopParams(7)), nine(coopParams(9));
    playUntilAction(nine);
    play(160);
    // Done by hand to both models alike, since no command tells of it.
    for (TestSession* session : {&seven, &nine}) session->player(7).damage(1000);
    seven.battle->resurrect();
    // Asking to rise sends nothing yet; the command goes out when the server has accepted.
    play(1600);
    EXPECT_TRUE(seven.battle->isRessurectInProgress());
    EXPECT_EQ(seven.network().getReceivedCommands().size(), 0u);

    ExpectedAsserts asserts;
    // A number that doesn't match brings an assert, but the rise is sent all the same and brings
    // the player back below.
    seven.battle->resurrectAccepted(2);
    EXPECT_EQ(asserts.take(), Texts{"resurrection number 2 not conform to BattlePlayer 1 resurrection number "});
    EXPECT_TRUE(seven.battle->isRessurectInProgress());
    // Eleven frames: room for the 150 ms of delay and a short round trip.
    play(176);
    EXPECT_FALSE(seven.battle->isRessurectInProgress());
    EXPECT_FALSE(seven.player(7).dead);
    EXPECT_FALSE(nine.player(7).dead);
}

// For longer than the offer to rise holds.
TEST_F(CoopBattle, WaitsForARiseThatTheLineHoldsUp) {
    set({{"resurrection", List{Record{{"number", 1}}}}, {"resurrectionCooldown", 6000}, {"turnDuration", 500}});
    List waves(100, TestGame::wave({}));
    waves[0] = TestGame::wave({{1, 9}});
    const auto params = [&](int selfPlayerId) {
        // Player 7 falls at the first blow while 9 can hardly be killed, so the battle goes on
        // with one of them dead.
        BattleInitParams params = coopParams(selfPlayerId, "match", 0, waves);
        params.player1.stats.hp = 1;
        params.player2.stats.hp = 1000000;
        return params;
    };
    TestSession seven(params(7)), nine(params(9));
    playUntilAction(nine);
    play(160);
    nine.battle->attack(9, {5, 0.5}, UP);
    for (int i = 0; i < 100 && !seven.player(7).dead; ++i) play(160);

    seven.battle->resurrect();
    // Set just before the rise is sent, so that this message alone takes 9 seconds, 3 more than
    // the cooldown of the offer.
    hub.setDelay("7", 9000, 0);
    seven.battle->resurrectAccepted(1);
    hub.setDelay("7", 0, 0);  // what follows is stuck behind it
    // 557 frames are 8912 ms, just short of the 9000. The battle must still be there, although the
    // 6000 of the offer are long over.
    play(8900);
    ASSERT_TRUE(seven.battle);
    EXPECT_TRUE(seven.battle->isRessurectInProgress());
    EXPECT_TRUE(seven.player(7).dead);
    play(160);
    ASSERT_TRUE(seven.battle);
    EXPECT_FALSE(seven.battle->isRessurectInProgress());
    EXPECT_FALSE(seven.player(7).dead);
    // The rise arrives long after its apply time, so the past has to be played again with it.
    // Equal times and hashes show that both devices came to the same end.
    EXPECT_EQ(seven.model().time, nine.model().time);
    EXPECT_EQ(seven.model().stateHash(), nine.model().stateHash());
}

TEST_F(CoopBattle, BeginsWithoutAPartnerWhoNeverComes) {
    serverSeconds = 1000;
    // The third argument is the time from which the wait for a partner is counted. With 0 there is
    // no such limit, and patient goes on waiting.
    TestSession seven(coopParams(7, "match", 1000)), patient(coopParams(7, "other room", 0));
    play(1000);
    // 30.9 seconds don't count as more than the 30 allowed, but 31 do.
    serverSeconds = 1030.9;
    play(1000);
    EXPECT_EQ(seven.network().getState(), BattleNetwork::WAITING_FOR_OPPONENT);
    serverSeconds = 1031;
    playUntilAction(seven);
    EXPECT_EQ(patient.network().getState(), BattleNetwork::WAITING_FOR_OPPONENT);
    play(4000);
    seven.battle->attack(7, {5, 0.5}, UP);
    play(8000);

    // He comes after all, and has the whole battle within one frame.
    TestSession nine(coopParams(9, "match", 1000));
    playUntilAction(nine);
    // Joining takes far less than 12 seconds, so this time can only come from catching up.
    EXPECT_GT(nine.model().time, 12000);
    EXPECT_EQ(nine.model().time, seven.model().time);
    EXPECT_EQ(nine.model().stateHash(), seven.model().stateHash());
    // The attack was sent before he came, so the hub has to keep events for those who join later.
    EXPECT_EQ(nine.network().getReceivedCommands().size(), 1u);
}

TEST_F(CoopBattle, TriesUntilItReachesTheRoom) {
    hub.setReachable(false);
    TestSession seven(coopParams(7));
    play(10000, 125);
    EXPECT_EQ(seven.model().state, BattleModelState::READY);
    hub.setReachable(true);
    // A new attempt comes only some time after the last failure, so the session needs a while to
    // notice that the hub can be reached again.
    play(2500, 125);
    EXPECT_NE(seven.network().getState(), BattleNetwork::DISCONNECTED);
    play(2500, 125);
    EXPECT_EQ(seven.network().getState(), BattleNetwork::WAITING_FOR_OPPONENT);

    {
        // This session goes out of scope between two attempts. Its next one must not be made, as
        // it would reach for a session that is gone.
        hub.setReachable(false);
        TestSession given(coopParams(9));
        play(500, 125);
    }
    play(5000, 125);  // whoever has gone tries no more

    hub.cut("7");  // in the room already: there is no second way in, and nothing to break off
    hub.setReachable(true);
    play(10000, 125);
    ASSERT_NE(seven.battle, nullptr);
    EXPECT_EQ(seven.network().getState(), BattleNetwork::DISCONNECTED);
}

TEST_F(CoopBattle, ConnectsAgainAfterTwoAndAHalfSeconds) {
    hub.setReachable(false);
    TestSession seven(coopParams(7));
    int frames = 0;
    while (seven.network().getState() != BattleNetwork::DISCONNECTED) play(125, 125);
    while (seven.network().getState() == BattleNetwork::DISCONNECTED) {
        // Frames of 125 ms are exact in binary seconds, so 20 of them make 2.5 without a rounding
        // error that could cost one more frame.
        play(125, 125);
        ++frames;
    }
    EXPECT_EQ(frames, 20);
}

TEST_F(CoopBattle, EndsWithItsLineAndOutlivesThePartner) {
    TestSession seven(coopParams(7)), nine(coopParams(9));
    playUntilAction(seven);
    play(1000);
    // Only 9 loses its line. Its battle ends as Broken, while 7 goes on alone and its commands
    // still take effect.
    hub.cut("9");
    play(48);
    ASSERT_EQ(nine.battle, nullptr);
    EXPECT_EQ(nine.result.stopReason, BattleStopReason::Broken);
    ASSERT_NE(seven.battle, nullptr);
    const int time = seven.model().time;
    play(10000);
    seven.battle->attack(7, {5, 0.5}, UP);
    play(160);
    EXPECT_GE(seven.model().time, time + 10000);
    EXPECT_FALSE(seven.player(7).canAttack());
}

TEST_F(CoopBattle, TakesNoStartThatMakesNoSense) {
    // The number before the underscore is the player's id. The intruder called 9 passes for the
    // partner, so the battle can begin; 11 doesn't belong to it.
    Intruder nine(hub, "9_1"), eleven(hub, "11_1");
    TestSession seven(coopParams(7));
    ExpectedAsserts asserts;
    eleven.raiseStart(5, 11);
    nine.raiseStart(0, 9);
    // Missing keys read as 0. The sender is looked at before the time, so that is the complaint.
    nine.raise(PhotonPacking::START, {});
    playUntilAction(seven);
    EXPECT_EQ(asserts.take(), (Texts{"wrong sender 11", "wrong start time 0", "wrong sender 0"}));
    play(1000);
    EXPECT_GT(seven.model().time, 900);
    nine.raiseStart(77, 9);  // too late
    play(160);
    EXPECT_GT(seven.model().time, 900);
}

TEST_F(CoopBattle, IsBrokenOffByAStartFarAway) {
    // One second more than an hour, before and after the hub's time, and offsets near the ends of
    // an int.
    for (int offset : {-2000000000, -3601000, 3601000, 2000000000}) {
        SCOPED_TRACE(offset);
        Intruder nine(hub, "9_1");
        // Raised before seven exists, and kept by the hub until it joins.
        nine.raiseStart(static_cast<int>(hub.now()) + offset, 9);
        TestSession seven(coopParams(7));
        play(1000);
        EXPECT_EQ(seven.battle, nullptr);
        EXPECT_EQ(seven.result.stopReason, BattleStopReason::Broken);
    }
}

TEST_F(CoopBattle, SurvivesSenselessCommands) {
    TestSession seven(coopParams(7));
    play(1000);
    Intruder nine(hub, "9_1");
    playUntilAction(seven);
    play(1000);
    ExpectedAsserts asserts;
    // Times below 1 and unknown senders are refused with an assert, and the model is left as it
    // is.
    nine.raiseRise(9, 0);
    nine.raiseRise(9, -5);
    nine.raiseRise(0, 5);
    play(160);
    EXPECT_EQ(asserts.take(), (Texts{"wrong apply time 0", "wrong apply time -5", "wrong sender 0"}));
    EXPECT_EQ(seven.models, 1);

    // This moment is past, so the model is built a second time and played up to the present with
    // the command in it.
    nine.raiseRise(9, 1);  // the earliest there can be
    play(160);
    EXPECT_EQ(seven.models, 2);
    // The copy isn't stored, but the model is built once more.
    nine.raiseRise(9, 1);  // nothing new, but a reason to look again
    play(160);
    EXPECT_EQ(asserts.take(), Texts{"command already recieved"});
    EXPECT_EQ(seven.models, 3);
    // Far in the future: it is stored as the second command, and nothing has to be played again.
    nine.raiseRise(9, 1000000000);
    play(160);
    EXPECT_EQ(seven.models, 3);
    EXPECT_EQ(seven.network().getReceivedCommands().size(), 2u);
}

// Whatever one of them says, the other two hear the same and stay together.
TEST_F(CoopBattle, StaysInStepUnderNonsense) {
    // A fixed seed gives the same nonsense in every run. The generator isn't set back between the
    // rounds below, so a later round depends on those before it.
    std::mt19937 random(1);
    // Half of the numbers come from the edges of an int and other awkward values, the rest are
    // ordinary ones below 8000. The fractions below are mixed likewise, with infinity and NAN
    // among them.
    const auto number = [&]() -> int {
        const int some[] = {0, 1, 7, 9, -1, INT32_MAX, INT32_MIN, 200, 65536};
        return random() % 2 ? some[random() % std::size(some)] : static_cast<int>(random() % 8000);
    };
    const auto fraction = [&]() -> float {
        const float some[] = {0, 1, -1, 0.5f, 1e30f, -1e30f, 40000, std::numeric_limits<float>::infinity(), NAN, 1e-5f};
        return random() % 2 ? some[random() % std::size(some)] : static_cast<float>(random() % 1000) / 100;
    };
    // Now and then a value has the wrong type: one in twenty is a text, and some others are a
    // single byte.
    const auto value = [&](int key) -> ExitGames::Common::Object {
        if (random() % 20 == 0) return Ear::JString("text");
        if (key == 200 || random() % 20 == 0) return static_cast<uint8_t>(random());
        return key < 3 ? ExitGames::Common::Object(number()) : ExitGames::Common::Object(fraction());
    };

    const List waves(10, TestGame::wave({{1, 3}, {2, 2}, {3, 2}, {7, 1}}));
    set({{"turnDuration", 1000}});
    ExpectedAsserts asserts;
    for (int seed = 1; seed <= 10; ++seed) {
        SCOPED_TRACE(seed);
        const std::string room = "match";
        TestSession seven(coopParams(7, room, 0, waves, seed)), nine(coopParams(9, room, 0, waves, seed));
        seven.isEndless = nine.isEndless = true;
        playUntilAction(nine);
        Intruder intruder(hub, "9_2");
        for (int i = 0; i < 100; ++i) {
            Ear::Hashtable table;
            for (int key : {0, 1, 2, 3, 4, 5, 6, 7, 200}) {
                if (random() % 20 > 0) table.put(static_cast<uint8_t>(key), value(key));
            }
            // Three tables in four get the partner's id at key 0, in place of what the loop put
            // there, for the test needs some commands that are taken.
            if (random() % 4 > 0) table.put(0, 9);
            intruder.raise(static_cast<uint8_t>(random() % 6 + 100), table);
            intruder.serve(hub);
            play(48);
            ASSERT_NE(seven.battle, nullptr);
            ASSERT_NE(nine.battle, nullptr);
        }
        play(1000);
        // Without this, equal counts would prove little: both could have refused everything.
        EXPECT_GT(seven.network().getReceivedCommands().size(), 10u);
        EXPECT_EQ(seven.network().getReceivedCommands().size(), nine.network().getReceivedCommands().size());
        EXPECT_EQ(seven.model().time, nine.model().time);
        // The hashes of the whole way, not just of the end.
        EXPECT_EQ(seven.hashes, nine.hashes);
    }
    // How many complaints the nonsense brings isn't checked; they are just cleared away.
    asserts.take();
}

TEST_F(CoopBattle, LogsItsWay) {
    const WritableFolder folder;
    QKLog::initQKLogFileStream(folder.path + "test.log");
    QKLog::enableLogging = true;
    QKLog::enableLoggingToConsole = true;
    QKLog::setLogChannelEnabled("BATTLE", false);
    QKLog::setLogChannelEnabled("BTLNET", true);
    std::ostringstream console;
    std::streambuf* const real = std::cout.rdbuf(console.rdbuf());
    {
        Intruder nine(hub, "9_1");
        TestSession seven(coopParams(7));
        play(250);
        seven.battle->attack(7, {2.5, 0.5}, UP);
        play(32);
        seven.battle->abil(AbilSlot(200));
        play(32);
        seven.battle->resurrect();
        seven.battle->resurrectAccepted(1);
        play(32);
        nine.raiseStart(77, 9);
        play(32);
        hub.cut("7");
        play(32);
    }
    // Must come before the first EXPECT, whose message would otherwise go into the text.
    std::cout.rdbuf(real);
    std::string text = console.str();
    // Skips the 8 characters of the searched text itself. What follows up to the end of the line
    // is replaced, so that the rest can be compared word for word.
    const size_t salt = text.find("suid: 7_") + 8;
    text.replace(salt, text.find('\n', salt) - salt, "N");
    // The delay of 166 is 150 plus the round trip of 16, and is added to the time of sending: 192
    // + 166 = 358, and 32 ms later 224 + 166 = 390.
    EXPECT_EQ(text, R"(BTLNET: CONNECTING
BTLNET:     uid: 7
BTLNET:     suid: 7_N
BTLNET:     roomName: match
BTLNET: WAITING_FOR_OPPONENT
BTLNET: room players: 7, 9
BTLNET: OUT START
BTLNET: WAITING_FOR_START_EVENT
BTLNET: IN START APPLY time 1264 sender: 7
BTLNET: ACTION
BTLNET: rtt: 16 player: 7
BTLNET: rtt: 0 player: 9
BTLNET: OUT COMMAND:
BTLNET:     delay: 166
BTLNET: IN COMMAND:
BTLNET:     playerId: 7
BTLNET:     sendTime: 192
BTLNET:     applyTime: 358
BTLNET:     attack
BTLNET:     position: 2
BTLNET:     aimStart: 2.5, 0.5
BTLNET:     aimDir: 0, 1
BTLNET: OUT COMMAND:
BTLNET:     delay: 166
BTLNET: IN COMMAND:
BTLNET:     playerId: 7
BTLNET:     sendTime: 224
BTLNET:     applyTime: 390
BTLNET:     abil
BTLNET:     slot: 200
BTLNET: OUT COMMAND:
BTLNET:     delay: 166
BTLNET: IN COMMAND:
BTLNET: IN START SKIP time 77 sender: 9
BTLNET: DISCONNECTED
)");
}
