/*
 * Keeps the running battle in step with the co-op match. The observed events carry no decision
 * themselves: they lead to check(), which compares the current co-op status with the battle in
 * progress; a finished battle does so only if it was broken off.
 */
#include "client/CoopFollower.h"

#include "GameLogic/Battle/BattlesController.h"
#include "GameLogic/Battle/UserBattle.h"
#include "GameLogic/UserController/UserController.h"
#include "QK/Observer/Observer.h"
#include "client/HeadlessLauncher.h"

CoopFollower::CoopFollower(const HeadlessLauncher& launcher) : launcher(launcher) {
    Observer<CoopProtocol>::add(this);
    Observer<BattlesProtocol>::add(this);
    Observer<UserProtocol>::add(this);
    Observer<GameLoadingProtocol>::add(this);
}

void CoopFollower::battleFinished(const BattleData& battle) {
    if (battle.result.stopReason == BattleStopReason::Broken) check();  // the way back into it
}

void CoopFollower::check() {
    BattlesController& battles = *UserController::instance()->battlesController;
    if (!launcher.isStarted() || battles.isWaitingForCoopAnswer()) return;
    const BattleData& battle = battles.getBattleInProgress();
    if (battles.getActualCoopStatus() == BattleCoopState::STATUS_FIGHTING) {
        // A battle that already has an id is left alone, however many events arrive.
        if (battle.id == 0) battles.launchCoopBattle();
    } else if (battle.isCoop() && UserBattle::activeBattle) {
        UserBattle::activeBattle->breakBattle();
    }
}
