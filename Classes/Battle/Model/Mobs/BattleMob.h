#pragma once

#include <memory>
#include <string>
#include <vector>

#include "Battle/Model/BattleEntity.h"
#include "Battle/Model/Mobs/BattleMobStuff.h"
#include "Battle/Model/Protocols/BattleMobProtocol.h"
#include "Battle/Model/Protocols/BattleModelProtocol.h"

class BattleBody;
class BattleMobAbil;

// One monster on the grid. BattleMobsManager makes it, and deletes it once it is useless: at once when it got through
// to the players, a second after its death. Until then it is hidden, but everybody still finds it.
class BattleMob final : public BattleEntity, public BattleModelProtocol {
public:
    BattleMob(BattleContext& context, const MobArticle& article);
    ~BattleMob() override;
    void init();  // right after construction

    void setAnchorCell(QKVec2<int> cell);  // its top-left one
    void setHidden(bool hidden);           // takes it off the field or puts it back

    void damage(Fix16 amount, Side side);  // in hit points
    void heal(Fix16 amount);
    void inspire(const MobStats& bonus);    // in per mille, until the turn has finished
    void addPoision(PoisonArticle poison);  // while one works, others are ignored
    void death();
    void remove();  // it got through
    void makeUseless();

    bool isInspired() const { return !stats.getInspireStats().isEmpty(); }
    void turnFinished(int turn) override;
    void addTo(BattleStateHash& hash) const;

    const int id;
    bool alive = true;           // only death() clears it
    bool hidden = false;         // off the field: no bullet meets it
    bool useless = false;        // to be deleted
    const MobArticle article;    // our copy: the catalogue may be read again during a battle
    BattleBody* body = nullptr;  // ours from init() on; goes back to BattlePhysics
    BattleMobStats stats;
    PoisonArticle poison{0, 0};     // waiting to strike
    QKVec2<Fix16> hitOffset{0, 0};  // cells from its centre to the last bullet that hit it; only for the eye

private:
    void createAbil(const Amf& record);
    template <class Abil>
    void addAbil(const Amf& record);
    void applyPoision();

    std::vector<std::unique_ptr<BattleMobAbil>> abils;
};
