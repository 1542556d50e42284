#pragma once

#include <memory>

#include "Battle/Model/Directors/BattleDirector.h"
#include "GameLogic/Map/MapPointArticle.h"
#include "QK/QKTimer/QKTimer.h"

// The rules of campaign battles, for one player or two: at every turn's end all comes one row closer, and who gets
// through strikes the players; then a new line comes in at the top. It is over when nobody is left on one side.
class BattleDirectorCampaign final : public BattleDirector {
public:
    using BattleDirector::BattleDirector;

    void init() override;
    void update(int ms) override;
    void stepBack() override;

    void freezeWaveTimer(int ms);  // the turn lasts longer
    void addLimitedActivator(int count, int articleId);
    void damage(int amount) const;  // to every player

    Fix16 getTimeToTurnNormalized() const;                            // 1 to 0, and 0 outside the fight
    int getTimeToTurn() const;                                        // ms
    int getTurnDuration() const;                                      // ms
    float getFreezeTimeLeft() const { return freezeTimer.timeLeft; }  // ms; not above 0 without a freeze
    int getTotalWavesNum() const { return waveFactory ? waveFactory->getTotalWavesNum() : 0; }
    int getNotEmptyWavesNum() const { return waveFactory ? waveFactory->getNotEmptyWavesNum() : 0; }
    const Encounter& getEncounter() const;

    void bulletWithMobCollision(BattleBullet* bullet, BattleMob* mob) override;
    void bulletWithActivatorCollision(BattleBullet* bullet, BattleActivator* activator) override;
    void mobDead(int mobId) override;
    void addTo(BattleStateHash& hash) const override;

private:
    void finishTurnImpl() override;
    void startTurnImpl() override;
    void initLimitedActivators();
    void checkBattleFinished();
    bool areAllPlayersLost() const;

    // In ms of model time
    QKTimer turnTimer;
    QKTimer freezeTimer;                             // while it runs, the turn timer stands
    std::unique_ptr<BattleWaveFactory> waveFactory;  // null when there was no player to begin with
};
