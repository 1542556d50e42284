#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <tuple>
#include <vector>

#include "relay/Link.h"
#include "relay/Values.h"

namespace relay {

class Reader;
class Writer;

// The rooms, without sockets and without a clock. Each room has one order of events: an event is numbered by its
// arrival here and goes to every member, its sender included, as the same bytes. Devices agree on a battle by that
// order alone.
//
// Whoever owns the links tells what happened on them, and the time in ms, which must not step back. A link that sends
// nonsense is closed; nobody else notices more than that its player has left.
class RoomServerCore {
public:
    struct Links {
        virtual void send(int link, const std::shared_ptr<const Bytes>& frame) = 0;
        // After what was sent. The core has forgotten the link by then: no closed() for it is needed.
        virtual void close(int link) = 0;

    protected:
        ~Links() = default;
    };

    explicit RoomServerCore(Links& links) : links(links) {}

    void opened(int link, int64_t now);  // a number that no open link has
    void received(int link, const Bytes& frame, int64_t now);
    void closed(int link, int64_t now);
    void tick(int64_t now);  // at least once a second: silent players and empty rooms go

    bool isInRoom(int link) const;
    size_t roomCount() const { return rooms.size(); }

private:
    using JString = ExitGames::Common::JString;
    using RoomName = std::tuple<JString, JString, JString>;  // application, its version, name

    struct Member {
        int number;  // 1, 2, 3 ... in the order of joining; none is used twice
        int link;
        JString name, userId;
    };
    struct Room {
        bool publishUserIds = false;
        int emptyRoomTtl = 0;    // ms
        int64_t emptySince = 0;  // counts while there are no members
        int lastNumber = 0;
        std::vector<Member> members;
        ExitGames::Common::Hashtable properties;
        std::vector<std::shared_ptr<const Bytes>> events;  // all of them, for those who join late
        size_t eventBytes = 0;                             // what keeping them costs

        bool isOver(int64_t now) const;
    };
    struct Client {
        int64_t lastHeard = 0;
        bool loggedIn = false;
        JString application, version, name, userId;
        Room* room = nullptr;
        int number = 0;         // in that room
        size_t eventBytes = 0;  // his share of the room's
    };

    // Each returns false when the frame makes no sense.
    bool handle(int link, Client& client, const Bytes& frame, int64_t now);
    bool login(int link, Client& client, Reader& in);
    bool join(int link, Client& client, Reader& in, int64_t now);
    bool raise(Client& client, Reader& in, const Bytes& frame);
    bool setProperties(Client& client, Reader& in, const Bytes& frame);

    bool dropOldestEmptyRoom();        // false: there is none
    void drop(int link, int64_t now);  // forgets the link and closes it
    void leaveRoom(Client& client, int64_t now);
    void send(int link, const Writer& frame);
    void sendToAll(const Room& room, const std::shared_ptr<const Bytes>& frame);

    Links& links;
    std::map<RoomName, Room> rooms;
    std::map<int, Client> clients;  // by link
};

}  // namespace relay
