/*
 * Checks the battle log as text: how lines are stamped, split and indented, and that writing them
 * has no effect on the random draws. The last test plays a scripted fight from creation to
 * destruction and compares its whole log with a stored one, so any change in wording or order of
 * events shows up there.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "Battle/LogReader.h"
#include "Battle/TestGame.h"
#include "support/Asserts.h"

TEST(BattleLogs, WriteTimeAndNesting) {
    LogReader reader;
    BattleLogs logs;
    logs.log("a");
    logs.modelTime = 123456789;
    {
        BattleLogNest outer(logs);
        BattleLogNest inner(logs);
        // An empty piece in the middle vanishes, but one at the end stays: this gives two lines,
        // while "c\n" gives "c" and a blank one.
        logs.log("a\n\nb");
        logs.log("c\n");
        // Raw values count 65536ths, and 6554 / 65536 is 0.100006.
        logs.event("{} {} {}", Fix16::fromRaw(6554), QKVec2<int>{3, 8}, Side::DOWN);
        logs.detail("not wanted");
    }
    EXPECT_EQ(reader.take(),
              "BATTLE: 0       a \n"
              "BATTLE: 123456789        a \n"
              "BATTLE: 123456789        b \n"
              "BATTLE: 123456789        c \n"
              "BATTLE: 123456789         \n"
              "BATTLE: 123456789        0.100006 (3, 8) DOWN \n");
    ExpectedAsserts asserts;
    // Both nests closed with their scope, so this one has no partner; the depth must stay at 0 and
    // not turn negative.
    logs.nestOut();
    EXPECT_EQ(asserts.take(), Texts{"logs nesting error"});
    EXPECT_EQ(logs.nesting, 0);

    EXPECT_EQ(BattleLogs::split("a--b--", "--"), (Texts{"a", "b", ""}));
    EXPECT_EQ(BattleLogs::split("ab", ""), Texts{"ab"});
    EXPECT_EQ(BattleLogs::containerToString(std::set<int>{3, 1, 2}), "1, 2, 3");
}

TEST(BattleRandom, DrawsTheSameLoggedOrNot) {
    LogReader reader;
    BattleLogs logs;
    BattleRandom random(logs);
    for (bool logged : {true, false}) {
        logs.detailEnabled = logged;
        // Seeding also resets the counter, which is why the second pass ends at 5 again.
        random.setSeed(12345);
        EXPECT_EQ(random.randomInt(0, 3), 2);
        // A range of one value still uses up a draw, and so does skip; otherwise the counter would
        // fall behind.
        EXPECT_EQ(random.draw(5, 5), 5);
        random.skip(1);
        EXPECT_EQ(random.randomInt(1, 3), 2);
        EXPECT_EQ(random.randomInt(2, 3), 3);
        EXPECT_EQ(random.counter, 5);
        const Fix16 number = random.random(1, 2);
        EXPECT_TRUE(number >= Fix16(1) && number <= Fix16(2));
    }
    const std::string lines = reader.take();
    EXPECT_EQ(lines.find("BTLDTL: 0        random seed: 12345 \nBTLDTL: 0        random: 0 - 3 : 2 \n"), 0u) << lines;
    EXPECT_EQ(std::count(lines.begin(), lines.end(), '\n'), 5);
}

TEST(BattleLog, TellsWhoCausedWhat) {
    TestGame game;
    LogReader log;
    BattlePlayerInfo info = TestGame::player(12);
    info.busters = {1, 2};
    Fight fight(BattleModelInitParams::createForCampaign(info, Encounter(List{TestGame::wave({{7, 1}})}), 5));
    fight.addMob(2, {2, 6}).stats.hp = 21;
    fight.addActivator(3, {2, 4});
    fight.addActivator(6, {2, 5});
    fight.stepTo(16);
    fight.player(12).setAim({2.5, 0.5}, {0, 1});
    fight.player(12).castAttack();
    fight.stepTo(1600);
    fight.player(12).damage(160);
    fight.player(12).rise();
    fight.player(12).rage = 10;
    fight.player(12).castAbil(AbilSlot::Primary);
    fight.director().stepFront_DEBUG();
    fight.model->reportModelCorrupted();
    // The model has to end before the log is taken, so that its last lines are included.
    fight.model.reset();

    std::stringstream lines(log.take());
    std::string text;
    for (std::string line; std::getline(lines, line);) {
        // The prefix and a time padded to eight places fill columns 0 to 15, so a detail line
        // blank from 16 on holds no text.
        const bool isStepMark = line.find("BTLDTL") == 0 && line.find_first_not_of(' ', 16) == line.npos;
        // The bar makes trailing spaces visible in a comparison.
        if (!isStepMark) text += line + "|\n";
    }
    std::ifstream file("tests/Battle/BattleLog.txt");
    EXPECT_EQ(text, std::string(std::istreambuf_iterator<char>(file), {}));
}
