/*
 * Writes the user's state as lines of text, from name and money to abilities, perks, boosters and
 * map progress, so that two states can be compared as strings. It reads the controllers of the
 * global UserController, which must be set up beforehand, and takes the lists of what to print
 * from the holders.
 */
#include "support/Belongings.h"

#include <sstream>

#include "GameLogic/Battle/BattleSettings.h"
#include "GameLogic/Busters/BusterController.h"
#include "GameLogic/Busters/BusterHolder.h"
#include "GameLogic/Hero/HeroController.h"
#include "GameLogic/Map/MapController.h"
#include "GameLogic/Money/MoneyController.h"
#include "GameLogic/Money/MoneyHolder.h"
#include "GameLogic/Skill/PerksController.h"
#include "GameLogic/Tutorial/TutorialController.h"
#include "GameLogic/UserController/UserController.h"

std::string belongings() {
    const UserController& user = *UserController::instance();
    MoneyController& wallet = *user.moneyController;
    // Comes before any count is read, because regeneration can change the amounts printed below.
    wallet.regenerateMoney(0);
    std::ostringstream out;
    out << user.name << ", gender " << int(user.gender) << ", tutorial "
        << int(user.tutorialController->getStep(TutorialGroup{1})) << "\nmoney";
    for (const auto& [type, currency] : MoneyHolder::instance()->getArticles()) {
        out << ' ' << wallet.getMoney(type).getCount();
    }
    // The time of the next regeneration is printed just while energy is below its cap; at or above
    // it the line ends with the amounts.
    if (wallet.getMoney(Money::kEnergy).getCount() < wallet.getRegenCap(Money::kEnergy))
        out << ", more at " << wallet.getNextTimeRegenerate(Money::kEnergy);
    out << "\nabilities";
    // Covers the hero chosen in the battle settings, so changing that choice changes this line
    // too.
    const Hero& hero = user.heroController->getHero(BattleSettings::instance()->getHero());
    for (const auto& [slot, id] : hero.article.abils) out << ' ' << hero.getAbilLevelNum(id);
    out << "\nperks";
    for (const auto& [id, perk] : PerksHolder::instance()->getPerks())
        out << ' ' << user.perksController->getLevelNum(id);
    out << "\nboosters";
    for (const auto& [id, booster] : BusterHolder::instance()->getBusters()) {
        out << ' ' << user.busterController->getBusterCount(id);
    }
    const MapController& map = *user.mapController;
    out << "\nwins " << map.getNumCapturedPoints() << ", furthest " << map.getMaxCapturedPoint() << ", next "
        << map.getPointToFight().id << "\n";
    return out.str();
}
