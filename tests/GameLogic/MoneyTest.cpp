/*
 * Checks the arithmetic of single amounts and of sets of amounts by currency: rounding, clamping,
 * mixed currencies, zero and negative counts. Sets are built from records of counts by type and
 * compared through their text, which also shows entries of zero. Breaches are reported by asserts
 * while the calculation goes on, so a test looks at both the assert and the value left behind.
 * Currency articles come from a delivered section, as in the catalogue.
 */
#include <gtest/gtest.h>

#include <climits>

#include "GameLogic/Money/MoneyHolder.h"
#include "GameLogic/Money/MoneySet.h"
#include "GameLogic/Records.h"
#include "support/Asserts.h"
#include "support/Sections.h"

namespace {

MoneySet setOf(const Record& counts, bool negativeAllowed = true) { return MoneySet(Amf(counts), negativeAllowed); }

}  // namespace

TEST(Money, DoesNotMixCurrencies) {
    ExpectedAsserts asserts;
    // Each of the four calls below complains once and leaves the 4 as it was; isEnough answers no.
    Money caps(4, 1);
    const Money energy(3, 5);
    caps.add(energy);
    caps.sub(energy);
    caps.set(energy);
    EXPECT_FALSE(caps.isEnough(energy));
    EXPECT_EQ(asserts.take(), Texts(4, "Money types mismatch (1 5)"));
    EXPECT_EQ(caps + energy, Money(4, 1));
    EXPECT_EQ(asserts.take(), Texts{"wrong summ operation, money has different types"});

    // Type 0 is no currency: such an amount joins any other without an assert, and its count is
    // lost. So the 9 vanishes and 4 + 4 = 8 remains.
    EXPECT_EQ(Money() + caps + Money(9, 0) + caps, Money(8, 1));
    EXPECT_NE(Money(0, 1), Money(0, 2));
    caps.sub(Money(10, 1));
    EXPECT_EQ(caps.getCountStr(), "-6");
}

TEST(Money, AnAmountRoundsTowardsZeroAndASetRoundsUp) {
    // 3 * 1.5 = 4.5 becomes 4 alone and 5 in a set; for -4.5 both ways lead to -4. 1.1 has no
    // exact binary form, so 100 times it is a hair above 110, and the set rounds that up to 111.
    // INT_MIN times -1 is one more than an int can hold and stops at INT_MAX.
    struct {
        int count;
        double factor;
        int alone, inSet;
    } const cases[] = {
        {3, 1.5, 4, 5},
        {-3, 1.5, -4, -4},
        {100, 1.1, 110, 111},
        {INT_MAX, 2, INT_MAX, INT_MAX},
        {INT_MIN, -1, INT_MAX, INT_MAX},
    };
    for (const auto& test : cases) {
        Money money(test.count, 1);
        EXPECT_EQ((MoneySet(money, true) * test.factor).getMoney(1).getCount(), test.inSet);
        money.mult(static_cast<float>(test.factor));
        EXPECT_EQ(money.getCount(), test.alone);
    }
}

TEST(Money, OnlyARegeneratingCurrencyHasASpeedAndAHardCap) {
    // Both kinds get the same fields, so any difference in the articles comes from the choice
    // alone.
    const auto currency = [](int code, const char* choice) {
        const Record behaviour{{"choice", choice},    {"capSkill", "cap"},       {"regenSkill", "speed"},
                               {"regenIsSeconds", 1}, {"onlyRegenIsCapped", -1}, {"hardCap", 99}};
        return Record{{"code", code}, {"behaviour", behaviour}};
    };
    EXPECT_EQ(Money(0, 5).getArticle().code, 0);
    // Currency 5 is given twice, and the first entry, the regenerating one, counts.
    deliver("moneyTypes", List{currency(5, "regenerating"), currency(1, "simple"), currency(5, "simple")});

    const MoneyArticle& energy = Money(0, 5).getArticle();
    EXPECT_EQ(energy.regenSkill, "speed");
    EXPECT_TRUE(energy.regenIsSeconds);
    // A flag of -1 reads as not set, while the 1 above reads as set.
    EXPECT_FALSE(energy.onlyRegenIsCapped);
    EXPECT_EQ(energy.hardCap, 99);
    const MoneyArticle& caps = Money(0, 1).getArticle();
    EXPECT_EQ(caps.capSkill, "cap");
    EXPECT_FALSE(caps.isRegenerating());
    EXPECT_EQ(caps.hardCap, 0);
}

TEST(MoneySet, ReadsCountsByTypeAndListsOfAmounts) {
    // Once there are names, the indexed amount is passed over, as with rewards.
    Amf both = List{amount(1, 1)};
    both["2"] = 2;
    // Types are sorted by number, 9 before 10. A name that is no number, or too large for one, is
    // dropped in silence. In a list, the first amount of a currency stays and a second is
    // reported; a negative one is reported but kept.
    struct {
        Amf data;
        const char* text;
        Texts asserts;
    } const cases[] = {
        {Record{{"10", 5}, {"9", "3"}}, "[9: 3, 10: 5, ]", {}},
        {Record{{"x", 1}, {"99999999999", 2}, {"3", 3}}, "[3: 3, ]", {}},
        {List{amount(3, 1), amount(7, 1)}, "[1: 3, ]", {"duplicate money currency at MoneySet"}},
        {List{amount(-5, 3)}, "[3: -5, ]", {"negative money value detected"}},
        {both, "[2: 2, ]", {}},
        {7, "[]", {}},
    };
    ExpectedAsserts asserts;
    for (const auto& test : cases) {
        EXPECT_EQ(textOf(MoneySet(test.data, false)), test.text);
        EXPECT_EQ(asserts.take(), test.asserts) << test.text;
    }
}

TEST(MoneySet, OnlySubtractionDropsEntriesOfZero) {
    MoneySet set = setOf({{"1", 5}, {"2", 4}});
    set += setOf({{"1", -5}});
    EXPECT_EQ(textOf(set), "[1: 0, 2: 4, ]");
    // Adds the set to itself: 4 becomes 8, which the next line takes away exactly, so currency 2
    // disappears. The zero of currency 1 is not part of that subtraction and stays.
    set += set;
    set -= setOf({{"2", 8}, {"3", 3}});
    EXPECT_EQ(textOf(set), "[1: 0, 3: -3, ]");
    // Unlike -=, sub keeps its entries at zero. isEmpty looks at the amounts and not at the
    // entries, so the set is empty and still lists 1 and 3.
    set.sub(set);
    EXPECT_TRUE(set.isEmpty());
    EXPECT_EQ(set.getCurrencyList(), (std::vector<int>{1, 3}));
    set.add(2, 7);
    EXPECT_EQ(set.getMoney(2), Money(7, 2));

    const MoneySet& itself = set;
    // Entries are dropped from the very set that is being read, which the operator has to
    // withstand.
    set -= itself;
    EXPECT_EQ(set.getMoney(2), Money(0, 2));
    EXPECT_EQ(set, MoneySet(false));
}

TEST(MoneySet, ReportsANegativeCountAndKeepsIt) {
    ExpectedAsserts asserts;
    // Turning 5 into -5 is not reported. The four changes after it are, once each, and are carried
    // out all the same: -5 * 2 + 1 = -9 for currency 1, then -3 and -1 for the others.
    MoneySet set = setOf({{"1", 5}}, false);
    set.inverValues();
    EXPECT_EQ(asserts.take(), Texts{});
    set *= 2;
    set += setOf({{"1", 1}});
    set -= setOf({{"2", 3}});
    set.setMoney(Money(-1, 3));
    EXPECT_EQ(asserts.take(), Texts(4, "detect negatice money value"));
    EXPECT_EQ(textOf(set), "[1: -9, 2: -3, 3: -1, ]");
}

TEST(MoneySet, CoversThePositivePartOfAPrice) {
    const MoneySet balance = setOf({{"1", 10}, {"3", -2}, {"4", 0}});
    // Equal is enough. A price of 0 or less asks for nothing, so neither the missing currency 2
    // nor the debt in currency 3 matters.
    EXPECT_TRUE(balance.isEnough(setOf({{"1", 10}, {"2", 0}, {"3", -1}})));
    EXPECT_FALSE(balance.isEnough(setOf({{"1", 11}})));
    EXPECT_FALSE(balance.isEnough(setOf({{"1", 1}, {"2", 1}})));
    // The zero of currency 4 belongs to neither part.
    EXPECT_EQ(textOf(balance.getPositiveComponents()), "[1: 10, ]");
    EXPECT_EQ(textOf(balance.getNegativeComponents()), "[3: -2, ]");
}
