/*
 * Brings the engine up and hands the game to Launcher. The set-up makes the log, the view, the
 * search paths and an empty root scene; startGame then opens the expansion file, ties the call
 * manager to the frames and launches. rootScene shows that the set-up has been done, and launched
 * keeps later starts from launching again. Moves to the background and back halt and restart the
 * director, and are passed on to the observers of AppStateProtocol.
 */
#include "System/GameApplication.h"

#include <cstdlib>
#include <ctime>
#include <string>
#include <vector>

#include "QK/AndroidLogStream.h"
#include "QK/Debug/QKLog.h"
#include "QK/Observer/AppStateProtocol.h"
#include "QK/Observer/Observer.h"
#include "QK/QKBuild.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "QK/QKSettings.h"
#include "QK/Screen/QKDefine.h"
#include "QK/ThreadManager/ThreadManager.h"
#include "QK/UniqData/JavaCall.h"
#include "QK/UniqData/QKUniqData.h"
#include "System/Launcher.h"
#include "System/SupportManager.h"
#include "System/Wiring.h"
#include "Utils/Screen/ScreenUtils.h"
#include "Utils/StrUtils.h"
#include "Utils/TimeUtils.h"
#include "engine/Files.h"

using engine::Director;
using engine::FileUtils;

namespace {

constexpr int showAllPolicy = 2;

// Where the device keeps the game's expansion file; empty when Java can't tell.
std::string expansionLocation() {
    std::string location;
    if (!callJava("com/kq/gravetide/Gravetide", "getAssetsStorageLocation", location)) {
        QKLog::logError(__FILE__, __func__, __LINE__, "no answer from getAssetsStorageLocation");
    }
    return location;
}

}  // namespace

GameApplication::GameApplication() { wireLibraries(); }

void GameApplication::initContextAttributes() { engine::GLView::setContextAttributes(8, 8, 8, 8, 16, 8); }

bool GameApplication::applicationDidFinishLaunching() {
    QKSettings& settings = *QKSettings::instance();
    settings.setDouble(TimeUtils::getTime(), "GameStartTime");
    redirectCoutOnAndroidForQK();
    QKLog::initQKLogFileStream("");

    Director* director = Director::getInstance();
    setUpView();
    srand48(std::time(nullptr));
    // The default is written only when there is no value yet, so a stored choice survives the next
    // start.
    if (!settings.isSet("maxFps")) settings.setBool(true, "maxFps");
    GameUtils::enableMaxFps(settings.boolForKey("maxFps"));
    director->setProjection2D();

    QK_LOG("UNKNOWN", "FUNC: " << __FILE__ << "::" << __func__);
    setUpSearchPaths();
    QK_LOG("UNKNOWN", "Time: " << std::time(nullptr));

    director->setDisplayStats(settings.boolForKey("displayStats"));
    director->setBuildText(buildNumber);
    SupportManager::init();

    rootScene = engine::Scene::create();
    director->runWithScene(rootScene);
    // Launcher hangs its windows and the sound manager on this node, so it must have it before
    // startGame launches.
    Launcher::instance()->setRootNode(rootScene);
    return true;
}

// A point is a pixel: the windows scale themselves to the screen.
void GameApplication::setUpView() {
    Director* director = Director::getInstance();
    // A view that already exists is kept, and only its design size is set.
    if (!director->getGLView()) director->setGLView(engine::GLView::create("Gravetide"));
    const engine::Size frame = director->getGLView()->getFrameSize();
    director->getGLView()->setDesignResolutionSize(frame.width, frame.height, showAllPolicy);
}

// A download hides the packaged file of its name, and in each place the file for this class of device goes first.
void GameApplication::setUpSearchPaths() {
    FileUtils* files = FileUtils::getInstance();
    const std::string deviceFolder = "/" + QKDefine::getResPrefix() + "/";
    const std::string expansion = expansionLocation();
    QK_LOG("UNKNOWN", "OBB path: " << expansion);

    std::vector<std::string> paths;
    // The order is the priority: downloads, then the package, then the expansion file. With the
    // prefix "hd", a place "/data/files/" becomes "/data/files//hd/", which is cleaned to
    // "/data/files/hd/", and is followed by "/data/files/" itself.
    for (const std::string& place : {files->getWritablePath(), QKUniqData::instance()->getBundlePath(), expansion}) {
        paths.push_back(StrUtils::replace(place + deviceFolder, "//", "/"));
        paths.push_back(StrUtils::replace(place, "//", "/"));
    }
    files->setSearchPaths(paths);
    for (const std::string& path : files->getSearchPaths()) QK_LOG("UNKNOWN", "Search path: " << path);
}

void GameApplication::startGame() {
    if (!rootScene) applicationDidFinishLaunching();  // Java alone drives us

    const std::string expansion = expansionLocation();
    // A failure is logged only when there was a location to open, and either way the start goes
    // on.
    if (!FileUtils::getInstance()->openArchive(expansion) && !expansion.empty()) {
        QKLog::logError(__FILE__, __func__, __LINE__, "can't read all of " + expansion);
    }

    Director* director = Director::getInstance();
    QKCallManager* calls = QKSingleton<QKCallManager>::instance();
    // This is the thread of the frames, which need not be the one that ran the constructor, so the
    // manager is told before its ticks are scheduled.
    calls->changeThread();
    director->getScheduler()->scheduleUpdate([calls](float dt) { calls->tick(dt); }, calls, 0, false);
    // Dropped when another thread has loaded the library and made us. The thread manager also schedules its own step.
    calls->scheduleEveryFrame(QKFuncCreate(this, &GameApplication::mainThreadRunloop));

    const engine::Size screen = director->getWinSize();
    QK_LOG("UNKNOWN", "Screen Resolution: {" << screen.width << "; " << screen.height << "}");
    QK_LOG("UNKNOWN", "Release build!");

    // What stands above is repeated with each start. The launch isn't, since it adds the window
    // manager and the sound manager to the scene.
    if (launched) return;
    Launcher::instance()->launch();
    launched = true;
}

// Fits the signature that the call manager needs; the frame time isn't used.
void GameApplication::mainThreadRunloop(float) { ThreadManager::instance()->mainThreadRunloop(0); }

void GameApplication::stopGame() {
    QK_LOG("UNKNOWN", "FUNC: " << __FILE__ << "::" << __func__);
    // The scene itself stays and rootScene keeps its value, so a later startGame skips the set-up,
    // and launched keeps it from filling the scene again.
    if (rootScene) rootScene->removeAllChildren();
}

void GameApplication::applicationDidEnterBackground() {
    QK_LOG("UNKNOWN", "applicationDidEnterBackground");
    Director::getInstance()->stopAnimation();
    Director::getInstance()->pause();
    // Observers hear of it when the director has already been paused.
    Observer<AppStateProtocol>::notify(this, &AppStateProtocol::applicationDidEnterBackground);
}

void GameApplication::applicationWillEnterForeground() {
    QK_LOG("UNKNOWN", "applicationWillEnterForeground");
    Director::getInstance()->startAnimation();
    Director::getInstance()->resume();
    // Two full rounds: every observer gets the high priority call before any gets the ordinary
    // one, so work that others rely on belongs in the first. The director is running again by
    // then.
    Observer<AppStateProtocol>::notify(this, &AppStateProtocol::applicationWillEnterForegroundHighPriority);
    Observer<AppStateProtocol>::notify(this, &AppStateProtocol::applicationWillEnterForeground);
}
