/*
 * Plays a campaign battle by the clock. While the fight is on, update runs the freeze timer or
 * else the turn timer, and when that is up the turn switches: the field moves a row down, then a
 * line that was pushed out earlier returns or the wave factory gives a new one. Strikes of bullets
 * arrive as notifications and are carried out here. The fight finishes when all players are lost,
 * or when no mob is alive and no line is left to come.
 */
#include "Battle/Model/Directors/BattleDirectorCampaign.h"

#include <algorithm>

#include "Battle/Model/Activators/BattleActivatorsManager.h"
#include "Battle/Model/BattleModel.h"
#include "Battle/Model/Bullets/BattleBulletsManager.h"
#include "Battle/Model/Directors/BattleEncounterWaveFactory.h"
#include "Battle/Model/Mobs/BattleMobsManager.h"
#include "Battle/Model/Physics/BattlePhysics.h"
#include "Battle/Model/Players/BattlePlayersManager.h"
#include "Battle/Model/Utils/BattleStateHash.h"
#include "Common/Numbers.h"
#include "GameLogic/Battle/BattleSettings.h"

void BattleDirectorCampaign::init() {
    const BattleModelInitParams& params = context.model.initParams;
    if (params.player1.id == 0) {
        qkAssertFailed(__FILE__, __func__, 29, "player1 is empty");
        return;
    }
    const auto addPlayer = [&](const BattlePlayerInfo& info, Fix16 x) {
        BattlePlayer* player = context.model.playersManager->addPlayer(info, BattlePlayer::Orientation::UP);
        if (player) player->setPosition(x);
    };
    addPlayer(params.player1, 2);
    if (params.player2.id != 0) addPlayer(params.player2, arenaSize().x - Fix16(3));
    // The order counts: the bombs are read from the players added above and stored in the factory,
    // and the base init at the end already asks for the first wave.
    waveFactory = std::make_unique<BattleEncounterWaveFactory>(context, params.encounter);
    initLimitedActivators();
    BattleDirector::init();
}

void BattleDirectorCampaign::initLimitedActivators() {
    for (const auto& entry : getPlayers()) {
        const Amf& bomb = entry.second->bombParams;
        if (!bomb.isUndef()) addLimitedActivator(bomb.at("bombNum").intValue(), bomb.at("activatorArticle").intValue());
    }
}

void BattleDirectorCampaign::addLimitedActivator(int count, int articleId) {
    if (waveFactory) waveFactory->limitedActivators.push_back({count, 0, articleId});
}

void BattleDirectorCampaign::update(int ms) {
    if (state != BattleState::FIGHT) return;
    const float elapsed = static_cast<float>(ms);
    // The turn timer gets time only when the freeze isn't active, so a freeze puts off the end of
    // the turn.
    if (!freezeTimer.updateReturnIsActive(elapsed) && !turnTimer.updateReturnIsActive(elapsed)) switchTurn();
    // The state is tested again, since the switch may have finished the battle already.
    if (state == BattleState::FIGHT && areAllPlayersLost()) setState(BattleState::FINISHED);
}

bool BattleDirectorCampaign::areAllPlayersLost() const {
    return std::all_of(getPlayers().begin(), getPlayers().end(),
                       [](const auto& entry) { return entry.second->isRiseExpired(); });
}

void BattleDirectorCampaign::startTurnImpl() {
    turnTimer.startWithCustomDuration(static_cast<float>(getTurnDuration()));
    // A returning line takes the place of a new wave for this turn.
    if (!pendingLines.empty()) {
        addLine(pendingLines.front());
        pendingLines.pop_front();
    } else if (waveFactory) {
        addLine(arenaCellsSize().y - 1, waveFactory->generateWave());
    }
}

void BattleDirectorCampaign::finishTurnImpl() {
    context.logs.event(" \\/ all bodies");
    const BattleModel& model = context.model;

    // Row 0 is the players': who stands on row 1 doesn't move, but gets through.
    const auto isAtBottom = [](const auto& entity) { return entity.body->getCellRect().y <= 1; };
    const auto moveDown = [](auto& entity) {
        const QKVec2<int> cell = entity.body->getAnchorCell();
        entity.setAnchorCell({cell.x, cell.y - 1});
    };
    const EntityTable<BattleMob> mobs = model.mobsManager->getMobs();
    for (const auto& entry : mobs) {
        BattleMob& mob = *entry.second;
        // A mob on row 3 reaches row 1 in two turns and gets through at the end of the third.
        // Hidden mobs move down too, but strike nobody.
        if (!isAtBottom(mob)) {
            moveDown(mob);
        } else if (!mob.hidden) {
            damage(mob.stats.getStats().damage);
            mob.remove();
        }
    }
    const EntityTable<BattleActivator> activators = model.activatorsManager->getActivators();
    for (const auto& entry : activators) {
        BattleActivator& activator = *entry.second;
        if (!isAtBottom(activator)) {
            moveDown(activator);
        } else {
            activator.setHidden(false);
            activator.makeUseless();
        }
    }
    const Fix16 ground = model.physics->getWallsRect().y;
    // A copy, because destroyBullet erases from the manager's own table.
    const EntityTable<BattleBullet> bullets = model.bulletsManager->getBullets();
    for (const auto& entry : bullets) {
        BattleBullet* bullet = entry.second;
        // A bullet that the shift would bring to the ground or below it ends instead: with the
        // ground at 0 and a cell of 1, one at 1 goes and one at 1.5 moves to 0.5.
        if (bullet->getPosition().y - BATTLE_CELL_SIZE <= ground) {
            model.bulletsManager->destroyBullet(bullet);
        } else {
            bullet->shiftDown({0, -BATTLE_CELL_SIZE});
        }
    }
    // The last mob may have got through rather than been shot, so the end is tested here as well
    // as in mobDead.
    checkBattleFinished();
}

void BattleDirectorCampaign::stepBack() {
    BattleDirector::stepBack();
    const int top = arenaCellsSize().y - 1;
    std::vector<CellFiller> pushedOut;
    const auto moveUp = [&](auto& entity, int mobId, int activatorId) {
        const QKVec2<int> cell = entity.body->getAnchorCell();
        // With a top row of 9, a mob there is hidden, remembered with row 9 and moved to 10. The
        // turn's end brings it to 9 again, and the next start shows it on the remembered cell.
        if (!entity.hidden && cell.y >= top) {
            pushedOut.push_back({mobId, activatorId, cell});
            entity.setHidden(true);
        }
        entity.setAnchorCell({cell.x, cell.y + 1});
    };
    const EntityTable<BattleMob> mobs = context.model.mobsManager->getMobs();
    for (const auto& entry : mobs) moveUp(*entry.second, entry.first, 0);
    const EntityTable<BattleActivator> activators = context.model.activatorsManager->getActivators();
    for (const auto& entry : activators) moveUp(*entry.second, 0, entry.first);
    // The last row out is the first to return, so two steps back are undone in reverse order.
    if (!pushedOut.empty()) pendingLines.push_front(std::move(pushedOut));
}

void BattleDirectorCampaign::checkBattleFinished() {
    // Activators left on the field don't hold up the end.
    const bool isOver = waveFactory && !waveFactory->hasWavesToGenerate() && pendingLines.empty() &&
                        !context.model.mobsManager->hasAlive();
    if (isOver) setState(BattleState::FINISHED);
}

// What has run of the last freeze, or all of it once it is over, is added.
void BattleDirectorCampaign::freezeWaveTimer(int ms) {
    const float left = std::max(0.0f, freezeTimer.timeLeft);
    // With 2000 left of 5000, adding 4000 starts 7000; once the 5000 are over, it starts 9000.
    freezeTimer.startWithCustomDuration(freezeTimer.currentDuration - left + static_cast<float>(ms));
}

void BattleDirectorCampaign::damage(int amount) const {
    for (const auto& entry : getPlayers()) entry.second->damage(amount);
}

Fix16 BattleDirectorCampaign::getTimeToTurnNormalized() const {
    return state == BattleState::FIGHT ? Fix16(turnTimer.getTimeLeftNormalized()) : Fix16(0);
}

int BattleDirectorCampaign::getTimeToTurn() const {
    return state == BattleState::FIGHT ? std::max(0, toInt(turnTimer.timeLeft)) : 0;
}

int BattleDirectorCampaign::getTurnDuration() const { return BattleSettings::instance()->getTurnDuration(); }

const Encounter& BattleDirectorCampaign::getEncounter() const { return context.model.initParams.encounter; }

void BattleDirectorCampaign::bulletWithMobCollision(BattleBullet* bullet, BattleMob* mob) { bullet->hit(mob); }

void BattleDirectorCampaign::bulletWithActivatorCollision(BattleBullet*, BattleActivator* activator) {
    if (!activator->hidden) activator->activate();
}

void BattleDirectorCampaign::mobDead(int) { checkBattleFinished(); }

void BattleDirectorCampaign::addTo(BattleStateHash& hash) const {
    BattleDirector::addTo(hash);
    hash.add(turnTimer.timeLeft, turnTimer.currentDuration, freezeTimer.timeLeft, freezeTimer.currentDuration);
    if (!waveFactory) return;
    hash.add(waveFactory->getNextWaveNum());
    // Their order counts too: the factory shuffles them, and the order decides which of them get
    // the free cells.
    for (const BattleLimitedActivator& limited : waveFactory->limitedActivators) {
        hash.add(limited.maxCount, limited.usedCount, limited.activatorArticleId);
    }
}
