/*
 * Checks how a co-op record from the server is read, without going through the controller. One
 * test follows each player's data from the record into the state; the other sets the clock once
 * and derives the owner's and the helper's status from the stored status and its deadlines.
 */
#include <climits>

#include "GameLogic/Battle/Battles.h"

using CoopState = Battles;

TEST_F(CoopState, GathersEachPlayerFromTheRecord) {
    const BattleCoopState state(owning(3) +
                                Record{{"ownerBoosters", List{5, 3}},
                                       {"helperBoosters", Record{{"b", 5}, {"a", 3}}},
                                       {"helper", Record{{"hero", Record{{"abilities", Record{{"4", 2}}}}}}}});
    EXPECT_EQ(textOf(state.helper.stats),
              "hp: 30\nhpMult: 1\nbulletsNum: 5\nbulletPower: 10\nbulletPowerMult: 2\naimDist: 6\n");
    EXPECT_EQ(std::tie(state.owner.id, state.owner.name, state.owner.gender), std::tuple(7, "Owner", 1));
    EXPECT_EQ(std::tie(state.helper.id, state.helper.name, state.helper.gender), std::tuple(9, "Helper", 2));
    EXPECT_EQ(state.owner.busters, (std::vector{5, 3}));
    EXPECT_EQ(state.helper.busters, (std::vector{3, 5}));
    EXPECT_EQ(state.owner.hero.article.id, 1);  // the settings name him, not the record
    // The record has no abilities for the owner, so he is at level 1.
    EXPECT_EQ(state.owner.hero.getAbilLevelNum(4), 1);
    EXPECT_EQ(state.helper.hero.getAbilLevelNum(4), 2);

    const BattleCoopInvite invite(invitation() + Record{{"ownerId", 9}, {"ownerName", "Bo"}, {"ownerGender", 1}});
    EXPECT_EQ(std::tie(invite.pointId, invite.ownerId, invite.ownerName, invite.ownerGender),
              std::tuple(12, 9, "Bo", 1));
}

TEST_F(CoopState, FollowsTheServersTime) {
    // A deadline of 1000 has passed and 1001 has not, though only a tenth of a second is left;
    // rounding the clock up would be wrong.
    server.setTime(1000.9);
    struct Case {
        int stored, search, prepare, start, forOwner, forHelper;
    };
    // A deadline of 0 or less means none. When a preparation ends, the helper is out, while the
    // owner searches on if his search still runs. A fight started at 100 is over at 100 + 900 =
    // 1000, one started at 101 is not, and INT_MAX must not overflow in that sum. Statuses 0 and 7
    // pass unchanged.
    for (const Case& c : std::vector<Case>{
             {1, 1001, 0, 0, 1, 1},
             {1, 1000, 0, 0, 0, 1},
             {1, 0, 1000, 0, 1, 1},
             {2, 1000, 1001, 0, 2, 2},
             {2, 1000, -5, 0, 2, 2},
             {2, 1001, 1000, 0, 1, 0},
             {2, 0, 1000, 0, 1, 0},
             {2, 1000, 1000, 0, 0, 0},
             {3, 1, 1, 101, 3, 3},
             {3, 0, 0, 100, 4, 4},
             {3, 0, 0, 0, 3, 3},
             {3, 0, 0, INT_MAX, 3, 3},
             {0, 1, 1, 1, 0, 0},
             {7, 1, 1, 1, 7, 7},
         }) {
        const Amf record = Record{{"status", c.stored},
                                  {"maxSearchCooldown", c.search},
                                  {"fightStartCooldown", c.prepare},
                                  {"startTime", c.start}};
        const BattleCoopState state(record);
        EXPECT_EQ(state.getActualOwnerStatus(), c.forOwner) << brief(record);
        EXPECT_EQ(state.getActualHelperStatus(), c.forHelper) << brief(record);
    }
    EXPECT_FALSE(BattleCoopInvite(invitation(1001)).isExpired());
    EXPECT_TRUE(BattleCoopInvite(invitation(1000)).isExpired());
    // Having no invitation counts as expired, so one check covers both.
    EXPECT_TRUE(nullBattleCoopInvite.isExpired());
}
