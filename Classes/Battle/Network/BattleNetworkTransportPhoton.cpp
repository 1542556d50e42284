/*
 * Carries the start and the commands of a battle through a Photon room. connect() opens the
 * connection, update() joins the room once the state is CONNECTED, and a successful join leads to
 * JOINED and to the owner's callbacks. Outgoing events are packed into hashtables and sent to
 * everyone in the room; customEventAction() unpacks what arrives, the device's own events
 * included, and checks the sender before passing it on. A lost connection only sets the state, and
 * the next update() reports it. Nothing moves unless update() is called regularly, since it also
 * services the Photon client.
 */
#include "Battle/Network/BattleNetworkTransportPhoton.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <ostream>

#include "Battle/Network/PhotonPacking.h"
#include "GameLogic/Battle/BattleSettings.h"
#include "QK/Debug/QKLog.h"
#include "QK/QKFormat/QKFmt.h"
#include "Utils/GameUtils/GameUtils.h"

using namespace ExitGames::LoadBalancing;

namespace {

constexpr int DEBUG_LEVEL = ExitGames::Common::DEBUG_WARNINGS;
constexpr float JOIN_RETRY_PERIOD = 5;  // s

const JString START_MARK;  // the room's property that tells late joiners to wait for the START; its key is empty

// The receivers include the sender, so a device gets its own events back through the relay like
// those of its partner. Keeping them in the room lets a device that joins late hear the start and
// the earlier commands.
RaiseEventOptions toAllAndKept() {
    RaiseEventOptions options;
    options.setEventCaching(RaiseEventOptions::KEPT_IN_ROOM);
    options.setReceiverGroup(RaiseEventOptions::TO_ALL);
    return options;
}

// The id in front of the salt: "123_4567" gives 123. A text without the separator gives 0, and so
// does a number outside the range of int, which a plain cast could turn into another player's id.
int gameUserId(const Player& player) {  // 0: it has none
    const std::wstring id = BattleNetworkTransportPhoton::trueUserIdFromSaltUserId(player.getUserID().wide());
    const long long number = std::strtoll(jstrignToString(id).c_str(), nullptr, 10);
    return number < INT_MIN || number > INT_MAX ? 0 : int(number);
}

}  // namespace

BattleNetworkTransportPhoton::BattleNetworkTransportPhoton(BattleNetworkTransportCallbacks callbacks, int protocol)
    : callbacks(std::move(callbacks)),
      client(*this, BattleSettings::instance()->getPhotonAppid(), "1.0", uint8_t(protocol), true, 0) {
    client.setDebugOutputLevel(DEBUG_LEVEL);
    ExitGames::Common::Base::setListener(this);
    ExitGames::Common::Base::setDebugOutputLevel(DEBUG_LEVEL);
    // The room is joined by its name, so no lobby is needed on the way.
    client.setAutoJoinLobby(false);
    setState(INITIALIZED);
}

void BattleNetworkTransportPhoton::setState(State newState) {
    if (newState == state) return;
    state = newState;
    QK_LOG("PHOTON", state);
}

void BattleNetworkTransportPhoton::connect(int userId, const std::string& roomName, int roomTtl) {
    // A new connection can begin only from INITIALIZED. After a disconnect, update() goes back to
    // that state before it tells the owner.
    QK_ASSERT(state == INITIALIZED, "duplicate connect call");
    if (state != INITIALIZED) return;
    this->roomTtl = roomTtl;
    this->userId = userId;
    this->roomName = roomName;
    userName = std::to_string(userId);
    // The random part gives a new connection a different Photon user id from the last one, unless
    // the number repeats. trueUserIdFromSaltUserId() takes it off again, so the underscore must
    // stay the first one in the text.
    saltUserId = QKFmt(L"{}_{}", userId, wrand());

    AuthenticationValues authentication;
    authentication.setUserID(saltUserId);
    client.connect(authentication, userName, Client::M_NAMESERVER, 0);
    setState(CONNECTING);
    QK_LOG("BTLNET",
           "    uid: " << userId << "\n    suid: " << jstrignToString(saltUserId) << "\n    roomName: " << roomName);
}

void BattleNetworkTransportPhoton::update(float dt) {
    // A disconnect is reported here and not in the Photon callback that noticed it. The state
    // changes first, so that the owner may call connect() from inside onDisconnect().
    if (state == DISCONNECTED) {
        setState(INITIALIZED);
        callbacks.onDisconnect();
    } else if (state == CONNECTED && !joinRetryTimer.updateReturnIsActive(dt)) {
        joinOrCreateRoom();
    } else if (state == CONNECTED || state == JOINED) {
        if (!serverTimeTimer.updateReturnIsActive(dt)) {
            serverTimeTimer.startWithDefaultDuration();
            client.fetchServerTimestamp();
        }
        // Compared with the last value so that only a change of the offset is logged.
        if (client.getServerTimeOffset() != serverTimeOffset) {
            serverTimeOffset = client.getServerTimeOffset();
            QK_LOG("PHOTON", "new server time offset " << serverTimeOffset << " ");
        }
    }
    // Sends what is queued and dispatches what has arrived, so most callbacks below run from here.
    // A state they set is acted on in the next update().
    client.service(true);
}

void BattleNetworkTransportPhoton::joinOrCreateRoom() {
    RoomOptions options;
    options.setIsVisible(false);
    // Without it the other players' user ids would not be delivered, and gameUserId() could not
    // tell who is in the room.
    options.setPublishUserID(true);
    // Seconds become milliseconds in 64 bits, as the product may not fit an int: 3000000 s would
    // be 3000000000 ms and is held at 2147483647. A negative setting becomes 0.
    options.setEmptyRoomTtl(int(std::clamp<int64_t>(int64_t{roomTtl} * 1000, 0, INT_MAX)));
    client.opJoinOrCreateRoom(roomName, options, 0, {});
    // Leaving CONNECTED keeps update() from sending a second request while this one is unanswered.
    setState(JOINING);
    joinRetryTimer.startWithCustomDuration(JOIN_RETRY_PERIOD);
}

void BattleNetworkTransportPhoton::onJoined() {
    // Must come before the callbacks: they ask for the players in the room and may send the start,
    // and both are refused in any state but JOINED.
    setState(JOINED);
    callbacks.onConnect();
    callbacks.onRoomEvent();
}

void BattleNetworkTransportPhoton::sendCommand(const BattlePlayerCommand& command) {
    QK_ASSERT(state == JOINED, "wrong connection state");
    if (state != JOINED) return;

    auto code = PhotonPacking::Packet(0);
    Hashtable table;
    // A player id of 1 or more marks the part that is filled in. An attack goes before an ability.
    if (command.attack.playerId >= 1) {
        code = PhotonPacking::ATTACK;
        table = PhotonPacking::pack(command.attack);
    } else if (command.abil.playerId >= 1) {
        code = PhotonPacking::ABIL;
        table = PhotonPacking::pack(command.abil);
    }
    // Looked at last, a rise replaces whatever was packed above. Only its header is sent.
    if (command.rise.playerId >= 1) {
        code = PhotonPacking::RISE;
        table = PhotonPacking::packHeader(command.rise);
    }
    // The round trip time travels along in the command's own table. If the command already uses
    // that key, its field is kept and the time left out.
    const bool isFree = !table.contains(PhotonPacking::RTT_KEY);
    QK_ASSERT(isFree, "field with idx " << int(PhotonPacking::RTT_KEY) << " already used in command");
    // Limited to fit one byte: 300 ms is sent as 255.
    if (isFree) table.put(PhotonPacking::RTT_KEY, uint8_t(std::min(client.getRoundTripTime(), 255)));

    QK_LOG("PHOTON", "OUT \"" << code << "\" from " << client.getLocalPlayer().getNumber());
    client.opRaiseEvent(true, table, code, toAllAndKept());
}

bool BattleNetworkTransportPhoton::sendStart() {
    QK_ASSERT(state == JOINED, "wrong connection state");
    if (state != JOINED) return false;
    // The present server time becomes the proposed start of the battle. As long as it is unknown
    // nothing is sent, and false lets the caller try again later.
    const int time = getServerTime();
    if (time == 0) return false;

    Hashtable table;
    table.put(0, time);
    table.put(1, userId);
    QK_LOG("PHOTON", "OUT \"" << PhotonPacking::START << "\" from " << client.getLocalPlayer().getNumber());
    // A room marked as started without a START would leave both devices waiting for ever.
    if (!client.opRaiseEvent(true, table, PhotonPacking::START, toAllAndKept())) return false;
    Hashtable mark;
    mark.put(START_MARK, true);
    client.getCurrentlyJoinedRoom().addCustomProperties(mark);
    return true;
}

void BattleNetworkTransportPhoton::customEventAction(int playerNr, uint8_t eventCode,
                                                     const ExitGames::Common::Object& content) {
    const auto packet = PhotonPacking::Packet(eventCode);
    QK_LOG("PHOTON", "IN \"" << packet << "\" from " << playerNr);
    // Content that is not a hashtable is read as an empty one.
    const auto* received = content.get<Hashtable>();
    const Hashtable table = received ? *received : Hashtable();

    // Kept events can outlast their sender's stay in the room. Such a sender is not found and gets
    // the id 0.
    const Player* sender = client.getCurrentlyJoinedRoom().getPlayerForNumber(playerNr);
    const int senderId = sender ? gameUserId(*sender) : 0;
    const bool isOurs = playerNr == client.getLocalPlayer().getNumber();
    // Every command brings its sender's latest round trip time, which getRtt() returns for the
    // partner. The own one is left out, as getRtt() asks the client for it directly.
    if (sender && !isOurs && table.contains(PhotonPacking::RTT_KEY)) {
        rtts[senderId] = PhotonPacking::read<uint8_t>(table, PhotonPacking::RTT_KEY);
    }

    PhotonPacking::Start start;
    BattlePlayerCommand command;
    // Refers to the header part of the command itself. Assigning an attack, ability or rise to it
    // copies only their header fields, which fills in command.playerId for the check below and for
    // the receiver.
    BattleCommandHeader& header = command;
    switch (packet) {
        case PhotonPacking::START:
            PhotonPacking::unpack(start, table);
            break;
        case PhotonPacking::ATTACK:
            PhotonPacking::unpack(command.attack, table);
            header = command.attack;
            break;
        case PhotonPacking::ABIL:
            PhotonPacking::unpack(command.abil, table);
            header = command.abil;
            break;
        case PhotonPacking::RISE:
            PhotonPacking::unpack(command.rise, table);
            header = command.rise;
            break;
        default:
            QK_ASSERT(false, "unrecognised packed recieved");
            // An unknown event code has nothing to unpack and is dropped.
            return;
    }

    // Nobody acts for another player. Who has left the room can't be checked any more, but what he did still counts.
    const int actorId = packet == PhotonPacking::START ? start.senderId : command.playerId;
    // For example, a command for player 9 that was sent by player 7 is dropped.
    const bool isHonest = senderId < 1 || senderId == actorId;
    QK_ASSERT(isHonest, "wrong sender " << actorId);
    if (!isHonest) return;

    if (packet == PhotonPacking::START) {
        callbacks.onStart(start.senderId, start.startTime);
    } else {
        callbacks.onRecieveCommand(command);
    }
}

// Returns 0 while the client has no server time yet. sendStart() and the owner's room time both
// treat 0 as unknown. An offset without a time would be a contradiction, hence the assertion.
int BattleNetworkTransportPhoton::getServerTime() const {
    const int time = client.getServerTime();
    const int offset = client.getServerTimeOffset();
    QK_ASSERT(time != 0 || offset == 0, "server time is " << time << " but server time offset is " << offset);
    return time;
}

// A room without the mark counts as not started, and so does one whose mark holds no bool.
bool BattleNetworkTransportPhoton::isRoomStarted() {
    const auto* mark = client.getCurrentlyJoinedRoom().getCustomProperties().find(START_MARK);
    const bool* isStarted = mark ? mark->get<bool>() : nullptr;
    return isStarted && *isStarted;
}

// Players without a usable id appear as 0. Since the salt is taken off, one player present under
// two connections, say "123_1" and "123_2", is a single entry.
std::set<int> BattleNetworkTransportPhoton::getRoomPlayers() {
    QK_ASSERT(state == JOINED, "not in room");
    std::set<int> ids;
    if (state != JOINED) return ids;
    for (const Player* player : client.getCurrentlyJoinedRoom().getPlayers()) ids.insert(gameUserId(*player));
    return ids;
}

int BattleNetworkTransportPhoton::getRtt(int userId) {
    // For a player no time has been received from, the lookup enters 0 in the map and returns it.
    return userId == this->userId ? client.getRoundTripTime() : rtts[userId];
}

std::wstring BattleNetworkTransportPhoton::trueUserIdFromSaltUserId(const std::wstring& saltUserId) {
    const size_t end = saltUserId.find(L'_');
    return end == std::wstring::npos ? L"" : saltUserId.substr(0, end);
}

void BattleNetworkTransportPhoton::debugReturn(int, const JString& text) { QK_LOG("PHOTONDBG", jstrignToString(text)); }

// Only the state is set. If several errors arrive before the next update(), the owner still gets a
// single onDisconnect().
void BattleNetworkTransportPhoton::connectionErrorReturn(int code) {
    QK_LOG("PHOTON", "ERROR connection: \"" << code << "\"");
    setState(DISCONNECTED);
}

// This error, like the warnings and server errors below, is logged and leaves the state as it is.
void BattleNetworkTransportPhoton::clientErrorReturn(int code) { QK_LOG("PHOTON", "ERROR client: \"" << code << "\""); }

void BattleNetworkTransportPhoton::warningReturn(int code) { QK_LOG("PHOTON", "WARNING client: \"" << code << "\""); }

void BattleNetworkTransportPhoton::serverErrorReturn(int code) { QK_LOG("PHOTON", "ERROR server: \"" << code << "\""); }

void BattleNetworkTransportPhoton::joinRoomEventAction(int playerNr, const std::vector<int>&, const Player& player) {
    QK_LOG("PHOTON", "joined the room " << jstrignToString(player.getName()) << "(" << playerNr << ")");
    // The owner reads the list of players anew on each such event, so it needs no details of who
    // came.
    callbacks.onRoomEvent();
}

void BattleNetworkTransportPhoton::leaveRoomEventAction(int playerNr, bool) {
    QK_LOG("PHOTON", "left the room " << playerNr);
    callbacks.onRoomEvent();
}

void BattleNetworkTransportPhoton::connectReturn(int code, const JString& error, const JString& cluster) {
    if (code == 0) {
        QK_LOG("PHOTON", "CONNECTED to cluster " << jstrignToString(cluster));
        setState(CONNECTED);
    } else {
        QK_LOG("PHOTON", "DISCONNECTING \"" << jstrignToString(error) << "\"");
        // In this state update() only services the client. The owner hears of the failure after
        // disconnectReturn() or connectionErrorReturn() has set DISCONNECTED.
        setState(DISCONNECTING);
    }
}

void BattleNetworkTransportPhoton::disconnectReturn() {
    QK_LOG("PHOTON", "DISCONNECTED");
    setState(DISCONNECTED);
}

void BattleNetworkTransportPhoton::createRoomReturn(int localPlayerNr, const Hashtable&, const Hashtable&, int code,
                                                    const JString& error) {
    if (code != 0) {
        QK_LOG("PHOTON", "create room failed: \"" << jstrignToString(error) << "\"");
        return setState(CONNECTED);
    }
    const JString& room = client.getCurrentlyJoinedRoom().getName();
    QK_LOG("PHOTON", "room has been created " << jstrignToString(room));
    QK_LOG("PHOTON", "joined self the room " << jstrignToString(room) << "(" << localPlayerNr << ")");
    onJoined();
}

void BattleNetworkTransportPhoton::joinOrCreateRoomReturn(int localPlayerNr, const Hashtable& roomProperties,
                                                          const Hashtable& playerProperties, int code,
                                                          const JString& error) {
    // The answer to the request in joinOrCreateRoom(). It makes no difference whether the room was
    // there before or was created by it.
    joinRoomReturn(localPlayerNr, roomProperties, playerProperties, code, error);
}

void BattleNetworkTransportPhoton::joinRoomReturn(int localPlayerNr, const Hashtable&, const Hashtable&, int code,
                                                  const JString& error) {
    if (code != 0) {
        QK_LOG("PHOTON", "join room failed: \"" << jstrignToString(error) << "\"");
        // Back in CONNECTED, update() asks for the room again when the retry period is over.
        return setState(CONNECTED);
    }
    const JString& room = client.getCurrentlyJoinedRoom().getName();
    QK_LOG("PHOTON", "join self the room " << jstrignToString(room) << "(" << localPlayerNr << ")");
    onJoined();
}

void BattleNetworkTransportPhoton::joinRandomRoomReturn(int localPlayerNr, const Hashtable& roomProperties,
                                                        const Hashtable& playerProperties, int code,
                                                        const JString& error) {
    if (code == 0) return joinRoomReturn(localPlayerNr, roomProperties, playerProperties, code, error);
    QK_LOG("PHOTON", "join random room failed: \"" << jstrignToString(error) << "\"");
    setState(CONNECTED);
}

void BattleNetworkTransportPhoton::leaveRoomReturn(int code, const JString& error) {
    if (code == 0) {
        QK_LOG("PHOTON", "left self the room ");
        setState(CONNECTED);
    } else {
        QK_LOG("PHOTON", "leave room failed: \"" << jstrignToString(error) << "\"");
        setState(DISCONNECTING);
    }
    callbacks.onRoomEvent();
}

void BattleNetworkTransportPhoton::joinLobbyReturn() {
    QK_LOG("PHOTON", "joined lobby");
    callbacks.onRoomEvent();
}

void BattleNetworkTransportPhoton::leaveLobbyReturn() {
    QK_LOG("PHOTON", "leave lobby");
    callbacks.onRoomEvent();
}

std::ostream& operator<<(std::ostream& out, BattleNetworkTransportPhoton::State state) {
    // Indexed by the value of the state, so the names must keep the order of the enum, and a new
    // state needs its name at the same place.
    static const char* const names[] = {"INITIALIZED", "CONNECTING",    "CONNECTED", "JOINING",       "JOINED",
                                        "SENT_DATA",   "RECEIVED_DATA", "LEAVING",   "DISCONNECTING", "DISCONNECTED"};
    // As size_t a negative value becomes huge, so one comparison covers both ends of the table.
    return out << (size_t(state) < std::size(names) ? names[state] : "UNKNOWN");
}

// Each wide character is cut to a single char, so only plain ASCII is sure to come through
// unchanged. That is enough for the digits gameUserId() reads.
std::string jstrignToString(const ExitGames::Common::JString& text) {
    const std::wstring& wide = text.wide();
    return {wide.begin(), wide.end()};
}
