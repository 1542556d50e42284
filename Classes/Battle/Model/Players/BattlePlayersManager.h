#pragma once

#include <set>

#include "Battle/Model/BattleEntity.h"
#include "Battle/Model/Players/BattlePlayer.h"
#include "Battle/Model/Players/BattlePlayerCommand.h"
#include "Battle/Model/Utils/EntityTable.h"

// Owns the players of a battle and plays their commands.
class BattlePlayersManager final : public BattleEntity {
public:
    explicit BattlePlayersManager(BattleContext& context) : BattleEntity(context) {}
    ~BattlePlayersManager() override;

    // Null for one who is here already.
    BattlePlayer* addPlayer(const BattlePlayerInfo& info, BattlePlayer::Orientation orientation);
    BattlePlayer* getPlayer(int id) const { return players.find(id); }
    const EntityTable<BattlePlayer>& getPlayers() const { return players; }  // by player id

    void performCommand(const BattlePlayerCommand& command);  // too late, it makes the model corrupted
    void update(int ms);

private:
    EntityTable<BattlePlayer> players;
    std::set<BattlePlayerCommand> commands;  // waiting for their time
};
