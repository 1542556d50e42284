// The gallery: pages on which a person sees and works everything that the game's screens are made of.

#include <jni.h>

#include <iostream>

#include "QK/Debug/QKLog.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "QK/Screen/EnginePlug.h"
#include "QK/Screen/QKDefine.h"
#include "UIExtensions/Fonts.h"
#include "UIExtensions/QKBatch/QKBatch.h"
#include "UIExtensions/UiScrollView2/InertialSoftBoundedValue.h"
#include "UIExtensions/Windows/WindowManager/WindowManager.h"
#include "Utils/TimeUtils.h"
#include "engine/Director.h"
#include "engine/Files.h"
#include "gallery/Page.h"

using namespace engine;

namespace {

// The design resolution; the background layer has the same size and so fills the view.
constexpr Size screen(1248, 832);

// All clocks go with the frames, so that a script's drags and waits come out the same on every machine.
void runClocks(Scheduler& scheduler) {
    // Static, because the functions below outlive this call and capture nothing. Its address also
    // serves the scheduler as the key of the update. Time is raised before the call manager's
    // tick, so calls made there read the new time.
    static double seconds = 0;
    TimeUtils::wallClock = [] { return seconds; };
    TimeUtils::serverClock = TimeUtils::getTime;
    InertialSoftBoundedValue::timerMs = [] { return static_cast<int64_t>(seconds * 1000); };
    const auto tick = [](float dt) {
        seconds += dt;
        QKSingleton<QKCallManager>::instance()->tick(dt);
    };
    scheduler.scheduleUpdate(tick, &seconds, 0, false);
}

class Gallery : public Application {
    bool applicationDidFinishLaunching() override {
        // The order matters: the search paths are set before fonts and layouts are looked up, and
        // the clocks and the scene with the window manager are ready before the first page opens.
        plugIntoEngine();
        QKLog::assertListener = [](const QKLog::AssertReport& report) {
            std::cerr << "Assertion in " << report.at("func") << ": " << report.at("message") << "\n";
        };
        FileUtils::getInstance()->setSearchPaths({PACKAGE, DEMO_DATA, "/usr/share/fonts/truetype/dejavu/"});
        scaleFonts();

        Director* director = Director::getInstance();
        director->getGLView()->setDesignResolutionSize(screen.width, screen.height, 0);
        runClocks(*director->getScheduler());

        Scene* scene = Scene::create();
        scene->addChild(ColorLayer::create({20, 26, 46, 255}, screen.width, screen.height));
        WindowManager::instance()->setPosition(QKDefine::getScreenCenter());
        scene->addChild(WindowManager::instance());
        director->runWithScene(scene);
        // Asks for the running scene at each call instead of keeping a pointer to this one.
        QKBatch::guiNode = []() -> Node* { return Director::getInstance()->getRunningScene(); };

        showButtonsPage();
        // Without a window on the stack the first page has not opened, and the launch counts as
        // failed.
        return WindowManager::instance()->lastStackWindow() != nullptr;
    }
};

}  // namespace

extern "C" {
JNIEXPORT void applicationEntry() { new Gallery; }
// JNI finds these by name, built from the class org.vexel.lib.VexelRenderer and the method, so
// they can't be renamed freely. Their bodies do nothing.
JNIEXPORT void Java_org_vexel_lib_VexelRenderer_nativeSurfaceCreated(JNIEnv*, jclass) {}
JNIEXPORT void Java_org_vexel_lib_VexelRenderer_nativeStartGame(JNIEnv*, jclass) {}
JNIEXPORT void Java_org_vexel_lib_VexelRenderer_nativeStopGame(JNIEnv*, jclass) {}
}
