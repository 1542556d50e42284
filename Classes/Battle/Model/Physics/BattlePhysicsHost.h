#pragma once

class BattleBulletBody;

// Hears what happens to the bullets. In a battle this is BattleBulletsManager; a test of the physics has its own.
class BattlePhysicsHost {
public:
    // A bullet has reached the top or the ground edge, a mob or an activator. It flies on, unless its record is handed
    // back meanwhile.
    virtual void processBulletBodyCollision(int bulletId, int bodyId) = 0;

    // A record in flight is about to get a new path: the moment to set its gravity, which counts only then. Its
    // position is still the one on the old path.
    virtual void bulletWillTurn(BattleBulletBody&) {}

protected:
    ~BattlePhysicsHost() = default;
};
