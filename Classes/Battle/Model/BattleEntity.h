#pragma once

#include "Battle/Model/BattleContext.h"
#include "Battle/Model/Utils/EntityTable.h"
#include "Battle/Model/Utils/QKVec2.h"

class BattleBullet;
class BattleMob;
class BattlePlayer;
class BattleStateHash;

// Base of everything in a battle, the model included. The model owns them all, through its managers.
class BattleEntity : public QKCallableProtocol {
public:
    explicit BattleEntity(BattleContext& context) : context(context) {}

    int time() const;                    // model time in ms
    QKVec2<Fix16> arenaSize() const;     // in physics units
    QKVec2<int> arenaCellsSize() const;  // columns and rows

    // Null for whom the battle doesn't have, or no longer has.
    BattlePlayer* getPlayer(int playerId) const;
    BattleBullet* getBullet(int bulletId) const;
    BattleMob* getMob(int mobId) const;
    const EntityTable<BattlePlayer>& getPlayers() const;  // by player id

    BattleContext& context;
};
