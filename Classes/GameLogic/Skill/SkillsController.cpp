/*
 * A skill is summed from its three sources at the moment of asking, so a change in the defaults,
 * the user's own values or his perks shows at the next call with nothing to refresh.
 */
#include "GameLogic/Skill/SkillsController.h"

#include "Battle/Model/Players/BattlePlayerInfo.h"
#include "GameLogic/Skill/PerksController.h"
#include "GameLogic/Skill/SkillsHolder.h"
#include "GameLogic/UserController/UserController.h"
#include "QK/Observer/Observer.h"

SkillsController::SkillsController() { Observer<ServerProtocol>::add(this); }

// Replaces the whole map, so amounts that addSkillValue put in locally are gone unless the new
// data holds them.
void SkillsController::update(const Amf& skills) { userSkills = readSkillValues(skills); }

int SkillsController::getSkillValue(const std::string& skill) const {
    const int byDefault = valueOrZero(SkillsHolder::instance()->getDefaultSkills(), skill);
    const int own = valueOrZero(userSkills, skill);
    // Fetched through UserController at each call, because a full reset replaces the perks
    // controller.
    const int byPerks = valueOrZero(UserController::instance()->perksController->getPerkSkills(), skill);
    return wrappingSum(wrappingSum(byDefault, own), byPerks);
}

BattlePlayerStats SkillsController::getBattleSkills() const {
    const SkillsHolder::BattleSkillKeys& keys = SkillsHolder::instance()->getBattleSkillKeys();
    BattlePlayerStats stats;
    stats.hp = getSkillValue(keys.hpKey);
    stats.hpMult = getSkillValue(keys.hpMultKey);
    stats.bulletsNum = getSkillValue(keys.bulletsNumKey);
    stats.bulletPower = getSkillValue(keys.bulletPowerKey);
    stats.bulletPowerMult = getSkillValue(keys.bulletPowerMultKey);
    stats.aimDist = getSkillValue(keys.aimDistKey);
    return stats;
}
