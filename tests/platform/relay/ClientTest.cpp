// What a client tells its listener, when, and its idea of the server's clock.

#include <gtest/gtest.h>

#include "Ear.h"
#include "Puppet.h"
#include "relay/Hub.h"

using relay::Hub;

namespace {

// Plays the frames of a game: the hub's time moves first, then the client is serviced, so it hears
// what arrived in that step. Time moves in whole frames, so 100 ms at 16 ms a frame is really 7
// frames, or 112 ms.
void serve(Hub& hub, Ear& player, int ms, int frame = 16) {
    for (int passed = 0; passed < ms; passed += frame) {
        hub.advance(frame);
        // A callback may have destroyed the client in an earlier frame.
        if (player.client) player.client->service(true);
    }
}

}  // namespace

TEST(Client, SpeaksOnlyInsideServiceAndAnswersLater) {
    Hub hub;
    Ear ear("7", 5);
    ear.connect();
    ear.client->service(false);
    EXPECT_EQ(ear.take(), Lines{});
    ear.client->service(true);
    EXPECT_EQ(ear.take(), Lines{"debug 2"});  // once: the protocol makes no difference
    serve(hub, ear, 100);
    EXPECT_EQ(ear.take(), Lines{"connect return 0"});

    // What is done in a callback is answered by a later service, even without any delay.
    ear.onLine = [&](const std::string& line) {
        // The event is raised in the middle of a service that still has "entered 1 of 1" to tell;
        // its echo must wait for the next service.
        if (line == "join return 1") {
            EXPECT_TRUE(ear.raise(100));
        }
    };
    ear.join("hall");
    EXPECT_EQ(ear.take(), Lines{});
    ear.client->service(true);
    EXPECT_EQ(ear.take(), (Lines{"join return 1", "entered 1 of 1"}));
    ear.client->service(true);
    EXPECT_EQ(ear.take(), Lines{"event 1 100"});
}

TEST(Client, EndsEachConnectInOneWay) {
    {
        Hub hub;
        hub.setReachable(false);
        Ear ear("7");
        ear.connect();
        // Longer than the client waits for a connection. The mute server below shows that it gives
        // up somewhere between 9 and 12 seconds.
        serve(hub, ear, 12000);
        EXPECT_EQ(ear.take(), Lines{"connection error 1"});
        hub.setReachable(true);
        ear.connect();
        serve(hub, ear, 12000);
        EXPECT_EQ(ear.take(), Lines{"connect return 0"});
    }
    {
        Hub hub;
        // The request arrives at once, but the answer takes an hour.
        hub.setDelay("7", 0, 3600000);  // there, but mute
        Ear ear("7");
        ear.connect();
        serve(hub, ear, 9000);
        EXPECT_EQ(ear.take(), Lines{});
        serve(hub, ear, 3000);
        EXPECT_EQ(ear.take(), Lines{"connection error 1"});
    }
    {
        Puppet puppet;
        Ear ear("7");
        ear.connect();
        puppet.say(relay::Writer(relay::Frame::REFUSED).number(3).text("no"));
        ear.client->service(true);
        // A second service shows that the refusal and the end that follows it are each told only
        // once.
        ear.client->service(true);
        EXPECT_EQ(ear.take(), (Lines{"connect return 3", "disconnect return"}));
    }
}

TEST(Client, ReportsALossOnceAfterWhatCameBefore) {
    Hub hub;
    Ear ear("7");
    ear.connect();
    serve(hub, ear, 100);
    ear.join("hall");
    serve(hub, ear, 100);
    ear.take();

    ear.raise(100);
    ear.client->service(true);  // reaches the server, and comes back
    const int time = ear.client->getServerTime();
    ear.take();
    hub.cut("7");
    // Checked from inside the callback: by the time the loss is told, the room is already empty
    // and the player's number is back to 0.
    ear.onLine = [&](const std::string&) {
        EXPECT_TRUE(ear.client->getCurrentlyJoinedRoom().getPlayers().empty());
        EXPECT_EQ(ear.client->getLocalPlayer().getNumber(), 0);
    };
    serve(hub, ear, 20000);
    EXPECT_EQ(ear.take(), Lines{"disconnect return"});
    ear.onLine = nullptr;

    // Outside, everything is harmless, and the clock goes on.
    EXPECT_FALSE(ear.raise(100));
    EXPECT_FALSE(ear.client->getCurrentlyJoinedRoom().addCustomProperties({}));
    ear.client->fetchServerTimestamp();
    // 20000 ms is exactly 1250 frames of 16 ms, so the clock must have moved by just that much.
    EXPECT_EQ(ear.client->getServerTime(), time + 20000);
    ear.join("hall");
    ear.join("hall");
    serve(hub, ear, 100);
    // Joining while disconnected is answered with code 7, once for each request.
    EXPECT_EQ(ear.take(), (Lines{"join return 0 code 7", "join return 0 code 7"}));

    ear.connect();
    serve(hub, ear, 100);
    ear.join(std::string(1000, 'x'));
    serve(hub, ear, 100);
    ear.join("hall");
    serve(hub, ear, 100);
    ear.join("cellar");
    serve(hub, ear, 100);
    // Code 8 answers the name of 1000 characters, and code 6 a join while already in a room.
    EXPECT_EQ(ear.take(), (Lines{"connect return 0", "join return 0 code 8", "join return 1", "entered 1 of 1",
                                 "join return 0 code 6"}));
}

TEST(Client, HearsARoomsPastAllAtOnce) {
    using relay::Frame;
    Puppet puppet;
    Ear ear("7");
    ear.connect();
    puppet.acceptLogin();
    ear.client->service(true);
    ear.take();
    const auto hearAfter = [&](const relay::Writer& frame) {
        puppet.say(frame);
        ear.client->service(true);
        return ear.take();
    };
    const auto event = [](uint8_t code) { return relay::Writer(Frame::EVENT).number(1).byte(code).value({}); };

    relay::Writer reply(Frame::ROOM);
    // The last number, 2, says how many past events follow. The newcomer's entry and event 100 are
    // held back until event 101 completes them, and then all are told in order; event 102 is new
    // and is told at once.
    reply.number(0).text("").text("hall").number(2).value(Ear::Hashtable()).byte(0).number(2);
    EXPECT_EQ(hearAfter(reply), Lines{"join return 2"});
    EXPECT_EQ(hearAfter(relay::Writer(Frame::ENTERED).number(2).text("7").text("")), Lines{});
    EXPECT_EQ(hearAfter(event(100)), Lines{});
    EXPECT_EQ(hearAfter(event(101)), (Lines{"entered 2 of 2", "event 1 100", "event 1 101"}));
    EXPECT_EQ(hearAfter(event(102)), Lines{"event 1 102"});
}

TEST(Client, MayConnectAnewOrGoInAnyCallback) {
    // Each line is a moment at which the callback below either connects again or destroys the
    // client.
    for (const std::string& when : Lines{"connect return 0", "join return 1", "entered 1 of 1", "event 1 1", "debug 2",
                                         "properties 0", "disconnect return", "join return 0 code 7"}) {
        for (bool go : {false, true}) {
            SCOPED_TRACE(when);
            Hub hub;
            Ear ear("7", 5);
            bool done = false;
            ear.onLine = [&](const std::string& line) {
                // These steps lead one client through all the listed moments: connecting, joining,
                // raising events, changing properties, losing the link, and joining without one.
                // Protocol 5 adds the debug line.
                if (line == "connect return 0") ear.join("hall");
                if (line == "join return 1") {
                    ear.raise(1);
                    ear.raise(2);
                    ear.client->getCurrentlyJoinedRoom().addCustomProperties({});
                }
                if (line == "properties 0") hub.cut("7");
                if (line == "disconnect return") ear.join("hall");
                if (line != when || done) return;
                // Set before acting, so that the same line heard again on the new link does not
                // start everything over.
                done = true;
                ear.take();
                if (go) {
                    // Destroys the client while it is still inside its own callback, so it must
                    // not touch itself after the callback returns. The empty take below shows that
                    // it says nothing more.
                    ear.client.reset();
                } else {
                    ear.connect();
                }
            };
            ear.connect();
            serve(hub, ear, 1000);
            EXPECT_TRUE(done);
            if (go) {
                EXPECT_EQ(ear.take(), Lines{});
            } else {
                const Lines heard = ear.take();  // nothing of the old link comes in between
                ASSERT_FALSE(heard.empty());
                EXPECT_EQ(heard.front(), "connect return 0");
            }
        }
    }
}

TEST(Client, LeavesAServerThatTalksNonsense) {
    Puppet puppet;
    Ear ear("7");
    // An unknown kind of frame, a room reply that stops after the name, and an event whose value
    // begins with byte 99.
    for (const relay::Writer& frame :
         {relay::Writer(relay::Frame(77)), relay::Writer(relay::Frame::ROOM).number(0).text("").text("hall"),
          relay::Writer(relay::Frame::EVENT).number(1).byte(1).byte(99)}) {
        ear.connect();
        puppet.acceptLogin();
        ear.client->service(true);
        puppet.say(frame);
        // Queued behind the bad frame. Only one "connect return 0" is expected, so nothing after
        // the bad frame is acted on. The next round shows that the same client can connect again.
        puppet.acceptLogin();
        ear.client->service(true);
        EXPECT_EQ(ear.take(), (Lines{"connect return 0", "client error 2", "disconnect return"}));
    }
}

TEST(Client, KnowsTheServersClock) {
    struct {
        const char* what;
        // The hub's starting time and how far the server's clock is ahead of it. The first
        // wrapping case passes INT32_MAX after 6 ms and goes negative; the second reaches zero
        // after 1000 ms.
        int64_t now, serverAhead;
        int toServer, toClient;
    } const cases[] = {
        {"near", 1000, 500000, 0, 0},
        {"far", 1000, 500000, 40, 40},
        {"behind", 900000, -500000, 15, 15},
        {"a clock about to wrap", INT32_MAX - 5, 0, 15, 15},
        {"a clock about to pass zero", (int64_t(1) << 32) - 1000, 0, 15, 15},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Hub hub(c.now, c.serverAhead);
        hub.setDelay("7", c.toServer, c.toClient);
        Ear ear("7");
        EXPECT_EQ(ear.client->getServerTime(), 0);
        EXPECT_EQ(ear.client->getServerTimeOffset(), 0);
        ear.onLine = [&](const std::string& line) {
            if (line == "connect return 0") {
                // Zero means that the time is not known yet, so it must not be returned once
                // connected, even when the real clock passes zero.
                EXPECT_NE(ear.client->getServerTime(), 0);
            }
        };
        ear.connect();
        int before = 0;
        for (int ms = 0; ms < 3000; ++ms) {
            serve(hub, ear, 1, 1);
            const int time = ear.client->getServerTime();
            if (before != 0) {
                ASSERT_NE(time, 0);
                // Subtracting unsigned and then reading the result as signed keeps the step right
                // across the wrap: from INT32_MAX to INT32_MIN it is 1. A step of 2 is allowed, as
                // from -1 to 1 when zero is skipped.
                ASSERT_LE(int32_t(uint32_t(time) - uint32_t(before)), 2);
            }
            before = time;
        }
        EXPECT_EQ(ear.take(), Lines{"connect return 0"});
        const auto truth = uint32_t(hub.now() + c.serverAhead);
        EXPECT_LE(std::abs(int32_t(uint32_t(ear.client->getServerTime()) - truth)), 1);
        EXPECT_EQ(ear.client->getRoundTripTime(), std::max(1, c.toServer + c.toClient));  // one frame at least
    }
}

TEST(Client, CorrectsItsClockOnlyWhenAskedAndWrong) {
    Hub hub(1000, 500000);
    hub.setDelay("7", 200, 0);  // looks like 100 each way
    Ear ear("7");
    ear.connect();
    serve(hub, ear, 2000, 1);
    // The server reads its clock 200 ms after the request, but the client takes the midpoint, 100
    // ms, so its offset is 100 too high.
    EXPECT_EQ(ear.client->getServerTimeOffset(), 500100);

    hub.setDelay("7", 20, 0);
    serve(hub, ear, 3000, 1);
    // A faster link alone changes nothing until the timestamp is asked for. Then the midpoint of
    // 20 ms gives 500000 + 20 - 10 = 500010.
    EXPECT_EQ(ear.client->getServerTimeOffset(), 500100);
    ear.client->fetchServerTimestamp();
    serve(hub, ear, 100, 1);
    EXPECT_EQ(ear.client->getServerTimeOffset(), 500010);

    hub.setDelay("7", 10, 10);  // the midpoint is another now, but ours is possible: no need to disturb the battle
    serve(hub, ear, 3000, 1);
    ear.client->fetchServerTimestamp();
    serve(hub, ear, 100, 1);
    // The new midpoint gives 500000, give or take 10 ms, half the round trip. The present 500010
    // still fits, so it stays.
    EXPECT_EQ(ear.client->getServerTimeOffset(), 500010);
}

TEST(Client, DoesNotTakeItsOwnPausesForTheNetworks) {
    Hub hub;
    hub.setDelay("7", 15, 15);
    Ear ear("7");
    ear.connect();
    EXPECT_EQ(ear.client->getRoundTripTime(), 0);
    serve(hub, ear, 5000, 10);
    EXPECT_EQ(ear.client->getRoundTripTime(), 30);
    for (int pause : {2000, 15000}) {  // the second is longer than a silent server would be borne
        // Only the hub's time moves: the client is not serviced, as when a game stands still.
        hub.advance(pause);
        serve(hub, ear, 50, 10);
        EXPECT_LE(ear.client->getRoundTripTime(), 60);
    }
    hub.advance(31000);  // by then the server has given us up
    serve(hub, ear, 50, 10);
    // The list covers the whole test, so neither of the two shorter pauses cost the connection.
    EXPECT_EQ(ear.take(), (Lines{"connect return 0", "disconnect return"}));
}
