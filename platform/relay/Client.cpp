#include "relay/Client.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "relay/Wire.h"

using namespace relay;

namespace ExitGames::LoadBalancing {

namespace {

constexpr int64_t LOGIN_LIMIT = 10000;  // ms
constexpr int SILENCE_LIMIT = 10000;    // ms; pings are answered, so a living server is never silent
constexpr int64_t PING_PERIOD = 1000;   // ms
constexpr int LOGIN_PINGS = 3;          // the fastest sets our idea of the server's clock
constexpr int32_t CLOCK_TOLERANCE = 2;  // ms
// A longer gap between two services is the game's own pause, and says nothing about the network.
constexpr int LONGEST_FRAME = 100;  // ms

JString nameServer() {
    const char* address = std::getenv("GRAVETIDE_RELAY");
    return address ? address : "127.0.0.1:7717";
}

}  // namespace

const JString Client::M_NAMESERVER = nameServer();

// What ends with the link. A running service() holds it too: a callback may connect anew, or delete the client.
struct Client::Connection {
    std::unique_ptr<Link> link;  // null while offline
    JString cluster;             // where it leads
    bool dropped = false;        // nothing of it is reported any more
    bool established = false;    // connectReturn has said so

    int64_t begun = 0;  // times of the network's clock
    int64_t lastPing = 0;
    int64_t lastService = 0;
    int silence = 0;  // ms since the last frame, our own pauses left out
    int pongs = 0;
    int bestTrip = 0;  // ms, of the login's pings

    std::vector<int> failedJoins;  // codes of join requests that could not be sent

    // Who enters a room hears what has happened there all at once: on a part of it, a battle could end otherwise.
    size_t pastFrames = 0;        // of which none is handled before all have come
    std::vector<Bytes> heldBack;  // those that have
};

std::vector<const Player*> MutableRoom::getPlayers() const {
    std::vector<const Player*> all;
    for (const auto& [number, player] : players) all.push_back(&player);
    return all;
}

const Player* MutableRoom::getPlayerForNumber(int number) const {
    const auto found = players.find(number);
    return found == players.end() ? nullptr : &found->second;
}

bool MutableRoom::addCustomProperties(const Hashtable& add, const Hashtable& expected, const WebFlags&) {
    if (!client || expected.size() > 0) return false;
    Writer out(Frame::PROPERTIES);
    out.value(add);
    return client->send(out);
}

Client::Client(Listener& listener, JString applicationId, JString version, uint8_t protocol, bool, uint8_t)
    : listener(listener),
      applicationId(std::move(applicationId)),
      version(std::move(version)),
      protocol(protocol),
      network(Network::current()),
      connection(std::make_shared<Connection>()) {}

Client::~Client() { drop(); }

bool Client::connect(const AuthenticationValues& authentication, const JString& userName, const JString& server,
                     uint8_t) {
    drop();
    localPlayer.name = userName;
    localPlayer.userId = authentication.getUserID();

    const std::wstring& address = server.wide();
    const std::wstring& name = userName.wide();
    connection->link = network.open({address.begin(), address.end()}, {name.begin(), name.end()});
    connection->cluster = server;
    connection->begun = connection->lastService = network.now();
    Writer login(Frame::LOGIN);
    login.byte(WIRE_VERSION).text(applicationId).text(version).text(userName).text(localPlayer.userId);
    send(login);
    ping();
    return true;
}

void Client::service(bool dispatchIncoming) {
    const std::shared_ptr<Connection> mine = connection;
    const int64_t now = network.now();
    if (mine->established && now - mine->lastPing >= PING_PERIOD) ping();
    if (!dispatchIncoming) return;

    if (protocol != 0 && !protocolReported && debugLevel >= Common::DEBUG_WARNINGS) {
        protocolReported = true;
        listener.debugReturn(Common::DEBUG_WARNINGS, "protocol " + std::to_string(protocol) + " is TCP like any other");
        if (mine->dropped) return;
    }
    for (int code : std::exchange(mine->failedJoins, {})) {
        listener.joinOrCreateRoomReturn(0, {}, {}, code, "the request could not be sent");
        if (mine->dropped) return;
    }
    if (!mine->link) return;

    std::vector<Bytes> frames = std::exchange(mine->heldBack, {});
    const size_t knownFrames = frames.size();
    const bool open = mine->link->receive(frames);
    if (mine->dropped) return;
    const int sinceLast = int(std::min<int64_t>(now - mine->lastService, INT_MAX));
    const int pause = std::max(0, sinceLast - LONGEST_FRAME);
    mine->lastService = now;
    mine->silence = frames.size() == knownFrames ? mine->silence + sinceLast - pause : 0;
    for (auto frame = frames.begin(); frame != frames.end(); ++frame) {
        if (size_t(frames.end() - frame) < mine->pastFrames) {
            mine->heldBack.assign(std::make_move_iterator(frame), std::make_move_iterator(frames.end()));
            break;
        }
        mine->pastFrames = 0;
        handle(*frame, pause);
        if (mine->dropped) return;
    }
    const bool late = !mine->established && now - mine->begun >= LOGIN_LIMIT;
    if (!open || late || mine->silence >= SILENCE_LIMIT) lose(UNREACHABLE);
}

bool Client::opJoinOrCreateRoom(const JString& name, const RoomOptions& options, int cacheSlice,
                                const std::vector<JString>& expectedUsers) {
    Writer request(Frame::JOIN);
    request.text(name).byte(options.getPublishUserID()).number(options.getEmptyRoomTtl());
    const bool offered = cacheSlice == 0 && expectedUsers.empty() && request.isSound();
    if (offered && send(request)) return true;
    connection->failedJoins.push_back(offered ? NOT_CONNECTED : NOT_OFFERED);
    return false;
}

bool Client::opRaiseEvent(bool, const Hashtable& content, uint8_t eventCode, const RaiseEventOptions& options) {
    if (!room.client || options.getEventCaching() != RaiseEventOptions::KEPT_IN_ROOM ||
        options.getReceiverGroup() != RaiseEventOptions::TO_ALL) {
        return false;
    }
    return send(Writer(Frame::EVENT).number(localPlayer.number).byte(eventCode).value(content));
}

void Client::fetchServerTimestamp() {
    if (!connection->established) return;
    timeWanted = true;
    ping();
}

int Client::getServerTime() const {
    if (!timeKnown) return 0;
    const auto time = int32_t(uint32_t(network.now()) + serverTimeOffset);
    return time == 0 ? 1 : time;  // 0 says that it is unknown
}

int Client::getServerTimeOffset() const { return int32_t(serverTimeOffset); }

int Client::getRoundTripTime() const { return int(std::lround(roundTripTime)); }

bool Client::send(const Writer& frame) {
    if (!connection->link || !frame.isSound()) return false;
    connection->link->send(frame.frame());
    return true;
}

void Client::ping() {
    connection->lastPing = network.now();
    send(Writer(Frame::PING).number(int32_t(uint32_t(connection->lastPing))));
}

// Each case reads its frame whole before it changes anything, and calls the listener last: after that, this client may
// be gone.
void Client::handle(const Bytes& frame, int pause) {
    Reader in(frame);
    switch (Frame(in.byte())) {
        case Frame::REFUSED: {
            const int code = in.number();
            const JString error = in.text();
            if (!in.isComplete() || connection->established) break;
            drop();
            const std::shared_ptr<Connection> next = connection;
            listener.connectReturn(code, error, "");
            if (!next->dropped) listener.disconnectReturn();
            return;
        }
        case Frame::PONG: {
            const auto sentAt = uint32_t(in.number());
            const int32_t serverTime = in.number();
            if (!in.isComplete()) break;
            return onPong(sentAt, serverTime, pause);
        }
        case Frame::ROOM:
            return onRoom(in);
        case Frame::ENTERED: {
            Player player;
            player.number = in.number();
            player.name = in.text();
            player.userId = in.text();
            if (!in.isComplete()) break;
            room.players[player.number] = player;
            std::vector<int> numbers;
            for (const auto& [number, member] : room.players) numbers.push_back(number);
            return listener.joinRoomEventAction(player.number, numbers, player);
        }
        case Frame::LEFT: {
            const int number = in.number();
            if (!in.isComplete()) break;
            room.players.erase(number);
            return listener.leaveRoomEventAction(number, false);
        }
        case Frame::EVENT: {
            const int sender = in.number();
            const uint8_t code = in.byte();
            const Object content = in.value();
            if (!in.isComplete()) break;
            return listener.customEventAction(sender, code, content);
        }
        case Frame::PROPERTIES: {
            const Hashtable changes = in.table();
            if (!in.isComplete()) break;
            room.properties.put(changes);
            return listener.roomPropertiesChange(changes);
        }
        default:
            break;
    }
    reportNonsense();
}

void Client::onPong(uint32_t sentAt, int32_t serverTime, int pause) {
    const auto now = uint32_t(network.now());
    // It may have lain here while we paused.
    const int trip = std::max(0, int32_t(now - sentAt) - pause);
    const uint32_t offset = uint32_t(serverTime) - sentAt - uint32_t(trip / 2);

    Connection& mine = *connection;
    if (!mine.established) {
        if (mine.pongs == 0 || trip < mine.bestTrip) {
            mine.bestTrip = trip;
            roundTripTime = float(trip);
            serverTimeOffset = offset;
            timeKnown = true;
        }
        if (++mine.pongs < LOGIN_PINGS) return ping();
        mine.established = true;
        return listener.connectReturn(OK, "", mine.cluster);
    }

    roundTripTime += (float(trip) - roundTripTime) / 4;
    if (!timeWanted) return;
    timeWanted = false;
    // The answer was written between then and now. As long as our offset agrees with that, it stays: the battle
    // follows this clock, and a step back disturbs it more than some milliseconds of error.
    const auto ahead = int32_t(sentAt + serverTimeOffset - uint32_t(serverTime));
    const auto behind = int32_t(uint32_t(serverTime) - (now + serverTimeOffset));
    if (ahead > CLOCK_TOLERANCE || behind > CLOCK_TOLERANCE) serverTimeOffset = offset;
}

void Client::onRoom(Reader& in) {
    const int code = in.number();
    const JString error = in.text();
    if (code != OK && in.isComplete()) return listener.joinOrCreateRoomReturn(0, {}, {}, code, error);

    MutableRoom joined;
    joined.client = this;
    joined.name = in.text();
    const int number = in.number();
    joined.properties = in.table();
    for (int left = in.byte(); left > 0 && in.isSound(); --left) {
        Player player;
        player.number = in.number();
        player.name = in.text();
        player.userId = in.text();
        joined.players[player.number] = player;
    }
    const auto keptEvents = uint32_t(in.number());
    if (!in.isComplete()) return reportNonsense();
    connection->pastFrames = size_t(keptEvents) + 1;  // our own entry comes first
    room = joined;
    localPlayer.number = number;
    listener.joinOrCreateRoomReturn(number, joined.properties, {}, OK, "");
}

void Client::reportNonsense() {
    const std::shared_ptr<Connection> mine = connection;
    listener.clientErrorReturn(NONSENSE);
    if (!mine->dropped) lose(NONSENSE);
}

void Client::drop() {
    connection->dropped = true;
    connection->link.reset();
    connection = std::make_shared<Connection>();
    room = MutableRoom();
    localPlayer.number = 0;
    timeWanted = false;
}

void Client::lose(int code) {
    const bool established = connection->established;
    drop();
    if (established) {
        listener.disconnectReturn();
    } else {
        listener.connectionErrorReturn(code);
    }
}

}  // namespace ExitGames::LoadBalancing
