/*
 * Lets an AutoPlayer fight the user's battle in place of a person at the screen. The hooks set by
 * install make BattlesController create this class; after that each update first gives the player
 * a chance to act and then runs the ordinary UserBattle. His wishes go through the methods of
 * UserBattle and not straight into the model. The static manner is read afresh at every decision.
 */
#include "world/HeadlessBattle.h"

#include "Battle/Model/Directors/BattleDirector.h"
#include "Common/Numbers.h"
#include "GameLogic/Battle/BattleSettings.h"
#include "GameLogic/Battle/BattlesController.h"
#include "GameLogic/Money/MoneyController.h"
#include "GameLogic/UserController/UserController.h"

namespace {

constexpr int LONGEST_DELAY = 400;  // ms after which a command has been played

bool canPayToRise() {
    const UserController& user = *UserController::instance();
    // The price depends on how many times he has risen: after none, it is that of number 1. An
    // article numbered 0 doesn't count as a rise that can be bought.
    const int number = wrappingSum(user.battlesController->getResurrectionsNum(), 1);
    const ResurrectionArticle& next = BattleSettings::instance()->getResurrection(number);
    return next.number != 0 && user.moneyController->isEnough(MoneySet(next.price, true));
}

}  // namespace

HeadlessBattle::Manner HeadlessBattle::manner;

HeadlessBattle::HeadlessBattle() : player(UserController::instance()->uid) {}

void HeadlessBattle::install() {
    BattlesController::createBattle = create;
    BattlesController::activeBattle = []() -> ClientBattleBase* { return activeBattle; };
}

void HeadlessBattle::create(BattleInitParams params) { (new HeadlessBattle())->init(std::move(params)); }

void HeadlessBattle::update(float dt) {
    // Before the base class, so that the command is given ahead of this step's update.
    play();
    UserBattle::update(dt);
}

void HeadlessBattle::show() {
    shown = true;
    // Comes last because the callback may break the battle off; no member is touched after it.
    if (manner.onShown) manner.onShown();
}

void HeadlessBattle::play() {
    if (model->state != BattleModelState::RUNNING || model->time < busyUntil || isRessurectInProgress()) return;
    const BattlePlayer* self = getSelfPlayer();
    if (!self) return;
    const bool hasBegun = model->director->state == BattleState::FIGHT;
    // With fights off he still acts until the state is FIGHT, since a shot of his has to begin it.
    const bool isWilling = self->dead ? manner.rises && canPayToRise() : manner.fights || !hasBegun;
    // Must stand before decide, which counts casts and uses up the one rise even if nothing comes
    // of them.
    if (!isWilling) return;
    const std::optional<BattlePlayerCommand> wish = player.decide(*model, 0);
    if (!wish) return;

    // After a command at 1000 ms he decides again from 1400 ms on. Without a wish it isn't set, so
    // the next update asks again.
    busyUntil = model->time + LONGEST_DELAY;
    if (self->dead) {
        resurrect();
    } else if (wish->abil.playerId != 0) {
        abil(wish->abil.slot);
    } else {
        attack(wish->playerId, wish->attack.aimStart, wish->attack.aimDir);
    }
}

void HeadlessBattle::makeAutoAttack(int playerId) {
    // The same height above the position, 0.5, as in AutoPlayer::decide.
    const QKVec2<Fix16> start{model->getPlayer(playerId)->position, 0.5};
    attack(playerId, start, AutoPlayer::aim(*model, start));
}
