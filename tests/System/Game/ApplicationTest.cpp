/*
 * Starts the game against its servers, waits for the hub window and then checks how the
 * application treats its surroundings: search paths and frame rate, a repeated native start, the
 * background and a stop. Stopwatch sums the time that the call manager hands out, and
 * StateListener writes down state changes. The robot advances the frames in between.
 */
#include <jni.h>

#include "QK/Observer/AppStateProtocol.h"
#include "QK/Observer/Observer.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "QK/QKSettings.h"
#include "System/Launcher.h"
#include "UI/Hub/HubWindow.h"
#include "engine/Files.h"
#include "support/GameTest.h"

extern "C" void Java_org_vexel_lib_VexelRenderer_nativeStartGame(JNIEnv*, jclass);

namespace {

using engine::Director;

class ApplicationTest : public GameTest {
protected:
    void SetUp() override {
        startServers({"--veterans"});
        startGame();
        robot->waitFor<HubWindow>();
    }
};

// Counts the time that the call manager hands out.
struct Stopwatch : QKCallableProtocol {
    Stopwatch() { QKSingleton<QKCallManager>::instance()->scheduleEveryFrame(QKFuncCreate(this, &Stopwatch::tick)); }
    void tick(float dt) { seconds += dt; }
    float seconds = 0;
};

struct StateListener : AppStateProtocol {
    // Listeners share one list by reference, so the order between them shows. The list must
    // outlive them.
    StateListener(const std::string& name, std::vector<std::string>& heard) : name(name), heard(heard) {
        Observer<AppStateProtocol>::add(this);
    }
    void applicationDidEnterBackground() override { heard.push_back(name + " away"); }
    void applicationWillEnterForegroundHighPriority() override { heard.push_back(name + " first"); }
    void applicationWillEnterForeground() override { heard.push_back(name + " back"); }

    const std::string name;
    std::vector<std::string>& heard;
};

TEST_F(ApplicationTest, AFirstLaunchPutsDownloadsBeforeThePackageAndRunsAtFullRate) {
    const engine::FileUtils& files = *engine::FileUtils::getInstance();
    const std::string home = files.getWritablePath();
    // Earlier paths win, so a downloaded file hides the packaged one of the same name. Within each
    // pair the med folder comes first.
    EXPECT_EQ(files.getSearchPaths(), (Texts{home + "med/", home, "assets/med/", "assets/", "/med/", ""}));
    EXPECT_TRUE(QKSettings::instance()->boolForKey("maxFps"));
    EXPECT_NEAR(Director::getInstance()->getAnimationInterval(), 1 / 60.0, 1e-6);
    EXPECT_FALSE(Director::getInstance()->isDisplayStats());
}

TEST_F(ApplicationTest, ASecondStartNeitherLaunchesAgainNorSpeedsTimeUp) {
    Java_org_vexel_lib_VexelRenderer_nativeStartGame(nullptr, nullptr);
    const Stopwatch stopwatch;
    for (int frame = 0; frame < 20; ++frame) robot->frame();
    // Twenty robot frames make one second, 0.05 each. Were the call manager ticked twice a frame
    // after the second start, this would be 2.
    EXPECT_NEAR(stopwatch.seconds, 1, 1e-3);
    EXPECT_EQ(windows(), Texts{"HubWindow"});
}

TEST_F(ApplicationTest, StandsStillInTheBackgroundAndComesBackInTwoRounds) {
    Texts heard;
    const StateListener one("one", heard), two("two", heard);
    const Stopwatch stopwatch;
    device->setBackground(true);
    robot->wait(1);
    EXPECT_EQ(stopwatch.seconds, 0);

    device->setBackground(false);
    robot->wait(1);
    EXPECT_GT(stopwatch.seconds, 0.9);
    // Each listener hears the high priority call before any hears the plain one, so the second
    // round can rely on the first being complete.
    EXPECT_EQ(heard, (Texts{"one away", "two away", "one first", "two first", "one back", "two back"}));
}

TEST_F(ApplicationTest, AStopEmptiesTheSceneAndFramesAfterItDoNoHarm) {
    device->stop();
    // A native start after the stop must not fill the scene again, even with a second of frames
    // following it.
    Java_org_vexel_lib_VexelRenderer_nativeStartGame(nullptr, nullptr);
    robot->wait(1);
    EXPECT_TRUE(Director::getInstance()->getRunningScene()->getChildren().empty());
    EXPECT_FALSE(Launcher::instance()->getGuiNode()->getParent());
}

}  // namespace
