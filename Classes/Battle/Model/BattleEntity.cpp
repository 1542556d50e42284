/*
 * Gives battle objects short ways to the model's time, arena and other objects, all through the
 * shared context. Nothing is cached, so answers follow the model's present state. Player, bullet
 * and mob lookups go through managers that exist only from BattleModel::init() on.
 */
#include "Battle/Model/BattleEntity.h"

#include "Battle/Model/BattleModel.h"
#include "Battle/Model/Bullets/BattleBulletsManager.h"
#include "Battle/Model/Mobs/BattleMobsManager.h"
#include "Battle/Model/Players/BattlePlayersManager.h"

int BattleEntity::time() const { return context.model.time; }

QKVec2<int> BattleEntity::arenaCellsSize() const {
    const BattleAreaGeometry& geometry = context.model.initParams.geometry;
    return {geometry.width, geometry.height};
}

QKVec2<Fix16> BattleEntity::arenaSize() const {
    const QKVec2<int> cells = arenaCellsSize();
    // Cells are turned into Fix16 before multiplying, so the product is computed in fixed point,
    // as the physics needs it.
    return {Fix16(cells.x) * BATTLE_CELL_SIZE, Fix16(cells.y) * BATTLE_CELL_SIZE};
}

BattlePlayer* BattleEntity::getPlayer(int playerId) const { return context.model.playersManager->getPlayer(playerId); }

BattleBullet* BattleEntity::getBullet(int bulletId) const { return context.model.bulletsManager->getBullet(bulletId); }

BattleMob* BattleEntity::getMob(int mobId) const { return context.model.mobsManager->getMob(mobId); }

const EntityTable<BattlePlayer>& BattleEntity::getPlayers() const { return context.model.playersManager->getPlayers(); }
