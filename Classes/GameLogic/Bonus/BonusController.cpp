/*
 * Turns a bonus into changes of the user's skills, money and boosters. An id is looked up in
 * BonusHolder, the elements are filtered by their restrictions, and applyBonusResult breaks a list
 * down into its parts before it calls the controllers that UserController holds.
 */
#include "GameLogic/Bonus/BonusController.h"

#include "GameLogic/Bonus/BonusHolder.h"
#include "GameLogic/Busters/BusterController.h"
#include "GameLogic/Money/MoneyController.h"
#include "GameLogic/Skill/SkillsController.h"
#include "GameLogic/UserController/UserController.h"
#include "QK/Observer/Observer.h"

BonusController::BonusController() { Observer<ServerProtocol>::add(this); }

void BonusController::applyBonus(int bonusId, unsigned times, bool ignoreRestrictions) {
    applyBonus(BonusHolder::instance()->getBonus(bonusId), times, ignoreRestrictions);
}

void BonusController::applyBonus(const Bonus& bonus, unsigned times, bool ignoreRestrictions) {
    // BonusHolder answers an unknown id with a bonus of id 0, which ends here without a report.
    if (bonus.id < 1) return;
    const bool isCertain = bonus.behaviour == Bonus::BEHAVIOUR_EACH;
    QK_ASSERT(isCertain, "bonus " << bonus.id << " has random factor, it wil not be applied");
    if (!isCertain) return;

    for (const BonusElement& element : bonus.elements) {
        if (ignoreRestrictions || element.restrictions.isSatisfied()) applyBonusResult(element.data, times);
    }
}

void BonusController::applyBonusResult(const BonusResult& reward, unsigned times) {
    QK_ASSERT(!reward.hasTimestampFunc, "Trying to apply bonus result with wrong func");
    if (!reward.isOne()) {
        // Part by part, the shown order counts: set 10, then add 5 to one skill ends at 15, while
        // the totals below would add first and end at 10.
        for (const BonusResult& part : reward.getSubBonusResults()) applyBonusResult(part, times);
        return;
    }

    UserController& user = *UserController::instance();
    for (const auto& [skill, value] : reward.addSkills) {
        user.skillsController->addSkillValue(skill, wrappingProduct(value, static_cast<int>(times)));
    }
    for (const auto& [skill, value] : reward.setSkills) user.skillsController->setSkillValue(skill, value);
    if (!reward.moneySet.isEmpty()) user.moneyController->addMoney(reward.moneySet * times, false);
    for (const auto& [busterId, count] : reward.boosters) user.busterController->addBuster(busterId, count);
}
