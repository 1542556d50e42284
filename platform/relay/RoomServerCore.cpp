/*
 * Keeps the clients and rooms and answers each frame as it comes in. received() passes it to
 * handle(), which lets a client log in first and only then join, raise events, change properties
 * or ping; a false from there costs the client its link. Clients point straight into the map of
 * rooms. That holds because map entries don't move and only rooms without members are erased, so a
 * client must leave its room before it is forgotten.
 */
#include "relay/RoomServerCore.h"

#include <algorithm>

#include "relay/Wire.h"

namespace relay {

namespace {

constexpr int64_t SILENCE = 30000;           // ms without a frame, after which a player counts as gone
constexpr int MAX_EMPTY_ROOM_TTL = 3600000;  // ms; no battle lasts so long
constexpr size_t MAX_ROOMS = 1024;
constexpr size_t MAX_EVENT_BYTES = 2 << 20;          // kept of one member: hours of battle
constexpr size_t MAX_BACKLOG = 3 * MAX_EVENT_BYTES;  // a room that has kept more takes nobody in
constexpr size_t EVENT_OVERHEAD = 64;                // of keeping it, so that tiny events are bounded too

Writer refusal(Frame kind, Code code, const char* text) {
    Writer out(kind);
    out.number(code).text(text);
    return out;
}

}  // namespace

void RoomServerCore::opened(int link, int64_t now) { clients[link].lastHeard = now; }

void RoomServerCore::received(int link, const Bytes& frame, int64_t now) {
    const auto found = clients.find(link);
    // Frames may still arrive on a link that was dropped here.
    if (found == clients.end()) return;
    found->second.lastHeard = now;
    // drop() erases the client, so nothing may use found after it.
    if (!handle(link, found->second, frame, now)) drop(link, now);
}

void RoomServerCore::closed(int link, int64_t now) {
    const auto found = clients.find(link);
    if (found == clients.end()) return;
    leaveRoom(found->second, now);
    clients.erase(found);
}

void RoomServerCore::tick(int64_t now) {
    // Collected first, because drop() erases from the map being walked.
    std::vector<int> silent;
    for (const auto& [link, client] : clients) {
        if (now - client.lastHeard >= SILENCE) silent.push_back(link);
    }
    for (int link : silent) drop(link, now);

    // After the silent ones are gone, so a room they leave empty with a time to live of 0 goes in
    // this same tick.
    for (auto it = rooms.begin(); it != rooms.end();) it = it->second.isOver(now) ? rooms.erase(it) : std::next(it);
}

bool RoomServerCore::Room::isOver(int64_t now) const { return members.empty() && now - emptySince >= emptyRoomTtl; }

bool RoomServerCore::handle(int link, Client& client, const Bytes& frame, int64_t now) {
    Reader in(frame);
    const auto kind = Frame(in.byte());
    // Refuses both a second login and anything else before the first.
    if (client.loggedIn == (kind == Frame::LOGIN)) return false;
    switch (kind) {
        case Frame::LOGIN:
            return login(link, client, in);
        case Frame::JOIN:
            return join(link, client, in, now);
        case Frame::EVENT:
            return raise(client, in, frame);
        case Frame::PROPERTIES:
            return setProperties(client, in, frame);
        case Frame::PING: {
            const int32_t clientTime = in.number();
            if (!in.isComplete()) return false;
            // The low 32 bits only, which start again after about 49.7 days; a time of 2^32 + 5 is
            // sent as 5.
            const auto time = int32_t(uint32_t(now));
            send(link, Writer(Frame::PONG).number(clientTime).number(time));
            return true;
        }
        default:
            return false;
    }
}

bool RoomServerCore::login(int link, Client& client, Reader& in) {
    if (in.byte() != WIRE_VERSION) {
        // The refusal goes out before received() closes the link, so the client can learn the
        // reason.
        if (in.isSound()) send(link, refusal(Frame::REFUSED, OTHER_VERSION, "client and server differ in version"));
        return false;
    }
    client.application = in.text();
    client.version = in.text();
    client.name = in.text();
    client.userId = in.text();
    if (!in.isComplete()) return false;
    client.loggedIn = true;
    return true;
}

// A refusal returns true: the request made sense, and the client keeps its link and may try again.
// The options are used only if the room is made here. Application and version are part of the
// name, so clients that differ in either never meet.
bool RoomServerCore::join(int link, Client& client, Reader& in, int64_t now) {
    const RoomName name{client.application, client.version, in.text()};
    const bool publishUserIds = in.byte() != 0;
    const int emptyRoomTtl = std::clamp(in.number(), 0, MAX_EMPTY_ROOM_TTL);
    if (!in.isComplete()) return false;
    if (client.room) {
        send(link, refusal(Frame::ROOM, IN_ROOM_ALREADY, "already in a room"));
        return true;
    }

    auto found = rooms.find(name);
    // Between ticks a room may be over but still in the map. Entering it would bring back its old
    // events and properties.
    if (found != rooms.end() && found->second.isOver(now)) {
        rooms.erase(found);
        found = rooms.end();
    }
    if (found == rooms.end()) {
        if (rooms.size() >= MAX_ROOMS && !dropOldestEmptyRoom()) {
            send(link, refusal(Frame::ROOM, SERVER_FULL, "no room left on the server"));
            return true;
        }
        found = rooms.emplace(name, Room()).first;
        found->second.publishUserIds = publishUserIds;
        found->second.emptyRoomTtl = emptyRoomTtl;
    }
    Room& room = found->second;
    // Counts what the room has kept so far. Members already inside may still go beyond it, each up
    // to his own limit.
    if (room.members.size() >= MAX_MEMBERS || room.eventBytes > MAX_BACKLOG) {
        send(link, refusal(Frame::ROOM, ROOM_FULL, "the room is full"));
        return true;
    }

    client.room = &room;
    // Counts on even when players leave: if 1 leaves and somebody joins, he is 2.
    client.number = ++room.lastNumber;
    room.members.push_back({client.number, link, client.name, room.publishUserIds ? client.userId : JString()});

    Writer reply(Frame::ROOM);
    // Code and text come first, as in refusal(), so both kinds of answer begin alike.
    reply.number(OK).text("").text(std::get<2>(name)).number(client.number).value(room.properties);
    // The count is one byte, so MAX_MEMBERS must not exceed 255.
    reply.byte(uint8_t(room.members.size()));
    for (const Member& member : room.members) reply.number(member.number).text(member.name).text(member.userId);
    reply.number(int32_t(room.events.size()));
    send(link, reply);

    // The newcomer is a member by now and gets this too, after the reply and before the kept
    // events. As all of it is sent within one call, no new event can come between the old ones;
    // those raised later follow in order.
    const Member& self = room.members.back();
    const Writer entered = Writer(Frame::ENTERED).number(self.number).text(self.name).text(self.userId);
    sendToAll(room, std::make_shared<const Bytes>(entered.frame()));
    for (const auto& event : room.events) links.send(link, event);
    return true;
}

// The frame is kept and passed on as it came, so the sender's number in it must be his own. The
// rest is read only to make sure that it is well formed.
bool RoomServerCore::raise(Client& client, Reader& in, const Bytes& frame) {
    const int number = in.number();
    in.byte();   // what kind of event it is,
    in.value();  // and what it says, matters only to the players
    if (!in.isComplete() || !client.room || number != client.number) return false;

    Room& room = *client.room;
    // A frame of 36 bytes costs 100, so one member can raise 20971 of them.
    const size_t cost = frame.size() + EVENT_OVERHEAD;
    // Whoever joined later would miss an event, and play another battle.
    if (client.eventBytes + cost > MAX_EVENT_BYTES) return false;
    client.eventBytes += cost;
    room.eventBytes += cost;
    room.events.push_back(std::make_shared<const Bytes>(frame));
    sendToAll(room, room.events.back());
    return true;
}

// Merges into a copy, so that a change which would make the whole too large leaves the room as it
// was. The members get only the changes, and merge them themselves.
bool RoomServerCore::setProperties(Client& client, Reader& in, const Bytes& frame) {
    const Hashtable changes = in.table();
    if (!in.isComplete() || !client.room) return false;

    Hashtable merged = client.room->properties;
    merged.put(changes);
    Writer out(Frame::PROPERTIES);
    out.value(merged);
    if (!out.isSound() || out.frame().size() > MAX_PROPERTIES) return false;
    client.room->properties = std::move(merged);
    sendToAll(*client.room, std::make_shared<const Bytes>(frame));
    return true;
}

bool RoomServerCore::isInRoom(int link) const {
    const auto found = clients.find(link);
    return found != clients.end() && found->second.room;
}

// Makes way for a new room, even if the old one's time to live has not run out. Rooms with members
// are never touched.
bool RoomServerCore::dropOldestEmptyRoom() {
    auto oldest = rooms.end();
    for (auto it = rooms.begin(); it != rooms.end(); ++it) {
        if (!it->second.members.empty()) continue;
        if (oldest == rooms.end() || it->second.emptySince < oldest->second.emptySince) oldest = it;
    }
    if (oldest == rooms.end()) return false;
    rooms.erase(oldest);
    return true;
}

void RoomServerCore::drop(int link, int64_t now) {
    // The others are told first that the player left; then the link is closed, with nothing here
    // referring to it any more.
    closed(link, now);
    links.close(link);
}

// The leaver is taken out before LEFT is sent, so only those who remain get it. join() sets
// client.room and adds the member together, so the search finds him.
void RoomServerCore::leaveRoom(Client& client, int64_t now) {
    if (!client.room) return;
    Room& room = *client.room;
    client.room = nullptr;
    const auto isLeaver = [&](const Member& member) { return member.number == client.number; };
    room.members.erase(std::find_if(room.members.begin(), room.members.end(), isLeaver));
    // Set at every departure, but isOver() looks at it only when nobody is left, so the last one
    // counts.
    room.emptySince = now;
    sendToAll(room, std::make_shared<const Bytes>(Writer(Frame::LEFT).number(client.number).frame()));
}

void RoomServerCore::send(int link, const Writer& frame) {
    links.send(link, std::make_shared<const Bytes>(frame.frame()));
}

// Links::send must not call back into closed() or received() from here: that could change the
// members during the loop.
void RoomServerCore::sendToAll(const Room& room, const std::shared_ptr<const Bytes>& frame) {
    for (const Member& member : room.members) links.send(member.link, frame);
}

}  // namespace relay
