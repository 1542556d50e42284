/*
 * Spends the user's money between battles through the controllers of the UserController singleton.
 * buyUpgrades and findEnergy work in rounds: see what he can pay for, send a request, look again.
 * Both therefore rely on a request changing the balances before the next look, or they would go
 * round on old numbers.
 */
#include "client/HeadlessUser.h"

#include <functional>
#include <map>

#include "GameLogic/Battle/BattleSettings.h"
#include "GameLogic/Busters/BusterController.h"
#include "GameLogic/Busters/BusterHolder.h"
#include "GameLogic/Hero/HeroController.h"
#include "GameLogic/Money/MoneyController.h"
#include "GameLogic/Skill/PerksController.h"
#include "GameLogic/UserController/UserController.h"
#include "Network/AdminDataLoader/DataHolder.h"

namespace HeadlessUser {
namespace {

UserController& user() { return *UserController::instance(); }

bool canPay(const Money& price) { return user().moneyController->isEnough(MoneySet(price, true)); }

// What the house offers and he can pay for, by price.
std::multimap<int, std::function<void()>> affordableUpgrades() {
    std::multimap<int, std::function<void()>> offers;
    const auto offer = [&](const auto& next, std::function<void()> buy) {
        // Leaves out a next level of 0 and whatever he can't pay for. Two offers at one price both
        // stay, which a plain map wouldn't allow.
        if (next.level != 0 && canPay(next.price)) offers.emplace(next.price.getCount(), std::move(buy));
    };
    for (const auto& [id, perk] : PerksHolder::instance()->getPerks()) {
        // Copies the id, since the purchase runs after this loop and its bindings are gone.
        offer(user().perksController->getNextLevel(id), [id = id] { user().perksController->requestUpgradePerk(id); });
    }
    const int heroId = BattleSettings::instance()->getHero();
    const Hero& hero = user().heroController->getHero(heroId);
    const int abilId = hero.article.getAbilForSlot(AbilSlot::Primary).id;
    offer(hero.getNextAbilLevel(abilId), [=] { user().heroController->requestUpgradeAbil(heroId, abilId); });
    return offers;
}

}  // namespace

int buyUpgrades() {
    int spent = 0;
    // The list is made anew after each purchase, because the money and the next levels have
    // changed. With 100 in one currency and offers at 30 and 80 he pays 30; the 70 left no longer
    // reach for the other.
    for (auto offers = affordableUpgrades(); !offers.empty(); offers = affordableUpgrades()) {
        spent += offers.begin()->first;
        offers.begin()->second();
    }
    return spent;
}

bool findEnergy(const Money& price) {
    const Money exchange(DataHolder::instance()->getGameSettings()->at("exchangeMoneyFrom"));
    while (!canPay(price) && canPay(exchange)) user().moneyController->requestExchange();
    // Asks once more, as the loop also ends when he can't pay for another exchange.
    return canPay(price);
}

std::vector<int> pickBoosters() {
    std::vector<int> ids;
    for (const auto& [id, booster] : BusterHolder::instance()->getBusters()) {
        if (user().busterController->getBusterCount(id) > 0) ids.push_back(id);
    }
    return ids;
}

}  // namespace HeadlessUser
