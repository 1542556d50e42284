/*
 * Checks how rewards are read from loosely formed data, added up, split into parts and merged, and
 * how a bonus tells certain gains from possible ones. Rewards are compared as short texts:
 * totalsOf gives the sums of one, partsOf the same for its parts. Bonuses reach the holder by
 * delivering a section, and since the holder is a singleton, what one test delivers is still there
 * for the next. Expected asserts are taken after a case, so that a complaint is matched with the
 * data that raised it.
 */
#include <gtest/gtest.h>

#include "GameLogic/Bonus/BonusHolder.h"
#include "GameLogic/Records.h"
#include "support/Asserts.h"
#include "support/Sections.h"

namespace {

// Writes money as count$type, skills as name+value or name=value, and boosters as countxid, in
// this fixed order: "5$1 2x7" is five of currency 1 and two boosters 7. Each piece brings a
// leading blank and the first is cut off at the end; an empty text is returned as it is, since
// substr(1) would throw on it.
std::string totalsOf(const BonusResult& reward) {
    std::string text;
    for (const Money& money : reward.moneySet.getSortedMoney()) {
        text += " " + money.getCountStr() + "$" + textOf(money.getType());
    }
    for (const auto& [skill, value] : reward.addSkills) text += " " + skill + "+" + textOf(value);
    for (const auto& [skill, value] : reward.setSkills) text += " " + skill + "=" + textOf(value);
    for (const auto& [id, count] : reward.boosters) text += " " + textOf(count) + "x" + textOf(id);
    return text.empty() ? text : text.substr(1);
}

Texts partsOf(const BonusResult& reward) {
    Texts parts;
    for (const BonusResult& part : reward.getSubBonusResults()) parts.push_back(totalsOf(part));
    return parts;
}

Amf element(const Amf& reward, const Amf& when = Amf()) { return Record{{"data", reward}, {"restrictions", when}}; }

}  // namespace

TEST(Reward, CountsItsSoundComponents) {
    // Has both an indexed and a named entry. As soon as there are names, the indexed ones don't
    // count, so only the 4 is read.
    Amf both = List{moneyReward(1, 1), moneyReward(2, 1)};
    both["a"] = moneyReward(4, 1);
    // Counts may be texts and lose their fraction: -50 and "-50" make -100, and 2.9 makes 2. Added
    // skills sum up (2 + 3), while of several set values the last one stays (9, then 4). A nested
    // list or a bare number among the components is passed over without an assert, but a component
    // that lacks a field is reported, and its neighbours still count.
    struct {
        Amf reward;
        const char* totals;
        Texts asserts;
    } const cases[] = {
        {List{moneyReward(-50, 2), moneyReward("-50", 2), moneyReward(2.9, 1)}, "2$1 -100$2", {}},
        {List{skillReward("hp", 2), skillReward("hp", 3, "add"), skillReward("hp", 9, "set"),
              skillReward("hp", 4, "set")},
         "hp+5 hp=4",
         {}},
        {List{boosterReward(7, 2), List{moneyReward(1, 1)}, 5, boosterReward(7, 3)}, "5x7", {}},
        {both, "4$1", {}},
        {"text", "", {}},
        {Record{{"choice", "chest"}, {"money", 1}, {"moneyType", 1}}, "", {}},
        {skillReward("hp", 1, "timestamp"), "", {}},
        {skillReward("hp", 1, "Set"), "", {"bonus skill func Set not supported yet"}},
        {skillReward("LEVEL", 2, "set"), "LEVEL=2", {}},
        {skillReward("LEVEL", 2), "LEVEL+2", {"you shoul NOT create bonus gives \"LEVEL\" using \"add\" method"}},
        {List{Record{{"choice", "money"}}, Record{{"choice", "money"}, {"moneyType", 1}}, moneyReward(1, 1)},
         "1$1",
         {"moneyType not set at money bonus", "money not set at money bonus"}},
        {List{Record{{"choice", "skill"}}, Record{{"choice", "skill"}, {"skill", "hp"}}},
         "",
         {"skill not set at skill bonus", "value not set at skill bonus"}},
        {List{Record{{"choice", "booster"}}, Record{{"choice", "booster"}, {"count", 1}}},
         "",
         {"count not set at booster bonus", "booster not set at booster bonus"}},
    };
    ExpectedAsserts asserts;
    for (const auto& test : cases) {
        EXPECT_EQ(totalsOf(BonusResult(test.reward)), test.totals) << test.reward;
        EXPECT_EQ(asserts.take(), test.asserts) << test.reward;
    }
}

TEST(Reward, FallsIntoItsPartsInTheOrderOfTheirNumbers) {
    // Names that are numbers go by value, so 2 comes before 10 although it is the later text;
    // other names follow in alphabetical order. The list under "2" stays one part, and the zero
    // under "3" makes none.
    const Amf list = Record{{"10", moneyReward(10, 1)},
                            {"2", List{moneyReward(2, 1), boosterReward(7, 1)}},
                            {"3", moneyReward(0, 1)},
                            {"b", moneyReward(12, 1)},
                            {"a", moneyReward(11, 1)}};
    EXPECT_EQ(partsOf(BonusResult(list)), (Texts{"2$1 1x7", "10$1", "11$1", "12$1"}));
    // Even an empty reward has one part, an empty one.
    EXPECT_EQ(partsOf(BonusResult()), Texts{""});
}

TEST(Reward, AMergeLosesNoComponent) {
    // The totals are reckoned anew over all parts, ours first. A set value that is overridden thus
    // still shows among the parts: hp=9 and hp=4 give a total of hp=4. Entries "2" and "3" are
    // both kept when a single reward joins them, and an empty reward brings no empty part.
    struct {
        Amf ours, theirs;
        const char* totals;
        Texts parts;
    } const cases[] = {
        {Amf(), Record{{"1", moneyReward(5, 1)}, {"2", boosterReward(7, 2)}}, "5$1 2x7", {"5$1", "2x7"}},
        {boosterReward(7, 3), boosterReward(7, 2), "5x7", {"3x7", "2x7"}},
        {skillReward("hp", 9, "set"), skillReward("hp", 4, "set"), "hp=4", {"hp=9", "hp=4"}},
        {Record{{"2", moneyReward(1, 1)}, {"3", moneyReward(2, 1)}}, moneyReward(4, 1), "7$1", {"1$1", "2$1", "4$1"}},
    };
    for (const auto& test : cases) {
        BonusResult reward(test.ours);
        reward += BonusResult(test.theirs);
        EXPECT_EQ(totalsOf(reward), test.totals);
        EXPECT_EQ(partsOf(reward), test.parts);
    }

    BonusResult reward(skillReward("hp", 2));
    // Nothing is gained by merging a zero, so the reward stays a single one and is not turned into
    // a list.
    reward += BonusResult(moneyReward(0, 1));
    EXPECT_TRUE(reward.isOne());
    // Both sides are the same object here, so the parts must not be read while they are being
    // appended to. Doubling twice makes 2, 4, 8, in four parts of 2.
    reward += reward;
    reward += reward;
    EXPECT_EQ(totalsOf(reward), "hp+8");
    EXPECT_EQ(partsOf(reward), Texts(4, "hp+2"));
}

TEST(Reward, IsMadeFromAmountsAndSkills) {
    // The zero of currency 1 is left out, but what remains is still a list, of one element, and so
    // not "one". Skills differ: a zero to be added is kept, as aim+0 shows below.
    const BonusResult money = BonusResult::createForMoneySet(MoneySet(Amf(Record{{"1", 0}, {"2", 10}}), true), true);
    EXPECT_FALSE(money.isOne());
    EXPECT_EQ(partsOf(money), Texts{"10$2"});
    EXPECT_EQ(money.getRawAmf()[0].at("byAction").type(), Amf::True);
    EXPECT_FALSE(BonusResult::createForMoney(Money(1, 1), false).getRawAmf().isSet("byAction"));
    EXPECT_EQ(partsOf(BonusResult::createForAddSkills({{"aim", 0}, {"hp", 2}})), (Texts{"aim+0", "hp+2"}));
    EXPECT_EQ(partsOf(BonusResult::createForSetSkills({{"hp", 2}})), Texts{"hp=2"});
}

TEST(Bonus, TellsWhatIsCertainAndWhatIsPossible) {
    const auto gift = [](int n) { return List{moneyReward(n, 1), skillReward("hp", n), skillReward("aim", n, "set")}; };
    // Certain is what has no restrictions: 1 + 2 = 3. Possible adds what has restrictions that
    // hold now: 3 + 10 = 13. The possible award asks for no restrictions at all: 113, and aim as
    // set by the last gift. The zero of currency 2 leaves no entry in the sums.
    const List elements{
        element(gift(1)),           element(gift(2)), element(gift(10), holding()), element(gift(100), failing()),
        element(moneyReward(0, 2)), Record{}};
    BonusHolder& holder = *BonusHolder::instance();
    // A bonus is found by its name in the section, 5, and not by its id; the id 7 only appears in
    // the assert.
    deliver("bonuses", Record{{"5", Record{{"id", 7}, {"behaviour", "weight"}, {"elements", elements}}}});

    const Bonus& bonus = holder.getBonus(5);
    EXPECT_EQ(bonus.behaviour, Bonus::BEHAVIOUR_WEIGHT);
    EXPECT_EQ(bonus.getGuarantySkillAdd("hp"), 3);
    EXPECT_EQ(bonus.getPossibleSkillAdd("hp"), 13);
    EXPECT_EQ(textOf(bonus.getGuarantyMoney()), "[1: 3, ]");
    EXPECT_EQ(textOf(bonus.getPossibleMoney()), "[1: 13, ]");
    EXPECT_EQ(totalsOf(bonus.getPossibleAward()), "113$1 hp+113 aim=100");
    ExpectedAsserts asserts;
    // Two certain gifts set the same skill. The later value counts, and the clash is reported.
    EXPECT_EQ(bonus.getGuarantySkillSet("aim"), 2);
    EXPECT_EQ(asserts.take(), Texts{"duplicate 'setSkill' at Bonus 7"});
}

TEST(Bonus, ACopySharesItsSectionAndOutlivesIt) {
    const auto section = [](int count) {
        return Record{{"1", Record{{"id", 1}, {"elements", List{element(moneyReward(count, 1))}}}}};
    };
    BonusHolder& holder = *BonusHolder::instance();
    // An unknown bonus is an empty one with id 0. Nothing of the previous test's section stands
    // under 1.
    EXPECT_EQ(holder.getBonus(1).id, 0);
    deliver("bonuses", section(5));
    const Bonus copy = holder.getBonus(1);
    // The same address: copying a bonus copies none of its data.
    EXPECT_EQ(&copy.elements[0].data.getRawAmf(), &holder.getBonus(1).elements[0].data.getRawAmf());

    // A merge into a copy must leave the shared data alone, or the award of the copied bonus below
    // would gain a booster.
    BonusResult merged = copy.elements[0].data;
    merged += BonusResult(boosterReward(7, 1));
    deliver("bonuses", section(6));
    EXPECT_EQ(partsOf(merged), (Texts{"5$1", "1x7"}));
    EXPECT_EQ(partsOf(copy.getPossibleAward()), Texts{"5$1"});
    EXPECT_EQ(partsOf(holder.getBonus(1).getPossibleAward()), Texts{"6$1"});
}
