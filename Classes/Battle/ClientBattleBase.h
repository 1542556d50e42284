#pragma once

#include <memory>
#include <set>

#include "Battle/BattleInitParams.h"
#include "Battle/BattleResult.h"
#include "Battle/Model/Players/BattlePlayerCommand.h"
#include "QK/QKCallManager/QKCallableProtocol.h"
#include "QK/QKTimer/QKTimer.h"

class BattleNetwork;
class BattlePlayer;

// One battle on this device, without a screen. From init() on it advances the model every frame: alone by the frame's
// time, in co-op to the time that both devices share. What the player does becomes a command for a moment shortly
// ahead; a command that comes too late makes the session build the model anew and play all commands again.
//
// It owns itself: the call that ends the battle deletes it.
class ClientBattleBase : public QKCallableProtocol {
public:
    ClientBattleBase();
    ~ClientBattleBase() override;
    static void destroy(ClientBattleBase* battle) { delete battle; }

    virtual void update(float dt);  // s; may delete this object. The call manager calls it
    virtual void recreateModel_DEBUG() { recreateModel(); }
    virtual void resurrect();  // the local player wants to; in co-op the game server has to agree first
    virtual void init(BattleInitParams params);  // once

    // What players do. Nothing happens before the model runs.
    void attack(int playerId, QKVec2<Fix16> aimStart, QKVec2<Fix16> aimDir);
    void abil(AbilSlot slot);
    void resurrectAccepted(int number);    // the server agrees; resurrections of a battle count from 1
    bool isRessurectInProgress() const;    // asked for, and not played yet
    void addCommand(BattlePlayerCommand);  // to be played; from the network everybody's, our own included
    void setPaused(bool paused);           // not in co-op
    void breakBattle();                    // from outside; not once it is decided

    const BattleInitParams& getParams() const { return params; }
    BattleModel& getModel() const { return *model; }  // from init() on; another one after each rebuild
    BattlePlayer* getSelfPlayer() const;              // null: the local user doesn't fight here
    BattlePlayer* getOpponentPlayer() const;          // the other one; null in a solo battle

    const std::set<BattlePlayerCommand>& getCommandLog() const;  // with the parameters, it is the whole battle

    BattleResult getResult() const;       // needs the stop reason
    BattleResult getLooseResult() const;  // the same with everybody dead

protected:
    virtual void makeAutoAttack(int /*playerId*/) {}  // a partner played by this device may shoot
    virtual void recreateModel();
    virtual void modelCreated() {}  // a new one; no command and no time has reached it yet
    virtual void finish() {}        // the battle is decided
    virtual void leaveBattle() {}   // the local player gives up, or can't rise any more

    void setStopReason(BattleStopReason reason);  // once, before the end

    // Null until init(). Whoever wants another order of their end resets them himself.
    std::unique_ptr<BattleModel> model;
    std::unique_ptr<BattleNetwork> network;  // null offline

private:
    class Referee;

    bool isDecided() const;
    int getActionDelay() const;
    BattlePlayerCommand makeCommand(int playerId) const;
    void peformCommand(BattlePlayerCommand command);
    void resurrectImpl(int number);
    void updateAutoAttack(float dt);
    bool isPartnerOverdue() const;
    int getRiseCount(int playerId) const;

    BattleStopReason stopReason = BattleStopReason::None;
    BattleInitParams params;
    std::unique_ptr<Referee> referee;        // of the present model
    QKTimer partnerAttackTimer;              // s until the partner played by this device shoots; frozen once he has
    std::set<BattlePlayerCommand> commands;  // all of an offline battle
    bool resurrectRequested = false;         // in co-op, until the server agrees
    int resurrectTime = 0;                   // when the last resurrection is played, ms; INT_MAX: not known yet
    bool paused = false;
};
