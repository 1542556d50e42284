#pragma once

#include <vector>

#include "Battle/Model/BattleEntity.h"
#include "Battle/Model/Mobs/BattleMobStuff.h"
#include "Battle/Model/Players/BattlePlayerCommand.h"
#include "Battle/Model/Players/BattlePlayerInfo.h"
#include "Battle/Model/Protocols/BattleModelProtocol.h"

// A player's hero in the battle. BattlePlayersManager owns him; he stays for the whole battle, dead or alive.
//
// An attack is a burst of bullets. Where the first of them comes down, the hero dashes to, as soon as all are on their
// way and as long as he reloads.
class BattlePlayer final : public BattleEntity, public BattleModelProtocol {
public:
    enum class Orientation : int {
        DOWN = 1,  // he stands at the top; no battle has such a player
        UP = 2,
    };

    // A bonus for the next attacks.
    struct Buffs {
        int steps;  // attacks left; below 1 it doesn't count
        int bulletsNum;
        int powerMult;  // per mille of the bullets' power
        int aimDist;    // tenths of a cell
    };

    BattlePlayer(BattleContext& context, const BattlePlayerInfo& info);
    void init(Orientation orientation);  // once the manager knows him
    void update(int ms);
    void playCommand(const BattlePlayerCommand& command);

    // Place and aim
    void setPosition(Fix16 x);
    void setAim(QKVec2<Fix16> start, QKVec2<Fix16> dir);
    QKVec2<Fix16> getBulletLaunchPos() const { return aimStart; }
    QKVec2<Fix16> getAimDir() const { return aimDir; }
    Fix16 getAimDist() const;                                                              // length of the aim line
    std::vector<QKVec2<Fix16>> getAimTrace(QKVec2<Fix16> start, QKVec2<Fix16> dir) const;  // its corners

    // Attack
    bool canAttack() const;
    void castAttack();
    bool isCharging() const;                                      // he reloads
    Fix16 getChargingLeftNormalised() const;                      // how far that has come, from 0 to 1
    int getPerformedBullets() const { return performedBullets; }  // of the burst, still to be launched
    bool isDashing() const;
    Fix16 getDashFrom() const { return dashFrom; }
    Fix16 getDashTo() const { return dashTo; }
    int getBulletsNum() const;   // in one attack, with buffs
    int getBulletPower() const;  // with buffs
    void addBuff(Buffs buff) { buffs.push_back(buff); }
    Buffs getBuffsSumm() const;
    void addPoison(PoisonArticle poison, int steps);  // to the bullets of the next attacks
    void bulletWithGroundCollision(BattleBullet* bullet, int edgeId) override;

    // Abilities, paid with rage
    bool canAbil() const;  // the primary one
    void castAbil(AbilSlot slot);
    int getRageToAbil(AbilSlot slot) const;
    void addRage(int amount);

    // Life
    int getMaxHealth() const;
    void damage(int amount);
    void heal(int amount);
    int getRiseCooldown() const;  // until this model time he may rise; 0 while he lives
    bool isRiseExpired() const;   // he is dead for good
    void rise();

    void addTo(BattleStateHash& hash) const;

    const int id;                  // the user's
    const BattlePlayerInfo& info;  // of the model's parameters
    Fix16 position{0};             // along the bottom row
    int hp = 0;                    // may fall below 0
    int rage = 0;
    int rageCap = 0;
    bool dead = false;
    Amf bombParams;  // of his bomb booster: "bombNum" and "activatorArticle"; undefined without one

private:
    void launchBullet(int power, PoisonArticle poison, bool electric, bool additional);
    void checkDash();
    void endDash();
    void applyAbil(int abilId, int level);
    void checkDead();

    // Times are model time in ms.
    Orientation orientation = Orientation::UP;
    QKVec2<Fix16> aimStart{0, 0};  // where his bullets start from
    QKVec2<Fix16> aimDir{0, 1};

    int bulletsNum = 0;   // in one attack, without buffs
    int bulletPower = 0;  // without buffs
    std::vector<Buffs> buffs;
    PoisonArticle poison{0, 0};
    int poisonSteps = 0;      // attacks that it was given for
    int poisonStepsLeft = 0;  // attacks that still carry it

    // The last attack
    int lastAttackTime = 0;          // 0: there was none
    int performedBullets = 0;        // still to be launched
    std::vector<int> shotBulletIds;  // those launched
    bool awaitingGroundHit = false;  // none of them has come down yet

    int dashStartTime = 0;  // 0: he stands
    int dashDuration = 0;
    Fix16 dashFrom{0};
    Fix16 dashTo{0};  // known before the dash begins; 0: not yet

    int deathTime = 0;  // 0 while he lives
    int riseCount = 0;
};
