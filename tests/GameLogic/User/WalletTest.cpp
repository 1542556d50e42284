/*
 * Checks how the balances of an account are paid, capped and regenerated. A test gives the account
 * user data, moves the server's clock, calls the wallet, and then takes the journal and the
 * asserts, which hands over what was recorded since the last take. Balances follow from the time
 * at which the server says a currency will be full, so the expected numbers depend on the clock as
 * much as on the amounts. The last test needs no account and holds the arithmetic of Regeneration
 * against a plain loop.
 */
#include <climits>
#include <random>

#include "GameLogic/User/Account.h"

using Wallet = Account;

// Currency 5 stops at 100 unless told to ignore that, so 80 + 50 gives 100 or 130. A debt stays as
// it was until a gain lifts it past zero: -5 + 3 leaves -5, while -5 + 8 gives 3. Sums outside the
// range of int end at its limits.
TEST_F(Wallet, KeepsABalanceBetweenZeroAndItsHardCap) {
    struct {
        int type, balance, change;
        bool ignoreHardCap;
        int expected;
        bool reported;
    } const cases[] = {
        {5, 80, 50, false, 100, false},
        {5, 80, 50, true, 130, false},
        {5, 150, -1, false, 100, false},
        {1, 7, 0, false, 7, false},
        {1, -5, 3, false, -5, false},
        {1, -5, 8, false, 3, false},
        {1, 20, -30, false, 0, true},
        {1, -5, -3, false, -5, true},
        {1, 2000000000, 200000000, false, INT_MAX, false},
        {1, INT_MAX, INT_MAX, true, INT_MAX, false},
        {1, INT_MIN, INT_MIN, false, INT_MIN, true},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(textOf(test.balance) + " + " + textOf(test.change));
        given(withMoney({{textOf(test.type), test.balance}}));
        wallet().addMoney(MoneySet(Money(test.change, test.type), true), test.ignoreHardCap);
        EXPECT_EQ(journal.take(), Texts{"money " + textOf(test.type) + " " + textOf(test.expected)});
        EXPECT_EQ(asserts.take(), Texts(test.reported, "Not enough money and this not captured!"));
    }
}

TEST_F(Wallet, RegeneratesSoAsToBeFullWhenTheServerSays) {
    // Full in 1000 s at 300 s a unit means that 4 of the 10 are missing, so the delivered 5 gives
    // way to 6. The next unit is due three whole periods before the end, at 100 s.
    given(withMoney({{"5", 5}}, kNow + 1000));
    EXPECT_EQ(balance(5), 6);
    EXPECT_EQ(wallet().getNextTimeRegenerate(5), kNow + 100);

    server.setTime(kNow + 650);
    server.pass(0.75);
    EXPECT_EQ(journal.take(), Texts{"money 5 8"});
    EXPECT_EQ(wallet().getNextTimeRegenerate(5), kNow + 700);

    server.setTime(kNow + 999);
    server.pass(0.75);
    EXPECT_EQ(journal.take(), Texts{"money 5 9"});
    server.pass(2);
    EXPECT_EQ(journal.take(), Texts{"money 5 10"});
}

TEST_F(Wallet, CountsAFractionalPeriodWithThePerksOfTheSameUserData) {
    deliver("perks",
            Record{{"1", Record{{"levels", List{Record{{"level", 1}, {"skills", Record{{"perHour", -5}}}}}}}}});
    // The skill brings 12 an hour down to 7, about 514 s a unit, so 2 units are missing. At 12 an
    // hour the answer would be 6: the perks must count before the balance is worked out.
    given(withMoney({}, kNow + 1000, {{"perks", Record{{"1", 1}}}}));
    EXPECT_EQ(balance(5), 8);
    EXPECT_EQ(wallet().getNextTimeRegenerate(5), kNow + 486);
    server.setTime(kNow + 486);
    wallet().regenerateMoney(0);
    EXPECT_EQ(wallet().getNextTimeRegenerate(5), kNow + 1000);
}

TEST_F(Wallet, CatchesUpBeforeItPays) {
    given(withMoney({{"5", 10}}));
    server.setTime(kNow + 5000);
    wallet().removeMoney(MoneySet(Money(8, 5), true));
    EXPECT_EQ(journal.take(), Texts{"money 5 2"});
    EXPECT_EQ(wallet().getNextTimeRegenerate(5), kNow + 5300);  // time spent full earns nothing

    server.setTime(kNow + 5300);
    // The unit due at this very second is credited first, 2 to 3, and then 3 are paid, hence two
    // entries in the journal.
    wallet().removeMoney(MoneySet(Money(3, 5), true));
    EXPECT_EQ(journal.take(), (Texts{"money 5 3", "money 5 0"}));
    EXPECT_EQ(asserts.take(), Texts{"Not enough money and this not captured!"});
}

// Unit by unit, the last two would take hours.
TEST_F(Wallet, LastSeenIn1970CatchesUpInOneStep) {
    struct {
        const char* capSkill;
        int seconds, expected;
        Texts asserts;
    } const cases[] = {
        {"cap", 300, 10, {}},
        {"", 1, kNow, {}},
        {"", 0, INT_MAX, {"wrong seconds to regenerate5"}},
    };
    // A unit a second since time zero makes kNow units; a period of zero cannot be divided by and
    // ends at INT_MAX with a report.
    for (const auto& test : cases) {
        user.resetControllers();
        server.setTime(kNow);
        deliverEnergy({{"capSkill", test.capSkill}, {"regenSkill", "seconds"}, {"regenIsSeconds", 1}});
        user.skillsController->setSkillValue("seconds", test.seconds);
        server.pass(0.75);
        EXPECT_EQ(journal.take(), Texts{"money 5 " + textOf(test.expected)});
        EXPECT_EQ(asserts.take(), test.asserts);
    }
}

TEST_F(Wallet, ReconstructsAtAnySpeed) {
    struct {
        int perHour;
        Amf fullTime;
        int count, next;
        Texts asserts;
    } const cases[] = {
        {12, 1, 10, kNow + 300, {}},
        {7200, kNow + 2, 6, kNow, {}},
        {0, kNow + 2, 3, INT_MAX, {}},
        {-1, kNow + 2, 3, 0, {"wrong seconds to regenerate5"}},
        {12, "soon", 3, 300, {"full regenn for money 5 is notn set"}},
    };
    for (const auto& test : cases) {
        user.resetControllers();
        // The base rate is 12 an hour, so the skill carries the difference. At 7200 an hour a unit
        // takes half a second, and 2 s to go leave 4 missing and 6 present. Without a usable rate
        // or time the delivered 3 stays.
        given(withMoney({{"5", 3}}, test.fullTime, {{"skills", Record{{"perHour", test.perHour - 12}}}}));
        EXPECT_EQ(balance(5), test.count) << test.perHour;
        EXPECT_EQ(wallet().getNextTimeRegenerate(5), test.next) << test.perHour;
        EXPECT_EQ(asserts.take(), test.asserts);
    }
}

// Currency 9 is unknown and currency 1 does not regenerate. The six calls leave six reports in the
// same order, one for each.
TEST_F(Wallet, ReportsQuestionsThatACurrencyCannotAnswer) {
    EXPECT_EQ(wallet().getRegenCap(9), 0);
    EXPECT_FALSE(wallet().isHardCapReached(9));
    EXPECT_EQ(wallet().getNextTimeRegenerate(9), 0);
    EXPECT_EQ(wallet().getSecondsToRegenerate(1), 0);
    EXPECT_EQ(wallet().getNextTimeRegenerate(1), 0);
    wallet().updateRegenerationTime(1);
    EXPECT_EQ(asserts.take(), (Texts{"no type", "no type", "not found 9", "not regeneratable", "not regeneratable ",
                                     "Money type 1 is not regenerable!"}));
}

TEST_F(Wallet, ExchangesWhatItCanPay) {
    deliver("gameSettings", Record{{"exchangeMoneyFrom", amount(10, 1)}, {"exchangeMoneyTo", amount(5, 5)}});
    given(withMoney({{"1", 19}, {"5", 97}}));
    wallet().requestExchange();
    EXPECT_EQ(journal.take(), (Texts{"money 1 9", "money 5 100", "-> buyEnergy"}));
    EXPECT_TRUE(wallet().isHardCapReached(5));
    // The 9 left are fewer than the price of 10, so this request changes no balance and sends
    // nothing.
    wallet().requestExchange();
    EXPECT_EQ(journal.take(), Texts{});
    EXPECT_EQ(asserts.take(), Texts{"not enough money"});
}

TEST(Regeneration, OneStepGivesWhatCountingUnitByUnitGives) {
    std::mt19937 dice(1);
    for (int round = 0; round < 20000; ++round) {
        const int cap = dice() % 60;
        // A period is at least 2 s, and a float of that size has no finer steps than a double near
        // 1.7 billion. Adding it again and again therefore stays exact, and the results can be
        // compared with ASSERT_EQ.
        const Regeneration regeneration{cap, static_cast<float>(3600.0 / (1 + dice() % 1800))};
        const int now = 1700000000;
        Regeneration::State state{static_cast<int>(dice() % 50), now - static_cast<double>(dice() % 300)};
        const Regeneration::State atOnce = regeneration.catchUp(state, now);

        for (; state.count < cap && static_cast<int>(state.last + regeneration.period) <= now; ++state.count) {
            state.last += regeneration.period;
        }
        ASSERT_EQ(atOnce.count, state.count) << round;
        // Once full, the count starts from now, so that time spent full is not credited later.
        ASSERT_EQ(atOnce.last, state.count >= cap ? now : state.last) << round;
    }
}
