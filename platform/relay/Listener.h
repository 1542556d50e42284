#pragma once

#include <vector>

#include "relay/Values.h"

namespace ExitGames::LoadBalancing {

using Common::Hashtable;
using Common::JString;
using Common::Object;

struct Player;

// Hears what happens to a client. Called only from inside Client::service; every operation of the client may be called
// from here. Code 0 means success.
struct Listener : virtual Common::BaseListener {
    virtual void connectionErrorReturn(int code) = 0;  // the server can't be reached, or doesn't answer
    virtual void clientErrorReturn(int code) = 0;
    virtual void warningReturn(int code) = 0;
    virtual void serverErrorReturn(int code) = 0;

    // Somebody, this client included, has entered the room; the players in it now.
    virtual void joinRoomEventAction(int playerNr, const std::vector<int>& playerNrs, const Player& player) = 0;
    virtual void leaveRoomEventAction(int playerNr, bool inactive) = 0;
    virtual void customEventAction(int playerNr, uint8_t eventCode, const Object& content) = 0;

    virtual void connectReturn(int code, const JString& error, const JString& cluster) = 0;
    virtual void disconnectReturn() = 0;  // also follows a refused connectReturn
    virtual void createRoomReturn(int localPlayerNr, const Hashtable& roomProperties, const Hashtable& playerProperties,
                                  int code, const JString& error) = 0;
    virtual void joinOrCreateRoomReturn(int localPlayerNr, const Hashtable& roomProperties,
                                        const Hashtable& playerProperties, int code, const JString& error) = 0;
    virtual void joinRoomReturn(int localPlayerNr, const Hashtable& roomProperties, const Hashtable& playerProperties,
                                int code, const JString& error) = 0;
    virtual void joinRandomRoomReturn(int localPlayerNr, const Hashtable& roomProperties,
                                      const Hashtable& playerProperties, int code, const JString& error) = 0;
    virtual void leaveRoomReturn(int code, const JString& error) = 0;
    virtual void joinLobbyReturn() = 0;
    virtual void leaveLobbyReturn() = 0;

    // Of these, our server knows only changed room properties.
    virtual void findFriendsReturn(int, const JString&) {}
    virtual void lobbyStatsUpdate() {}
    virtual void webRpcReturn(int, const JString&) {}
    virtual void roomListUpdate() {}
    virtual void roomPropertiesChange(const Hashtable& /*changes*/) {}
    virtual void playerPropertiesChange(int, const Hashtable& /*changes*/) {}
    virtual void appStatsUpdate() {}
    virtual void cacheSliceChanged(int) {}
    virtual void customAuthenticationStep(const Hashtable&) {}
    virtual void availableRegions(const std::vector<JString>&) {}
    virtual void secretReceival(const JString&) {}
};

}  // namespace ExitGames::LoadBalancing
