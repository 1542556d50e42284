#pragma once

#include <iosfwd>

#include "Battle/Model/BattleEntity.h"
#include "GameLogic/Battle/ActivatorDataHolder.h"

class BattleBody;

std::ostream& operator<<(std::ostream& out, ActivatorKind kind);

// One pick-up cell on the grid. It works once, for all players, when a bullet or a bomb touches it, and is hidden from
// then on. BattleActivatorsManager makes it, and deletes it five seconds later or when it reaches the bottom.
class BattleActivator final : public BattleEntity {
public:
    BattleActivator(BattleContext& context, const ActivatorArticle& article);
    ~BattleActivator() override;
    void init();  // right after construction

    void setAnchorCell(QKVec2<int> cell);
    void setHidden(bool nowHidden);  // takes it off the field or puts it back
    void activate();                 // not while it is hidden
    void makeUseless();
    void addTo(BattleStateHash& hash) const;

    const int id;
    const ActivatorArticle article;  // our copy: the catalogue may be read again during a battle
    const ActivatorKind kind;        // the article's
    bool useless = false;            // to be deleted
    bool hidden = false;             // off the field: no bullet meets it
    BattleBody* body = nullptr;      // ours from init() on; goes back to BattlePhysics

private:
    void activateImpl();
    void explode(int power, int radius);
};
