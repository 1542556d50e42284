#include <gtest/gtest.h>

#include "GameLogic/Catalogue/ContentRestrictionsHolder.h"
#include "GameLogic/Records.h"
#include "support/Asserts.h"
#include "support/Sections.h"

using Holder = ContentRestrictionsHolder;

TEST(Restrictions, PassOverSkippedConditionsAndFailOnUnknownOnes) {
    struct {
        Amf list;
        bool satisfied, skipped;
        size_t reports;
    } const cases[] = {
        {Amf(), true, false, 0},
        {restrictions("or", {}), true, false, 0},
        {restrictions("and", {"skip", "skip"}), true, true, 0},
        {restrictions("AND", {"skip"}), false, true, 0},
        {restrictions("and", {"level", "level"}), false, false, 1},
        {restrictions("or", {"level", "skip", "level"}), false, true, 2},
        {List{holding()[0], failing()[0]}, false, true, 0},
        {Record{{"a", failing()[0]}}, true, false, 0},
    };
    ExpectedAsserts asserts;
    for (const auto& test : cases) {
        const Restrictions restrictions(test.list);
        EXPECT_EQ(restrictions.isSatisfied(), test.satisfied) << test.list;
        EXPECT_EQ(restrictions.toBeSkipped(), test.skipped) << test.list;
        EXPECT_EQ(asserts.take(),
                  Texts(test.reports, "Conditions::ConditionMeta::isSatisfied error, empty condition, assuming false"));
    }
}

TEST(ContentRestrictions, TheRoleNeedsExactlyOneOfTheTwoGroups) {
    Holder& holder = *Holder::instance();
    holder.setABTestIsARestrictionId(0);
    holder.loginRestrictionReceived(Record{{"0", 1}});
    EXPECT_EQ(holder.getABTestUserRole(), Holder::ROLE_NONE);
    holder.setABTestIsBRestrictionId(12);
    EXPECT_EQ(holder.getABTestUserRole(), Holder::ROLE_A);

    const std::pair<Record, Holder::TestRole> cases[] = {
        {{{"0", 0}, {"12", 1}}, Holder::ROLE_B},
        {{{"0", 1}, {"12", 1}}, Holder::ROLE_NONE},
        {{{"0", 1}, {"12", 0}}, Holder::ROLE_A},
        {{{"no number", 1}}, Holder::ROLE_NONE},
    };
    for (const auto& [results, role] : cases) {
        holder.clearResolvedAtStartRestrictions();
        EXPECT_EQ(holder.getABTestUserRole(), Holder::ROLE_NONE);
        holder.loginRestrictionReceived(results);
        EXPECT_EQ(holder.getABTestUserRole(), role) << Amf(results);
        EXPECT_EQ(holder.yellowQueueLoadWithRedQueue(), role == Holder::ROLE_B);
    }
}

TEST(ContentRestrictions, OnlyARefusedGroupHoldsAFileBack) {
    const int none = -1, granted = 1, refused = 0, unresolved = 5;
    Holder& holder = *Holder::instance();
    holder.loginRestrictionReceived(Record{{"1", 1}, {"0", 0}});
    EXPECT_EQ(holder.resolveCurrentFileQueue(refused, refused), 0);  // no role yet
    holder.setABTestIsARestrictionId(granted);
    holder.setABTestIsBRestrictionId(refused);

    struct {
        int red, yellow, queue;
    } const cases[] = {{none, none, 0},       {unresolved, refused, 1}, {granted, granted, 1}, {refused, none, 3},
                       {none, unresolved, 2}, {refused, granted, 2},    {none, refused, 3}};
    for (const auto& test : cases) {
        EXPECT_EQ(holder.resolveCurrentFileQueue(test.red, test.yellow), test.queue) << test.red << " " << test.yellow;
    }
}

TEST(ContentRestrictions, KeepTheFirstGroupOfEachNumber) {
    const auto& groups = Holder::instance()->getRestrictionGroups();
    deliver("restrictionGroups", Record{{"2", Record{}}});
    deliver("restrictionGroups", Record{{"01", Record{{"restrictions", failing()}}}, {"1", Record{}}, {"x", Record{}}});
    ASSERT_EQ(groups.size(), 1u);
    EXPECT_EQ(groups.at(1).getIsSatisfied(), 2);
}
