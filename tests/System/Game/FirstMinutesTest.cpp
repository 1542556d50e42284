#include <filesystem>

#include "GameLogic/Busters/BusterController.h"
#include "GameLogic/Hero/HeroController.h"
#include "GameLogic/Map/MapController.h"
#include "GameLogic/Skill/PerksController.h"
#include "GameLogic/UserController/UserController.h"
#include "UI/Hub/HubWindow.h"
#include "UI/Settings/SettingsWindow.h"
#include "UI/Tutorial/TutorialOverlay.h"
#include "support/GameTest.h"

using FirstMinutes = GameTest;

// The first start is that of ./run without a screen. Its robot fails at any assertion, and wherever it can't go on.
TEST_F(FirstMinutes, ANewPlayerPlaysToTheExitAndFindsItAllAtHisNextStart) {
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    Program firstStart({START, "game", saves, "--size", "351x624"});
    std::string output;
    for (Texts lines; !(lines = firstStart.read()).empty();) {
        for (const std::string& line : lines) output += line + "\n";
    }
    ASSERT_EQ(firstStart.wait(), 0) << output;
    const std::string picture = folder + "/pictures/01-loading.png";
    EXPECT_NE(output.find(picture), std::string::npos) << output;
    EXPECT_TRUE(std::filesystem::exists(picture));

    startServers();
    startGame();
    robot->waitFor<HubWindow>();
    EXPECT_EQ(windows(), Texts{"HubWindow"});
    EXPECT_FALSE(TutorialOverlay::anyExist());

    // 50 to begin with and 60 + 80 + 100 won; 50 for the ability, 40 for the perk, 30 for the booster, 20 to rise.
    EXPECT_EQ(robot->read("ammoLbl"), "150");
    const UserController& user = *UserController::instance();
    EXPECT_EQ(user.gender, Gender::Girl);
    EXPECT_EQ(user.mapController->getPointToFight().id, 4);
    EXPECT_EQ(user.heroController->getHero(1).getAbilLevel(1).level, 2);
    EXPECT_EQ(user.perksController->getLevelNum(2), 1);
    EXPECT_EQ(user.busterController->getBusterCount(1), 1) << "won and kept";
    EXPECT_EQ(user.busterController->getBusterCount(126005), 0) << "bought and used";

    robot->tap("btnSettings");
    robot->waitFor<SettingsWindow>();
    EXPECT_TRUE(Robot::find("btnMusicOff"));
    EXPECT_TRUE(Robot::find("btnSoundOn"));
}
