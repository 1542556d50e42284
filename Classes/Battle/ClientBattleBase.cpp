/*
 * Runs one battle frame by frame and decides when it is over. Input becomes a command with a time
 * to be applied; offline it goes straight to the log and the model, in co-op it goes through the
 * network and reaches the model when it comes back. The log is kept apart from the model, so
 * recreateModel can build a new one and play everything again. update() moves the time on,
 * rebuilds if needed, and then looks for an end: decided first, then a lost connection, then a
 * player who can't rise.
 */
#include "Battle/ClientBattleBase.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <optional>

#include "Battle/Model/Directors/BattleDirector.h"
#include "Battle/Model/Players/BattlePlayersManager.h"
#include "Battle/Network/BattleNetwork.h"
#include "GameLogic/Battle/BattleSettings.h"
#include "Utils/TimeUtils.h"

namespace {

constexpr float PARTNER_ATTACK_DELAY = 1.5f;     // s
constexpr int64_t LONGEST_GAP = 60 * 60 * 1000;  // ms between model and room that an honest start can lead to

}  // namespace

// Keeps how the battle stood at its first end. The model runs on from there until the frame is over, on each device to
// another time: a bullet of the same burst sets it fighting again, and the dead may still rise.
class ClientBattleBase::Referee final : public BattleModelProtocol {
public:
    // Reports state changes of this one model, so each rebuilt model needs a new Referee.
    explicit Referee(BattleModel& model) : model(model) {
        model.context.notifier.addObserver<BattleModelProtocol>(this);
    }

    void directorStateChanged(BattleState state) override {
        // Only the first FINISHED counts; the result is copied at that moment, and later changes
        // of the model don't reach it.
        if (state == BattleState::FINISHED && !verdict) verdict = model.getResult();
    }

    std::optional<BattleModelResult> verdict;

private:
    const BattleModel& model;
};

// Defined here and not in the header, where Referee and BattleNetwork are incomplete: the
// unique_ptr members need the full types to delete them.
ClientBattleBase::ClientBattleBase() = default;

ClientBattleBase::~ClientBattleBase() { QK_LOG("BATTLE", "destroy battle base"); }

void ClientBattleBase::init(BattleInitParams newParams) {
    params = std::move(newParams);
    QKSingleton<QKCallManager>::instance()->scheduleEveryFrame(QKFuncCreate(this, &ClientBattleBase::update));
    // Needs params, which are set above. The network doesn't exist yet, so this first build takes
    // the empty offline log and starts at time 0.
    recreateModel();
    partnerAttackTimer.startWithCustomDuration(PARTNER_ATTACK_DELAY);
    if (params.roomName.empty()) return;
    network = std::make_unique<BattleNetwork>(this);
    network->connect(params.selfPlayerId, params.roomName);
}

// Once the session has ended the battle, nothing of it may be touched.
void ClientBattleBase::update(float dt) {
    if (network) {
        network->update(dt);
        // Past the deadline the network is told to wait no longer for the partner.
        if (network->getState() == BattleNetwork::WAITING_FOR_OPPONENT && isPartnerOverdue()) {
            network->setShouldWaitForOpponent(false);
        }
        if (network->getState() == BattleNetwork::ACTION) {
            const int roomTime = network->getRoomTime();
            // A false start would have us compute for minutes, or wait for days.
            if (std::abs(int64_t{roomTime} - model->time) > LONGEST_GAP) return breakBattle();
            model->updateTo(roomTime);
        }
    } else if (!paused) {
        model->update(double{dt});
    }
    updateAutoAttack(dt);
    // Comes before the checks for an end, so that they judge the rebuilt model and its new
    // referee.
    if (model->state == BattleModelState::CORRUPTED) recreateModel();

    // Asked before the connection is looked at: once there is a verdict, a lost line no longer
    // breaks the battle.
    if (isDecided()) return finish();
    // Before the model runs, a network that isn't in ACTION is still connecting or waiting. Once
    // it runs, the same means that the session is lost.
    if (network && network->getState() != BattleNetwork::ACTION && model->state == BattleModelState::RUNNING) {
        return breakBattle();
    }
    const BattlePlayer* self = getSelfPlayer();
    if (self && self->isRiseExpired() && !isRessurectInProgress()) leaveBattle();
}

bool ClientBattleBase::isPartnerOverdue() const {
    const int64_t deadline = int64_t{params.coopStartTime} + BattleSettings::instance()->getOpponentAwaitCooldown();
    // With a start at 1000 and a cooldown of 30, the partner is overdue from 1031 on. A start time
    // of 0 is never overdue.
    return params.coopStartTime >= 1 && TimeUtils::serverTime() > deadline;
}

void ClientBattleBase::recreateModel() {
    const int oldTime = model ? model->time : 0;
    // Who hears of its end may still ask us for it.
    delete model.get();
    // The object is deleted already; this only clears the pointer, so that the assignment below
    // doesn't delete it a second time.
    model.release();
    model = std::make_unique<BattleModel>();
    // Made before init(), so that it hears every state change, also those during the replay below.
    // The old verdict goes with the old referee.
    referee = std::make_unique<Referee>(*model);
    model->init(params);
    modelCreated();
    // Goes to the players manager directly and not through addCommand, so the replay doesn't
    // change resurrectTime.
    for (const BattlePlayerCommand& command : getCommandLog()) model->playersManager->performCommand(command);
    model->updateTo(network ? network->getRoomTime() : oldTime);
}

const std::set<BattlePlayerCommand>& ClientBattleBase::getCommandLog() const {
    return network ? network->getReceivedCommands() : commands;
}

BattlePlayer* ClientBattleBase::getSelfPlayer() const { return model->playersManager->getPlayer(params.selfPlayerId); }

// Null as well when the local user is neither of the two players.
BattlePlayer* ClientBattleBase::getOpponentPlayer() const {
    const int first = params.player1.id;
    const int second = params.player2.id;
    if (params.selfPlayerId == second) return model->playersManager->getPlayer(first);
    if (params.selfPlayerId == first) return model->playersManager->getPlayer(second);
    return nullptr;
}

// Commands

int ClientBattleBase::getActionDelay() const {
    if (!network) return 1;
    const int trip = std::max(network->getRTT(params.player1.id), network->getRTT(params.player2.id));
    // The slower player's round trip counts, as the command should reach both devices before its
    // time. A trip of 80 ms gives 230; one of 300 would give 450 and is cut to 400, so that input
    // doesn't lag further.
    return std::clamp(trip + 150, 100, 400);
}

BattlePlayerCommand ClientBattleBase::makeCommand(int playerId) const {
    BattlePlayerCommand command;
    command.playerId = playerId;
    command.sendTime = model->time;
    command.applyTime = model->time + getActionDelay();
    return command;
}

void ClientBattleBase::peformCommand(BattlePlayerCommand command) {
    if (network) {
        network->sendCommand(command);  // it is played once it has come back
    } else {
        // Logged before it is played, or a rebuild would lose it.
        commands.insert(command);
        addCommand(command);
    }
}

void ClientBattleBase::addCommand(BattlePlayerCommand command) {
    // Replaces the INT_MAX set by resurrectImpl with the real time, so the resurrection counts as
    // in progress until the model gets there.
    if (command.rise.playerId == params.selfPlayerId) resurrectTime = command.applyTime;
    model->playersManager->performCommand(command);
}

void ClientBattleBase::attack(int playerId, QKVec2<Fix16> aimStart, QKVec2<Fix16> aimDir) {
    if (model->state != BattleModelState::RUNNING) return;
    const bool isPartner = playerId != params.selfPlayerId;
    QK_ASSERT(!network || !isPartner, "wrong playerId " << playerId);
    // In co-op the partner's attacks come from his own device; only offline may this one attack
    // for him.
    if (network && isPartner) return;
    const BattlePlayer* player = model->playersManager->getPlayer(playerId);
    if (!player) return;

    BattlePlayerCommand command = makeCommand(playerId);
    // The attack part has a header of its own, which gets the same player and times as the whole
    // command.
    static_cast<BattleCommandHeader&>(command.attack) = command;
    command.attack.position = player->position;
    command.attack.aimStart = aimStart;
    command.attack.aimDir = aimDir;
    peformCommand(command);
    // Stops the countdown, so that updateAutoAttack doesn't ask for another shot in the next
    // frame, before this one is played.
    if (isPartner) partnerAttackTimer.frozen = true;
}

void ClientBattleBase::abil(AbilSlot slot) {
    if (model->state != BattleModelState::RUNNING) return;
    BattlePlayerCommand command = makeCommand(params.selfPlayerId);
    static_cast<BattleCommandHeader&>(command.abil) = command;
    command.abil.slot = slot;
    peformCommand(command);
}

void ClientBattleBase::updateAutoAttack(float dt) {
    if (model->director->state != BattleState::FIGHT) return;
    const BattlePlayer* partner = network ? nullptr : getOpponentPlayer();
    // The countdown starts anew in each frame in which he can't attack, so he shoots only after
    // 1.5 s of being able to.
    if (!partner || !partner->canAttack()) return partnerAttackTimer.startWithCustomDuration(PARTNER_ATTACK_DELAY);
    if (partnerAttackTimer.frozen || partnerAttackTimer.updateReturnIsActive(dt)) return;
    makeAutoAttack(partner->id);
}

// Resurrection

void ClientBattleBase::resurrect() {
    if (network) {
        resurrectRequested = true;
    } else {
        resurrectImpl(getRiseCount(params.selfPlayerId) + 1);
    }
}

// Whoever launches a battle again says so once more when it runs, as the answer may have come before.
void ClientBattleBase::resurrectAccepted(int number) {
    if (!resurrectRequested || network->getState() != BattleNetwork::ACTION) return;
    resurrectRequested = false;
    int known = 0;  // to the room, which outlives this object
    // Counts rises that are logged but not yet applied too, unlike getRiseCount. With one known,
    // the answer 1 is a repeat and does nothing, while 2 sends a command.
    for (const BattlePlayerCommand& command : getCommandLog()) known += command.rise.playerId == params.selfPlayerId;
    if (known < number) resurrectImpl(number);
}

void ClientBattleBase::resurrectImpl(int number) {
    if (!getSelfPlayer()) return;
    const int expected = getRiseCount(params.selfPlayerId) + 1;
    QK_ASSERT(number == expected, "resurrection number " << number << " not conform to BattlePlayer " << expected
                                                         << " resurrection number ");
    BattlePlayerCommand command = makeCommand(params.selfPlayerId);
    static_cast<BattleCommandHeader&>(command.rise) = command;
    // Must be set before peformCommand: offline that calls addCommand at once, which writes the
    // real time, and this line would overwrite it.
    resurrectTime = INT_MAX;  // until it comes back; if the line is dead, the battle is launched again
    peformCommand(command);
}

bool ClientBattleBase::isRessurectInProgress() const { return resurrectRequested || model->time < resurrectTime; }

int ClientBattleBase::getRiseCount(int playerId) const {
    const auto& log = getCommandLog();
    return static_cast<int>(std::count_if(log.begin(), log.end(), [&](const BattlePlayerCommand& command) {
        // Only rises that the model's time has reached count, so one still ahead isn't included.
        return command.rise.playerId == playerId && command.applyTime <= model->time;
    }));
}

// The end

void ClientBattleBase::setPaused(bool newPaused) {
    QK_ASSERT(!network, "fail to pause network battle");
    if (!network) paused = newPaused;
}

bool ClientBattleBase::isDecided() const { return referee->verdict.has_value(); }

void ClientBattleBase::breakBattle() {
    if (isDecided()) return;
    // Set before the object is destroyed, as getResult() asserts that there is a reason. Nothing
    // may follow destroy().
    setStopReason(BattleStopReason::Broken);
    destroy(this);
}

void ClientBattleBase::setStopReason(BattleStopReason reason) {
    const bool isFirst = stopReason == BattleStopReason::None;
    QK_ASSERT(isFirst, "stop reason already set");
    if (isFirst) stopReason = reason;
}

BattleResult ClientBattleBase::getResult() const {
    QK_ASSERT(stopReason != BattleStopReason::None, "stop reason is not set");
    // The verdict comes first, since the model may have run on after it. Without one, the model's
    // present state is the result.
    return {params.battleId, stopReason, isDecided() ? *referee->verdict : model->getResult()};
}

BattleResult ClientBattleBase::getLooseResult() const {
    BattleResult result = getResult();
    // Changes only the copy in result; the model and the verdict stay as they are.
    for (auto& entry : result.modelResult.players) entry.second.alive = false;
    return result;
}
