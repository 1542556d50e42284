#pragma once

#include <iosfwd>
#include <map>
#include <set>
#include <string>

#include "Battle/Model/Players/BattlePlayerCommand.h"
#include "QK/QKCallManager/QKFunctor.h"
#include "QK/QKTimer/QKTimer.h"
#include "relay/Client.h"

// How the transport reaches the network session.
struct BattleNetworkTransportCallbacks {
    QKFunctorT<void> onConnect;    // the room is joined
    QKFunctorT<void> onRoomEvent;  // somebody came or went, this device included
    QKFunctorT<void, BattlePlayerCommand> onRecieveCommand;
    QKFunctorT<void, int, int> onStart;  // sender's game user id, start in relay server time
    QKFunctorT<void> onDisconnect;       // connect() is allowed again
};

// The room in which the two devices of a co-op battle meet: gets there and stays there, passes on what the players
// send, and tells the relay's time. The battle's network session owns it, calls update() every frame, and hears
// everything inside that call.
class BattleNetworkTransportPhoton : ExitGames::LoadBalancing::Listener {
public:
    using JString = ExitGames::Common::JString;
    using Hashtable = ExitGames::Common::Hashtable;

    enum State : int {
        INITIALIZED,    // connect() is allowed
        CONNECTING,     // to the relay
        CONNECTED,      // not in the room yet; asks to be let in, again and again
        JOINING,        // asked, and waits for the answer
        JOINED,         // events may be sent
        SENT_DATA,      // never entered, like the next two
        RECEIVED_DATA,  //
        LEAVING,        //
        DISCONNECTING,  // refused; the end of the connection is still to be reported
        DISCONNECTED,   // the next update() makes it INITIALIZED
    };

    BattleNetworkTransportPhoton(BattleNetworkTransportCallbacks callbacks, int protocol);
    BattleNetworkTransportPhoton(const BattleNetworkTransportPhoton&) = delete;
    BattleNetworkTransportPhoton& operator=(const BattleNetworkTransportPhoton&) = delete;

    void connect(int userId, const std::string& roomName, int roomTtl);  // seconds that the empty room lives
    void update(float dt);

    // Once in the room. What is sent comes back to the sender too, in the same order for everybody.
    void sendCommand(const BattlePlayerCommand& command);
    bool sendStart();  // false: not sent, because the relay's time isn't known yet or the relay didn't take it

    int getServerTime() const;  // ms; only differences count. 0: not known yet
    bool isRoomStarted();       // somebody has sent a START
    bool isRoomJoined() const { return state == JOINED; }
    std::set<int> getRoomPlayers();  // game user ids
    int getRtt(int userId);          // ms; of the others, what they last told

    // Relay user ids are a game user id, "_" and a number that makes each connection another user.
    static std::wstring trueUserIdFromSaltUserId(const std::wstring& saltUserId);  // empty without "_"

private:
    void setState(State newState);
    void joinOrCreateRoom();
    void onJoined();

    void debugReturn(int level, const JString& text) override;
    void connectionErrorReturn(int code) override;
    void clientErrorReturn(int code) override;
    void warningReturn(int code) override;
    void serverErrorReturn(int code) override;
    void joinRoomEventAction(int playerNr, const std::vector<int>& playerNrs,
                             const ExitGames::LoadBalancing::Player& player) override;
    void leaveRoomEventAction(int playerNr, bool inactive) override;
    void customEventAction(int playerNr, uint8_t eventCode, const ExitGames::Common::Object& content) override;
    void connectReturn(int code, const JString& error, const JString& cluster) override;
    void disconnectReturn() override;
    void createRoomReturn(int localPlayerNr, const Hashtable& roomProperties, const Hashtable& playerProperties,
                          int code, const JString& error) override;
    void joinOrCreateRoomReturn(int localPlayerNr, const Hashtable& roomProperties, const Hashtable& playerProperties,
                                int code, const JString& error) override;
    void joinRoomReturn(int localPlayerNr, const Hashtable& roomProperties, const Hashtable& playerProperties, int code,
                        const JString& error) override;
    void joinRandomRoomReturn(int localPlayerNr, const Hashtable& roomProperties, const Hashtable& playerProperties,
                              int code, const JString& error) override;
    void leaveRoomReturn(int code, const JString& error) override;
    void joinLobbyReturn() override;
    void leaveLobbyReturn() override;

    const BattleNetworkTransportCallbacks callbacks;
    State state = State(-1);  // none yet; only setState() changes it
    int userId = 0;           // game user id of this device
    JString userName;         // the same as a text
    JString saltUserId;       // what the relay knows us by
    JString roomName;
    int roomTtl = 0;  // s
    ExitGames::LoadBalancing::Client client;
    QKTimer serverTimeTimer{30, true};  // s until the relay's clock is asked for again
    QKTimer joinRetryTimer;             // s until the next request to be let in
    int serverTimeOffset = 0;           // ms, as last logged
    std::map<int, int> rtts;            // ms by game user id, as the others told
};

std::ostream& operator<<(std::ostream& out, BattleNetworkTransportPhoton::State state);

std::string jstrignToString(const ExitGames::Common::JString& text);  // the low byte of each character
