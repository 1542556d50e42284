/*
 * Walks through the waves of an encounter by a running index, and has something to give until both
 * the waves and the queued lines are used up.
 */
#pragma once

#include "Battle/Model/Directors/BattleWaveFactory.h"
#include "GameLogic/Map/MapPointArticle.h"

// Plays the waves of an encounter, one after the other.
class BattleEncounterWaveFactory final : public BattleWaveFactory {
public:
    BattleEncounterWaveFactory(BattleContext& context, const Encounter& encounter);

    int getNotEmptyWavesNum() const override { return notEmptyWavesNum; }
    int getTotalWavesNum() const override { return static_cast<int>(encounter.waves.size()); }
    int getNextWaveNum() const override { return nextWaveNum; }
    // Queued lines count, as a tall mob may still be waiting behind empty ones.
    bool hasWavesToGenerate() const override { return nextWaveNum < getTotalWavesNum() || !queuedLines.empty(); }

private:
    std::list<BattleLine> generateWaveImpl() override;
    const Encounter::Filler* choose(const Encounter::Pack& pack) const;

    // Only a reference: the encounter must outlive the factory.
    const Encounter& encounter;  // of the model's parameters
    int nextWaveNum = 0;
    int notEmptyWavesNum = 0;
};
