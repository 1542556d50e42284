#include "GameLogic/Battle/UserBattle.h"

#include "Battle/Network/BattleNetwork.h"
#include "GameLogic/Battle/BattlesController.h"
#include "GameLogic/UserController/UserController.h"
#include "QK/QKCallManager/QKCallManager.h"

namespace {

BattlesController& controller() { return *UserController::instance()->battlesController; }

}  // namespace

UserBattle* UserBattle::activeBattle = nullptr;

UserBattle::UserBattle() {
    QK_ASSERT(!activeBattle, "activeBattle already set!");
    activeBattle = this;
}

// The controller hears last, when nothing of this battle is left: its observers may start the next one at once.
UserBattle::~UserBattle() {
    destroyModel();
    QK_LOG("BATTLE", "destroy network");
    network.reset();
    QK_ASSERT(activeBattle == this, "active battle wrong value");
    activeBattle = nullptr;
    QK_LOG("BATTLE", "notify battle controller");
    controller().battleClosed(closingResult);
    QK_LOG("BATTLE", "finish destroy battle");
}

void UserBattle::destroyModel() {
    if (!model) return;
    closingResult = getLooseResult();
    QK_LOG("BATTLE", "destroy model");
    // Who hears of its end may still ask us for it.
    delete model.get();
    model.release();
}

void UserBattle::init(BattleInitParams params) {
    params.selfPlayerId = UserController::instance()->uid;
    ClientBattleBase::init(std::move(params));
    // In a battle that is launched again, he may be owed the last rise that he has paid for: the room has not heard of
    // it when the line broke too early. Until we know, it counts as asked for.
    if (network && controller().getBattleInProgress().resurrections > 0) ClientBattleBase::resurrect();
}

void UserBattle::update(float dt) {
    if (network && !isShown()) {
        // It would never begin. While the match lasts, the screens launch it again.
        if (network->hasLostRoom()) return breakBattle();
        if (network->getRoomTime() >= 1) {
            const int id = getCallableProtocolObjectId();  // not the address: the next battle may get that
            if (!controller().isWaitingForResurrection()) {
                resurrectAccepted(controller().getBattleInProgress().resurrections);
            }
            show();
            if (!QKCallManager::isObjectValid(id)) return;
        }
    }
    ClientBattleBase::update(dt);
}

void UserBattle::resurrect() {
    controller().requestResurrect();
    ClientBattleBase::resurrect();
}

void UserBattle::leaveBattle() {
    setStopReason(BattleStopReason::Left);
    controller().requestLeaveFight(getLooseResult());
    destroy(this);
}

void UserBattle::finish() {
    setStopReason(BattleStopReason::Finished);
    controller().battleFinished(getResult());
    destroy(this);
}
