/*
 * Reads bonuses from admin records and answers what a bonus would give, without giving anything.
 * Each question is one walk over the elements, and the sums take a test that picks which elements
 * count. Guaranteed looks at whether an element has restrictions at all; possible asks them at the
 * moment of the call, so its answer may differ from one call to the next. getPossibleAward picks
 * nothing out and merges all elements.
 */
#include "GameLogic/Bonus/Bonus.h"

#include "GameLogic/AdminData.h"
#include "QK/Debug/QKLog.h"

namespace {

using Selection = bool (*)(const BonusElement&);

bool isGuaranteed(const BonusElement& element) { return element.restrictions.empty(); }
bool appliesNow(const BonusElement& element) { return element.restrictions.isSatisfied(); }

// With an unrestricted add of 5 and a restricted one of 3 whose conditions hold, isGuaranteed
// gives 5 and appliesNow 8.
int sumOfSkillAdds(const std::vector<BonusElement>& elements, Selection counts, const std::string& skill) {
    int sum = 0;
    for (const BonusElement& element : elements) {
        if (counts(element)) sum = wrappingSum(sum, element.data.getAddSkill(skill));
    }
    return sum;
}

MoneySet sumOfMoney(const std::vector<BonusElement>& elements, Selection counts) {
    MoneySet sum(true);
    for (const BonusElement& element : elements) {
        if (counts(element) && !element.data.moneySet.isEmpty()) sum += element.data.moneySet;
    }
    return sum;
}

// An unknown word becomes BEHAVIOUR_NONE, which BonusController refuses to apply.
Bonus::Behaviour behaviourOf(const std::string& word) {
    if (word == "each") return Bonus::BEHAVIOUR_EACH;
    if (word == "weight") return Bonus::BEHAVIOUR_WEIGHT;
    if (word == "chance") return Bonus::BEHAVIOUR_CHANCE;
    return Bonus::BEHAVIOUR_NONE;
}

}  // namespace

BonusElement::BonusElement(const Amf& record, const std::shared_ptr<const Amf>& section)
    : data(record.at("data"), section), restrictions(record.at("restrictions")) {}

Bonus::Bonus(const Amf& record, const std::shared_ptr<const Amf>& section)
    : id(record.at("id").intValue()), behaviour(behaviourOf(record.at("behaviour").stringValue())) {
    forEachByIndex(record.at("elements"), [&](const Amf& element) { elements.emplace_back(element, section); });
}

int Bonus::getGuarantySkillAdd(const std::string& skill) const { return sumOfSkillAdds(elements, isGuaranteed, skill); }

int Bonus::getPossibleSkillAdd(const std::string& skill) const { return sumOfSkillAdds(elements, appliesNow, skill); }

int Bonus::getGuarantySkillSet(const std::string& skill) const {
    int value = 0;
    for (const BonusElement& element : elements) {
        // Elements that don't set this skill must be skipped: getSetSkill gives 0 for them, which
        // would overwrite a value already found.
        if (!isGuaranteed(element) || element.data.setSkills.count(skill) == 0) continue;
        QK_ASSERT(value == 0, "duplicate 'setSkill' at Bonus " << id);
        value = element.data.getSetSkill(skill);
    }
    return value;
}

MoneySet Bonus::getGuarantyMoney() const { return sumOfMoney(elements, isGuaranteed); }

MoneySet Bonus::getPossibleMoney() const { return sumOfMoney(elements, appliesNow); }

BonusResult Bonus::getPossibleAward() const {
    BonusResult award;
    for (const BonusElement& element : elements) award += element.data;
    return award;
}
