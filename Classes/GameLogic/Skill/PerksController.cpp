/*
 * Keeps the level reached for each perk id and looks up what it means in PerksHolder. User data
 * replaces the levels; a purchase raises one of them locally and then sends the request.
 */
#include "GameLogic/Skill/PerksController.h"

#include "GameLogic/Money/MoneyController.h"
#include "GameLogic/Skill/PerkProtocol.h"
#include "GameLogic/UserController/UserController.h"
#include "Network/ServerConnection/ServerConnection.h"
#include "QK/Observer/Observer.h"

void PerksController::update(const Amf& perks) {
    perkLevels.clear();
    forEachPerkEntry(perks, [&](int perkId, const Amf& level) { perkLevels.emplace(perkId, level.intValue()); });
}

const PerkLevel& PerksController::getLevel(int perkId) const {
    return PerksHolder::instance()->getPerk(perkId).getLevel(getLevelNum(perkId));
}

const PerkLevel& PerksController::getNextLevel(int perkId) const {
    const int level = getLevelNum(perkId);
    // One more than INT_MAX would overflow.
    return level == INT_MAX ? nullPerkLevel : PerksHolder::instance()->getPerk(perkId).getLevel(level + 1);
}

SkillValues PerksController::getPerkSkills() const {
    SkillValues perkSkills;
    for (const auto& [perkId, level] : perkLevels) {
        // The user data's nameless entry is stored under id 0 and is no perk.
        if (perkId < 1) continue;
        for (const auto& [skill, amount] : getLevel(perkId).skills) addTo(perkSkills, skill, amount);
    }
    return perkSkills;
}

void PerksController::requestUpgradePerk(int perkId) {
    const PerkLevel& next = getNextLevel(perkId);
    QK_ASSERT(next.level != 0, "no next level for perk " << perkId);
    if (next.level == 0) return;
    MoneyController& wallet = *UserController::instance()->moneyController;
    // The set must allow negative counts, as removeMoney() asks of its price.
    const MoneySet price(next.price, true);
    QK_ASSERT(wallet.isEnough(price), "no money");
    if (!wallet.isEnough(price)) return;

    wallet.removeMoney(price);
    // Comes before the notification, so that listeners asking getLevel() or getPerkSkills()
    // already get the new level.
    addTo(perkLevels, perkId, 1);
    Observer<PerkProtocol>::notify(this, &PerkProtocol::onPerkUpgraded, perkId);
    ServerConnection::instance()->requestTemplate("rc", "upgradePerk", "perkId", perkId);
}
