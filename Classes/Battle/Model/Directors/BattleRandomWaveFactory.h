#pragma once

#include "Battle/Model/Directors/BattleWaveFactory.h"

struct MobArticle;

// Makes lines from the whole mob catalogue, without end. No battle uses it yet.
class BattleRandomWaveFactory final : public BattleWaveFactory {
public:
    using BattleWaveFactory::BattleWaveFactory;

    int getNotEmptyWavesNum() const override { return getTotalWavesNum(); }
    int getTotalWavesNum() const override { return 0; }
    int getNextWaveNum() const override { return generatedWavesNum; }
    bool hasWavesToGenerate() const override { return true; }

    BattleCellArticleFiller generateLimitedActivator();  // an empty cell when there is none

private:
    std::list<BattleLine> generateWaveImpl() override;
    const MobArticle& drawMob() const;
    BattleLine rabble(const MobArticle& mob);
    size_t drawCell() const;

    int generatedWavesNum = 0;
};
