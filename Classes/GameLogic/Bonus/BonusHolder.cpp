/*
 * Keeps the delivered section and builds a bonus from it when its id is first asked for.
 */
#include "GameLogic/Bonus/BonusHolder.h"

#include "QK/Observer/Observer.h"

BonusHolder::BonusHolder() { Observer<UpdateStaticAmfProtocol>::add(this); }

void BonusHolder::updateAdminAmf(const std::string& section, const std::shared_ptr<const Amf>& data) {
    if (section != "bonuses") return;
    bonusesAmf = data;
    bonuses.clear();
}

const Bonus& BonusHolder::getBonus(int id) {
    static const Bonus none;
    const std::string name = std::to_string(id);
    if (!bonusesAmf || !bonusesAmf->isSet(name)) return none;
    // Builds nothing when the id is there already, and a map's references survive later
    // insertions.
    return bonuses.try_emplace(id, bonusesAmf->at(name), bonusesAmf).first->second;
}
