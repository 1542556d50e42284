#pragma once

#include <iosfwd>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "GameLogic/Money/MoneySet.h"
#include "GameLogic/Skill/SkillValues.h"
#include "QK/AMF/Amf.h"

// A reward: the value that describes it, and the totals of that value. The value is one component or a list of them:
//     {choice: "money", moneyType, money}
//     {choice: "skill", skill, value, func: "add" or "set"}
//     {choice: "booster", booster, count}
// A component that lacks a field is reported and gives nothing; one of another kind gives nothing in silence.
class BonusResult {
public:
    BonusResult() = default;
    explicit BonusResult(const Amf& reward);
    // Bound: points to the node, which must lie in the parent, instead of copying it, and keeps the parent alive.
    BonusResult(const Amf& node, std::shared_ptr<const Amf> parent);

    static BonusResult createForMoney(const Money& amount, bool byAction);
    static BonusResult createForMoneySet(const MoneySet& amounts, bool byAction);
    static BonusResult createForAddSkill(const std::string& skill, int value);
    static BonusResult createForAddSkills(const SkillValues& skills);
    static BonusResult createForSetSkill(const std::string& skill, int value);
    static BonusResult createForSetSkills(const SkillValues& skills);

    bool isEmpty() const;  // by its totals
    bool isOne() const;    // by its value: not a list with something in it
    int getAddSkill(const std::string& skill) const { return valueOrZero(addSkills, skill); }
    int getSetSkill(const std::string& skill) const { return valueOrZero(setSkills, skill); }
    const Amf& getRawAmf() const { return boundAmf ? *boundAmf : rawAmf; }
    // The elements of a list that give something, or else this reward alone. Reads them anew, reports included.
    std::vector<BonusResult> getSubBonusResults() const;

    void unbindFromParentAmf();
    BonusResult& operator+=(const BonusResult& other);  // makes this a list, unless the other is empty

    // The totals. For reading: they must stay those of the value.
    MoneySet moneySet{true};  // a reward may take money away
    SkillValues addSkills;
    SkillValues setSkills;
    std::map<int, int> boosters;    // counts by id
    bool hasTimestampFunc = false;  // a skill component has the func "timestamp", which the client can't apply

private:
    void init();
    void processBonusComponent(const Amf& component);
    void processSkillComponent(const Amf& component);
    void appendComponent(const Amf& component);

    Amf rawAmf;                            // our own value; undefined while bound
    std::shared_ptr<const Amf> parentAmf;  // while bound
    const Amf* boundAmf = nullptr;         // while bound: our value, inside parentAmf
};

inline std::ostream& operator<<(std::ostream& out, const BonusResult&) { return out; }  // rewards stay out of logs
