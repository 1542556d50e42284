#pragma once

#include <climits>
#include <cmath>
#include <optional>
#include <string>

#include "Battle/Model/Protocols/BattleModelProtocol.h"
#include "GameLogic/UserController/UserProtocol.h"
#include "QK/QKCallManager/QKCallableProtocol.h"
#include "engine/Node.h"

class BattlePlayer;
class ClientBattle;
class HeroBar;
namespace engine {
class ProgressTimer;
class Sprite;
}  // namespace engine
namespace skeleton {
class SkeletonNode;
}

// A player's hero on the bottom line of the arena: he aims, shoots, reloads, dashes, dies and rises. The local one also
// has the health bar, shows his wounds, and has a ring over his head while he reloads. Shots start where this figure
// has its muzzle.
//
// The battle's window holds it, until the model ends and the view has itself removed.
class BattlePlayerView final : public engine::Node, public BattleModelProtocol, public QKCallableProtocol {
public:
    // With a reference that is the caller's. Null, and reported, for a player whom the battle doesn't have.
    static BattlePlayerView* create(ClientBattle* battle, int playerId);
    using Node::init;
    bool init(ClientBattle* owner, int id);

    int getPlayerId() const { return playerId; }
    BattlePlayer* getPlayer() const;  // null once the model has ended

    void setLocalRotation(engine::Vec2 direction);  // of any length, y up
    // The weapon's grip and muzzle in our own space. A figure without them is reported, and both stay as they are.
    void getLocalAim(engine::Vec2& start, engine::Vec2& end) const;
    void getArenaAim(engine::Vec2& position, engine::Vec2& direction) const;  // the muzzle in cells; a unit vector

    void battleDestructing() override;  // may destroy this object
    void playerMoved(int id) override;
    void playerDied(int id) override;
    void playerRised(int id) override;
    void playerHpChanged(int id, int hp, int maxHp) override;
    void bulletLaunched(int bulletId, int id) override;
    void playerDash(int id, Fix16 target, int durationMs) override;

private:
    enum Track { Body = 0, Weapon = 1 };
    struct Barrel {
        engine::Vec2 start, end;  // in the figure's space
        float angle() const { return (end - start).getAngle(); }
    };

    skeleton::SkeletonNode* addHiddenEffect(const std::string& name, int z);
    void addHeroBar(const BattlePlayer& player);
    void addReloadRing();

    void updateReloading(float dt);  // every frame
    void updateReloading();
    void updatePosition();
    void updateAlive();
    std::string getRechargeAnimName() const { return gender == Gender::Girl ? "recharge_girl" : "recharge"; }
    std::string getRunAnimName() const { return gender == Gender::Girl ? "run_girl" : "run"; }
    void resetPose();
    void face(bool left);

    void holdWeapon();
    void initAim();
    void updateRotation();
    std::optional<Barrel> poseBarrel(const char* function, int line) const;
    void showMuzzleFlash();

    int playerId = 0;
    ClientBattle* battle = nullptr;  // not ours; null once its model has ended
    Gender gender = Gender::NotChosen;
    int lastHp = INT_MAX;  // as the model last told it

    // Children. The last three are the local player's alone.
    skeleton::SkeletonNode* skeleton = nullptr;
    skeleton::SkeletonNode* dieEffect = nullptr;
    skeleton::SkeletonNode* woundEffect = nullptr;
    HeroBar* heroBar = nullptr;
    engine::Sprite* reloadBack = nullptr;
    engine::ProgressTimer* reloadProgress = nullptr;

    engine::RefVector<engine::Node> shotEffects;  // children of the arena, so a step of his must end them
    engine::Vec2 localRotation{NAN, NAN};         // where he aims; NaN: nowhere yet
    float minWeaponAngle = 0;                     // radians, as WeaponPose takes them
    float maxWeaponAngle = 0;
};
