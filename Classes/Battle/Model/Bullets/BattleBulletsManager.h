#pragma once

#include <set>
#include <vector>

#include "Battle/Model/BattleEntity.h"
#include "Battle/Model/Bullets/BattleBullet.h"
#include "Battle/Model/Physics/BattlePhysicsHost.h"
#include "Battle/Model/Utils/EntityTable.h"

// Owns the bullets of a battle, and tells it what the physics finds them to strike.
class BattleBulletsManager final : public BattleEntity, public BattlePhysicsHost {
public:
    explicit BattleBulletsManager(BattleContext& context) : BattleEntity(context) {}
    ~BattleBulletsManager() override;

    BattleBullet* addBullet(int owner, int power, PoisonArticle poison, bool reversed);  // not launched yet
    void destroyBullet(int id);
    void destroyBullet(BattleBullet* bullet);
    void update(int ms);  // destroys those whose time is over

    void processBulletBodyCollision(int bulletId, int bodyId) override;
    void bulletWillTurn(BattleBulletBody& body) override;

    const EntityTable<BattleBullet>& getBullets() const { return bullets; }
    BattleBullet* getBullet(int id) const { return bullets.find(id); }
    std::set<int> getBulletIds() const;
    std::vector<BattleBullet*> getPlayerBullets(int playerId) const;

private:
    EntityTable<BattleBullet> bullets;
    int earliestLaunch = 0;  // no bullet has been launched before; ms of model time
};
