#pragma once

#include <iosfwd>
#include <vector>

#include "GameLogic/Battle/MobsDataHolder.h"

class BattleStateHash;

// The side of a mob that a blow strikes.
enum class Side : int {
    NONE = 0,  // from nowhere, like poison; no defence helps
    LEFT = 1,
    RIGHT = 2,
    TOP = 3,
    DOWN = 4,
};
std::ostream& operator<<(std::ostream& out, Side side);

// What a poisoned mob has before it.
struct PoisonArticle {
    int delay;  // ms of model time until it strikes
    int power;  // hit points that it takes then; 0: no poison
};

// A mob's numbers at the moment: hit points, base values, defences and bonuses. Part of the mob.
class BattleMobStats {
public:
    explicit BattleMobStats(const MobArticle& article) : base(article.stats), stats(article.stats) {}
    void initHp() { hp = stats.maxHp; }

    MobStats getStats() const { return stats; }
    MobStats getInspireStats() const;  // all bonuses together, in per mille

    void damage(int amount, Side side);
    void heal(int amount);
    void inspire(const MobStats& bonus);  // in per mille of the base values, until resetInspires
    void resetInspires();

    // By ids of mob modifiers; one that doesn't exist takes the defence or the poison away.
    int getDefence(Side side) const;  // in per mille of a blow
    void setDefence(Side side, int modifierId);
    void setPoison(int modifierId);  // a mob with poison strikes and shoots harder
    bool hasPoisonModifier() const { return poison != 0; }

    void addTo(BattleStateHash& hash) const;

    int hp = 0;  // 0 to maxHp; above it only when a bonus has just ended

private:
    void setHp(int newHp);
    void recompute();

    const MobStats base;
    MobStats stats;  // base values with poison and bonuses
    int defences[5] = {};
    int poison = 0;  // per mille
    std::vector<MobStats> inspires;
};
