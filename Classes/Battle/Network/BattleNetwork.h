#pragma once

#include <map>
#include <memory>
#include <set>
#include <string>

#include "Battle/Model/Players/BattlePlayerCommand.h"
#include "Common/AverageCounter.h"
#include "QK/QKCallManager/QKCallableProtocol.h"
#include "QK/QKTimer/QKTimer.h"

class BattleNetworkTransportPhoton;
class ClientBattleBase;

// The co-op half of a battle session, which owns it. It brings the two devices together in a room, agrees with the
// partner when the battle begins, and carries the players' commands. All devices hear the same events in the same
// order, and each takes the first start and plays its own commands only when they come back: so nobody decides, and all
// play the same battle.
class BattleNetwork : public QKCallableProtocol {
public:
    enum State : int {
        CONNECTING = 1,           // also until the room is joined
        WAITING_FOR_OPPONENT,     // in the room
        WAITING_FOR_START_EVENT,  // somebody has proposed a start
        ACTION,                   // the battle runs on room time
        DISCONNECTED,
    };

    explicit BattleNetwork(ClientBattleBase* clientBattle);
    ~BattleNetwork() override;

    virtual void update(float dt);  // s; everything that has arrived takes effect inside
    virtual void connect(int userId, const std::string& roomName);
    virtual int getRTT(int playerId) const;  // mean of the last minute in ms; 0: not known yet

    void setShouldWaitForOpponent(bool wait);
    void sendCommand(const BattlePlayerCommand& command);

    State getState() const { return state; }
    bool hasLostRoom() const { return hasReachedRoom && state == DISCONNECTED; }  // for good
    int getRoomTime() const;  // ms since the start; may be below 0. 0: there is none yet
    const std::set<BattlePlayerCommand>& getReceivedCommands() const { return receivedCommands; }

private:
    // The transport calls these.
    void onConnect();
    void onRoomEvent();
    void onRecieveCommand(BattlePlayerCommand command);
    void onStart(int senderId, int time);
    void onDisconnect();

    bool startAction();
    void setState(State newState);
    bool isAllowedPlayerId(int playerId) const { return allowedPlayerIds.count(playerId) > 0; }
    bool isInRoom() const { return state != CONNECTING && state != DISCONNECTED; }

    State state = DISCONNECTED;  // only setState() changes it
    ClientBattleBase* const clientBattle;
    std::unique_ptr<BattleNetworkTransportPhoton> transport;
    int userId = 0;                                  // of the last connect(), like the room's name
    std::string roomName;                            //
    std::set<int> allowedPlayerIds;                  // the battle's two players
    std::set<BattlePlayerCommand> receivedCommands;  // all of the battle; of equal ones the first
    int startTime = 0;                               // relay server time, ms; 0: not agreed yet
    std::map<int, AverageCounter<int>> rttCounters;  // ms by player id, a sample each second
    QKTimer rttSampleTimer;                          // s
    QKTimer rttLogTimer;                             // s
    std::set<int> roomPlayers;                       // as last seen while waiting for the opponent
    bool shouldWaitForOpponent = true;
    bool hasReachedRoom = false;
};
