// Rooms: who is in, one order of events, what late joiners get, how long an empty room lives.

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "Ear.h"
#include "relay/Hub.h"
#include "relay/Wire.h"

using relay::Hub;

namespace {

// Some frames of 16 ms, in which everybody is served.
void play(Hub& hub, std::vector<Ear*> players, int ms = 400) {
    // Each round moves the clock 16 ms and then serves the listed players, so the default of 400
    // ms makes 25 rounds and 16 ms makes exactly one. A player who is left out of the list is not
    // served until a later call names him.
    for (int passed = 0; passed < ms; passed += 16) {
        hub.advance(16);
        for (Ear* player : players) {
            if (player->client) player->client->service(true);
        }
    }
}

// The login must be answered before the joining is sent, hence a play between the two. Only the
// newcomer is served here: those already in the room learn of him in the next play that names
// them.
void enter(Hub& hub, Ear& player, const std::string& room, int emptyRoomTtl = 0) {
    player.connect();
    play(hub, {&player});
    player.join(room, emptyRoomTtl);
    play(hub, {&player});
}

}  // namespace

TEST(Room, HasOneOrderOfEventsForAllAndForThoseWhoComeLater) {
    Hub hub;
    hub.setDelay("7", 10, 90);
    hub.setDelay("9", 40, 5);
    Ear seven("7"), nine("9"), late("11");
    enter(hub, seven, "hall");
    enter(hub, nine, "hall");
    play(hub, {&seven, &nine});
    EXPECT_EQ(seven.take(), (Lines{"connect return 0", "join return 1", "entered 1 of 1", "entered 2 of 1 2"}));
    EXPECT_EQ(nine.take(), (Lines{"connect return 0", "join return 2", "entered 2 of 1 2"}));

    // Twenty rounds of two events make the 40 lines below. Seven's second event sets out 16 ms
    // after his first and arrives after 26 ms, still before nine's first, which takes 40. So the
    // order of arrival counts, not the order of these calls.
    for (uint8_t code = 0; code < 20; ++code) {
        EXPECT_TRUE(seven.raise(code));
        EXPECT_TRUE(nine.raise(code + 100));
        play(hub, {&seven, &nine}, 16);
    }
    play(hub, {&seven, &nine});
    const Lines order = seven.take();
    EXPECT_EQ(order.size(), 40u);
    EXPECT_EQ(order[0], "event 1 0");  // 10 ms against 40
    EXPECT_EQ(order[1], "event 1 1");
    // Nine hears the same list, his own events included. A client that showed its own events at
    // once, without waiting for the server's order, would fail here.
    EXPECT_EQ(nine.take(), order);

    late.connect();
    play(hub, {&late});
    late.join("hall");
    // Late is not served between his joining and the next event, so he cannot have heard the
    // answer yet. The event must come to him once, behind the 40 that the room has kept.
    hub.advance(1);
    seven.raise(200);  // while the joining is under way
    play(hub, {&late, &seven});
    Lines expected{"connect return 0", "join return 3", "entered 3 of 1 2 3"};
    expected.insert(expected.end(), order.begin(), order.end());
    expected.push_back("event 1 200");
    EXPECT_EQ(late.take(), expected);
}

// Players shoot, lose their links, come back and find networks fast or slow. Whoever is in the room has heard the
// beginning of one and the same story.
TEST(Room, KeepsItsOrderWhateverHappensToThePlayers) {
    for (unsigned seed = 0; seed < 300; ++seed) {
        SCOPED_TRACE(seed);
        std::mt19937 random(seed);
        // A number from 0 to count - 1. The remainder gives the same draws with every standard
        // library, which the standard distributions do not promise, so a seed that fails can be
        // run again elsewhere.
        const auto draw = [&](int count) { return int(random() % unsigned(count)); };
        Hub hub;
        std::vector<std::unique_ptr<Ear>> players;
        std::vector<Lines> stories;  // one for each time that somebody was in
        // Closes the story of one stay. It has to run before the player connects again, or the
        // lines of two stays would run into one. A stay without events leaves an empty story,
        // which is the beginning of any other.
        const auto endStory = [&](Ear& player) {
            Lines story;
            for (const std::string& line : player.take()) {
                if (line.rfind("event", 0) == 0) story.push_back(line);
            }
            stories.push_back(story);
        };
        for (const char* name : {"7", "9", "11"}) {
            players.push_back(std::make_unique<Ear>(name));
            Ear& player = *players.back();
            // Each successful login leads straight to the joining, after a reconnection too. The
            // room may stand empty for 600000 ms, while 400 steps of at most 39 ms make 15600. So
            // it outlives any absence of all three, and no second story can begin.
            player.onLine = [&player](const std::string& line) {
                if (line == "connect return 0") player.join("hall", 600000);
            };
            player.connect();
        }
        for (int step = 0; step < 400; ++step) {
            Ear& player = *players[size_t(draw(3))];
            // Nine draws of twelve raise an event. A cut needs a second draw and comes about once
            // in 48 steps.
            switch (draw(12)) {
                case 0:
                    hub.setDelay(player.name, draw(200), draw(200));
                    break;
                case 1:
                    if (draw(4) == 0) hub.cut(player.name);
                    break;
                case 2:
                    // A player without a number connects again as soon as this case is drawn. One
                    // who has a number gives up his stay only one time in eight.
                    if (player.client->getLocalPlayer().getNumber() == 0 || draw(8) == 0) {
                        endStory(player);
                        player.connect();
                    }
                    break;
                default:
                    // The result is ignored because the player may be outside the room at this
                    // moment.
                    player.raise(uint8_t(draw(256)));
                    break;
            }
            hub.advance(draw(40));
            player.client->service(true);
        }
        // Closes the stays that still last. This makes at least three stories, so max_element
        // below has something to point to.
        for (const auto& player : players) endStory(*player);

        const auto isShorter = [](const Lines& a, const Lines& b) { return a.size() < b.size(); };
        const Lines longest = *std::max_element(stories.begin(), stories.end(), isShorter);
        // Keeps the comparison from passing on stories with hardly any events. As no story is
        // longer than this one, std::equal cannot read past its end.
        EXPECT_GT(longest.size(), 20u);
        for (const Lines& story : stories) {
            ASSERT_TRUE(std::equal(story.begin(), story.end(), longest.begin()));
        }
    }
}

TEST(Room, CarriesContentsAndUserIdsUnchanged) {
    Hub hub;
    Ear seven("7"), nine("9");
    enter(hub, seven, "hall");
    enter(hub, nine, "hall");

    Ear::Hashtable inner;
    inner.put("", true);
    Ear::Hashtable sent;
    sent.put(0, INT32_MIN);
    // This is -1/65536, which a float holds exactly, so the test may ask for equality.
    sent.put(3, -1.52587890625e-05f);
    sent.put(200, uint8_t(255));
    // The length is given because the text has a zero character inside, at which a plain literal
    // would end.
    sent.put("text", Ear::JString(std::wstring(L"\u0416_\0x", 4)));
    sent.put(4, inner);
    sent.put(5, Ear::Object::Array{1, 2});
    seven.raise(102, sent);
    play(hub, {&seven, &nine});

    const Ear::Hashtable& got = nine.content;
    EXPECT_EQ(got.size(), 6u);
    EXPECT_EQ(*got.find(0)->get<int>(), INT32_MIN);
    EXPECT_EQ(*got.find(3)->get<float>(), -1.52587890625e-05f);
    EXPECT_EQ(*got.find(200)->get<uint8_t>(), 255);
    EXPECT_EQ(got.find("text")->get<Ear::JString>()->wide(), std::wstring(L"\u0416_\0x", 4));
    EXPECT_TRUE(*got.find(4)->get<Ear::Hashtable>()->find("")->get<bool>());
    EXPECT_EQ(got.find(5)->getDimensions(), 1);
    EXPECT_EQ(got.find(5)->getType(), Ear::Object::INTEGER);
    // get answers only for the exact type: an array of ints is not an int, and an int is not
    // turned into a float.
    EXPECT_EQ(got.find(5)->get<int>(), nullptr);
    EXPECT_EQ(got.find(0)->get<float>(), nullptr);

    auto& room = nine.client->getCurrentlyJoinedRoom();
    EXPECT_EQ(room.getName(), "hall");
    ASSERT_EQ(room.getPlayers().size(), 2u);
    EXPECT_EQ(room.getPlayerForNumber(1)->getUserID(), "7_1");
    EXPECT_EQ(room.getPlayerForNumber(1)->getName(), "7");
    EXPECT_EQ(nine.client->getLocalPlayer().getNumber(), 2);
}

TEST(Room, MergesPropertiesInTheOrderOfEvents) {
    Hub hub;
    Ear seven("7"), nine("9"), late("11");
    enter(hub, seven, "hall");
    enter(hub, nine, "hall");
    play(hub, {&seven, &nine});
    seven.take();

    Ear::Hashtable mark, other;
    mark.put("", true);
    other.put("", false);
    other.put("x", 1);
    seven.raise(100);
    EXPECT_TRUE(seven.client->getCurrentlyJoinedRoom().addCustomProperties(mark));
    nine.client->getCurrentlyJoinedRoom().addCustomProperties(other);
    seven.raise(101);
    play(hub, {&seven, &nine});
    EXPECT_EQ(seven.take(), (Lines{"event 1 100", "properties 1", "properties 2", "event 1 101"}));

    enter(hub, late, "hall");
    for (Ear* player : {&seven, &nine, &late}) {
        const auto& properties = player->client->getCurrentlyJoinedRoom().getCustomProperties();
        // The two tables share one key. Nine's false comes second and replaces seven's true, and
        // "x" is added, which makes two entries. Late, who entered after the changes, must find
        // the same as those who heard them.
        EXPECT_EQ(properties.size(), 2u);
        EXPECT_FALSE(*properties.find("")->get<bool>());
    }
}

TEST(Room, LivesOnEmptyForItsTime) {
    struct {
        int ttl, absence;
        bool revived;
    } const cases[] = {{0, 0, false}, {120000, 100000, true}, {120000, 130000, false}, {-5, 0, false}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.absence);
        Hub hub;
        Ear seven("7"), nine("9");
        enter(hub, seven, "hall", c.ttl);
        seven.raise(100);
        play(hub, {&seven});
        // Destroying the client makes seven leave, and the room's time on empty starts to run.
        seven.client.reset();
        hub.advance(c.absence);
        enter(hub, nine, "hall");
        // A fresh room counts from 1 and has nothing to tell. A revived one goes on counting, so
        // nine becomes number 2, and it still hands out the event of number 1, who is gone. A
        // negative time works like 0.
        const Lines fresh{"connect return 0", "join return 1", "entered 1 of 1"};
        const Lines revived{"connect return 0", "join return 2", "entered 2 of 2", "event 1 100"};
        EXPECT_EQ(nine.take(), c.revived ? revived : fresh);
    }
}

TEST(Room, IsAnotherForAnotherNameOrApplication) {
    Hub hub;
    Ear seven("7"), nine("9"), stranger("11", 0, "other");
    enter(hub, seven, "hall");
    enter(hub, nine, "cellar");
    enter(hub, stranger, "hall");
    // If the name or the application were left out of account, nine or the stranger would hear
    // "entered 2 of 1 2" instead.
    for (Ear* player : {&seven, &nine, &stranger}) EXPECT_EQ(player->heard.back(), "entered 1 of 1");
}

TEST(Room, TellsTheOthersWhoIsGone) {
    Hub hub;
    Ear seven("7"), nine("9"), eleven("11"), back("9");
    for (Ear* player : {&seven, &nine, &eleven}) enter(hub, *player, "hall");
    play(hub, {&seven, &nine, &eleven});
    seven.take();

    // One player leaves by destroying his client, the next by losing his link. Those who stay hear
    // the same kind of line for both.
    nine.client.reset();
    play(hub, {&seven, &eleven});
    hub.cut("11");
    play(hub, {&seven, &eleven});
    EXPECT_EQ(seven.take(), (Lines{"left 2", "left 3"}));
    EXPECT_EQ(eleven.heard.back(), "disconnect return");

    enter(hub, back, "hall");  // numbers are never used twice
    EXPECT_EQ(back.heard.back(), "entered 4 of 1 4");

    // A dead network closes no link: the server notices after half a minute, the client itself sooner.
    hub.setDelay("9", 3600000, 3600000);
    // With an hour of delay nothing more gets through in either direction. The checks stand at
    // about 9, 11, 29 and 31 seconds in all: the client's patience ends between the first two, the
    // server's between the last two.
    play(hub, {&seven, &back}, 9000);
    EXPECT_EQ(back.heard.back(), "entered 4 of 1 4");
    play(hub, {&seven, &back}, 2000);
    EXPECT_EQ(back.heard.back(), "disconnect return");
    play(hub, {&seven, &back}, 18000);
    EXPECT_EQ(seven.take(), Lines{"entered 4 of 1 4"});
    play(hub, {&seven, &back}, 2000);
    EXPECT_EQ(seven.take(), Lines{"left 4"});
}

namespace {

// A core with links of its own, to say to it what no client would.
struct Desk final : relay::RoomServerCore::Links {
    // Built before the two records below and destroyed after them, so the core may call send and
    // close only between its own construction and destruction.
    relay::RoomServerCore core{*this};
    std::map<int, std::vector<relay::Frame>> sent;
    std::vector<int> ended;

    // Keeps just the first byte, the kind of the frame. The limit on the size is checked here for
    // whatever the core sends in any test with a Desk.
    void send(int link, const std::shared_ptr<const relay::Bytes>& frame) override {
        EXPECT_LE(frame->size(), relay::MAX_FRAME);
        sent[link].push_back(relay::Frame((*frame)[0]));
    }
    void close(int link) override { ended.push_back(link); }

    void say(int link, const relay::Writer& frame) { core.received(link, frame.frame(), 0); }
    // Opens the link, logs in and joins, in the order the core expects, all at time 0.
    void enter(int link, const std::string& room = "hall", int emptyRoomTtl = 0) {
        core.opened(link, 0);
        say(link, relay::Writer(relay::Frame::LOGIN)
                      .byte(relay::WIRE_VERSION)
                      .text("app")
                      .text("1.0")
                      .text("name")
                      .text("id"));
        say(link, relay::Writer(relay::Frame::JOIN).text(room).byte(1).number(emptyRoomTtl));
    }
};

}  // namespace

TEST(RoomServer, ClosesOnlyTheLinkThatTalksNonsense) {
    using relay::Frame;
    using relay::Writer;
    // Link 2 says these, and he is number 2 in the room. So the events under number 2 fail by
    // their values alone.
    const Writer nonsense[] = {
        Writer(Frame(0)),
        Writer(Frame(255)),
        Writer(Frame::ROOM),                    // only a server says so
        Writer(Frame::PING),                    // cut short
        Writer(Frame::PING).number(1).byte(0),  // something left over
        Writer(Frame::LOGIN).byte(relay::WIRE_VERSION).text("a").text("b").text("c").text("d"),  // twice
        Writer(Frame::JOIN).number(1 << 30).byte(1).number(0),                                   // a name without end
        Writer(Frame::EVENT).number(1).byte(100).value(Ear::Hashtable()),                        // in another's name
        Writer(Frame::EVENT).number(2).byte(100).byte(99),                                       // no such value
        Writer(Frame::EVENT).number(2).byte(100).byte(Ear::Object::TABLE).byte(255),
        Writer(Frame::PROPERTIES).value(5),
    };
    for (const Writer& frame : nonsense) {
        SCOPED_TRACE(int(frame.frame()[0]));
        Desk desk;
        desk.enter(1);
        desk.enter(2);
        // Forgets what the two enterings brought, so that only the answer to the nonsense is left.
        desk.sent.clear();
        desk.say(2, frame);
        EXPECT_EQ(desk.ended, std::vector<int>{2});
        // The Desk notes a closing but does not report it back through closed. The core itself has
        // to take the player out and tell the one who stays.
        EXPECT_EQ(desk.sent[1], std::vector<Frame>{Frame::LEFT});
        EXPECT_TRUE(desk.sent[2].empty());
    }
    Desk desk;  // and the empty frame, before any login
    desk.core.opened(1, 0);
    desk.core.received(1, {}, 0);
    EXPECT_EQ(desk.ended, std::vector<int>{1});
}

TEST(RoomServer, RefusesAnotherWireVersion) {
    Desk desk;
    desk.core.opened(1, 0);
    // What follows the version is not a login as this version writes it. The server must decide by
    // the version alone and, unlike with nonsense, answer before it closes.
    desk.say(1, relay::Writer(relay::Frame::LOGIN).byte(relay::WIRE_VERSION + 1).number(12345));
    EXPECT_EQ(desk.sent[1], std::vector<relay::Frame>{relay::Frame::REFUSED});
    EXPECT_EQ(desk.ended, std::vector<int>{1});
}

TEST(RoomServer, BoundsWhatItKeeps) {
    using relay::Frame;
    using relay::Writer;
    {
        Desk desk;
        // Sixteen fit into a room. The seventeenth gets an answer but no ENTERED, and keeps his
        // link.
        for (int link = 1; link <= 17; ++link) desk.enter(link);
        EXPECT_EQ(desk.sent[17], std::vector<Frame>{Frame::ROOM});  // refused: nobody enters
        EXPECT_EQ(desk.sent[16][1], Frame::ENTERED);
        EXPECT_TRUE(desk.ended.empty());
    }
    {
        Desk desk;  // the largest properties and the longest names still fit into the answer to a joiner
        const std::string longest(relay::MAX_TEXT, 'n');
        for (int link = 1; link <= 16; ++link) {
            desk.core.opened(link, 0);
            desk.say(
                link,
                Writer(Frame::LOGIN).byte(relay::WIRE_VERSION).text("app").text("1.0").text(longest).text(longest));
            desk.say(link, Writer(Frame::JOIN).text(longest).byte(1).number(0));
            Ear::Hashtable property;
            property.put(uint8_t(link), Ear::JString(longest));
            // Links 1 to 14 add one entry each under keys of their own. The last joiners are
            // answered with all 14 and the names of everybody, and Desk::send checks that this
            // fits into a frame.
            if (link < 15) desk.say(link, Writer(Frame::PROPERTIES).value(property));
        }
        EXPECT_TRUE(desk.ended.empty());
        Ear::Hashtable more;
        // Ten further keys would make 24 entries, more than the room takes, and the link that sent
        // them is closed.
        for (uint8_t key = 100; key < 110; ++key) more.put(key, Ear::JString(longest));
        desk.say(16, Writer(Frame::PROPERTIES).value(more));
        EXPECT_EQ(desk.ended, std::vector<int>{16});
    }
    {
        Desk desk;
        desk.enter(1);
        const Writer event = Writer(Frame::EVENT).number(1).byte(0).value({});
        int kept = 0;
        // Counts the events up to and including the one that ends the link. The bound of 100000
        // only stops the loop should the server never end it.
        for (; desk.ended.empty() && kept < 100000; ++kept) desk.say(1, event);
        EXPECT_GT(kept, 20000);
        EXPECT_LT(kept, 40000);
    }
}

TEST(RoomServer, AFloodCostsOnlyItsSender) {
    using relay::Frame;
    using relay::Writer;
    Desk desk;
    desk.enter(1);
    Ear::Hashtable large;
    for (uint8_t key = 0; key < 50; ++key) large.put(key, Ear::JString(std::string(relay::MAX_TEXT, 'x')));
    for (int link = 2; link < 6; ++link) {  // he comes again and again
        desk.enter(link);
        // Numbers are not given twice and each link enters once, so here the link and the player's
        // number are the same.
        const Writer event = Writer(Frame::EVENT).number(link).byte(0).value(large);
        for (int i = 0; i < 100; ++i) desk.say(link, event);
        desk.core.closed(link, 0);
    }
    // Whether the flooders were closed does not matter. From here on only link 1 could appear, if
    // the flood had used up his share.
    desk.ended.clear();
    for (int i = 0; i < 5000; ++i) desk.say(1, Writer(Frame::EVENT).number(1).byte(0).value({}));
    EXPECT_TRUE(desk.ended.empty());
}

TEST(RoomServer, GivesUpTheOldestEmptyRoomForANewOne) {
    using relay::Frame;
    Desk desk;
    // Room "1" stays occupied; the others are left at times -2 to -1024, so "1024" has been empty
    // longest. None is near the end of its hour, and only the need for space can remove one.
    for (int link = 1; link <= 1024; ++link) {
        desk.enter(link, std::to_string(link), 3600000);
        desk.say(link, relay::Writer(Frame::EVENT).number(1).byte(0).value({}));
        if (link > 1) desk.core.closed(link, -link);  // the last is the oldest
    }
    desk.enter(2000, "new");
    EXPECT_EQ(desk.sent[2000], (std::vector<Frame>{Frame::ROOM, Frame::ENTERED}));
    EXPECT_EQ(desk.core.roomCount(), 1024u);
    // The kept event shows that "1023" is still the old room. In "1024" the joiner hears of
    // nothing after his own entering, so that one was made anew.
    desk.enter(2001, "1023");
    EXPECT_EQ(desk.sent[2001].back(), Frame::EVENT);
    desk.enter(2002, "1024");
    EXPECT_EQ(desk.sent[2002].back(), Frame::ENTERED) << "a new room";
}
