/*
 * Holds the user's heroes, rebuilt whole from each user data, and buys ability upgrades for them.
 * Lookups go through getHeroPtr, which renews the hero's article before handing him out. An
 * upgrade is checked against the catalogue and the wallet, applied here, announced and then sent
 * to the server.
 */
#include "GameLogic/Hero/HeroController.h"

#include "GameLogic/AdminData.h"
#include "GameLogic/Hero/HeroProtocol.h"
#include "GameLogic/Money/MoneyController.h"
#include "GameLogic/UserController/UserController.h"
#include "Network/ServerConnection/ServerConnection.h"
#include "QK/Observer/Observer.h"

const Hero nullHero;

HeroController::HeroController() { Observer<ServerProtocol>::add(this); }

void HeroController::update(const Amf& records) {
    heroes.clear();
    forEachKeyed(records, [&](const std::string& name, const Amf& record) {
        const int heroId = idOrZero(name);
        heroes.emplace(heroId, Hero(heroId, record));
    });
}

const Hero& HeroController::getHero(int heroId) {
    const Hero* hero = getHeroPtr(heroId);
    return hero ? *hero : nullHero;
}

Hero* HeroController::getHeroPtr(int heroId) {
    const auto found = heroes.find(heroId);
    if (found == heroes.end()) return nullptr;
    // The catalogue may have come again since the user data.
    found->second.article = HeroDataHolder::instance()->getHero(heroId);
    return &found->second;
}

void HeroController::requestUpgradeAbil(int heroId, int abilId) {
    Hero* hero = getHeroPtr(heroId);
    QK_ASSERT(hero, "hero not found " << heroId);
    if (!hero) return;
    // With level 3 reached this is the catalogue's entry for 4, or one with level 0 if there is
    // none.
    const AbilLevel& next = hero->getNextAbilLevel(abilId);
    QK_ASSERT(next.level != 0, "no next abil level " << abilId);
    if (next.level == 0) return;
    MoneyController& wallet = *UserController::instance()->moneyController;
    const MoneySet price(next.price, true);
    QK_ASSERT(wallet.isEnough(price), "no money");
    if (!wallet.isEnough(price)) return;

    // Nothing has changed up to here, so a failed check above leaves money and level as they were.
    // HeroProtocol hears of it after both changes and can read the new level.
    wallet.removeMoney(price);
    hero->abilLevels[abilId] = next.level;
    Observer<HeroProtocol>::notify(this, &HeroProtocol::onHeroAbilUpgrade, heroId, abilId);
    ServerConnection::instance()->requestTemplate("rc", "upgradeAbility", "heroId", heroId, "abilityId", abilId);
}
