/*
 * Runs the connection of a co-op battle as a state machine. connect() hands the room to the
 * transport, whose callbacks then lead from CONNECTING through the two waiting states to ACTION,
 * or to DISCONNECTED. The first start accepted fixes startTime, from which getRoomTime() counts.
 * Commands go out through the transport and reach the client battle only when they arrive back
 * through onRecieveCommand(). update() must be called regularly, as it drives the transport.
 */
#include "Battle/Network/BattleNetwork.h"

#include <algorithm>

#include "Battle/ClientBattleBase.h"
#include "Battle/Model/Utils/BattleLog.h"
#include "Battle/Network/BattleNetworkTransportPhoton.h"
#include "Common/Numbers.h"
#include "GameLogic/Battle/BattleSettings.h"

using std::placeholders::_1;
using std::placeholders::_2;

namespace {

constexpr float RECONNECT_DELAY = 2.5f;  // s
constexpr float RTT_SAMPLE_PERIOD = 1;   // s
constexpr float RTT_LOG_PERIOD = 10;     // s
constexpr int RTT_SAMPLES = 60;

const char* nameOf(BattleNetwork::State state) {
    switch (state) {
        case BattleNetwork::CONNECTING:
            return "CONNECTING";
        case BattleNetwork::WAITING_FOR_OPPONENT:
            return "WAITING_FOR_OPPONENT";
        case BattleNetwork::WAITING_FOR_START_EVENT:
            return "WAITING_FOR_START_EVENT";
        case BattleNetwork::ACTION:
            return "ACTION";
        case BattleNetwork::DISCONNECTED:
            return "DISCONNECTED";
    }
    return "UNKNOWN";
}

// A player id below 1 marks a part of the command as not filled in. The attack is looked at first;
// a command with neither attack nor ability gives an empty text.
std::string textOf(const BattlePlayerCommand& command) {
    if (command.attack.playerId >= 1) return command.attack.toString();
    const BattlePlayerAbilCommand& abil = command.abil;
    if (abil.playerId < 1) return "";
    std::ostringstream out;
    out << "    playerId: " << abil.playerId << "\n    sendTime: " << abil.sendTime
        << "\n    applyTime: " << abil.applyTime << "\n    abil\n    slot: " << static_cast<int>(abil.slot) << "\n";
    return out.str();
}

}  // namespace

BattleNetwork::BattleNetwork(ClientBattleBase* clientBattle) : clientBattle(clientBattle) {
    const BattleInitParams& params = clientBattle->getParams();
    BattleNetworkTransportCallbacks callbacks;
    callbacks.onConnect = QKFuncCreate(this, &BattleNetwork::onConnect);
    callbacks.onRoomEvent = QKFuncCreate(this, &BattleNetwork::onRoomEvent);
    callbacks.onRecieveCommand = QKFuncCreate<void, BattlePlayerCommand>(this, &BattleNetwork::onRecieveCommand, _1);
    callbacks.onStart = QKFuncCreate<void, int, int>(this, &BattleNetwork::onStart, _1, _2);
    callbacks.onDisconnect = QKFuncCreate(this, &BattleNetwork::onDisconnect);
    transport = std::make_unique<BattleNetworkTransportPhoton>(callbacks, params.relayProtocol5 ? 5 : 0);
    allowedPlayerIds = {params.player1.id, params.player2.id};
}

BattleNetwork::~BattleNetwork() = default;

void BattleNetwork::setState(State newState) {
    // A repeated state is neither set nor logged again.
    if (newState == state) return;
    QK_LOG("BTLNET", nameOf(newState));
    state = newState;
}

void BattleNetwork::update(float dt) {
    // The transport goes first, so a start that arrives in this call is seen by the check below.
    transport->update(dt);
    if (state != ACTION) return;
    if (!rttSampleTimer.updateReturnIsActive(dt)) {
        // The counter is made at a player's first sample and reused afterwards.
        for (int id : allowedPlayerIds)
            rttCounters.try_emplace(id, RTT_SAMPLES).first->second.add(transport->getRtt(id));
        rttSampleTimer.startWithCustomDuration(RTT_SAMPLE_PERIOD);
    }
    if (!rttLogTimer.updateReturnIsActive(dt)) {
        for (int id : allowedPlayerIds) QK_LOG("BTLNET", "rtt: " << getRTT(id) << " player: " << id);
        rttLogTimer.startWithCustomDuration(RTT_LOG_PERIOD);
    }
}

int BattleNetwork::getRTT(int playerId) const {
    const auto found = rttCounters.find(playerId);
    return found == rttCounters.end() ? 0 : found->second.getAverage();
}

// Zero stands for an unknown time, whether the start is not agreed or the server's clock not
// fetched yet. The clock is a 32-bit count that can wrap round, so a plain subtraction or
// comparison of two times would not do.
int BattleNetwork::getRoomTime() const {
    const int serverTime = transport->getServerTime();
    return startTime == 0 || serverTime == 0 ? 0 : wrappingDifference(serverTime, startTime);
}

// The way into the room

void BattleNetwork::connect(int newUserId, const std::string& newRoomName) {
    QK_ASSERT(state == DISCONNECTED, "wrong prev state");
    setState(CONNECTING);
    // Kept because onDisconnect() calls connect() again with the same values.
    userId = newUserId;
    roomName = newRoomName;
    transport->connect(userId, roomName, BattleSettings::instance()->getRoomClosedCooldown());
}

void BattleNetwork::onConnect() {
    QK_ASSERT(state == CONNECTING, "wrong prev state");
    // From here on a disconnect counts as a lost room in hasLostRoom().
    hasReachedRoom = true;
    setState(WAITING_FOR_OPPONENT);
    // The partner may already be in the room. This must follow setState(), as onRoomEvent() acts
    // only in WAITING_FOR_OPPONENT.
    onRoomEvent();
}

// Only who never reached the room tries again. A battle that lost its line is over.
void BattleNetwork::onDisconnect() {
    // Read before setState() overwrites it.
    const bool wasConnecting = state == CONNECTING;
    setState(DISCONNECTED);
    if (!wasConnecting) return;
    QKSingleton<QKCallManager>::instance()->perform(QKFuncCreate(this, &BattleNetwork::connect, userId, roomName),
                                                    RECONNECT_DELAY);
}

// The start

void BattleNetwork::setShouldWaitForOpponent(bool wait) {
    // The rule is checked again at once; otherwise a player alone in the room would wait until the
    // next room event. The room must be joined already, as onRoomEvent() asserts.
    shouldWaitForOpponent = wait;
    onRoomEvent();
}

void BattleNetwork::onRoomEvent() {
    QK_ASSERT(isInRoom(), "wrong prev state");
    // People also come and go after the start has been proposed or the battle has begun; that
    // changes nothing here.
    if (state != WAITING_FOR_OPPONENT) return;
    const std::set<int> players = transport->getRoomPlayers();
    if (players != roomPlayers) {
        QK_LOG("BTLNET", "room players: " << BattleLogs::containerToString(players));
        roomPlayers = players;
    }
    // Both sets are sorted, as std::includes requires. Others in the room do no harm: players {0,
    // 7, 9} contain the allowed {7, 9}.
    const bool isComplete =
        std::includes(players.begin(), players.end(), allowedPlayerIds.begin(), allowedPlayerIds.end());
    if (!isComplete && shouldWaitForOpponent) return;
    // In a room that has started, the relay has kept the start for us.
    if (transport->isRoomStarted() || startAction()) setState(WAITING_FOR_START_EVENT);
}

// On false the state stays WAITING_FOR_OPPONENT, so the next room event tries again.
bool BattleNetwork::startAction() {
    QK_LOG("BTLNET", "OUT START");
    return transport->sendStart();
}

void BattleNetwork::onStart(int senderId, int time) {
    QK_ASSERT(isInRoom(), "wrong prev state");
    const bool isAllowed = isAllowedPlayerId(senderId);
    QK_ASSERT(isAllowed, "wrong sender " << senderId);
    // No device sends 0. With it, the battle would neither begin nor be given up.
    QK_ASSERT(time != 0, "wrong start time " << time);
    if (!isAllowed || time == 0) return;
    // Both devices may have proposed a start. If 5000 arrives before 5040, both keep 5000 and skip
    // the other.
    if (startTime != 0) {
        QK_LOG("BTLNET", "IN START SKIP time " << time << " sender: " << senderId);
        return;
    }
    QK_LOG("BTLNET", "IN START APPLY time " << time << " sender: " << senderId);
    startTime = time;
    // May come straight from WAITING_FOR_OPPONENT, when the partner's start arrives before this
    // device has proposed its own.
    setState(ACTION);
}

// Commands

void BattleNetwork::sendCommand(const BattlePlayerCommand& command) {
    QK_LOG("BTLNET", "OUT COMMAND:");
    QK_LOG("BTLNET", "    delay: " << command.applyTime - command.sendTime);
    transport->sendCommand(command);
}

void BattleNetwork::onRecieveCommand(BattlePlayerCommand command) {
    QK_ASSERT(state == ACTION, "wrong prev state");
    const bool isAllowed = isAllowedPlayerId(command.playerId);
    QK_ASSERT(isAllowed, "wrong sender " << command.playerId);
    if (!isAllowed) return;
    // It would come too late for a new model as well, which would then be built anew for ever.
    const bool isPlayable = command.applyTime >= 1;
    QK_ASSERT(isPlayable, "wrong apply time " << command.applyTime);
    if (!isPlayable) return;

    QK_LOG("BTLNET", "IN COMMAND:");
    QK_LOG("BTLNET", textOf(command));
    const bool isNew = receivedCommands.insert(command).second;  // before the model may ask for it
    QK_ASSERT(isNew, "command already recieved");
    clientBattle->addCommand(command);
}
