/*
 * Parses a reward value into totals and keeps the two in step. A reward built from a value ends in
 * init, which sends its components through processBonusComponent into the money, skill and booster
 * totals. Rewards are merged by operator+=, which adds up the totals and appends the components
 * itself, without parsing them again. The value is read through getRawAmf, since it may lie in a
 * parent that this object shares instead of in a copy of its own.
 */
#include "GameLogic/Bonus/BonusResult.h"

#include "GameLogic/AdminData.h"
#include "QK/Debug/QKLog.h"

namespace {

// The key "choice" is the whole test: forEachComponent takes a value without it for a list.
bool isComponent(const Amf& value) { return value.isSet("choice"); }

// use(component) for those that count: the value itself, or a list's own. A list inside the list isn't looked into.
template <class Use>
void forEachComponent(const Amf& reward, Use use) {
    const auto useIfComponent = [&](const Amf& element) {
        if (isComponent(element)) use(element);
    };
    if (isComponent(reward)) {
        use(reward);
    } else if (reward.assocSize() > 0) {
        forEachKeyed(reward, [&](const std::string&, const Amf& element) { useIfComponent(element); });
    } else {
        forEachByIndex(reward, useIfComponent);
    }
}

// use(element) in the order in which a player sees them: by the numbers in their names, those without one last.
template <class Use>
void forEachInShownOrder(const Amf& list, Use use) {
    // A list without names goes by index. With the names "10", "2" and "gift" the order is 2, 10,
    // gift; sorted as text, "10" would come before "2".
    if (list.assocSize() == 0) return forEachByIndex(list, use);
    std::map<int, const Amf*> numbered;
    std::vector<const Amf*> others;
    forEachKeyed(list, [&](const std::string& name, const Amf& element) {
        int number = 0;
        if (readInt(name, &number)) {
            numbered[number] = &element;
        } else {
            others.push_back(&element);
        }
    });
    for (const auto& [number, element] : numbered) use(*element);
    for (const Amf* element : others) use(*element);
}

// The same shape that processSkillComponent reads, so a reward made here gets its totals by the
// usual parsing.
Amf skillComponent(const std::string& skill, int value, const char* func) {
    return std::map<std::string, Amf>{{"choice", "skill"}, {"skill", skill}, {"value", value}, {"func", func}};
}

}  // namespace

BonusResult::BonusResult(const Amf& reward) : rawAmf(reward) { init(); }

BonusResult::BonusResult(const Amf& node, std::shared_ptr<const Amf> parent)
    : parentAmf(std::move(parent)), boundAmf(&node) {
    // What a missing key gives is no lasting node of the parent.
    if (node.isUndef() || !parentAmf) unbindFromParentAmf();
    // Must come after the binding is settled, since init reads the value through getRawAmf.
    init();
}

BonusResult BonusResult::createForMoney(const Money& amount, bool byAction) {
    Amf component;
    component["choice"] = "money";
    component["money"] = amount.getCount();
    component["moneyType"] = amount.getType();
    if (byAction) component["byAction"] = true;
    return BonusResult(component);
}

BonusResult BonusResult::createForMoneySet(const MoneySet& amounts, bool byAction) {
    BonusResult list;
    for (const Money& amount : amounts.getSortedMoney()) list += createForMoney(amount, byAction);
    return list;
}

BonusResult BonusResult::createForAddSkill(const std::string& skill, int value) {
    return BonusResult(skillComponent(skill, value, "add"));
}

BonusResult BonusResult::createForAddSkills(const SkillValues& skills) {
    BonusResult list;
    for (const auto& [skill, value] : skills) list += createForAddSkill(skill, value);
    return list;
}

BonusResult BonusResult::createForSetSkill(const std::string& skill, int value) {
    return BonusResult(skillComponent(skill, value, "set"));
}

BonusResult BonusResult::createForSetSkills(const SkillValues& skills) {
    BonusResult list;
    for (const auto& [skill, value] : skills) list += createForSetSkill(skill, value);
    return list;
}

bool BonusResult::isEmpty() const {
    return moneySet.isEmpty() && addSkills.empty() && setSkills.empty() && boosters.empty();
}

// An empty value counts as one, too, so this doesn't promise that there is a reward. A list whose
// components are all of unknown kinds is the reverse: not one, and yet empty by isEmpty.
bool BonusResult::isOne() const { return isComponent(getRawAmf()) || getRawAmf().size() == 0; }

std::vector<BonusResult> BonusResult::getSubBonusResults() const {
    if (isOne()) return {*this};
    std::vector<BonusResult> parts;
    forEachInShownOrder(getRawAmf(), [&](const Amf& element) {
        // Unbound, so a part needs neither this object nor its parent to stay alive.
        BonusResult part(element);
        if (!part.isEmpty()) parts.push_back(std::move(part));
    });
    return parts;
}

void BonusResult::unbindFromParentAmf() {
    if (!boundAmf) return;
    // Copy first, release after: the node lies in the parent, which may be destroyed by the reset
    // if this was its last owner.
    rawAmf = *boundAmf;
    boundAmf = nullptr;
    parentAmf.reset();
}

BonusResult& BonusResult::operator+=(const BonusResult& other) {
    if (other.isEmpty()) return *this;
    if (&other == this) return *this += BonusResult(other);  // or the list would grow while we walk over it
    unbindFromParentAmf();

    // The totals come first. Adds sum up while a set replaces: add 5 and add 3 make 8, set 5 and
    // set 3 make 3.
    for (const auto& [skill, value] : other.addSkills) addTo(addSkills, skill, value);
    for (const auto& [skill, value] : other.setSkills) setSkills[skill] = value;
    moneySet += other.moneySet;
    for (const auto& [boosterId, count] : other.boosters) addTo(boosters, boosterId, count);

    // appendComponent needs a list, so a single component becomes the first element of one. Money
    // plus a skill thus gives a list of two, and another component goes in as the third.
    if (isComponent(rawAmf)) rawAmf = Amf(std::vector<Amf>(1, rawAmf));
    forEachComponent(other.getRawAmf(), [this](const Amf& component) { appendComponent(component); });
    return *this;
}

void BonusResult::init() {
    forEachComponent(getRawAmf(), [this](const Amf& component) { processBonusComponent(component); });
}

void BonusResult::processBonusComponent(const Amf& component) {
    const std::string choice = component.at("choice").stringValue();
    // The conditions below stop at the first field that is absent, so a money component with
    // neither field is reported for moneyType alone.
    const auto has = [&](const char* field) {
        QK_ASSERT(component.isSet(field), field << " not set at " << choice << " bonus");
        return component.isSet(field);
    };
    if (choice == "money" && has("moneyType") && has("money")) {
        moneySet.add(Money(component));
    } else if (choice == "skill" && has("skill") && has("value")) {
        processSkillComponent(component);
    } else if (choice == "booster" && has("count") && has("booster")) {
        addTo(boosters, component.at("booster").intValue(), component.at("count").intValue());
    }
}

void BonusResult::processSkillComponent(const Amf& component) {
    const std::string skill = component.at("skill").stringValue();
    const int value = component.at("value").intValue();
    const std::string func = component.at("func").stringValue();
    // Within one list a later set of the same skill replaces the earlier one, whereas adds pile
    // up. An empty func counts as an add.
    if (func == "set") {
        setSkills[skill] = value;
    } else if (func == "add" || func.empty()) {
        QK_ASSERT(skill != "LEVEL", "you shoul NOT create bonus gives \"LEVEL\" using \"add\" method");
        addTo(addSkills, skill, value);
    } else if (func == "timestamp") {
        hasTimestampFunc = true;
    } else {
        QK_ASSERT(false, "bonus skill func " << func << " not supported yet");
    }
}

void BonusResult::appendComponent(const Amf& component) {
    // A list without names, or a value not yet filled, takes the component by index; a named list
    // needs a free name for it.
    if (rawAmf.assocSize() == 0) {
        rawAmf.add(component);
        return;
    }
    // The names need not be 1 to N, and a component that lands on another one takes that reward from the player.
    int number = rawAmf.assocSize() + 1;
    while (rawAmf.isSet(std::to_string(number))) ++number;
    // With the names 1, 2 and 4 the search starts at 4, finds it taken and ends at 5.
    rawAmf[std::to_string(number)] = component;
}
