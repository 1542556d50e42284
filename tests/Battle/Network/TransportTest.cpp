// Devices that meet in a room of the relay, all in one process.

#include <gtest/gtest.h>

#include <algorithm>
#include <iostream>

#include "Battle/Network/BattleNetworkTransportPhoton.h"
#include "Battle/Network/PhotonPacking.h"
#include "GameLogic/Battle/BattleSettings.h"
#include "QK/AMF/Amf.h"
#include "QK/Debug/QKLog.h"
#include "platform/relay/Ear.h"
#include "platform/relay/Puppet.h"
#include "relay/Hub.h"
#include "support/Asserts.h"
#include "support/WritableFolder.h"

using relay::Hub;
using std::placeholders::_1;
using std::placeholders::_2;

namespace {

// Runs devices and bare relay clients against a Hub in this process and compares the callbacks
// that each device heard, in order. A call such as connect() or sendCommand() shows its effect
// only after play(), which moves the hub's clock and then lets the listed transports and Ears
// work. Device writes its callbacks to heard, and take() hands them over and empties it. Tests
// with a Hub set the application id first; PacesItsRequests has a Puppet instead, whose answers it
// gives by hand.
constexpr float FRAME = 0.016f;  // s

void setRelayApplication(const std::string& id) {
    Amf section(Amf::Array);
    section["photonAppid"] = id;
    BattleSettings::instance()->updateAdminAmf("battleSettings", std::make_shared<const Amf>(section));
}

// What the network session is to the transport. It writes down each call, and keeps the commands.
class Device : public QKCallableProtocol {
public:
    explicit Device(int userId) : userId(userId), transport(bind(), 0) {}

    void connect(const std::string& room = "match") { transport.connect(userId, room, 120); }
    Lines take() { return std::exchange(heard, {}); }

    const int userId;
    Lines heard;
    std::vector<BattlePlayerCommand> commands;
    // Must stay the last member: its callbacks write to heard and commands, which have to exist
    // before it and outlive it when the device is destroyed.
    BattleNetworkTransportPhoton transport;

private:
    BattleNetworkTransportCallbacks bind() {
        BattleNetworkTransportCallbacks callbacks;
        callbacks.onConnect = QKFuncCreate(this, &Device::hear, "connect");
        callbacks.onRoomEvent = QKFuncCreate(this, &Device::hear, "room event");
        callbacks.onRecieveCommand = QKFuncCreate<void, BattlePlayerCommand>(this, &Device::onCommand, _1);
        callbacks.onStart = QKFuncCreate<void, int, int>(this, &Device::onStart, _1, _2);
        callbacks.onDisconnect = QKFuncCreate(this, &Device::hear, "disconnect");
        return callbacks;
    }
    void hear(const std::string& line) { heard.push_back(line); }
    void onStart(int sender, int) { hear("start by " + std::to_string(sender)); }
    void onCommand(BattlePlayerCommand command) {
        commands.push_back(command);
        hear("command of " + std::to_string(command.playerId));
    }
};

// Goes on in passes of 16 ms, 25 of them for the default 400 ms. The hub moves first, so a
// transport can take in what has just arrived in the same pass. A device that isn't listed gets no
// update and hears nothing meanwhile, which lets a test watch one device alone.
void play(Hub& hub, const std::vector<Device*>& devices, const std::vector<Ear*>& others = {}, int ms = 400) {
    for (int passed = 0; passed < ms; passed += 16) {
        hub.advance(16);
        for (Device* device : devices) device->transport.update(FRAME);
        for (Ear* other : others) other->client->service(true);
    }
}

// The login has to be answered before join() is asked for, hence two rounds of play(). The hub's
// clock moves on by 800 ms.
void enter(Hub& hub, Ear& other, const std::string& userId) {
    other.connectAs(userId);
    play(hub, {}, {&other});
    other.join("match");
    play(hub, {}, {&other});
}

BattlePlayerCommand attackOf(int playerId) {
    BattlePlayerCommand command;
    command.attack.playerId = playerId;
    command.attack.sendTime = 1000;
    command.attack.applyTime = 1150;
    command.attack.position = Fix16(2.5);
    // Copies just the header part into the command itself, which has a header of its own beside
    // that of the attack.
    static_cast<BattleCommandHeader&>(command) = command.attack;
    return command;
}

}  // namespace

TEST(Transport, BringsTwoDevicesTogether) {
    setRelayApplication("app");
    Hub hub;
    Device seven(7), nine(9), late(11);
    seven.connect();
    play(hub, {&seven});
    EXPECT_EQ(seven.take(), (Lines{"connect", "room event", "room event"}));
    nine.connect();
    play(hub, {&seven, &nine});
    EXPECT_EQ(seven.take(), Lines{"room event"});
    EXPECT_EQ(nine.take(), (Lines{"connect", "room event", "room event"}));
    for (Device* device : {&seven, &nine}) {
        EXPECT_TRUE(device->transport.isRoomJoined());
        EXPECT_FALSE(device->transport.isRoomStarted());
        EXPECT_EQ(device->transport.getRoomPlayers(), (std::set<int>{7, 9}));
    }

    // Both propose a start and shoot at once: both hear the same, their own included.
    EXPECT_TRUE(nine.transport.sendStart());
    // The starts go out as 9, 7 and the commands as 7, 9. Both devices hear this one order,
    // because a device hears its own events when the hub returns them, not when it sends them.
    EXPECT_TRUE(seven.transport.sendStart());
    seven.transport.sendCommand(attackOf(7));
    nine.transport.sendCommand(attackOf(9));
    play(hub, {&seven, &nine});
    EXPECT_EQ(seven.heard, (Lines{"start by 9", "start by 7", "command of 7", "command of 9"}));
    EXPECT_EQ(nine.take(), seven.take());
    EXPECT_TRUE(seven.transport.isRoomStarted());

    late.connect();
    play(hub, {&late});
    EXPECT_TRUE(late.transport.isRoomStarted());
    // Whoever joins later is given the earlier starts and commands in their old order, after the
    // room events.
    EXPECT_EQ(late.take(), (Lines{"connect", "room event", "room event", "start by 9", "start by 7", "command of 7",
                                  "command of 9"}));
    EXPECT_LE(std::abs(late.transport.getServerTime() - seven.transport.getServerTime()), 16);
}

TEST(Transport, SendsEachKindOfCommand) {
    setRelayApplication("app");
    Hub hub;
    Device seven(7);
    Ear partner("9");
    seven.connect();
    play(hub, {&seven});
    enter(hub, partner, "9_1");

    BattlePlayerCommand command = attackOf(7);
    // With both parts filled in, only the attack is sent, as 102; the abil arrives with playerId
    // 0.
    command.abil.playerId = 7;
    seven.transport.sendCommand(command);
    play(hub, {&seven}, {&partner});
    EXPECT_EQ(partner.heard.back(), "event 1 102");
    // Eight entries for the attack (player, two times, position, x and y of start and direction)
    // and one for the round trip time that goes along.
    EXPECT_EQ(partner.content.size(), 9u);
    EXPECT_EQ(*partner.content.find(3)->get<float>(), 2.5f);
    ASSERT_EQ(seven.commands.size(), 1u);
    EXPECT_EQ(seven.commands[0].applyTime, 1150);
    EXPECT_EQ(seven.commands[0].attack.position.raw(), 163840);
    EXPECT_EQ(seven.commands[0].abil.playerId, 0);

    // A rise goes before the attack that is still in the command. Its 4 entries are the player,
    // two times and the round trip time, and applyTime arrives as the 2000 of the rise, not the
    // 1150 of the header.
    command.rise.playerId = 7;
    command.rise.applyTime = 2000;
    seven.transport.sendCommand(command);
    play(hub, {&seven}, {&partner});
    EXPECT_EQ(partner.heard.back(), "event 1 104");
    EXPECT_EQ(partner.content.size(), 4u);
    EXPECT_EQ(seven.commands[1].applyTime, 2000);
    EXPECT_EQ(seven.commands[1].attack.aimDir.y.raw(), 65536);

    BattlePlayerCommand cast;
    cast.abil.playerId = 7;
    cast.abil.slot = AbilSlot(200);
    seven.transport.sendCommand(cast);
    play(hub, {&seven}, {&partner});
    EXPECT_EQ(partner.heard.back(), "event 1 103");
    EXPECT_EQ(int(seven.commands[2].abil.slot), 200);

    ExpectedAsserts asserts;
    // A command with no part filled in still goes out, as packet 0 with just the round trip time.
    // It comes back to seven, which asserts and passes nothing on, so commands stays at 3.
    seven.transport.sendCommand({});
    play(hub, {&seven}, {&partner});
    EXPECT_EQ(partner.heard.back(), "event 1 0");
    EXPECT_EQ(partner.content.size(), 1u);
    EXPECT_EQ(asserts.take(), Lines{"unrecognised packed recieved"});
    EXPECT_EQ(seven.commands.size(), 3u);
}

TEST(Transport, KeepsTheRoundTripTimesThatOthersTell) {
    setRelayApplication("app");
    Hub hub;
    hub.setDelay("7", 150, 150);
    Device seven(7), nine(9);
    seven.connect();
    nine.connect();
    play(hub, {&seven, &nine}, {}, 4000);
    // nine learns the time of 7 only from his packets. None has come yet, so it is 0, although
    // seven itself has measured at least 150 + 150 ms.
    EXPECT_EQ(nine.transport.getRtt(7), 0);
    EXPECT_GE(seven.transport.getRtt(7), 300);
    seven.transport.sendCommand(attackOf(7));
    play(hub, {&seven, &nine});
    EXPECT_EQ(nine.transport.getRtt(7), 255);  // one byte

    Ear partner("13");
    enter(hub, partner, "13_1");
    Ear::Hashtable table;
    table.put(PhotonPacking::RTT_KEY, uint8_t(40));
    ExpectedAsserts asserts;
    // The time is taken even from a packet of unknown kind: 101 asserts and yet sets it to 40.
    // seven is in the room too but isn't played here, so the assertion comes once.
    partner.raise(101, table);
    play(hub, {&nine});
    EXPECT_EQ(asserts.take(), Lines{"unrecognised packed recieved"});
    EXPECT_EQ(nine.transport.getRtt(13), 40);
    partner.raise(100);  // without the key: nothing new
    play(hub, {&nine});
    EXPECT_EQ(nine.transport.getRtt(13), 40);
    // Unlike a missing key, a value of the wrong type isn't passed over: it reads as 0 and
    // replaces the 40.
    table.put(PhotonPacking::RTT_KEY, 40);  // an int
    partner.raise(101, table);
    play(hub, {&nine});
    EXPECT_EQ(nine.transport.getRtt(13), 0);
    // The first text is from the start without content, whose sender reads as 0 and doesn't match
    // 13.
    EXPECT_EQ(asserts.take(), (Lines{"wrong sender 0", "unrecognised packed recieved"}));
}

TEST(Transport, LetsNobodyActForAnother) {
    setRelayApplication("app");
    Hub hub;
    Device seven(7);
    seven.connect();
    play(hub, {&seven});
    auto stranger = std::make_unique<Ear>("9");
    enter(hub, *stranger, "9_1");
    play(hub, {&seven});
    seven.take();

    Ear::Hashtable start, attack = PhotonPacking::pack(attackOf(7).attack);
    start.put(0, 5000);
    // A start names its sender under key 1, an attack under key 0. Both say 7 here while the relay
    // knows the peer as 9_1, so both are refused and no callback runs.
    start.put(1, 7);
    ExpectedAsserts asserts;
    stranger->raise(PhotonPacking::START, start);
    stranger->raise(PhotonPacking::ATTACK, attack);
    play(hub, {&seven});
    EXPECT_EQ(asserts.take(), (Lines{"wrong sender 7", "wrong sender 7"}));
    EXPECT_EQ(seven.take(), Lines{});

    attack.put(0, 9);
    stranger->raise(PhotonPacking::ATTACK, attack);
    play(hub, {&seven});
    EXPECT_EQ(seven.take(), Lines{"command of 9"});

    // What a player did counts on after he has left, and so for those who join then.
    stranger.reset();
    Device late(11);
    late.connect();
    play(hub, {&late});
    EXPECT_EQ(late.heard.back(), "command of 9");
    asserts.take();  // what he forged can't be told any more
}

TEST(Transport, TakesGameUserIdsFromThoseOfTheRelay) {
    setRelayApplication("app");
    Hub hub;
    std::vector<std::unique_ptr<Ear>> others;
    for (const char* userId : {"12_99", "7_123", "-5_3", "123abc_9", "abc_1", "_5", "77", "99999999999_1", " 42_1_2"}) {
        others.push_back(std::make_unique<Ear>(userId));
        enter(hub, *others.back(), userId);
    }
    Device device(7);
    device.connect();
    play(hub, {&device});
    // A leading number is enough: 123abc gives 123 and " 42_1_2" gives 42, while abc gives 0.
    // Neither 77, which has no underscore, nor 99999999999, which no int can hold, comes out as
    // itself. The 7 of 7_123 and that of the device are one entry in the set.
    EXPECT_EQ(device.transport.getRoomPlayers(), (std::set<int>{-5, 0, 7, 12, 42, 123}));
}

TEST(Transport, ReportsALossOnceAndMayConnectAgain) {
    setRelayApplication("app");
    Hub hub;
    Device seven(7);
    Ear partner("9");
    enter(hub, partner, "9_1");
    {
        ExpectedAsserts asserts;
        EXPECT_FALSE(seven.transport.sendStart());
        seven.transport.sendCommand(attackOf(7));
        EXPECT_TRUE(seven.transport.getRoomPlayers().empty());
        EXPECT_EQ(asserts.take(), (Lines{"wrong connection state", "wrong connection state", "not in room"}));
        EXPECT_EQ(seven.transport.getServerTime(), 0);

        seven.connect();
        seven.transport.connect(8, "elsewhere", 1);
        EXPECT_EQ(asserts.take(), Lines{"duplicate connect call"});
    }
    play(hub, {&seven}, {&partner});
    EXPECT_EQ(seven.transport.getRoomPlayers(), (std::set<int>{7, 9}));
    // The partner came first and is number 1, so seven is 2. The id is kept as a copy, to be
    // compared after that player is gone.
    const std::wstring firstId = partner.client->getCurrentlyJoinedRoom().getPlayerForNumber(2)->getUserID().wide();
    seven.take();

    hub.cut("7");
    // The hub's clock hasn't moved since the cut, so the loss isn't reported yet.
    seven.transport.update(FRAME);
    EXPECT_EQ(seven.take(), Lines{});
    EXPECT_NE(seven.transport.getServerTime(), 0);
    play(hub, {&seven});
    EXPECT_EQ(seven.take(), Lines{"disconnect"});

    seven.connect();
    play(hub, {&seven}, {&partner}, 6000);  // asks to be let in at most every 5 s
    EXPECT_EQ(seven.take(), (Lines{"connect", "room event", "room event"}));
    // Whoever comes back gets a new number, 3 and not 2, and a new salt in his id, while the part
    // before it is still 7.
    const auto* again = partner.client->getCurrentlyJoinedRoom().getPlayerForNumber(3);
    ASSERT_NE(again, nullptr);
    const std::wstring nextId = again->getUserID().wide();
    EXPECT_EQ(BattleNetworkTransportPhoton::trueUserIdFromSaltUserId(nextId), L"7");
    EXPECT_NE(nextId, firstId);

    hub.setReachable(false);
    hub.cut("7");
    play(hub, {&seven});
    seven.connect();
    play(hub, {&seven});
    // One is for the cut, the other for the attempt that couldn't reach the hub.
    EXPECT_EQ(seven.take(), (Lines{"disconnect", "disconnect"}));
}

TEST(Transport, PacesItsRequests) {
    Puppet puppet;
    Device seven(7);
    seven.connect();
    puppet.acceptLogin();
    seven.transport.update(0.125f);
    const auto frames = [&](relay::Frame kind, int count) {  // in which of so many frames it was sent, from 1
        std::vector<int> sent;
        for (int frame = 1; frame <= count; ++frame) {
            puppet.heard.clear();
            seven.transport.update(0.125f);
            if (std::count(puppet.heard.begin(), puppet.heard.end(), kind)) sent.push_back(frame);
        }
        return sent;
    };
    using relay::Frame;
    EXPECT_EQ(frames(Frame::JOIN, 100), std::vector<int>{1});  // no answer, no other request

    puppet.say(relay::Writer(Frame::ROOM).number(5).text("full"));
    seven.transport.update(0.125f);
    // The wait counts from the refusal, not from the request, which is 100 frames old by then: 40
    // frames of 0.125 s are 5 s.
    EXPECT_EQ(frames(Frame::JOIN, 100), std::vector<int>{40});

    relay::Writer joined(Frame::ROOM);
    joined.number(0).text("").text("match").number(1).value(Ear::Hashtable()).byte(0).number(0);
    puppet.say(joined);
    seven.transport.update(0.125f);
    EXPECT_EQ(seven.take(), (Lines{"connect", "room event"}));
    // 441 - 201 = 240 frames of 0.125 s, so the two pings are 30 s apart.
    EXPECT_EQ(frames(Frame::PING, 450), (std::vector<int>{201, 441}));  // 39 of the 240 passed while it waited
}

TEST(Transport, MayGoAtAnyTime) {
    setRelayApplication("app");
    Hub hub;
    auto seven = std::make_unique<Device>(7);
    Ear partner("9");
    enter(hub, partner, "9_1");
    seven->connect();
    play(hub, {seven.get()}, {&partner});
    seven.reset();
    // Would call a listener that the destroyed device had left behind.
    ExitGames::Common::Base::report(1, "nobody listens");
    play(hub, {}, {&partner});
    EXPECT_EQ(partner.heard.back(), "left 2");  // the only way it leaves
}

TEST(Transport, LogsItsWay) {
    const WritableFolder folder;
    QKLog::initQKLogFileStream(folder.path + "test.log");
    QKLog::enableLogging = true;
    QKLog::enableLoggingToConsole = true;
    QKLog::allChanelsEnabled = true;
    setRelayApplication("app");

    std::ostringstream console;
    // Has to be put back before console goes out of scope, or later output would go to a dead
    // buffer. The inner block ends before that, so what is logged while the device is destroyed is
    // caught as well.
    std::streambuf* const real = std::cout.rdbuf(console.rdbuf());
    {
        Hub hub;
        Device seven(7);
        seven.connect("match");
        play(hub, {&seven});
        seven.transport.sendStart();
        play(hub, {&seven});
        hub.cut("7");
        play(hub, {&seven});
    }
    std::cout.rdbuf(real);
    std::string text = console.str();
    // The salt differs from one connect to the next, so all from behind the 8 characters of "suid:
    // 7_" to the end of the line becomes N.
    const size_t salt = text.find("suid: 7_") + 8;
    text.replace(salt, text.find('\n', salt) - salt, "N");
    // Compared to the letter, with the blank after -8: an editor that strips trailing blanks
    // breaks the test.
    EXPECT_EQ(text, R"(PHOTON: INITIALIZED
PHOTON: CONNECTING
BTLNET:     uid: 7
BTLNET:     suid: 7_N
BTLNET:     roomName: match
PHOTON: CONNECTED to cluster 127.0.0.1:7717
PHOTON: CONNECTED
PHOTON: JOINING
PHOTON: join self the room match(1)
PHOTON: JOINED
PHOTON: joined the room 7(1)
PHOTON: new server time offset -8 
PHOTON: OUT "START" from 1
PHOTON: IN "START" from 1
PHOTON: DISCONNECTED
PHOTON: DISCONNECTED
PHOTON: INITIALIZED
)");
    std::ostringstream names;
    names << BattleNetworkTransportPhoton::State(10) << BattleNetworkTransportPhoton::State(-1);
    EXPECT_EQ(names.str(), "UNKNOWNUNKNOWN");
}
