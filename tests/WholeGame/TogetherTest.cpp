#include <gtest/gtest.h>

#include "WholeGame/Stage.h"

namespace {

// The first lines that an actor prints after a battle for two.
enum Line { OwnName, PartnerOnScreen, HeaderOnScreen, ReportToServer, LineCount };

TEST(Together, TwoPlayersMeetByAnInvitationAndSeeTheSameResult) {
    Stage stage(demo::NewUsers::Veterans, 1);
    const Stage::Actor& owner = stage.add({"--role", "owner"});
    const Stage::Actor& helper = stage.add({"--role", "helper"});
    while (!owner.hasLeft() || !helper.hasLeft()) stage.frame();

    for (const Stage::Actor* actor : {&owner, &helper}) {
        ASSERT_EQ(actor->exitCode, 0);
        ASSERT_GE(actor->said.size(), size_t{LineCount});
        EXPECT_EQ(actor->said[HeaderOnScreen], "victory");
        for (const std::string& line : actor->said) EXPECT_EQ(line.find("assertions"), std::string::npos) << line;
    }
    EXPECT_EQ(owner.said[PartnerOnScreen], helper.said[OwnName]);
    EXPECT_EQ(helper.said[PartnerOnScreen], owner.said[OwnName]);
    EXPECT_EQ(owner.said[ReportToServer], helper.said[ReportToServer]);
}

// The relay lets the silent go after half a minute, and he kills everything later than that. Without his shots, the
// first monsters that reach the pier would kill them both.
TEST(Together, WhoIsAwayWhileHerPartnerWinsForBothReportsWhatHeReports) {
    for (const char* seconds : {"60", "180"}) {
        SCOPED_TRACE(seconds);
        Stage stage(demo::NewUsers::Veterans, 1, {{"hp", -95}});
        const Stage::Actor& owner = stage.add({"--role", "owner", "--idle", "35"});
        const Stage::Actor& helper = stage.add({"--role", "helper", "--away", seconds});
        while (!owner.hasLeft() || !helper.hasLeft()) stage.frame();

        for (const Stage::Actor* actor : {&owner, &helper}) {
            ASSERT_EQ(actor->exitCode, 0);
            ASSERT_GE(actor->said.size(), size_t{LineCount});
            EXPECT_EQ(actor->said[HeaderOnScreen], "victory");
        }
        EXPECT_EQ(owner.said[ReportToServer], helper.said[ReportToServer]);
    }
}

}  // namespace
