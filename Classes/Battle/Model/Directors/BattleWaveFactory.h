#pragma once

#include <list>
#include <vector>

#include "Battle/Model/BattleEntity.h"

// One cell of a new line. A mob wider than one cell stands in its left column; the others that it covers are empty.
struct BattleCellArticleFiller {
    int mobArticleId = 0;        // 0: no mob
    int activatorArticleId = 0;  // 0: no activator; only when there is no mob
    int width = 0;               // cells that it takes while the line is built
};
using BattleLine = std::vector<BattleCellArticleFiller>;  // from the left

// A pick-up that players brought along, for some lines of the battle.
struct BattleLimitedActivator {
    int maxCount;
    int usedCount;
    int activatorArticleId;
};

// Makes the lines that come in at the top, one for each turn. The campaign director owns it.
class BattleWaveFactory : public BattleEntity {
public:
    using BattleEntity::BattleEntity;

    virtual int getNotEmptyWavesNum() const = 0;
    virtual int getTotalWavesNum() const = 0;
    virtual int getNextWaveNum() const = 0;  // waves made so far
    virtual bool hasWavesToGenerate() const = 0;

    BattleLine generateWave();  // as many cells as the arena is wide

    std::vector<BattleLimitedActivator> limitedActivators;

protected:
    virtual std::list<BattleLine> generateWaveImpl() = 0;  // at least one line

    int lineWidth() const;
    BattleLine emptyLine() const { return BattleLine(lineWidth()); }

    std::list<BattleLine> queuedLines;  // made, but not placed yet
};
