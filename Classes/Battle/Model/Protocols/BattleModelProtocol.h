#pragma once

#include <iosfwd>
#include <tuple>

#include "Battle/Model/Utils/Fix16.h"
#include "QK/QKLocalObserver/QKObserverProtocol.h"

class BattleActivator;
class BattleBullet;
class BattleMob;

enum class BattleState : int {
    NONE = 0,  // before the first shot
    FIGHT = 1,
    FINISHED = 2,
};
std::ostream& operator<<(std::ostream& out, BattleState state);

// Hears what happens in a battle as a whole. Observers join the notifier of the battle's context and are called at
// once, in the order in which they were constructed. Players are named by player id, everything else by entity id.
class BattleModelProtocol : public QKObserverProtocol {
public:
    virtual void battleDestructing() {}  // everything still exists, and nothing will after this
    virtual void directorStateChanged(BattleState /*state*/) {}
    virtual void modelCorruped() {}  // a command came too late: the session will build the battle anew

    virtual void turnFinishing(int /*turn*/) {}  // the field has moved down
    virtual void turnFinished(int /*turn*/) {}
    virtual void turnStarted(int /*turn*/) {}  // the turn's line is placed
    virtual void stepBacked() {}

    virtual void playerDied(int /*playerId*/) {}
    virtual void playerMoved(int /*playerId*/) {}
    virtual void playerRised(int /*playerId*/) {}
    virtual void playerHpChanged(int /*playerId*/, int /*hp*/, int /*maxHp*/) {}
    virtual void playerAbilCasted(int /*playerId*/, int /*abilId*/) {}
    virtual void playerDash(int /*playerId*/, Fix16 /*target*/, int /*durationMs*/) {}
    virtual void playerAttack(int /*playerId*/) {}

    // The bullet flies on after these unless somebody destroys it.
    virtual void bulletWithMobCollision(BattleBullet* /*bullet*/, BattleMob* /*mob*/) {}
    virtual void bulletWithActivatorCollision(BattleBullet* /*bullet*/, BattleActivator* /*activator*/) {}
    virtual void bulletWithGroundCollision(BattleBullet* /*bullet*/, int /*edgeId*/) {}
    virtual void bulletLaunched(int /*bulletId*/, int /*playerId*/) {}
    virtual void bulletWillDestroyed(const BattleBullet* /*bullet*/) {}  // getBullet no longer finds it

    virtual void playerbilCasted(int /*playerId*/, bool /*casted*/) {}  // nobody tells this

    // Every mob and every ability hears one of these, so the notifier must know which.
    template <class T>
    static constexpr auto handlers = std::make_tuple(&T::battleDestructing, &T::directorStateChanged, &T::modelCorruped,
                                                     &T::turnFinishing, &T::turnFinished, &T::turnStarted,
                                                     &T::stepBacked, &T::playerDied, &T::playerMoved, &T::playerRised,
                                                     &T::playerHpChanged, &T::playerAbilCasted, &T::playerDash,
                                                     &T::playerAttack, &T::bulletWithMobCollision,
                                                     &T::bulletWithActivatorCollision, &T::bulletWithGroundCollision,
                                                     &T::bulletLaunched, &T::bulletWillDestroyed);
};
