#pragma once

#include <list>
#include <vector>

#include "Battle/Model/BattleEntity.h"
#include "Battle/Model/Directors/BattleWaveFactory.h"
#include "Battle/Model/Protocols/BattleMobProtocol.h"
#include "Battle/Model/Protocols/BattleModelProtocol.h"

// The referee of a battle: its state, its turns and the lines of the field. The model owns it. This one knows the order
// of a turn; the rules are those of a derived class.
class BattleDirector : public BattleEntity, public BattleModelProtocol, public BattleMobProtocol {
public:
    // A mob or an activator that was pushed out at the top and waits for its return.
    struct CellFiller {
        int mobId;        // 0: an activator
        int activatorId;  // either may be gone by then
        QKVec2<int> cell;
    };

    explicit BattleDirector(BattleContext& context) : BattleEntity(context) {}

    virtual void init();                // starts turn 0
    virtual void update(int /*ms*/) {}  // once per step
    virtual void start();               // the fight begins
    void setState(BattleState state);

    virtual void switchTurn();
    virtual void finishTurn();
    virtual void startTurn();
    virtual void stepBack();  // everything one row up
    virtual void stepFront_DEBUG();

    void addLine(int y, const BattleLine& line);
    void addLine(const std::vector<CellFiller>& line);  // brings them back
    void generateDefenceToMob(BattleMob* mob);

    void bulletLaunched(int bulletId, int playerId) override;
    virtual void addTo(BattleStateHash& hash) const;

    int turnNum = 0;
    int addedLinesNum = 0;  // that brought anything, returned ones included
    BattleState state = BattleState::NONE;

protected:
    virtual void finishTurnImpl() {}
    virtual void startTurnImpl() {}

    std::list<std::vector<CellFiller>> pendingLines;  // pushed out; the first comes back first
};
