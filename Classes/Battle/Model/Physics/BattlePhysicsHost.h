#pragma once

#include <string>

class BattleActivator;
class BattleBullet;
class BattleBulletBody;
class BattleMob;

// The battle as the physics sees it. The model stands behind it; a test has a small one of its own.
class BattlePhysicsHost {
public:
    virtual int time() const = 0;    // model time in ms
    virtual int nextEntityId() = 0;  // from the counter that numbers all entities of the battle

    // Null when the entity is gone.
    virtual BattleBullet* getBullet(int bulletId) = 0;
    virtual BattleMob* getMob(int mobId) = 0;
    virtual BattleActivator* getActivator(int activatorId) = 0;

    // Tell the battle's observers. Any of them may destroy the bullet.
    virtual void bulletWithMobCollision(BattleBullet* bullet, BattleMob* mob) = 0;
    virtual void bulletWithActivatorCollision(BattleBullet* bullet, BattleActivator* activator) = 0;
    virtual void bulletWithGroundCollision(BattleBullet* bullet, int edgeId) = 0;

    virtual void destroyBullet(BattleBullet* bullet) = 0;

    // A record in flight is about to get a new path: the moment to set its gravity, which counts only then. Its
    // position is still the one on the old path.
    virtual void bulletWillTurn(BattleBulletBody&) {}

    // The battle's log.
    virtual bool isLogging() const = 0;
    virtual void log(const std::string& line) = 0;
    virtual void nestIn() = 0;
    virtual void nestOut() = 0;

protected:
    ~BattlePhysicsHost() = default;
};
