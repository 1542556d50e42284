#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <set>

#include "Battle/Model/BattleEntity.h"
#include "Battle/Model/BattleModelInitParams.h"

class BattleActivatorsManager;
class BattleBulletsManager;
class BattleDirector;
class BattleMobsManager;
class BattlePhysics;
class BattlePlayersManager;

enum class BattleModelState : int {
    CREATED = 0,
    READY = 1,      // no time has passed yet
    RUNNING = 2,    // also once the director has finished the battle
    CORRUPTED = 3,  // a command came too late: time stands still, and the owner builds the battle anew
};

struct BattleModelResult {
    struct PlayerResult {
        int playerId;
        bool alive;
    };
    std::map<int, PlayerResult> players;  // by player id
};

// Who changes the thread together with a battle.
struct BattlModelThreadDescr {
    std::set<const QKObserverProtocol*> observers;
    std::set<const QKCallableProtocol*> callables;
};

// One battle, without a screen and without a clock. The same parameters and commands give the same battle on every
// device, however its time is dealt out. It belongs to one thread.
class BattleModel final : public BattleEntity {
public:
    BattleModel();
    ~BattleModel() override;
    void init(BattleModelInitParams params);  // once, before anything else

    // Time passes in steps of 16 ms. What is left over waits for the next call.
    void update(double seconds);
    void update(int ms);
    void updateTo(int newTime);  // may go up to 15 ms further

    void start() { setState(BattleModelState::RUNNING); }
    void setState(BattleModelState newState) { state = newState; }
    void reportModelCorrupted();
    BattleModelResult getResult() const;

    // Of everything that decides how the battle goes on. Equal at equal times on all devices, and in a rebuilt model.
    uint64_t stateHash() const;

    // The way to another thread: leave here, and enter there with what that returned.
    BattlModelThreadDescr getThreadDescr() const;
    BattlModelThreadDescr leaveCurrentThread();
    void enterCurrentThread(BattlModelThreadDescr descr);

    BattleModelState state = BattleModelState::CREATED;
    int time = 0;                      // ms
    BattleModelInitParams initParams;  // players and director refer to them
    BattleContext ownContext;

    // All from init() on, until the destructor deletes them in this order.
    std::unique_ptr<BattleDirector> director;
    std::unique_ptr<BattleBulletsManager> bulletsManager;
    std::unique_ptr<BattlePlayersManager> playersManager;
    std::unique_ptr<BattleMobsManager> mobsManager;
    std::unique_ptr<BattleActivatorsManager> activatorsManager;
    std::unique_ptr<BattlePhysics> physics;

private:
    void updateImpl(int ms);
    void logParams() const;

    int carriedMilliseconds = 0;  // received, but no full step yet
    double carriedFraction = 0;   // of a millisecond
};
