/*
 * Holds each command back until the model time reaches its applyTime, then lets its player act.
 * Due commands go first and the players' own updates follow in id order, which keeps the result
 * the same on two devices.
 */
#include "Battle/Model/Players/BattlePlayersManager.h"

#include "Battle/Model/BattleModel.h"

BattlePlayersManager::~BattlePlayersManager() {
    for (const auto& entry : players) delete entry.second;
}

BattlePlayer* BattlePlayersManager::addPlayer(const BattlePlayerInfo& info, BattlePlayer::Orientation orientation) {
    const bool isNew = !getPlayer(info.id);
    QK_ASSERT(isNew, "player already created");
    if (!isNew) return nullptr;
    BattlePlayer* player = new BattlePlayer(context, info);
    players.insert(player->id, player);
    player->init(orientation);
    return player;
}

void BattlePlayersManager::performCommand(const BattlePlayerCommand& command) {
    // The present moment is too late as well: at time 500 a command for 500 is refused, one for
    // 501 waits.
    if (command.applyTime <= time()) {
        context.model.reportModelCorrupted();
        return;
    }
    // A second command of the same player for the same moment is dropped.
    const bool isNew = commands.insert(command).second;
    QK_ASSERT(isNew, "action already performed");
}

void BattlePlayersManager::update(int ms) {
    while (!commands.empty() && commands.begin()->applyTime <= time()) {
        const BattlePlayerCommand command = *commands.begin();
        commands.erase(commands.begin());
        BattlePlayer* player = getPlayer(command.playerId);
        QK_ASSERT(player, "no player with id " << command.playerId);
        if (player) player->playCommand(command);
    }
    for (const auto& entry : players) entry.second->update(ms);
}
