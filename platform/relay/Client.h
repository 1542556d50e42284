#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "relay/Link.h"
#include "relay/Listener.h"
#include "relay/Values.h"

namespace relay {
class Reader;
class Writer;
}  // namespace relay

namespace ExitGames::LoadBalancing {

class AuthenticationValues {
public:
    void setUserID(JString id) { userId = std::move(id); }
    const JString& getUserID() const { return userId; }

private:
    JString userId;
};

struct WebFlags {};

// What a room is like; counts only for the one who creates it. Our server lists no rooms, so each is hidden.
class RoomOptions {
public:
    void setIsVisible(bool) {}
    void setPublishUserID(bool publish) { publishUserId = publish; }
    void setEmptyRoomTtl(int ms) { emptyRoomTtl = ms; }  // how long the room outlives its last player

    bool getPublishUserID() const { return publishUserId; }
    int getEmptyRoomTtl() const { return emptyRoomTtl; }

private:
    bool publishUserId = false;
    int emptyRoomTtl = 0;
};

// Our server keeps every event for late joiners and sends it to everybody; other wishes are refused.
class RaiseEventOptions {
public:
    static constexpr uint8_t KEPT_IN_ROOM = 5;  // caching
    static constexpr uint8_t TO_ALL = 1;        // receiver group

    void setEventCaching(uint8_t caching) { eventCaching = caching; }
    void setReceiverGroup(uint8_t group) { receiverGroup = group; }
    uint8_t getEventCaching() const { return eventCaching; }
    uint8_t getReceiverGroup() const { return receiverGroup; }

private:
    uint8_t eventCaching = 0;
    uint8_t receiverGroup = 0;
};

struct Player {
    int getNumber() const { return number; }  // in the room, from 1; 0 outside
    const JString& getName() const { return name; }
    const JString& getUserID() const { return userId; }  // empty when the room doesn't publish it

private:
    friend class Client;
    int number = 0;
    JString name, userId;
};

class Room {
public:
    const JString& getName() const { return name; }
    const Hashtable& getCustomProperties() const { return properties; }

protected:
    friend class Client;
    JString name;
    Hashtable properties;
};

class MutableRoom : public Room {
public:
    std::vector<const Player*> getPlayers() const;  // the local one included
    const Player* getPlayerForNumber(int number) const;

    // Merged into those of the room, for everybody, when the server hands them out. False when nothing was sent:
    // outside a room, or when there are properties to be expected first, which our server can't do.
    bool addCustomProperties(const Hashtable& add, const Hashtable& expected = {}, const WebFlags& = {});

private:
    friend class Client;
    class Client* client = nullptr;  // null outside a room
    std::map<int, Player> players;   // by number
};

// A player's seat at the room server. Owned by who listens to it. Nothing blocks, and the listener is called only
// inside service(true), which handles what had arrived when it began. Main thread only.
class Client {
public:
    static const JString
        M_NAMESERVER;  // "host:port" of the server: GRAVETIDE_RELAY in the environment, or this machine

    // Protocols are numbers of old; every one of them is TCP here. Lobbies and regions don't exist.
    Client(Listener& listener, JString applicationId, JString version, uint8_t protocol, bool autoLobbyStats,
           uint8_t regionMode);
    ~Client();  // closes the link: the others see this player leave
    Client(const Client&) = delete;
    Client& operator=(const Client&) = delete;

    void setDebugOutputLevel(int highest) { debugLevel = highest; }
    void setAutoJoinLobby(bool) {}

    // Each connect ends, within ten seconds, in one of: connectReturn(0); connectReturn(code), then disconnectReturn;
    // connectionErrorReturn. A later loss is one disconnectReturn. Connecting anew drops the old link without a word.
    bool connect(const AuthenticationValues& authentication, const JString& userName, const JString& server,
                 uint8_t serverType);

    void service(bool dispatchIncoming);  // once a frame; false: only keeps the link alive

    // Answered by exactly one joinOrCreateRoomReturn, unless the connection is lost first.
    bool opJoinOrCreateRoom(const JString& name, const RoomOptions& options, int cacheSlice,
                            const std::vector<JString>& expectedUsers);
    // To every player in the room, this one included, in one order for all. False when it was not sent.
    bool opRaiseEvent(bool reliable, const Hashtable& content, uint8_t eventCode, const RaiseEventOptions& options);

    // The server's clock, the same for every client. 0 until the first connection is made, then never again. The offset
    // to our own clock changes only when connecting and after a fetch.
    void fetchServerTimestamp();
    int getServerTime() const;
    int getServerTimeOffset() const;
    int getRoundTripTime() const;  // ms, smoothed; 0 until known

    MutableRoom& getCurrentlyJoinedRoom() { return room; }  // an empty one while outside
    Player& getLocalPlayer() { return localPlayer; }

private:
    friend class MutableRoom;
    struct Connection;

    bool send(const relay::Writer& frame);
    void ping();
    void handle(const relay::Bytes& frame, int pause);  // pause: how long we should have looked earlier, in ms
    void onPong(uint32_t sentAt, int32_t serverTime, int pause);
    void onRoom(relay::Reader& in);
    void reportNonsense();
    void drop();          // the link, with whatever it still holds, and the room
    void lose(int code);  // the same, reported

    Listener& listener;
    const JString applicationId, version;
    const uint8_t protocol;
    bool protocolReported = false;
    int debugLevel = 0;

    relay::Network& network;
    std::shared_ptr<Connection> connection;  // never null
    MutableRoom room;
    Player localPlayer;

    bool timeKnown = false;         // from the first connection on
    bool timeWanted = false;        // the next ping's answer may correct the offset
    uint32_t serverTimeOffset = 0;  // ms from the network's clock to the server's; wraps
    float roundTripTime = 0;        // ms
};

}  // namespace ExitGames::LoadBalancing
