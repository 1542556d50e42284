#pragma once

#include <memory>
#include <string>
#include <vector>

#include "GameLogic/Bonus/BonusResult.h"
#include "GameLogic/Restrictions/Restrictions.h"

// A reward, and when it is given.
struct BonusElement {
    BonusElement() = default;
    BonusElement(const Amf& record, const std::shared_ptr<const Amf>& section);  // the record lies in the section

    BonusResult data;  // bound to the section
    Restrictions restrictions;
};

// Rewards as the admin data defines them; map points name them by id. A copy outlives the catalogue's next delivery.
struct Bonus {
    enum Behaviour : int {
        BEHAVIOUR_NONE = 0,
        BEHAVIOUR_EACH = 1,    // every element whose restrictions hold
        BEHAVIOUR_CHANCE = 2,  // random, so only the server gives it
        BEHAVIOUR_WEIGHT = 3,  // likewise
    };

    Bonus() = default;
    Bonus(const Amf& record, const std::shared_ptr<const Amf>& section);  // the record lies in the section

    // For display, whatever the behaviour. Guaranteed: of the elements without restrictions. Possible: of those whose
    // restrictions hold now.
    int getGuarantySkillAdd(const std::string& skill) const;
    int getPossibleSkillAdd(const std::string& skill) const;
    int getGuarantySkillSet(const std::string& skill) const;
    MoneySet getGuarantyMoney() const;
    MoneySet getPossibleMoney() const;
    BonusResult getPossibleAward() const;  // of all elements, restricted or not

    int id = 0;  // below 1: no bonus
    Behaviour behaviour = BEHAVIOUR_NONE;
    std::vector<BonusElement> elements;
};
