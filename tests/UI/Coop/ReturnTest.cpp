// Coming back into a battle that has gone on in its room.

#include "Battle/Model/Players/BattlePlayer.h"
#include "Battle/View/BattleWindow.h"
#include "UI/Coop/CoopTest.h"
#include "support/Sections.h"

namespace {

class Return : public CoopTest {
protected:
    // Many lines come, and fast. The first one kills him. The other player stands, so the battle goes on.
    Return() {
        Amf settings = sections.at("battleSettings");
        settings["turnDuration"] = 1000;
        deliver("battleSettings", settings);
        Amf points = sections.at("mapPoints");
        const Amf line = points[0]["encounter"][0];
        for (int i = 0; i < 30; ++i) points[0]["encounter"].add(line);
        deliver("mapPoints", points);
        given({{"skills", Members{{"hp", -99}}}});
    }

    void begin() {
        Members fight = owning(Match::STATUS_FIGHTING);
        fight["fightId"] = "match " + std::to_string(++matches);
        fight["helperParams"]["skills"]["hp"] = 1000000;
        push("coopMatchStarted", fightData(fight));
        ASSERT_TRUE(playUntilOnTop("BattleWindow"));
        ASSERT_TRUE(playUntil([] { return self().canAttack(); }));
        battle()->attack(userId, {self().position, 0.5}, {0, 1});
    }
    void loseTheLine() { relayHub.cut(std::to_string(userId)); }

    static const BattlePlayer& self() { return *battle()->getSelfPlayer(); }
    static bool isAlive() { return battle() && !self().dead; }
    [[nodiscard]] bool playUntilOnTop(const std::string& window) {
        return playUntil([&] { return windows().back() == window; });
    }
    [[nodiscard]] bool playUntilBackIn(int battleId) {
        return playUntil([&] { return battle() && battle()->getParams().battleId == battleId; }) &&
               playUntil([] { return Screens::findOpenWindow<BattleWindow>(); });
    }

    int matches = 0;  // each has a room of its own
};

TEST_F(Return, WhoIsDeadByThenIsOfferedToRise) {
    begin();
    ASSERT_TRUE(playUntilOnTop("ResurrectionWindow"));
    loseTheLine();
    ASSERT_TRUE(playUntilBackIn(2));
    settle();
    EXPECT_EQ(windows(), (Texts{"HubWindow", "BattleWindow", "ResurrectionWindow"}));
    click("acceptBtn");
    answer("resurrectFight");
    ASSERT_TRUE(playUntilOnTop("BattleWindow"));
    EXPECT_TRUE(isAlive());
}

}  // namespace
